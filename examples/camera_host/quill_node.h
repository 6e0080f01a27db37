#ifndef EXAMPLES_CAMERA_HOST_QUILL_NODE_H_
#define EXAMPLES_CAMERA_HOST_QUILL_NODE_H_

#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

#include "zenv_quillrun.h"

// The functions of zenv_quillrun.h with C++'s types and checks, from a library
// that the host opens when it starts:
//
//   const QuillLibrary library("libzenv_quillrun.so");
//   library.InitStatic(QUILL_LOW_LIGHT_NODE);
//   QuillNode node(library, QUILL_LOW_LIGHT_NODE);
//   node.SetProperty<int32_t>("persist.camera.llv.mode", 0);
//   node.SetFrameSize({"frame_in", "frame_out"}, 1920, 1080);
//   for (int64_t frame = 0; camera.Next(&in, &out); ++frame) {
//     node.Send<uint32_t>(QUILL_CAMERA_ID, frame, {0});
//     node.BindFrame("frame_in", frame, &in);
//     node.BindFrame("frame_out", frame, &out);
//     node.Process(frame);
//     Show(node.GetFrame("frame_out", frame));
//   }
//
// The library writes to the phone's log why it refused something. Here that
// ends the program.
namespace camera_host {

// The eleven functions.
struct QuillLibrary {
  explicit QuillLibrary(const std::string& path);

  decltype(&QuillNodeInitStatic) InitStatic;
  decltype(&QuillNodeCreate) Create;
  decltype(&QuillNodeDestroy) Destroy;
  decltype(&QuillNodeHALSetupFrameDimension) SetupFrameDimension;
  decltype(&QuillNodeHALCallProcessFrame) ProcessFrame;
  decltype(&SendDataToQuillNode) SendData;
  decltype(&ReceiveDataFromQuillNode) ReceiveData;
  decltype(&QuillNodeSetProperty) SetProperty;
  decltype(&QuillNodeGetProperty) GetProperty;
  decltype(&QuillNodeBindFrame) BindFrame;
  decltype(&QuillNodeGetFrame) GetFrame;
};

// One node, for one thread at a time. Frame numbers go up.
class QuillNode {
 public:
  QuillNode(const QuillLibrary& library, QuillNodeType type);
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
  void Send(QuillTag tag, int64_t frame, const std::vector<T>& values) {
    Require(library_.SendData(node_, tag, kTypeCode<T>, values.size(), 0, frame,
                              values.data()),
            "metadata");
  }
  template <typename T>
  std::vector<T> Receive(QuillTag tag, int64_t frame, uint32_t count) {
    std::vector<T> values(count);
    Require(library_.ReceiveData(node_, tag, kTypeCode<T>, count, 0, frame,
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
  static constexpr int32_t kTypeCode =
      std::is_same_v<T, uint8_t>     ? QUILL_UINT8
      : std::is_same_v<T, int32_t>   ? QUILL_INT32
      : std::is_same_v<T, float>     ? QUILL_FLOAT
      : std::is_same_v<T, int64_t>   ? QUILL_INT64
      : std::is_same_v<T, double>    ? QUILL_DOUBLE
      : std::is_same_v<T, QuillText> ? QUILL_TEXT
      : std::is_same_v<T, uint32_t>  ? QUILL_UINT32
      : std::is_same_v<T, uint64_t>  ? QUILL_UINT64
      : std::is_same_v<T, bool>      ? QUILL_BOOL
                                     : -1;

  static void Require(int32_t success, const char* what);

  const QuillLibrary& library_;
  ::QuillNode* const node_;
  double total_ms_ = 0;
  int num_frames_ = 0;
};

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_QUILL_NODE_H_
