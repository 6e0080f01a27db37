#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SCANDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SCANDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/ScanDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Scanner.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"

FACE_NAMESPACE_BEGIN

// A scanner of bits, as files of this family store it.
class vpf_Scanner : public ebs_TmplRecord<vpf_Scanner> {
 public:
  FACE_CLASS_ID(vpf_Scanner)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    vbf_Scanner::forFields(selfA.bits,
                           [&](const char* labelA, auto& fieldA, int32 = 0) {
                             visitA(labelA, fieldA);
                           });
  }

  vbf_Scanner bits;
};

// Looks for faces by the bits of an image, and then at the grey values of the
// windows that are left.
class vpf_ScanDetector : public ebs_TmplRecord<vpf_ScanDetector, vde_Detector> {
 public:
  FACE_CLASS_ID(vpf_ScanDetector)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    vbf_ScanDetector::forFields(
        selfA.bits, [&](const char* labelA, auto& fieldA, int32 = 0) {
          const bool isFeature = static_cast<const void*>(&fieldA) ==
                                 static_cast<const void*>(&selfA.bits.feature);
          visitA(isFeature ? "bit feature =   " : labelA, fieldA);
        });
    visitA("patch feature = ", selfA.patchFeature);
  }

  vpf_ScanDetector() { bits.family = "vpf"; }
  // Also takes a vbf_ScanDetector, which has no patch feature.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Forgets the range.
  esm_InStream& read(esm_InStream& inA) override;

  int32 width() const override { return bits.width(); }
  int32 height() const override { return bits.height(); }
  using vde_Detector::refGraph;
  const egp_SpatialGraph& refGraph() const override { return bits.refGraph(); }
  void setRange(float minDistA, float maxDistA) override;

  using vde_Detector::process;
  // As those of vbf_ScanDetector. Only the first one looks at grey values.
  int32 process(const eim_ByteImage& imageA, ets_Float3DVecArr& ulsArrA,
                ebs_FloatArr& actArrA) const;
  int32 process(const eim_ByteImage& imageA, const ets_Float3DVecArr& inUlsArrA,
                ets_Float3DVecArr& outUlsArrA, ebs_FloatArr& actArrA) const;

  vbf_ScanDetector bits;
  ebs_ObjectRef patchFeature;  // A vpf_Feature, or nothing.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SCANDETECTOR_H_
