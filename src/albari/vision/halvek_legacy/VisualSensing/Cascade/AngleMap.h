#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_ANGLEMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_ANGLEMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Corrects angles, in degrees, by pairs that are known: between them, from 0
// and up to 90, it goes straight. Negative angles count like positive ones.
struct vbs_AnglePairs {
  float map(float angleA) const;

  // Text as people write it: "30 -> 20 60 -> 50 end_of_list".
  void readPairs(esm_InStream& inA);
  // Raises unless there are as many of both. Then there are none.
  void requirePairs(esm_InStream& inA);

  ebs_FloatArr srcArr;  // Ascending.
  ebs_FloatArr dstArr;
};

// The same as an object that files hold; Self is the class derived from this
// one. Text may have the pairs as people write them, behind "anchor list:".
template <typename Self>
class vbs_TmplAngleMap : public ebs_TmplRecord<Self>, public vbs_AnglePairs {
 public:
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("src arr = ", selfA.srcArr);
    visitA("dst arr = ", selfA.dstArr);
  }

  esm_InStream& read(esm_InStream& inA) override {
    ebs_Object::read(inA);
    const int32 version =
        ebs_version(inA, Self::staticClassId(), Self::kRecord);
    if (inA.isText() && inA.accept("anchor list:")) {
      readPairs(inA);
    } else {
      forFields(*this, ebs_FieldReader{inA, version});
    }
    requirePairs(inA);
    return inA;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_ANGLEMAP_H_
