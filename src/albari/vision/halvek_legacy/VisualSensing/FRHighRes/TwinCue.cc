/*
 * Writes twin cues as templates and compares them part by part. A template has its size in bytes,
 * the class number, both parts and a check word. exportSize() and exportArr() have to agree on
 * this layout, since the size goes into the first word and decides whether the array has room.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kHeaderWords = 2;

int32 exportSizeOf(const ebs_ObjectRef& cueRefA) {
  return cueRefA.ptr ? cueRefA.object<evc_Cue>().exportSize() : 1;
}

int32 exportTo(uint32* arrA, int32 arrSizeA, const ebs_ObjectRef& cueRefA) {
  if (cueRefA.ptr) return cueRefA.object<evc_Cue>().exportArr(arrA, arrSizeA);
  arrA[0] = 0;
  return 1;
}

}  // namespace

int32 vfh_TwinCue::exportSize() const {
  // The last 1 is the check word. Without any cues this gives 2 + 1 + 1 + 1 = 5 words.
  return kHeaderWords + exportSizeOf(cue1Ref) + exportSizeOf(cue2Ref) + 1;
}

int32 vfh_TwinCue::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 size = exportSize();
  // Comes before the first write, so that an array that is too small stays untouched.
  evc_requireRoom(size, arrSizeA, staticClassId(),
                  "arrSizeA < exportArrSize()");
  arrA[0] = static_cast<uint32>(size) * 4;
  arrA[1] = staticClassId().number;
  int32 next = kHeaderWords;
  next += exportTo(arrA + next, arrSizeA - next, cue1Ref);
  next += exportTo(arrA + next, arrSizeA - next, cue2Ref);
  // A sum plus its complement is 0xFFFFFFFF, which is what all words of an intact template add up
  // to.
  arrA[next] = ~evc_wordSum(arrA, next);
  return size;
}

float vfh_TwinCue::sim(const evc_Cue& cueA) const {
  constexpr const char* kSignature =
      "float vfh_TwinCue::sim( const evc_Cue& cueA ) const";
  const auto* const cue = ebs_cast<vfh_TwinCue>(cueA);
  if (cue == nullptr) {
    throw ert_Error("%s:\ncueA (%s) must be %s", kSignature,
                    cueA.classId().name, staticClassId().name);
  }
  const float sim1 = cue1(kSignature).sim(cue->cue1(kSignature));
  // The cue on the left decides: without a second part there, the first parts are enough, but if
  // it has one, cueA needs one as well.
  if (cue2() == nullptr) return sim1;
  if (cue->cue2() == nullptr) {
    throw ert_Error("%s:\ncue2 of cueA is empty", kSignature);
  }
  return (sim1 + cue2()->sim(*cue->cue2())) * 0.5f;
}

const evc_Cue& vfh_TwinCue::cue1(const char* signatureA) const {
  if (cue1Ref.ptr) return cue1Ref.object<evc_Cue>();
  throw ert_Error("%s:\ncue1 of either vfh_TwinCue is empty", signatureA);
}

const evc_Cue* vfh_TwinCue::cue2() const {
  return cue2Ref.ptr ? &cue2Ref.object<evc_Cue>() : nullptr;
}

FACE_NAMESPACE_END
