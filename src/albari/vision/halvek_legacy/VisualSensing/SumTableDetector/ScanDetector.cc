/*
 * Finds faces with a detector of bits and, if there is a patch feature, rates windows by their
 * grey values as well. process() hands the bit detector a function that it can call with a scanner
 * and the index of a window. Without a patch feature that function is empty and the bits decide
 * alone. Ranges are dropped whenever the detector is assigned from a plain one or read.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/ScanDetector.h"

#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

FACE_NAMESPACE_BEGIN

namespace {

void requirePatch(int32 sizeA, const char* whatA) {
  if (sizeA > 0) return;
  throw ert_Error(
      "void vpf_ScanDetector::init() const:\npatch %s not specified", whatA);
}

}  // namespace

ebs_Object& vpf_ScanDetector::operator=(const ebs_Object& objectA) {
  const auto* const detector = ebs_cast<vbf_ScanDetector>(objectA);
  if (detector == nullptr) return ebs_TmplRecord::operator=(objectA);
  bits = *detector;
  // The assignment above brought the other detector's family along, so this has to follow it.
  bits.family = "vpf";
  bits.patchWidth = detector->width();
  bits.patchHeight = detector->height();
  bits.forgetRange();
  // A feature left from before would otherwise go on judging windows of the new detector.
  patchFeature = ebs_ObjectRef();
  return *this;
}

esm_InStream& vpf_ScanDetector::read(esm_InStream& inA) {
  bits.forgetRange();
  return ebs_TmplRecord::read(inA);
}

void vpf_ScanDetector::setRange(float minDistA, float maxDistA) {
  // The negation also catches NaN.
  if (!(bits.refDistance() > 0)) {
    throw ert_Error(
        "void vpf_ScanDetector::setRange( float minDistA, float maxDistA ):\n"
        "Could not determine reference distance in reference graph");
  }
  bits.setRange(minDistA, maxDistA);
}

int32 vpf_ScanDetector::process(const eim_ByteImage& imageA,
                                ets_Float3DVecArr& ulsArrA,
                                ebs_FloatArr& actArrA) const {
  requirePatch(width(), "width");
  requirePatch(height(), "height");
  if (!patchFeature.ptr) {
    return bits.process(imageA, vbf_ScanDetector::Look(), ulsArrA, actArrA);
  }
  const auto& feature = patchFeature.object<vpf_Feature>();
  // The feature gets a bare pointer and a row width, so nothing later would stop it from reading
  // past the window.
  if (feature.patchWidth() > width() || feature.patchHeight() > height()) {
    throw ert_Error(
        "void vpf_ScanDetector::init() const:\nfeature needs a larger patch");
  }
  eim_ByteImage pixels;
  // 0 differs from any real scale, so the first call fetches the image. Later calls fetch it only
  // when the scale changes.
  float scale = 0;  // Of the pixels.
  const auto look = [&](const vbf_Scanner& scannerA, int32 indexA) {
    if (scannerA.scale() != scale) {
      pixels = scannerA.workImage();
      scale = scannerA.scale();
    }
    const float activity =
        feature.activity({pixels.data + indexA, pixels.width()});
    // Squeezes the activity into -1 to 1 and keeps its sign: 0 stays 0, and 2 becomes about 0.76.
    return static_cast<float>(std::tanh(activity / 2.0));
  };
  return bits.process(imageA, look, ulsArrA, actArrA);
}

int32 vpf_ScanDetector::process(const eim_ByteImage& imageA,
                                const ets_Float3DVecArr& inUlsArrA,
                                ets_Float3DVecArr& outUlsArrA,
                                ebs_FloatArr& actArrA) const {
  return bits.process(imageA, inUlsArrA, outUlsArrA, actArrA);
}

FACE_NAMESPACE_END
