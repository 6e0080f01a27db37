/*
 * Measures how tiles moved since the previous frame and writes the result into an AlignmentMap.
 * CalcAlignmentMap hands the frame to the search, which updates its pyramids, then fills flow_[0],
 * either with one motion for the whole frame or by going from the coarsest level to the finest.
 * FillAlignmentMap turns flow_[0] into source positions and weights, and further passes over the
 * map finish it. Between calls, starts_video_ tells whether the next frame is compared with the
 * given previous one.
 */
#include "wireless/android/camera/llv/lib_align/align_ilk.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/log.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/llv/lib_align/global_motion.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::NamedTimers;
using common::ScopedTimer;
using common::Vector2_32i;

constexpr int32_t kTopLevel = kNumPyramidLevel - 1;

}  // namespace

std::unique_ptr<AlignILK> AlignILK::Create(const AlignParam& param,
                                           std::unique_ptr<MotionSearch> search,
                                           const std::string& debug_path) {
  // The search fixes the frame size for the aligner's whole life, so one check here is enough. On
  // refusal the search is destroyed with the parameter that owns it.
  const Vector2_32i size = search->LevelSize(0);
  if (!CheckInputSize(param, size.x(), size.y())) return nullptr;
  return std::unique_ptr<AlignILK>(
      new AlignILK(param, std::move(search), debug_path));
}

bool AlignILK::CheckInputSize(const AlignParam& param, int32_t width,
                              int32_t height) {
  // With the default stride of 16 this is 512, so a side of 511 is refused.
  const int32_t minimum = 32 * param.ilk_tile_stride[0];
  if (width < minimum || height < minimum) {
    LOG(ERROR) << "The input size is too small! minimum dimension is ("
               << minimum << ", " << minimum
               << "), while current resolution is (" << width << ", " << height
               << ")";
    return false;
  }
  // Displacements have 16 bits.
  constexpr int32_t kMaximum = std::numeric_limits<int16_t>::max();
  if (width > kMaximum || height > kMaximum) {
    LOG(ERROR) << "The input size is too large! maximum dimension is ("
               << kMaximum << ", " << kMaximum
               << "), while current resolution is (" << width << ", " << height
               << ")";
    return false;
  }
  return true;
}

AlignILK::AlignILK(const AlignParam& param,
                   std::unique_ptr<MotionSearch> search,
                   const std::string& debug_path)
    : param_(param), search_(std::move(search)) {
  for (int32_t level = 0; level < kNumPyramidLevel; ++level) {
    const Vector2_32i size = search_->LevelSize(level);
    flow_.emplace_back(size.x(), size.y(), param_.ilk_tile_stride[level]);
  }
  if (debug_path.empty()) return;
  debug_stream_.open(debug_path);
  if (!debug_stream_) LOG(ERROR) << "Debugging stream open failed";
  LOG(INFO) << "AlignILK is running in debug mode (Performance is affected).";
}

AlignmentMap AlignILK::CreateAlignmentMap(int32_t width, int32_t height) const {
  const TileFlowField grid(width, height, param_.ilk_tile_stride[0]);
  AlignmentMap map;
  map.width = width;
  map.height = height;
  map.columns = grid.columns();
  map.rows = grid.rows();
  map.entries.resize(grid.flows().size());
  return map;
}

bool AlignILK::QueryDisplacementMapInfoImpl(int32_t width, int32_t height,
                                            DisplacementMapInfo* info) const {
  if (!CheckInputSize(param_, width, height)) {
    info->map_width = 0;
    info->map_height = 0;
    return false;
  }
  // The divisions round up, so a partly covered tile at the edge counts: 1080 rows give (1080 +
  // 15) / 16 = 68 tiles.
  const int32_t tile_size = param_.ilk_tile_stride[0];
  *info = {tile_size, (width + tile_size - 1) / tile_size,
           (height + tile_size - 1) / tile_size};
  return true;
}

void AlignILK::ReportTimers() const { NamedTimers::Instance()->SaveLog(""); }

bool AlignILK::CalcAlignmentMap(const Luma& current, AlignmentMap* map) {
  // Passing the frame as its own predecessor makes the first frame of a video show no motion. On
  // later frames the second argument is not looked at.
  return CalcAlignmentMap(current, current, map);
}

bool AlignILK::CalcAlignmentMap(const Luma& current, const Luma& previous,
                                AlignmentMap* map) {
  if (!search_->valid()) {
    LOG(ERROR) << "Does not have valid memory for processing";
    return false;
  }
  const Vector2_32i size = search_->LevelSize(0);
  // The previous frame's size matters just at the start of a video, since its pixels are not
  // passed on afterwards. Refusing here comes before starts_video_ is cleared, so the state is as
  // it was.
  if (current.Size() != size || (starts_video_ && previous.Size() != size)) {
    LOG(ERROR) << "Cannot align a frame of " << current.width << " x "
               << current.height << " pixels, only of " << size.x() << " x "
               << size.y();
    return false;
  }

  const ScopedTimer timer("ILK Total");
  // The exchange clears the flag in the same step that reads it. If the update fails, the flag is
  // set again below, so that the next frame starts anew instead of being compared with pyramids
  // that may be incomplete.
  if (!search_->Update(
          current, std::exchange(starts_video_, false) ? &previous : nullptr)) {
    LOG(ERROR) << "Cannot build the pyramids of a frame";
    starts_video_ = true;
    return false;
  }
  if (param_.use_single_translation_align) {
    MoveWholeFrame();
  } else if (!SearchTiles()) {
    LOG(ERROR) << "Cannot search the tiles of a frame";
    return false;
  }

  const ScopedTimer map_timer("post-processing 0");
  FillAlignmentMap(map);
  FillInvalidTiles(map);
  // A radius of 0 still limits; a negative one switches the pass off.
  if (param_.max_motion_radius >= 0) LimitMotion(param_.max_motion_radius, map);
  return true;
}

Vector2_32i AlignILK::GlobalMotion(int32_t level, int32_t radius) const {
  const Vector2_32i size = search_->LevelSize(level);
  return CalcProjectedMotion(Unpadded(search_->PreviousLevel(level), size),
                             Unpadded(search_->CurrentLevel(level), size),
                             radius);
}

void AlignILK::MoveWholeFrame() {
  const ScopedTimer timer("global-motion");
  const int32_t level = param_.single_translation_align_level;
  // The motion is found in pixels of the level, each 1 << level frame pixels wide. At level 3,
  // (-2, 1) becomes (-16, 8).
  const Vector2_32i motion =
      GlobalMotion(level, param_.single_translation_align_radius) *
      (1 << level);
  // Filling level 0 is enough, because the penalty and the map read no other level.
  flow_[0].Fill(
      {static_cast<float>(motion.x()), static_cast<float>(motion.y()), 1.0f});
}

bool AlignILK::SearchTiles() {
  // Levels finer than last_process_level are still initialised, because that carries the motion
  // down to level 0. With a value of 3, levels 4 and 3 are refined, while 2, 1 and 0 just take
  // over the upsampled flow.
  for (int32_t level = kTopLevel; level >= 0; --level) {
    InitFlow(level);
    if (level < param_.last_process_level) continue;
    const ScopedTimer timer(absl::StrCat("patch search[", level, "]"));
    // This replaces the zero flow from InitFlow as the starting point for the refinement. It comes
    // after the skip above, so with no searched level there is no global motion either.
    if (level == kTopLevel && param_.global_motion_search_radius != 0) {
      const ScopedTimer motion_timer("calculate projected motion");
      const Vector2_32i motion =
          GlobalMotion(kTopLevel, param_.global_motion_search_radius);
      flow_[kTopLevel].Fill({static_cast<float>(motion.x()),
                             static_cast<float>(motion.y()), 0.0f});
    }
    if (!search_->Refine(level, &flow_[level])) return false;
  }
  return true;
}

void AlignILK::InitFlow(int32_t level) {
  const ScopedTimer timer(absl::StrCat("init flow[", level, "]"));
  if (level < kTopLevel) {
    // Reads the next coarser level, which must therefore be finished first.
    flow_[level].Upsample(flow_[level + 1]);
  } else {
    flow_[level].Fill({});
  }
}

// Much motion makes every match less certain.
float AlignILK::MotionPenalty() const {
  double sum_x = 0.0;
  double sum_y = 0.0;
  for (const TileFlow& flow : flow_[0].flows()) {
    sum_x += std::abs(flow.dx);
    sum_y += std::abs(flow.dy);
  }
  // Absolute values are summed, so tiles that move in opposite directions do not cancel out.
  const float mean_motion = std::hypot(sum_x, sum_y) / flow_[0].flows().size();
  // A negative slope makes the penalty grow with motion. With strength 255, slope -0.5 and theta
  // 35, a mean of 35 pixels gives 255 / (1 + 1) = 127.5, and a mean of 0 gives almost nothing.
  return param_.motion_penalty_strength /
         (std::exp(param_.motion_sigmoid_slope *
                   (mean_motion - param_.motion_sigmoid_theta)) +
          1.0f);
}

void AlignILK::FillAlignmentMap(AlignmentMap* map) const {
  const TileFlowField& tiles = flow_[0];
  const int32_t stride = tiles.stride();
  const Vector2_32i size = search_->LevelSize(0);
  map->width = size.x();
  map->height = size.y();
  map->columns = tiles.columns();
  map->rows = tiles.rows();
  map->entries.resize(tiles.flows().size());
  const float least_weight = MotionPenalty() + 1.0f;
  for (int32_t row = 0; row < tiles.rows(); ++row) {
    for (int32_t column = 0; column < tiles.columns(); ++column) {
      const TileFlow& flow = tiles.At(column, row);
      AlignmentMapEntry& entry = map->At(column, row);
      entry.x = column * stride;
      entry.y = row * stride;
      // The flow points the opposite way to the map's displacement: a dx of -8 puts the source 8
      // pixels to the right of the tile. Rounding keeps sources on whole pixels.
      entry.fx = entry.x + std::round(-flow.dx);
      entry.fy = entry.y + std::round(-flow.dy);
      // The comparison is strict, so a source tile that ends exactly at the right or bottom edge
      // counts as outside. In a 640 pixel wide frame, a still tile at x = 624 ends at 640 and is
      // marked unknown in this pass.
      const bool inside = entry.fx >= 0 && entry.fy >= 0 &&
                          entry.fx + stride < size.x() &&
                          entry.fy + stride < size.y();
      // A larger weight means a worse match. Without a penalty, an error of 3.2 gives 1 + 3 = 4;
      // the clamp keeps known tiles within 1 to 255.
      entry.weight =
          inside ? static_cast<uint16_t>(std::clamp(
                       least_weight + std::round(flow.error), 1.0f, 255.0f))
                 : AlignmentMapEntry::kUnknown;
    }
  }
}

}  // namespace llv
}  // namespace wireless_android_camera
