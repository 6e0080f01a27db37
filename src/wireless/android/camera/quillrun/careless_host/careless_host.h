#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CARELESS_HOST_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CARELESS_HOST_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "wireless/android/camera/common/quill_frame.h"
#include "wireless/android/camera/quillrun/careless_host/call_diary.h"
#include "wireless/android/camera/quillrun/careless_host/host_values.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"

namespace wireless_android_camera {
namespace quillrun {

// A camera host that films one video through a node of the finished library and
// makes mistakes: some hosts none, some now and then one, some hardly anything
// else. The same seed makes the same ones.
//
//   CarelessHost(seed, &diaries).Film();
//
// It only keeps to what no library can check: pointers are null or valid,
// memory is as large as the call says, frames stay until the node has processed
// a later one, and nobody uses a node that is gone.
//
// Ends the process when the library refuses something without saying why, or
// hands out a mesh with values that are no numbers.
class CarelessHost {
 public:
  // A host uses up to two threads.
  using Diaries = std::array<CallDiary, 2>;

  CarelessHost(uint32_t seed, Diaries* diaries);

  void Film();

 private:
  // Its pixels are as many as its record says.
  struct Frame {
    common::QuillFrame record;
    std::array<std::unique_ptr<uint8_t[]>, common::kMaxFramePlanes> pixels;
  };

  // One call of SendDataToQuillNode.
  struct Message {
    uint32_t tag_id;
    int32_t type_code;
    uint32_t count;
    uint32_t offset;
    int64_t frame_id;
    HostValues values;
  };

  uint32_t Below(uint32_t end) { return random_() % end; }
  template <typename T, size_t N>
  const T& Pick(const T (&choices)[N]) {
    return choices[Below(N)];
  }
  // Whether the host makes a mistake at this moment.
  bool Errs() { return Below(10000) < mistakes_per_10000_; }
  // Often one at which things tend to break.
  int64_t AnyNumber();
  template <typename T>
  T UnlessErring(T right) {
    return Errs() ? static_cast<T>(AnyNumber()) : right;
  }
  int64_t IdUnlessErring(int64_t frame_id);
  void Spoil(const HostValues& values, uint32_t index);
  Node* NodeUnlessErring() { return Errs() ? nullptr : node_; }
  const char* AnyName();

  void ChooseFrameSize();
  void Create();
  void Destroy();
  void SetProperty(const char* name, int32_t type_code);
  void SetTuning();
  void GetSomeProperty();
  void SetUpFrameDimension();

  Message MakeMessage(uint32_t tag_id, int64_t frame_id);
  std::vector<Message> MakeMessages(int64_t frame_id);
  bool Send(const Message& message);
  void Receive(uint32_t tag_id, int64_t frame_id);
  void ReceiveMesh(int64_t frame_id);

  std::unique_ptr<Frame> MakeFrame();
  void BindFrame(const char* port, int64_t frame_id);
  void GetFrame(const char* port, int64_t frame_id);
  void ProcessFrame(int64_t frame_id);

  void FilmFrame(int64_t frame_id);
  void DoAnything(int64_t frame_id);

  Diaries& diaries_;
  std::mt19937 random_;
  const uint32_t mistakes_per_10000_;
  const int32_t node_type_;
  const uint32_t camera_id_;
  uint32_t width_ = 0;
  uint32_t height_ = 0;
  // How early metadata comes. Video is smoothed with what follows a frame.
  const int64_t frames_ahead_;
  // Sends metadata from a second thread while the first one processes.
  const bool has_two_threads_;

  Node* node_ = nullptr;
  std::vector<uint32_t> tags_;  // Those that the node takes.
  bool has_written_mesh_ = false;
  std::multimap<int64_t, std::unique_ptr<Frame>> frames_;  // By id.
  std::deque<std::string> tunings_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CARELESS_HOST_H_
