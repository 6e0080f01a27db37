#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ANGLEMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ANGLEMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Corrects angles, in degrees, by pairs that are known: between them, from 0
// and up to 90, it goes straight. Negative angles count like positive ones.
// Text may have the pairs as people write them:
//
//   anchor list:  0 -> 0  30 -> 20  end_of_list
class vlf_AngleMap : public ebs_TmplRecord<vlf_AngleMap> {
 public:
  FACE_CLASS_ID(vlf_AngleMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("src arr = ", selfA.srcArr);
    visitA("dst arr = ", selfA.dstArr);
  }

  // Raises unless there are as many of both.
  esm_InStream& read(esm_InStream& inA) override;

  float map(float angleA) const;

  ebs_FloatArr srcArr;  // Ascending.
  ebs_FloatArr dstArr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ANGLEMAP_H_
