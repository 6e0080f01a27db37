/*
 * Plays a camera host whose calls, arguments and mistakes all come from one seeded generator. Film
 * creates a node, sends metadata ahead of the video, then for each frame binds buffers, sends
 * metadata, processes and fetches the result, and destroys the node at the end. Values pass
 * through helpers that now and then swap in a wrong one, while the memory behind them is sized by
 * the wrong values too. Only the filming thread draws random numbers; a second thread just sends
 * messages made beforehand, so a seed replays the same choices. What is about to be passed goes
 * into the calling thread's diary first, so it can be read even if the call does not return.
 */
#include "wireless/android/camera/quillrun/careless_host/careless_host.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <sstream>
#include <string_view>
#include <thread>

#include "wireless/android/camera/common/android_types_utility.h"
#include "wireless/android/camera/quillrun/careless_host/call_diary.h"
#include "wireless/android/camera/quillrun/careless_host/camera_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::QuillFrame;

// The hosts' kinds: perfect, good, bad, and hopeless.
constexpr uint32_t kMistakesPer10000[] = {0, 5, 100, 4000};

// Comparisons with node_type_ split these in two: up to QUILL_LOW_LIGHT_NODE a node fills a
// "frame_out", from QUILL_WARPING_NODE on it gives a mesh. That relies on the order of the
// constants' values.
constexpr int32_t kNodeTypes[] = {QUILL_COPY_NODE, QUILL_LOW_LIGHT_NODE,
                                  QUILL_WARPING_NODE, QUILL_STABILIZER_NODE};

// The low-light engine takes no less than 512. Other nodes do the same with a
// quarter, and sooner.
constexpr uint32_t kWidths[] = {320, 512, 640, 998};
constexpr uint32_t kHeights[] = {360, 512, 514, 600};

constexpr const char* kPorts[] = {"frame_in", "frame_out"};

constexpr uint32_t kMeshTag = TagId("realtime_grid_transform");

// All but "persist.camera.llv.debug", which leaves files on the machine.
constexpr struct {
  // SetProperty takes the name as a plain pointer, so it needs its terminating zero.
  const char* name;
  int32_t type_code;
} kProperties[] = {
    {"persist.camera.eis.checktripod", common::kUint8Code},
    {"persist.camera.eis.debug", common::kUint8Code},
    {"persist.camera.eis.is4kvideo", common::kUint8Code},
    {"persist.camera.eis.stabmode", common::kUint32Code},
    {"persist.camera.eis.vcmdelay", common::kInt32Code},
    {"persist.camera.llv.enable", common::kBoolCode},
    {"persist.camera.llv.fuse", common::kInt32Code},
    {"persist.camera.llv.loadtuning", common::kBoolCode},
    {"persist.camera.llv.mode", common::kInt32Code},
    {"persist.camera.warping.debug", common::kUint8Code},
    {"persist.camera.warping.extfd", common::kUint32Code},
    {"persist.camera.warping.forphoto", common::kUint32Code},
    {"persist.camera.warping.ftmethod", common::kUint32Code},
    {"persist.camera.warping.fusemode", common::kUint32Code},
    {"persist.camera.warping.liverf", common::kUint8Code},
    {"persist.camera.warping.process", common::kUint32Code},
    {"persist.camera.warping.stabmode", common::kUint32Code},
    {"persist.camera.warping.timeout", common::kInt32Code},
    {"persist.camera.warping.vcmdelay", common::kInt32Code},
    {"displacement_map", common::kReferenceCode},
    {"offline_process", common::kBoolCode},
    {"output_displacement_map", common::kBoolCode},
    {"thermal_fuse_threshold", common::kFloatCode},
};

// SetTuning offers each of these to both of its sections.
constexpr const char* kTuningKeys[] = {"last_process_level",
                                       "ilk_search_radius",
                                       "ilk_tile_stride",
                                       "use_gauss3x3",
                                       "enable_hvx",
                                       "gpu_gauss_up_flag",
                                       "gpu_laplace_down_flag",
                                       "use_gpu_restart",
                                       "valid_gradient_ratio",
                                       "valid_gradient_intensity",
                                       "flat_thld_shift",
                                       "flat_thld_scale",
                                       "motion_sigmoid_theta",
                                       "motion_sigmoid_slope",
                                       "motion_penalty_strength",
                                       "max_motion_radius",
                                       "global_motion_search_radius",
                                       "use_single_translation_align",
                                       "single_translation_align_level",
                                       "single_translation_align_radius",
                                       "ipu_align_flag",
                                       "use_iir",
                                       "pyramid_levels",
                                       "contrast_boost",
                                       "contrast_boost_region",
                                       "contrast_boost_scale",
                                       "noise_var",
                                       "noise_factor",
                                       "noise_factor_uv",
                                       "noise_factor_min",
                                       "noise_factor_delta",
                                       "region_scale_front",
                                       "region_scale_back",
                                       "min_current_weight",
                                       "min_current_weight_uv",
                                       "speedup_factor",
                                       "num_threads",
                                       "gpu_collapse_flag",
                                       "gpu_denoise_gauss_flag",
                                       "gpu_denoise_laplace_flag",
                                       "gpu_lap_denoise_pyr_down",
                                       "gpu_lap_down_denoise_pyr_down",
                                       "gpu_denoise_uv_flag",
                                       "chroma_denoise",
                                       "skip_motion_compensation",
                                       "ipu_denoise_flag"};

// No host has larger ones here.
constexpr uint64_t kMaxPlaneSize = 1 << 20;

// One read-only plane of pixels that all hosts copy from, made on first use. It has its own
// generator with the default seed, so it takes no draws from a host and looks the same in each
// run. MakeFrame must not copy more than kMaxPlaneSize bytes from it.
const std::vector<uint8_t>& Noise() {
  static const auto& noise = *[] {
    auto* const pixels = new std::vector<uint8_t>(kMaxPlaneSize);
    std::mt19937 random;
    // The remainder is 0 to 31, so pixels run from 64 to 95.
    for (uint8_t& pixel : *pixels) pixel = 64 + random() % 32;
    return pixels;
  }();
  return noise;
}

// Writes before it aborts, so that the fault stands in the diary right after the call that caused
// it.
[[noreturn]] void Complain(const char* fault) {
  CallDiary::Current()->Write(fault);
  std::abort();
}

// Reads the diary of the calling thread, so it has to run on the thread that made the call, before
// that thread makes another.
void CheckRefusal(bool refused) {
  if (refused && !CallDiary::Current()->has_logged()) {
    Complain("Refused, and the log does not say why.");
  }
}

// Ids can be as large as the 64-bit maximum, where a signed sum would be undefined. Through
// unsigned numbers the maximum plus 1 becomes the minimum.
int64_t Add(int64_t id, int64_t step) {
  return static_cast<int64_t>(static_cast<uint64_t>(id) +
                              static_cast<uint64_t>(step));
}

}  // namespace

// Members start in the order in which the class declares them: random_ has to come before all that
// draw from it, and node_type_ before those that depend on it. Another order, or one more draw,
// changes what each seed stands for. The last draw is only made for nodes that give a mesh.
CarelessHost::CarelessHost(uint32_t seed, Diaries* diaries)
    : diaries_(*diaries),
      random_(seed),
      mistakes_per_10000_(Pick(kMistakesPer10000)),
      node_type_(Pick(kNodeTypes)),
      camera_id_(node_type_ == QUILL_WARPING_NODE ? 1 + Below(2) : 0),
      frames_ahead_(node_type_ == QUILL_STABILIZER_NODE ? 8 : 1),
      has_two_threads_(node_type_ >= QUILL_WARPING_NODE && Below(4) == 0) {}

// A quarter of the numbers are 0 to 99, a quarter are 64 random bits, and half come from the list.
// Callers cast the result to their own type, so in 32 bits the number 1 << 40 becomes 0 and the
// 64-bit maximum becomes -1.
int64_t CarelessHost::AnyNumber() {
  constexpr int64_t kNumbers[] = {0,
                                  1,
                                  2,
                                  3,
                                  -1,
                                  17,
                                  1000,
                                  1 << 16,
                                  1 << 22,
                                  std::numeric_limits<int32_t>::max(),
                                  std::numeric_limits<int32_t>::min(),
                                  0x7F800000,  // Infinity in floats.
                                  int64_t{1} << 40,
                                  std::numeric_limits<int64_t>::max(),
                                  std::numeric_limits<int64_t>::min()};
  switch (Below(4)) {
    case 0:
      return Below(100);
    case 1:
      return static_cast<int64_t>(uint64_t{random_()} << 32 | random_());
    default:
      return Pick(kNumbers);
  }
}

// A mistake usually moves the id by -4 to 4, and by 0 in one of nine such cases. Below is
// unsigned, so it is widened to a signed number before 4 is taken away; otherwise 0 - 4 would be a
// huge step forward.
int64_t CarelessHost::IdUnlessErring(int64_t frame_id) {
  if (!Errs()) return frame_id;
  // One that is far off is the last that a node takes seriously.
  return Below(8) == 0 ? AnyNumber() : Add(frame_id, int64_t{Below(9)} - 4);
}

// Overwrites one value, either with raw bits or with a converted number. As bits, 0x7F800000 makes
// a float infinite; as a number, 17 ends up as 17, -0.17 or 0.0017.
void CarelessHost::Spoil(const HostValues& values, uint32_t index) {
  constexpr double kScales[] = {1, -0.01, 1e-4};
  const int64_t number = AnyNumber();
  if (Below(2) == 0) {
    values.SetBits(index, number);
  } else {
    values.Set(index, static_cast<double>(number) * Pick(kScales));
  }
}

// Gives null or a string that lives as long as the process, so callers neither free it nor worry
// how long the node keeps it.
const char* CarelessHost::AnyName() {
  switch (Below(5)) {
    case 0:
      return nullptr;
    case 1:
      return "";
    case 2:
      return Pick(kPorts);
    case 3:
      // Callers use this as a C string, so the names in the table have to end in a zero.
      return Pick(kMetadataTags).name.data();
    default:
      return Pick(kProperties).name;
  }
}

// Affects frames made from now on; those already bound keep the sizes in their records. Film also
// calls this in mid-video without telling the node, which is one of the mistakes.
void CarelessHost::ChooseFrameSize() {
  const uint32_t divisor = node_type_ == QUILL_LOW_LIGHT_NODE ? 1 : 4;
  // Rounds down: 998 / 4 is 249, so widths can be odd, and the second plane is then 124 wide.
  width_ = Pick(kWidths) / divisor;
  height_ = Pick(kHeights) / divisor;
}

void CarelessHost::Film() {
  // Comes first because everything below writes to the current diary.
  CallDiary::SetCurrent(&diaries_[0]);
  // Must precede Create, which tells the node these sizes.
  ChooseFrameSize();
  Create();
  const uint32_t num_frames =
      1 + Below(node_type_ == QUILL_LOW_LIGHT_NODE ? 12 : 60);
  // Closes the gap between Create, which sends frame 0, and FilmFrame, which sends the frame that
  // lies frames_ahead_ later. With 8 ahead this sends 1 to 7 and the first FilmFrame sends 8; with
  // 1 ahead there is nothing to do.
  for (int64_t id = 1; id < frames_ahead_; ++id) {
    for (const Message& message : MakeMessages(id)) Send(message);
  }
  int64_t frame_id = 0;
  for (uint32_t i = 0; i < num_frames; ++i) {
    if (Errs()) ChooseFrameSize();
    FilmFrame(frame_id);
    // A wrong id stays, and later frames count on from it. The loop counts frames rather than ids,
    // so it ends all the same.
    frame_id = IdUnlessErring(Add(frame_id, 1));
  }
  Destroy();
}

// Leaves node_ set and tags_ filled, which the rest of the film relies on. Also runs in mid-video,
// after Destroy.
void CarelessHost::Create() {
  if (Below(8) == 0) NOTED_CALL(QuillNodeInitStatic, node_type_);
  // A wrong type may be refused, so the host tries until it has a node. With the right type
  // refused each time, this would not end.
  do {
    node_ = NOTED_CALL(QuillNodeCreate, UnlessErring(node_type_));
    CheckRefusal(node_ == nullptr);
  } while (node_ == nullptr);
  for (const auto& property : kProperties) {
    if (Below(4) == 0) SetProperty(property.name, property.type_code);
  }
  if (node_type_ == QUILL_LOW_LIGHT_NODE && Below(4) == 0) SetTuning();
  if (!Errs()) SetUpFrameDimension();

  // Finds out by trial what this node takes: a tag whose message for frame 0 is accepted is sent
  // for later frames too. A mistake in that one message can therefore drop a tag until the next
  // Create.
  tags_.clear();
  for (uint32_t tag_id = 0; tag_id < kNumMetadataTags; ++tag_id) {
    // The host only reads these.
    if (tag_id == kMeshTag) continue;
    if (Send(MakeMessage(tag_id, 0))) tags_.push_back(tag_id);
  }
  // A new node has had no mesh from this host yet.
  has_written_mesh_ = false;
}

// The node goes first, because it may still point to the frames and tuning texts that are freed
// after it.
void CarelessHost::Destroy() {
  NOTED_CALL(QuillNodeDestroy, node_);
  node_ = nullptr;
  frames_.clear();
  tunings_.clear();
}

// Draws type and count before it makes the buffer, so that even a wrong call has a buffer of the
// type and size it names. The value is 0 to 3 unless spoiled.
void CarelessHost::SetProperty(const char* name, int32_t type_code) {
  if (Errs()) name = AnyName();
  type_code = UnlessErring(type_code);
  const uint32_t count = UnlessErring(1u);
  const HostValues values(type_code, count);
  values.Write({static_cast<double>(Below(4))});
  if (Errs()) Spoil(values, 0);
  // Comes after Spoil, so that the diary shows what the node really gets.
  CallDiary::Current()->Write(values.Print());
  CheckRefusal(!NOTED_CALL(QuillNodeSetProperty, NodeUnlessErring(), name,
                           type_code, count, UnlessErring(0u),
                           Errs() ? nullptr : values.data()));
}

// Any settings, in the form of good ones.
void CarelessHost::SetTuning() {
  // Commas follow each entry, and a last entry without one closes each object, so the text is
  // well-formed until it is cut.
  std::ostringstream text;
  text << "{";
  for (const char* const section : {"align", "denoise"}) {
    text << "\"" << section << "\": {";
    for (const char* const key : kTuningKeys) {
      const auto print_value = [&] {
        constexpr const char* kValues[] = {"true", "false", "null", "0.5",
                                           "1e30"};
        if (Below(10) == 0) {
          text << Pick(kValues);
        } else {
          // Mostly 0 to 5, so that many settings stay plausible.
          text << (Below(10) == 0 ? AnyNumber() : Below(6));
        }
      };
      // About one key in four is set; the others are left to the node.
      if (Below(4) != 0) continue;
      text << "\"" << key << "\": ";
      if (Below(2) == 0) {
        text << "[";
        // Writes 3 to 7 values with commas and leaves the last to the call below, so lists have 4
        // to 8.
        for (uint32_t i = 3 + Below(5); i > 0; --i) {
          print_value();
          text << ", ";
        }
        print_value();
        text << "]";
      } else {
        print_value();
      }
      text << ", ";
    }
    text << "\"\": 0}, ";
  }
  text << "\"\": 0}";
  // A deque does not move its strings when it grows, so texts handed over earlier stay where they
  // are until Destroy.
  tunings_.push_back(text.str());
  // Cuts the text at a random place. It has to happen before the view is taken, or the view would
  // keep the old length.
  if (Errs()) tunings_.back().resize(Below(tunings_.back().size()));
  const std::string& tuning = tunings_.back();
  CallDiary::Current()->Write(tuning);
  const common::StringView view = {tuning.data(), tuning.size()};
  CheckRefusal(!NOTED_CALL(QuillNodeSetProperty, node_, "tuning_data",
                           common::kStringViewCode, 1, 0, &view));
}

// Asks and ignores the answer. What counts is that the node returns, stays within the buffer, and
// logs why if it refuses.
void CarelessHost::GetSomeProperty() {
  const auto& property = Pick(kProperties);
  const char* const name = Errs() ? AnyName() : property.name;
  const int32_t type_code = UnlessErring(property.type_code);
  const uint32_t count = UnlessErring(1u);
  const HostValues values(type_code, count);
  CheckRefusal(!NOTED_CALL(QuillNodeGetProperty, NodeUnlessErring(), name,
                           type_code, count, UnlessErring(0u),
                           Errs() ? nullptr : values.data()));
}

void CarelessHost::SetUpFrameDimension() {
  // Names need no end.
  std::vector<std::vector<char>> names;
  std::vector<FrameDimension> dimensions;
  // Two is one entry for each port. A wrong count is 0 to 4 and can name a port twice, but it
  // still equals the number of entries.
  const uint32_t count = Errs() ? Below(5) : 2;
  for (uint32_t i = 0; i < count; ++i) {
    const char* const name = Errs() ? AnyName() : kPorts[i % 2];
    // A string_view must not be made from a null pointer, so null becomes an empty name.
    const std::string_view text = name == nullptr ? "" : name;
    // When names grows, the inner vectors move but their characters stay in place, so the pointers
    // in dimensions remain valid. Strings would not do, as short ones can hold their characters
    // inside the object.
    names.emplace_back(text.begin(), text.end());
    dimensions.push_back({{names.back().data(), names.back().size()},
                          UnlessErring(static_cast<int32_t>(width_)),
                          UnlessErring(static_cast<int32_t>(height_))});
    CallDiary::Current()->Write(
        std::string(text) + " " + std::to_string(dimensions.back().width) +
        " x " + std::to_string(dimensions.back().height));
  }
  NOTED_CALL(QuillNodeHALSetupFrameDimension, NodeUnlessErring(),
             Errs() ? nullptr : dimensions.data(), count);
}

// Needs a tag_id within the table, and values for it. The frame's id goes in unchanged; a caller
// that wants a wrong one changes it afterwards.
CarelessHost::Message CarelessHost::MakeMessage(uint32_t tag_id,
                                                int64_t frame_id) {
  std::vector<double> right_values = CameraMetadata(tag_id, frame_id);
  if (tag_id == TagId("camera_id")) right_values[0] = camera_id_;
  const int32_t type_code =
      UnlessErring<int32_t>(kMetadataTags[tag_id].type_code);
  const uint32_t count = UnlessErring<uint32_t>(right_values.size());
  Message message = {tag_id,           type_code, count,
                     UnlessErring(0u), frame_id,  HostValues(type_code, count)};
  // The right values go in first, so that spoiling lasts. The loop that follows can spoil several
  // values: a host with 4000 mistakes in 10000 spoils two or more in 16 of 100 messages.
  message.values.Write(right_values);
  while (Errs()) Spoil(message.values, Below(right_values.size()));
  return message;
}

// May run on the second thread, so it must not draw random numbers. That is why it uses node_
// directly and takes a message whose mistakes are already made.
bool CarelessHost::Send(const Message& message) {
  CallDiary::Current()->Write(
      (message.tag_id < kNumMetadataTags
           ? std::string(kMetadataTags[message.tag_id].name)
           : "?") +
      " = " + message.values.Print());
  const bool success = NOTED_CALL(
      SendDataToQuillNode, node_, message.tag_id, message.type_code,
      message.count, message.offset, message.frame_id, message.values.data());
  CheckRefusal(!success);
  // Stays set once the host has written a mesh, until the next Create.
  has_written_mesh_ |= success && message.tag_id == kMeshTag;
  return success;
}

void CarelessHost::Receive(uint32_t tag_id, int64_t frame_id) {
  tag_id = UnlessErring(tag_id);
  // Only picks a type and count that exist for the buffer. The node still gets the id as drawn,
  // even one beyond the table.
  const MetadataTag& tag = kMetadataTags[tag_id % kNumMetadataTags];
  const int32_t type_code = UnlessErring<int32_t>(tag.type_code);
  const uint32_t count = UnlessErring(tag.count);
  const HostValues values(type_code, count);
  CheckRefusal(!NOTED_CALL(ReceiveDataFromQuillNode, NodeUnlessErring(), tag_id,
                           type_code, count, UnlessErring(0u),
                           IdUnlessErring(frame_id),
                           Errs() ? nullptr : values.data()));
}

// Makes no mistakes, unlike Receive, so that bad values in the mesh are not due to a bad request.
// The mesh starts as zeros, so a logged refusal that writes nothing passes the check.
void CarelessHost::ReceiveMesh(int64_t frame_id) {
  std::vector<float> mesh(kMetadataTags[kMeshTag].count);
  const bool success =
      NOTED_CALL(ReceiveDataFromQuillNode, node_, kMeshTag, common::kFloatCode,
                 mesh.size(), 0, frame_id, mesh.data());
  CheckRefusal(!success);
  // The node may hand back what the host sent, and that can hold spoiled values, so the mesh is no
  // longer judged.
  if (has_written_mesh_) return;
  for (const float value : mesh) {
    if (!std::isfinite(value)) Complain("The mesh has no shape.");
  }
}

// Makes two planes, the second with half the width and height but a stride based on the full
// width. For 640 x 512 that is 640 x 512 and 320 x 256, each with a stride of 640 to 656.
std::unique_ptr<CarelessHost::Frame> CarelessHost::MakeFrame() {
  auto frame = std::make_unique<Frame>();
  QuillFrame& record = frame->record;
  record.num_planes = UnlessErring(2u);
  record.hal_format = UnlessErring(0u);
  for (uint32_t i = 0; i < common::kMaxFramePlanes; ++i) {
    const bool is_used = i < 2;
    record.width[i] = UnlessErring(is_used ? width_ >> i : 0);
    record.height[i] = UnlessErring(is_used ? height_ >> i : 0);
    record.stride[i] = UnlessErring(is_used ? width_ + 2 * Below(9) : 0);
    record.scanline[i] = UnlessErring(record.height[i]);
    // Covers whichever of height and scanline is larger, as a mistake can set them apart. In 32
    // bits, 65536 x 65536 would come out as 0.
    const uint64_t size = uint64_t{record.stride[i]} *
                          std::max(record.height[i], record.scanline[i]);
    // Such a plane goes to the node without pixels. The limit also keeps the copy within Noise;
    // the largest right plane, 1014 x 600, has 608400 bytes and fits.
    if (size == 0 || size > kMaxPlaneSize || Errs()) continue;
    frame->pixels[i].reset(new uint8_t[size]);
    std::memcpy(frame->pixels[i].get(), Noise().data(), size);
    record.base_ptr[i] = frame->pixels[i].get();
  }
  return frame;
}

// Stores the frame under the very id that the node is told, wrong or not, because ProcessFrame
// frees by id. The input and output of one frame share an id, hence the multimap. The record sits
// behind a pointer, so its address holds while others are added.
void CarelessHost::BindFrame(const char* port, int64_t frame_id) {
  if (Errs()) port = AnyName();
  frame_id = IdUnlessErring(frame_id);
  QuillFrame* const record =
      &frames_.emplace(frame_id, MakeFrame())->second->record;
  std::ostringstream text;
  text << record->num_planes << " planes:";
  for (uint32_t i = 0; i < common::kMaxFramePlanes; ++i) {
    text << " " << record->width[i] << " x " << record->height[i] << " in "
         << record->stride[i] << " x " << record->scanline[i] << " at "
         << static_cast<void*>(record->base_ptr[i]);
  }
  CallDiary::Current()->Write(text.str());
  CheckRefusal(!NOTED_CALL(QuillNodeBindFrame, NodeUnlessErring(), port,
                           frame_id, Errs() ? nullptr : record));
}

void CarelessHost::GetFrame(const char* port, int64_t frame_id) {
  QuillFrame frame;
  const bool success = NOTED_CALL(
      QuillNodeGetFrame, NodeUnlessErring(), Errs() ? AnyName() : port,
      IdUnlessErring(frame_id), Errs() ? nullptr : &frame);
  CheckRefusal(!success);
  if (!success) return;
  // The number of planes comes from the library, so it is capped before it is used as an index.
  for (uint32_t i = 0; i < std::min(frame.num_planes, 4u); ++i) {
    // With a height of 0 the unsigned height - 1 below would wrap around.
    if (frame.base_ptr[i] == nullptr || frame.height[i] == 0) continue;
    // Reading through volatile cannot be optimized away, so a plane that is gone or ends too early
    // can crash here, right after the call that gave it out.
    const volatile uint8_t* const last_row =
        frame.base_ptr[i] + size_t{frame.stride[i]} * (frame.height[i] - 1);
    static_cast<void>(*last_row);
  }
}

// Frees frames only after the call has returned. Processing 250 drops 150 to 249 and keeps 250
// itself, which goes when a later one is processed.
void CarelessHost::ProcessFrame(int64_t frame_id) {
  Node* const node = NodeUnlessErring();
  NOTED_CALL(QuillNodeHALCallProcessFrame, node, frame_id);
  // The node is done with the frames just before.
  constexpr int64_t kFramesBefore = 100;
  // Without a node nothing was processed, so nothing may go. Smaller ids free nothing either,
  // which also keeps the subtraction below from overflowing; frame 100 then drops 0 to 99. What
  // falls outside the range stays until Destroy.
  if (node == nullptr || frame_id < kFramesBefore) return;
  frames_.erase(frames_.lower_bound(frame_id - kFramesBefore),
                frames_.lower_bound(frame_id));
}

std::vector<CarelessHost::Message> CarelessHost::MakeMessages(
    int64_t frame_id) {
  std::vector<Message> messages;
  for (const uint32_t tag_id : tags_) {
    // A mistake here means that the node gets no value of this tag for the frame.
    if (!Errs()) messages.push_back(MakeMessage(tag_id, frame_id));
  }
  return messages;
}

void CarelessHost::FilmFrame(int64_t frame_id) {
  // Made before the second thread starts, because making them draws from random_, which the
  // threads must not share.
  const std::vector<Message> messages =
      MakeMessages(Add(frame_id, frames_ahead_));
  const auto send_all = [&] {
    for (const Message& message : messages) Send(message);
  };

  // Buffers have to be bound before ProcessFrame. Nodes that give a mesh get no "frame_out".
  BindFrame("frame_in", frame_id);
  if (node_type_ <= QUILL_LOW_LIGHT_NODE) BindFrame("frame_out", frame_id);
  if (has_two_threads_) {
    std::thread sender([&] {
      // The current diary belongs to a thread, so the new one has to choose its own before it
      // sends.
      CallDiary::SetCurrent(&diaries_[1]);
      send_all();
    });
    ProcessFrame(frame_id);
    // From here on only one thread uses the node. DoAnything may destroy it, and ReceiveMesh reads
    // a flag that Send sets, so both need the sender to be done.
    sender.join();
  } else {
    send_all();
    ProcessFrame(frame_id);
  }

  if (node_type_ <= QUILL_LOW_LIGHT_NODE) {
    GetFrame("frame_out", frame_id);
  } else {
    ReceiveMesh(frame_id);
    Receive(TagId("eis_compensation_transform"), frame_id);
  }
  while (Errs()) DoAnything(frame_id);
}

// Runs between frames, once for each mistake in a row. Cases 0 to 8 come up once in 12 each, and a
// stray message takes the other three.
void CarelessHost::DoAnything(int64_t frame_id) {
  switch (Below(12)) {
    case 0:
      // The new node starts without the metadata sent ahead to the old one, and FilmFrame does not
      // send it again.
      Destroy();
      return Create();
    case 1:
      NOTED_CALL(QuillNodeInitStatic, UnlessErring(node_type_));
      return;
    case 2: {
      const auto& property = Pick(kProperties);
      return SetProperty(property.name, property.type_code);
    }
    case 3:
      return GetSomeProperty();
    case 4:
      return SetUpFrameDimension();
    case 5:
      return BindFrame(Pick(kPorts), frame_id);
    case 6:
      return GetFrame(Pick(kPorts), frame_id);
    case 7:
      return ProcessFrame(IdUnlessErring(frame_id));
    case 8:
      // Can ask for the mesh too, but does not check its values as ReceiveMesh does.
      return Receive(Below(kNumMetadataTags), frame_id);
    default: {
      Message message = MakeMessage(Below(kNumMetadataTags), frame_id);
      // The tag goes wrong only now, because MakeMessage looks it up in the table. The buffer
      // still fits the message's type and count.
      message.tag_id = UnlessErring(message.tag_id);
      message.frame_id = IdUnlessErring(message.frame_id);
      Send(message);
    }
  }
}

}  // namespace quillrun
}  // namespace wireless_android_camera
