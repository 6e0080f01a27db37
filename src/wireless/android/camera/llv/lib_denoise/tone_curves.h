#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_TONE_CURVES_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_TONE_CURVES_H_

#include <array>
#include <cstdint>
#include <vector>

#include "wireless/android/camera/llv/lib_align/device.h"

// The image signal processor sends each frame through up to three tone curves:
// global tone mapping, then gamma, then local tone mapping. The classes here
// take them as the processor delivers them and walk back through them, between
// levels from 0 to 255:
//
//   gamma.Load(metadata.gamma);
//   float noise = 1.0f;
//   const float before = gamma.Undo(after, &noise);
//
// Undo multiplies `noise` by the square of how much the curve spreads levels
// there. A curve that was not loaded, or is unusable, changes nothing.
namespace wireless_android_camera {
namespace llv {

class GtmCurve {
 public:
  static constexpr int kNumEntries = 64;

  explicit GtmCurve(Device device);

  // Null for a frame without one.
  void Load(const uint64_t* entries);
  float Undo(float level, float* noise) const;

 private:
  // Of entry k, as output per input in units of 1/4096.
  uint32_t Ratio(const uint64_t* entries, int k) const;
  void BuildInverse(const uint64_t* entries);

  const bool gain_only_;  // The processor applies entry 0 to all levels.
  const int entry_shift_;
  bool enabled_ = false;
  float gain_ = 1.0f;
  std::array<float, 256> inverse_;
};

class GammaCurve {
 public:
  explicit GammaCurve(Device device);

  int num_entries() const { return num_entries_; }

  // Null for a frame without one.
  void Load(const int32_t* entries);
  float Undo(float level, float* noise) const;

 private:
  bool Build(const int32_t* entries);

  const int num_entries_;
  const int entry_bits_;
  bool enabled_ = false;
  // In units of an entry, at each entry.
  std::vector<float> inverse_;
  std::vector<float> slope_;
};

class LtmCurve {
 public:
  explicit LtmCurve(Device device);

  // The 845 describes the curve by a curve and its scale, older processors by
  // displacements, each of `num_entries`. What the device does not use may be
  // null; without what it does use, the frame has no curve.
  void Load(int32_t num_entries, const float* displacements,
            const int32_t* curve, const int32_t* scale);
  float Undo(float level, float* noise) const;

 private:
  bool Build(const std::vector<float>& displacements);

  const bool uses_displacements_;
  const int32_t capacity_;  // Entries that the processor has at most.
  const int displacement_bits_;
  int32_t num_entries_ = 0;  // 0 for no curve.
  std::vector<float> inverse_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_TONE_CURVES_H_
