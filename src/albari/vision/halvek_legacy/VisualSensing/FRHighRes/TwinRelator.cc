#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinRelator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinCue.h"

namespace {

const vfh_TwinCue& twins(const evc_Cue& cueA, const char* nameA,
                         const char* signatureA) {
  const auto* const cue = ebs_cast<vfh_TwinCue>(cueA);
  if (cue != nullptr) return *cue;
  throw ert_Error("%s:\n%s (%s) must be vfh_TwinCue", signatureA, nameA,
                  cueA.classId().name);
}

float compare(const ebs_ObjectRef& relatorRefA, const evc_Cue& cue1A,
              const evc_Cue& cue2A) {
  return relatorRefA.ptr ? relatorRefA.object<evc_Relator>().sim(cue1A, cue2A)
                         : cue1A.sim(cue2A);
}

// Part of a template, with the words that are left there.
struct Words {
  // Without the template that it begins with. Raises if that is longer.
  Words next(const char* signatureA) const {
    const int32 taken = size > 0 ? evc_wordCount(data) : 0;
    if (taken < 1 || taken >= size) {
      throw ert_Error("%s:\ninconsistent cue data", signatureA);
    }
    return {data + taken, size - taken};
  }

  const uint32* data;
  int32 size;
};

float compare(const ebs_ObjectRef& relatorRefA, const Words& words1A,
              const Words& words2A) {
  return relatorRefA.object<evc_Relator>().sim(words1A.data, words1A.size,
                                               words2A.data, words2A.size);
}

}  // namespace

float vfh_TwinRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  constexpr const char* kSignature =
      "float vfh_TwinRelator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A "
      ") const";
  const vfh_TwinCue& twins1 = twins(cue1A, "cue1A", kSignature);
  const vfh_TwinCue& twins2 = twins(cue2A, "cue2A", kSignature);
  const float sim1 =
      compare(relator1Ref, twins1.cue1(kSignature), twins2.cue1(kSignature));
  return band.map(sim1, [&]() -> std::optional<float> {
    if (!twins1.cue2() || !twins2.cue2()) return {};
    return compare(relator2Ref, *twins1.cue2(), *twins2.cue2());
  });
}

float vfh_TwinRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                           const uint32* arr2A, int32 arr2SizeA) const {
  constexpr const char* kSignature =
      "float vfh_TwinRelator::sim( const uint32* arr1A, int32 arr1SizeA, const "
      "uint32* arr2A, int32 arr2SizeA ) const";
  const auto require = [](bool holdsA, const char* faultA) {
    if (!holdsA) throw ert_Error("%s:\n%s", kSignature, faultA);
  };
  require(arr1SizeA >= 2 && arr2SizeA >= 2, "inconsistent cue data");
  require(arr1A[1] == vfh_TwinCue::staticClassId().number,
          "cues have incorrect class id");
  require(arr2A[1] == arr1A[1], "cues have different class ids");
  require(arr1SizeA >= 3 && arr2SizeA >= 3, "inconsistent cue data");
  require(arr1A[2] != 0 && arr2A[2] != 0, "cue1 of either twin cue is empty");
  require(relator1Ref.object(), "no relator 1 assigned");
  require(relator2Ref.object(), "no relator 2 assigned");
  const Words first1{arr1A + 2, arr1SizeA - 2};
  const Words first2{arr2A + 2, arr2SizeA - 2};
  return band.map(compare(relator1Ref, first1, first2),
                  [&]() -> std::optional<float> {
                    const Words second1 = first1.next(kSignature);
                    const Words second2 = first2.next(kSignature);
                    if (second1.data[0] == 0 || second2.data[0] == 0) return {};
                    return compare(relator2Ref, second1, second2);
                  });
}

float vfh_TwinCue1Relator::sim(const evc_Cue& cue1A,
                               const evc_Cue& cue2A) const {
  constexpr const char* kSignature =
      "float vfh_TwinCue1Relator::sim( const evc_Cue& cue1A, const evc_Cue& "
      "cue2A ) const";
  const vfh_TwinCue& twins1 = twins(cue1A, "cue1A", kSignature);
  const vfh_TwinCue& twins2 = twins(cue2A, "cue2A", kSignature);
  return compare(relatorRef, twins1.cue1(kSignature), twins2.cue1(kSignature));
}

float vfh_TwinCue2Relator::sim(const evc_Cue& cue1A,
                               const evc_Cue& cue2A) const {
  constexpr const char* kSignature =
      "float vfh_TwinCue2Relator::sim( const evc_Cue& cue1A, const evc_Cue& "
      "cue2A ) const";
  const vfh_TwinCue& twins1 = twins(cue1A, "cue1A", kSignature);
  const vfh_TwinCue& twins2 = twins(cue2A, "cue2A", kSignature);
  if (!twins1.cue2() || !twins2.cue2()) return -1;
  return compare(relatorRef, *twins1.cue2(), *twins2.cue2());
}
