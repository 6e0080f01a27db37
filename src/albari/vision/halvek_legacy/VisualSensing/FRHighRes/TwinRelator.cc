/*
 * Compares twin cues, either as objects or as templates, and one cue with many. The first parts
 * are compared first; their similarity goes to the band together with a function that yields the
 * second similarity, or nothing if there is none. The band makes the final value of both. Two
 * smaller relators compare just one of the parts, and can serve as the relators of
 * vfh_TwinArrRelator.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinRelator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SimNormer.h"

FACE_NAMESPACE_BEGIN

namespace {

const vfh_TwinCue& twins(const evc_Cue& cueA, const char* nameA,
                         const char* signatureA) {
  const auto* const cue = ebs_cast<vfh_TwinCue>(cueA);
  if (cue != nullptr) return *cue;
  throw ert_Error("%s:\n%s (%s) must be vfh_TwinCue", signatureA, nameA,
                  cueA.classId().name);
}

// Without a relator, the cue's own sim() decides.
float compare(const ebs_ObjectRef& relatorRefA, const evc_Cue& cue1A,
              const evc_Cue& cue2A) {
  return relatorRefA.ptr ? relatorRefA.object<evc_Relator>().sim(cue1A, cue2A)
                         : cue1A.sim(cue2A);
}

// Part of a template, with the words that are left there.
struct Words {
  // Without the template that it begins with. Raises if that is longer.
  Words next(const char* signatureA) const {
    // The word count is read from the template itself, so there has to be at least one word.
    const int32 taken = size > 0 ? evc_wordCount(data) : 0;
    // A count of 0 would not move on. A count equal to size is refused, too, because something has
    // to follow the first part; so the result has at least one word, and its data[0] can be read.
    if (taken < 1 || taken >= size) {
      throw ert_Error("%s:\ninconsistent cue data", signatureA);
    }
    return {data + taken, size - taken};
  }

  const uint32* data;
  int32 size;
};

// Has no fallback as the one for cues has, since bare words have no sim() of their own. Callers
// make sure that there is a relator.
float compare(const ebs_ObjectRef& relatorRefA, const Words& words1A,
              const Words& words2A) {
  return relatorRefA.object<evc_Relator>().sim(words1A.data, words1A.size,
                                               words2A.data, words2A.size);
}

void normalize(const ebs_ObjectRef& normerRefA, ebs_FloatArr& simArrA) {
  if (!normerRefA.ptr) return;
  normerRefA.object<vfs_SimNormer>().normalize(simArrA);
}

}  // namespace

float vfh_TwinRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  constexpr const char* kSignature =
      "float vfh_TwinRelator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A "
      ") const";
  const vfh_TwinCue& twins1 = twins(cue1A, "cue1A", kSignature);
  const vfh_TwinCue& twins2 = twins(cue2A, "cue2A", kSignature);
  const float sim1 =
      compare(relator1, twins1.cue1(kSignature), twins2.cue1(kSignature));
  // The second cues are compared inside the function, so that the band can do without this work
  // when the first similarity is enough. A missing second cue on either side yields no value
  // instead of an error.
  return band.map(sim1, [&]() -> std::optional<float> {
    if (!twins1.cue2() || !twins2.cue2()) return {};
    return compare(relator2, *twins1.cue2(), *twins2.cue2());
  });
}

float vfh_TwinRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                           const uint32* arr2A, int32 arr2SizeA) const {
  constexpr const char* kSignature =
      "float vfh_TwinRelator::sim( const uint32* arr1A, int32 arr1SizeA, const "
      "uint32* arr2A, int32 arr2SizeA ) const";
  constexpr ert_Require require{kSignature};
  // Two words are needed to read the class number in word 1, and three to read the start of the
  // first part in word 2. Therefore the size is checked twice, and a wrong class is reported
  // before a missing third word.
  require(arr1SizeA >= 2 && arr2SizeA >= 2, "inconsistent cue data");
  require(arr1A[1] == vfh_TwinCue::staticClassId().number,
          "cues have incorrect class id");
  // The first array is known to be a twin cue by now, so being equal is enough for the second one.
  require(arr2A[1] == arr1A[1], "cues have different class ids");
  require(arr1SizeA >= 3 && arr2SizeA >= 3, "inconsistent cue data");
  require(arr1A[2] != 0 && arr2A[2] != 0, "cue1 of either twin cue is empty");
  // Both relators are required up front, even if the band turns out not to need the second one.
  require(relator1.object(), "no relator 1 assigned");
  require(relator2.object(), "no relator 2 assigned");
  // Skips the size and the class number. The words that are left still include the second part and
  // the check word, so the size is an upper limit and not the length of the first part.
  const Words first1{arr1A + 2, arr1SizeA - 2};
  const Words first2{arr2A + 2, arr2SizeA - 2};
  return band.map(compare(relator1, first1, first2),
                  [&]() -> std::optional<float> {
                    const Words second1 = first1.next(kSignature);
                    const Words second2 = first2.next(kSignature);
                    // A missing part is exported as a single 0, while a template begins with its
                    // size, which is not 0.
                    if (second1.data[0] == 0 || second2.data[0] == 0) return {};
                    return compare(relator2, second1, second2);
                  });
}

void vfh_TwinArrRelator::sim(const evc_Cue& cueA,
                             const ebs_ObjectCollection& cueArrA,
                             ebs_FloatArr& simArrA) const {
  constexpr const char* kSignature =
      "void vfh_TwinArrRelator::sim( const evc_Cue& cueA, const "
      "ebs_ObjectCollection& cueArrA, ebs_FloatArr& simArrA ) const";
  const auto simWith = [&](const evc_Relator& relatorA, int32 indexA) {
    return relatorA.sim(cueA, cueArrA.elementAs<evc_Cue>(indexA));
  };
  // Has to come first, since the loops below run up to the size of simArrA.
  simArrA.size(cueArrA.size(), false);
  // A plain relator is asked once for each cue, an array relator once for all of them. A missing
  // relator1 ends in the error below.
  if (const auto* const relator = ebs_cast<evc_Relator>(relator1.ptr)) {
    for (int32 i = 0; i < simArrA.size(); ++i)
      simArrA[i] = simWith(*relator, i);
  } else if (const auto* const arrRelator =
                 ebs_cast<evc_ArrRelator>(relator1.ptr)) {
    arrRelator->sim(cueA, cueArrA, simArrA);
  } else {
    throw ert_Error(
        "%s:\n: rel1RefE must either be evc_Relator or evc_ArrRelator",
        kSignature);
  }
  // Before the band, so that its thresholds apply to normalized similarities.
  normalize(normer1, simArrA);
  // Checked even if cueArrA is empty. When this raises, simArrA already has the similarities of
  // the first relator.
  const auto& second = ebs_require<evc_Relator>(
      relator2.ptr, kSignature, ": rel2RefE must be evc_Relator");
  for (int32 i = 0; i < simArrA.size(); ++i) {
    simArrA[i] = band.map(simArrA[i], [&]() -> std::optional<float> {
      const float sim2 = simWith(second, i);
      // Less than 0 means no opinion, such as the -1 of vfh_TwinCue2Relator for a missing cue.
      // vfh_TwinRelator makes no such exception and hands negative values on to the band.
      if (sim2 >= 0) return sim2;
      return {};
    });
  }
  normalize(normer2, simArrA);
}

float vfh_TwinCue1Relator::sim(const evc_Cue& cue1A,
                               const evc_Cue& cue2A) const {
  constexpr const char* kSignature =
      "float vfh_TwinCue1Relator::sim( const evc_Cue& cue1A, const evc_Cue& "
      "cue2A ) const";
  const vfh_TwinCue& twins1 = twins(cue1A, "cue1A", kSignature);
  const vfh_TwinCue& twins2 = twins(cue2A, "cue2A", kSignature);
  return compare(relator, twins1.cue1(kSignature), twins2.cue1(kSignature));
}

float vfh_TwinCue2Relator::sim(const evc_Cue& cue1A,
                               const evc_Cue& cue2A) const {
  constexpr const char* kSignature =
      "float vfh_TwinCue2Relator::sim( const evc_Cue& cue1A, const evc_Cue& "
      "cue2A ) const";
  const vfh_TwinCue& twins1 = twins(cue1A, "cue1A", kSignature);
  const vfh_TwinCue& twins2 = twins(cue2A, "cue2A", kSignature);
  // Unlike a missing first cue, this is no error. vfh_TwinArrRelator takes the -1 as no answer and
  // lets the first similarity stand alone.
  if (!twins1.cue2() || !twins2.cue2()) return -1;
  return compare(relator, *twins1.cue2(), *twins2.cue2());
}

FACE_NAMESPACE_END
