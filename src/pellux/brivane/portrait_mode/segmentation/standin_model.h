#ifndef PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_STANDIN_MODEL_H_
#define PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_STANDIN_MODEL_H_

#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/embedded_file.h"

namespace brivane {

// A model for TensorFlow Lite that only looks at where faces are: a mask is
// 255 / (1 + exp(6 - 12 heat)), so 254 in the middle of a face and 1 far away.
std::vector<uint8_t> StandinPortraitModel();

// Makes it the default model while this object lives.
class StandinPortraitModelScope {
 public:
  StandinPortraitModelScope();
  ~StandinPortraitModelScope();
  StandinPortraitModelScope(const StandinPortraitModelScope&) = delete;
  StandinPortraitModelScope& operator=(const StandinPortraitModelScope&) =
      delete;

 private:
  const std::vector<uint8_t> model_ = StandinPortraitModel();
  const wireless_android_camera::common::EmbeddedFile models_[2];
};

}  // namespace brivane

#endif  // PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_STANDIN_MODEL_H_
