#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

FACE_NAMESPACE_BEGIN

// How a head is turned, as three angles in degrees (tilt, pan, roll), or as the
// rotation matrix that face graphs carry. Stored graphs hold such matrices, so
// the conversions are fixed to the last bit.

// The order in which the angles apply. Others than these raise. Modules report
// poses in the second one.
enum vde_EulerConvention : int32 {
  vde_EULER_ZYX = 0,
  vde_EULER_ZXY = 1,
};

// A tilt or pan of just 90 degrees becomes a little less. So does a tilt beyond
// it.
ets_Float3DMat vde_poseMat(const ets_Float3DVec& poseVecA,
                           vde_EulerConvention conventionA);
// The scale of the matrix does not count.
ets_Float3DVec vde_poseVec(const ets_Float3DMat& poseMatA,
                           vde_EulerConvention conventionA);

// The same with a scale, the fourth element.
ets_Float3DMat vde_rigidMat(const ets_FloatVec& rigidVecA,
                            vde_EulerConvention conventionA);
ets_FloatVec vde_rigidVec(const ets_Float3DMat& rigidMatA,
                          vde_EulerConvention conventionA);

// The roll of heads that are upright before a map, which may also mirror them.
ets_Float3DMat vde_rollMat(const ets_Float2DMat& matA);
// Takes the roll away, and the scale.
void vde_uprightPose(ets_Float3DMat& poseMatA, vde_EulerConvention conventionA);
// Turns the head as far to the other side.
void vde_mirrorPose(ets_Float3DMat& poseMatA, vde_EulerConvention conventionA);

// The form that data carriers hold.
ets_FloatVec vde_poseFloatVec(const ets_Float3DVec& poseVecA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSE_H_
