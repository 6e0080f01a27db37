#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Camera.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

eim_Camera::eim_Camera() {
  computeProjectionMatrix(320, 240, 0.5026548245743669);
}

ebs_Object& eim_Camera::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<eim_Camera>(objectA);
}

bool eim_Camera::operator==(const eim_Camera& cameraA) const {
  return projectionMatrix == cameraA.projectionMatrix &&
         ebs_almostEqual(baseWidth, cameraA.baseWidth) &&
         ebs_almostEqual(vergenceAngle, cameraA.vergenceAngle);
}

void eim_Camera::computeProjectionMatrix(double widthA, double heightA,
                                         double angleA) {
  if (angleA == 0) {
    throw ert_RangeError(
        "void eim_Camera::computeProjectionMatrix( double, double, double ): "
        "horizontal visual angle is zero");
  }
  const double focalLength = widthA / (2 * std::tan(angleA / 2));
  const double matrix[3][3] = {{focalLength, 0, -widthA / 2},
                               {0, -focalLength, -heightA / 2},
                               {0, 0, -1}};
  std::copy_n(&matrix[0][0], 9, &projectionMatrix.m[0][0]);
}

esm_OutStream& eim_Camera::write(esm_OutStream& outA) const {
  ebs_Object::write(outA) << ebs_version100();
  if (!outA.isText()) {
    return outA << projectionMatrix << baseWidth << vergenceAngle;
  }
  return outA << "projection matrix:\n"
              << projectionMatrix << "\nbase width = " << baseWidth
              << "\nvergence angle = " << vergenceAngle << "\n";
}

esm_InStream& eim_Camera::read(esm_InStream& inA) {
  ebs_Version version;
  ebs_Object::read(inA) >> version;
  ebs_version100().checkNewer(version, classId());
  ebs_readField(inA, "projection matrix:", projectionMatrix);
  ebs_readField(inA, "base width =", baseWidth);
  return ebs_readField(inA, "vergence angle =", vergenceAngle);
}

FACE_NAMESPACE_END
