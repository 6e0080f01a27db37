#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_INFOARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_INFOARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// What the arrays of records in this folder have in common as objects; Self is
// the class derived from this one.
template <typename Self, typename Info>
class vde_TmplInfoArr : public ebs_TmplRecord<Self>, public ert_TmplArr<Info> {
 public:
  esm_OutStream& write(esm_OutStream& outA) const override {
    ebs_TmplRecord<Self>::write(outA);
    if (!outA.isText()) {
      outA << this->size();
      for (const Info& info : *this) outA << info;
      return outA;
    }
    outA << "size = " << this->size() << "\n";
    for (const Info& info : *this) outA << info << "\n";
    return outA;
  }
  esm_InStream& read(esm_InStream& inA) override {
    ebs_TmplRecord<Self>::read(inA);
    if (inA.isText()) inA.expect("size =");
    ert_TmplArr<Info>::clear();
    this->size(inA.readCount(ebs_minElementSize<Info>), false);
    for (Info& info : *this) inA >> info;
    return inA;
  }
  void free() override { ert_TmplArr<Info>::clear(); }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_INFOARR_H_
