#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueInfo.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

void requireEqual(int32 sizeA, int32 otherSizeA, const char* signatureA) {
  if (sizeA != otherSizeA) throw ert_Error("%s:\nsize mismatch", signatureA);
}

}  // namespace

evc_CueInfoArr::evc_CueInfoArr(const ebs_ObjectCollection& cueArrA,
                               const ebs_IntArr& idArrA) {
  size(cueArrA.size(), false);
  convertCuePtrFrom(cueArrA);
  convertInClusterIdFrom(idArrA);
}

esm_OutStream& evc_CueInfoArr::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, staticClassId(), 100, true);
  if (!outA.isText()) {
    outA << size();
    for (const evc_CueInfo& info : *this) outA << info;
    return outA;
  }
  outA << "{\n";
  outA.indent();
  outA << "size = " << size() << "\n";
  for (const evc_CueInfo& info : *this) outA << info << "\n";
  outA.unindent();
  return outA << "}\n";
}

esm_InStream& evc_CueInfoArr::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, staticClassId(), 100, true);
  const bool isText = inA.isText();
  if (isText) {
    inA.expect("{");
    inA.expect("size");
    inA.expect("=");
  }
  clear();
  size(inA.readCount(ebs_minElementSize<evc_CueInfo>), false);
  for (evc_CueInfo& info : *this) inA >> info;
  if (isText) inA.expect("}");
  return inA;
}

void evc_CueInfoArr::convertCuePtrFrom(const ebs_ObjectCollection& cueArrA) {
  requireEqual(size(), cueArrA.size(),
               "void evc_CueInfoArr::convertCuePtrFrom( const "
               "ebs_ObjectCollection& cueArrA )");
  for (int32 i = 0; i < size(); ++i) {
    (*this)[i].cue = &cueArrA.elementAs<evc_Cue>(i);
  }
}

void evc_CueInfoArr::convertInClusterIdFrom(const ebs_IntArr& idArrA) {
  requireEqual(size(), idArrA.size(),
               "void evc_CueInfoArr::convertInClusterIdFrom( const ebs_IntArr& "
               "idArrA )");
  for (int32 i = 0; i < size(); ++i) {
    (*this)[i].inClusterId = int64{idArrA[i]} + 1;
  }
}

void evc_CueInfoArr::convertOutClusterIdTo(ebs_IntArr& idArrA) const {
  requireEqual(size(), idArrA.size(),
               "void evc_CueInfoArr::convertOutClusterIdTo( ebs_IntArr& idArrA "
               ") const");
  for (int32 i = 0; i < size(); ++i) {
    idArrA[i] = static_cast<int32>((*this)[i].outClusterId - 1);
  }
}

int32 evc_CueInfoArr::assignedCount() const {
  return static_cast<int32>(
      std::count_if(begin(), end(), [](const evc_CueInfo& infoA) {
        return infoA.inClusterId == 0 && infoA.outClusterId != 0;
      }));
}

FACE_NAMESPACE_END
