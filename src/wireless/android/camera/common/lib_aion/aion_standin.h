#ifndef WIRELESS_ANDROID_CAMERA_COMMON_LIB_AION_AION_STANDIN_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_LIB_AION_AION_STANDIN_H_

// A phone's ION library for tests on machines without one:
//
//   aion::Standin ion;
//   aion::Init();  // Opens the stand-in, as long as `ion` lives.
//
// Its blocks lie on the heap and have a copy on the GPU as soon as they are
// mapped: Flush sends there what the CPU changed, and Invalidate fetches what
// the GPU changed. So a forgotten call shows. HAL format 1 has four bytes per
// pixel, every other format is seen as its first plane of one byte per pixel.
namespace aion {

struct StandinCounts {
  int sessions = 0;  // Opened by aion::Init and not yet closed.
  int blocks = 0;
  int native_buffers = 0;
};

class Standin {
 public:
  enum Kind {
    kComplete,
    kOnlyInit,  // Lacks all entry points but the first.
  };

  explicit Standin(Kind kind = kComplete);
  ~Standin();
  Standin(const Standin&) = delete;
  Standin& operator=(const Standin&) = delete;

  // What is in use.
  const StandinCounts& counts() const { return *counts_; }

 private:
  void* const library_;
  const StandinCounts* counts_;
};

}  // namespace aion

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_LIB_AION_AION_STANDIN_H_
