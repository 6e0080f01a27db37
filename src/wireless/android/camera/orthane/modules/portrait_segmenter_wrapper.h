#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_PORTRAIT_SEGMENTER_WRAPPER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_PORTRAIT_SEGMENTER_WRAPPER_H_

#include <cstdint>
#include <memory>
#include <utility>

#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/orthane/modules/segmenter.h"

namespace wireless_android_camera {
namespace orthane {

// Finds people with a neural network. It wants an image of 8-bit RGB or RGBA
// and at least one face, and chooses the size of the mask itself. When
// something is missing, be it the network, the mask shows nobody and the log
// says why.
class PortraitSegmenterWrapper : public Segmenter {
 public:
  explicit PortraitSegmenterWrapper(
      std::unique_ptr<brivane::PortraitSegmenter> segmenter =
          brivane::CreateDefaultPortraitSegmenter())
      : segmenter_(std::move(segmenter)) {}

  common::Plane<uint8_t, 1> CreateMask() override;
  void CreateMask(common::Plane<uint8_t, 1>* dst) override;

 private:
  bool IsReady() const;

  common::NamedTimers timers_;
  const std::unique_ptr<brivane::PortraitSegmenter> segmenter_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_PORTRAIT_SEGMENTER_WRAPPER_H_
