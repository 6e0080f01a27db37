#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_CAMERA_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_CAMERA_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

FACE_NAMESPACE_BEGIN

// A pinhole camera that looks along the negative z axis, or one of two that
// stand side by side. The matrix takes points in front of it to places in the
// image, times their distance.
class eim_Camera : public ebs_TmplRecord<eim_Camera> {
 public:
  FACE_CLASS_ID(eim_Camera)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BLANK};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("projection matrix:\n", selfA.projectionMatrix);
    visitA("base width = ", selfA.baseWidth);
    visitA("vergence angle = ", selfA.vergenceAngle);
  }

  // Of 320 x 240 pixels.
  eim_Camera();
  // Up to one part in ten thousand.
  bool operator==(const eim_Camera& cameraA) const;
  using ebs_TmplRecord::operator==;

  // For the size of an image and the angle that it shows from left to right, in
  // radians.
  void computeProjectionMatrix(double widthA, double heightA, double angleA);

  ets_Double3DMat projectionMatrix;
  double baseWidth = 0.08;  // From one camera to the other.
  double vergenceAngle = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_CAMERA_H_
