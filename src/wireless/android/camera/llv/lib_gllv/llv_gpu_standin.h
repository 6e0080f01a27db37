#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_STANDIN_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_STANDIN_H_

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace wireless_android_camera {
namespace llv {

// An argument of a call: an address or a number.
struct LlvGpuArgument {
  void* address;
  double number;
};

// Does the work behind a library function, given by name, and says what it
// returns.
using LlvGpuDevice = std::function<intptr_t(
    const std::string& function, const std::vector<LlvGpuArgument>& arguments)>;

// A phone's GPU library for tests of how it is called:
//
//   LlvGpuStandin gpu;
//   LoadGpuLlvLibrary();  // Opens the stand-in, as long as `gpu` lives.
//   EXPECT_THAT(gpu.TakeCalls(), ElementsAre("GLlvInit"));
//
// It aligns rows to 64 pixels. Without a device, it allocates from the heap and
// computes nothing.
class LlvGpuStandin {
 public:
  enum Kind {
    kComplete,
    kWithoutUvFilter,
    kWithoutWaitFinish,
  };

  explicit LlvGpuStandin(Kind kind = kComplete, LlvGpuDevice device = nullptr);
  ~LlvGpuStandin();
  LlvGpuStandin(const LlvGpuStandin&) = delete;
  LlvGpuStandin& operator=(const LlvGpuStandin&) = delete;

  // What was called since the last time: the name and, separated by blanks, the
  // arguments. Addresses are numbers.
  std::vector<std::string> TakeCalls();

 private:
  void* const library_;
  std::vector<std::string>* calls_;
  LlvGpuDevice* device_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_STANDIN_H_
