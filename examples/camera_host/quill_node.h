#ifndef EXAMPLES_CAMERA_HOST_QUILL_NODE_H_
#define EXAMPLES_CAMERA_HOST_QUILL_NODE_H_

#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

// All that a camera host needs to know of libzenv_quillrun.so. It loads the
// library when it starts, makes a node for each thing that it wants done, and
// plays its frames through it:
//
//   const QuillLibrary library("libzenv_quillrun.so");
//   library.InitStatic(kLowLightNode);
//   QuillNode node(library, kLowLightNode);
//   node.SetProperty<int32_t>("persist.camera.llv.mode", 0);
//   node.SetFrameSize({"frame_in", "frame_out"}, 1920, 1080);
//   for (int64_t frame = 0; camera.Next(&in, &out); ++frame) {
//     node.Send(kCameraId, frame, {0});
//     node.BindFrame("frame_in", frame, &in);
//     node.BindFrame("frame_out", frame, &out);
//     node.Process(frame);
//     Show(node.GetFrame("frame_out", frame));
//   }
//
// The library writes to the phone's log why it refused something. Here that
// ends the program.
namespace camera_host {

enum NodeType : int32_t {
  kCopyNode = 1,        // Hands frames through: something to begin with.
  kLowLightNode = 2,    // Takes the noise out of dark videos.
  kWarpingNode = 3,     // Steadies selfie videos, corrects wide-angle pictures.
  kStabilizerNode = 4,  // Steadies the videos of the camera on the back.
};

// Metadata go by number. These are the ones used here; each has its type.
template <typename T>
struct Tag {
  using Type = T;
  uint32_t id;
};

// Which camera: 0 on the back, 1 towards the user, 2 with a wide angle.
constexpr Tag<uint32_t> kCameraId{12};

// The sensor, in pixels: its size, and the part that the frame shows, as (left,
// top, width, height).
constexpr Tag<int32_t> kSensorSize{21};
constexpr Tag<int32_t> kSensorCrop{1};
constexpr Tag<uint32_t> kSensorBinning{59};
constexpr Tag<float> kSensorWidthMm{20};
constexpr Tag<double> kNoiseModel{37};
constexpr Tag<float> kAnalogGain{27};
constexpr Tag<float> kDigitalGain{26};
constexpr Tag<float> kTotalGain{54};
constexpr Tag<float> kLuxIndex{18};

// The lens. Distortion is described in pixels of the sensor.
constexpr Tag<float> kFocalLengthMm{19};
constexpr Tag<int32_t> kFocusPosition{15};
constexpr Tag<uint32_t> kCorrectionMode{23};  // 0 leaves the distortion.
constexpr Tag<float> kDistortion{7};
constexpr Tag<float> kOpticalCentre{8};
constexpr Tag<float> kFocalLengthPx{9};
constexpr Tag<uint32_t> kCalibratedRectangle{
    10};  // (left, top, right, bottom).
constexpr Tag<uint32_t> kCorrectedRectangle{11};

// Times are in nanoseconds. The phone's clock is the gyro's, the lens can have
// another one.
constexpr Tag<int64_t> kExposureStart{48};
constexpr Tag<int64_t> kExposureStartOnLensClock{47};
constexpr Tag<uint32_t> kExposureTime{3};
constexpr Tag<int64_t> kReadoutTime{4};  // From the sensor's first row to last.
constexpr Tag<int64_t> kFrameStart{45};
constexpr Tag<int64_t> kFrameDuration{51};

// At most 20 samples per frame: how fast the phone turns, in radians per
// second, and where the lens is, in pixels of the sensor.
constexpr Tag<float> kGyroAzimuth{28};
constexpr Tag<float> kGyroPitch{29};
constexpr Tag<float> kGyroRoll{30};
constexpr Tag<int64_t> kGyroTime{31};
constexpr Tag<int64_t> kGyroArrivalTime{32};
constexpr Tag<float> kLensX{34};
constexpr Tag<float> kLensY{35};
constexpr Tag<int64_t> kLensTime{36};

// Faces in pixels of the sensor. All six belong together.
constexpr Tag<float> kFaceRectangles{60};  // (left, top, right, bottom).
constexpr Tag<int32_t> kFaceIds{61};
constexpr Tag<float> kFaceLandmarks{62};  // (x, y) each.
constexpr Tag<float> kFaceLandmarkDepths{63};
constexpr Tag<int32_t> kFaceLandmarkCounts{64};
constexpr Tag<float> kFacePoses{65};

constexpr Tag<uint32_t> kStabilizationMode{6};  // 0 is off, 1 for videos.
constexpr Tag<uint8_t> kIsRecording{52};
constexpr Tag<int64_t> kTimeBudgetMs{22};  // How long to wait for samples.

// Results: how to warp the frame, see WarpMesh; and the part on each side of
// it that may show nothing afterwards, to be cropped by the host.
constexpr Tag<float> kMesh{13};
constexpr Tag<float> kCropMargin{33};

// How a frame lies in memory. Frames here have two planes: brightness, then the
// two colour values, interleaved, for each 2 x 2 pixels.
struct QuillFrame {
  uint8_t initialized = 0;
  uint32_t hal_format = 0;
  uint32_t texture_id = 0;
  uint8_t* buffer = nullptr;
  uint32_t num_planes = 0;
  uint32_t width[4] = {};
  uint32_t height[4] = {};
  uint32_t stride[4] = {};    // Bytes from one row to the next.
  uint32_t scanline[4] = {};  // Rows in memory, at least the height.
  uint8_t* base_ptr[4] = {};
};

// Text that somebody else keeps.
struct QuillText {
  const char* data;
  size_t length;
};

struct FrameDimension {
  QuillText port_name;
  int32_t width;
  int32_t height;
};

// The eleven functions. What returns a number returns 0 for failure.
struct QuillLibrary {
  explicit QuillLibrary(const std::string& path);

  // Prepares what all nodes of a type share, once. 0 if there is nothing.
  int32_t (*InitStatic)(int32_t node_type);
  void* (*Create)(int32_t node_type);
  void (*Destroy)(void* node);
  void (*SetupFrameDimension)(void* node, const FrameDimension* dimensions,
                              uint32_t count);
  void (*ProcessFrame)(void* node, int64_t frame_id);
  int32_t (*SendData)(void* node, uint32_t tag, int32_t type, uint32_t count,
                      uint32_t offset, int64_t frame_id, const void* data);
  int32_t (*ReceiveData)(void* node, uint32_t tag, int32_t type, uint32_t count,
                         uint32_t offset, int64_t frame_id, void* data);
  int32_t (*SetProperty)(void* node, const char* name, int32_t type,
                         uint32_t count, uint32_t offset, const void* data);
  int32_t (*GetProperty)(void* node, const char* name, int32_t type,
                         uint32_t count, uint32_t offset, void* data);
  int32_t (*BindFrame)(void* node, const char* port, int64_t frame_id,
                       QuillFrame* frame);
  int32_t (*GetFrame)(void* node, const char* port, int64_t frame_id,
                      QuillFrame* frame);
};

// One node, for one thread at a time. Frames are numbered from 0.
class QuillNode {
 public:
  QuillNode(const QuillLibrary& library, NodeType type);
  ~QuillNode() { library_.Destroy(node_); }
  QuillNode(const QuillNode&) = delete;
  QuillNode& operator=(const QuillNode&) = delete;

  // Properties come first: some count only when the frame size is set.
  template <typename T>
  void SetProperty(const char* name, T value) {
    Require(library_.SetProperty(node_, name, kTypeCode<T>, 1, 0, &value),
            name);
  }
  template <typename T>
  T GetProperty(const char* name) {
    T value = {};
    Require(library_.GetProperty(node_, name, kTypeCode<T>, 1, 0, &value),
            name);
    return value;
  }

  // Frames go in and out through ports.
  void SetFrameSize(const std::vector<std::string>& ports, int32_t width,
                    int32_t height);

  template <typename T>
  void Send(Tag<T> tag, int64_t frame, const std::vector<T>& values) {
    Require(library_.SendData(node_, tag.id, kTypeCode<T>, values.size(), 0,
                              frame, values.data()),
            "metadata");
  }
  template <typename T>
  std::vector<T> Receive(Tag<T> tag, int64_t frame, uint32_t count) {
    std::vector<T> values(count);
    Require(library_.ReceiveData(node_, tag.id, kTypeCode<T>, count, 0, frame,
                                 values.data()),
            "results");
    return values;
  }

  // The node keeps the record and its pixels until it has processed the next
  // frame.
  void BindFrame(const char* port, int64_t frame, QuillFrame* record);
  QuillFrame GetFrame(const char* port, int64_t frame);

  void Process(int64_t frame);
  double MillisecondsPerFrame() const { return total_ms_ / num_frames_; }

 private:
  // How the library calls the type of a value.
  template <typename T>
  static constexpr int32_t kTypeCode = std::is_same_v<T, uint8_t>     ? 0
                                       : std::is_same_v<T, int32_t>   ? 1
                                       : std::is_same_v<T, float>     ? 2
                                       : std::is_same_v<T, int64_t>   ? 3
                                       : std::is_same_v<T, double>    ? 4
                                       : std::is_same_v<T, QuillText> ? 5
                                       : std::is_same_v<T, uint32_t>  ? 6
                                       : std::is_same_v<T, uint64_t>  ? 7
                                       : std::is_same_v<T, bool>      ? 8
                                                                      : -1;

  static void Require(int32_t success, const char* what);

  const QuillLibrary& library_;
  void* const node_;
  double total_ms_ = 0;
  int num_frames_ = 0;
};

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_QUILL_NODE_H_
