/*
 * Computes the projection matrix of a pinhole camera from image size and visual angle, and
 * compares cameras.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Camera.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

eim_Camera::eim_Camera() {
  // The angle is 28.8 degrees, which makes the focal length about 623 pixels.
  computeProjectionMatrix(320, 240, 0.5026548245743669);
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
  // A point (0, 0, -d) on the axis goes to (widthA / 2 * d, heightA / 2 * d, d), the centre of the
  // image after division by d. The negative focal length turns y over.
  const double matrix[3][3] = {{focalLength, 0, -widthA / 2},
                               {0, -focalLength, -heightA / 2},
                               {0, 0, -1}};
  std::copy_n(&matrix[0][0], 9, &projectionMatrix.m[0][0]);
}

FACE_NAMESPACE_END
