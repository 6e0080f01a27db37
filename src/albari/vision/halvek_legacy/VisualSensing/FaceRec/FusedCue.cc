/*
 * Compares cues that are made of several parts, and writes such cues as flat arrays of words. An
 * array has a header of five words followed by the parts back to back, which PartReader walks
 * through again. The relator compares part i of both cues with relator i, from objects or straight
 * from arrays, and both ways end in join, which makes one number of the part similarities. Parts,
 * relators and weights therefore have to be in the same order.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedCue.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Settings.h"

FACE_NAMESPACE_BEGIN

namespace {

// The words of a template.
enum Word { kLength, kClass, kUnused, kPartCount, kCheck, kParts };

// What follows in a template. Of each part, only the length has been looked at.
class PartReader {
 public:
  // The word count covers the header too, so an array of 12 words leaves 7 for the parts.
  PartReader(const uint32* arrA)
      : nextE(arrA + kParts), leftE(evc_wordCount(arrA) - kParts) {}

  // Checks the length a part claims before handing it out. With 7 words left, a part of 4 is
  // accepted and leaves 3, and a following part of 4 throws. A length of 0 is refused too, as is
  // asking for a part when no words are left.
  const uint32* next(const char* signatureA) {
    const int32 size = leftE > 0 ? evc_wordCount(nextE) : 0;
    if (size < 1 || size > leftE) {
      throw ert_Error("%s:\nCorrupt cue data", signatureA);
    }
    leftE -= size;
    // Gives the start of this part while moving on to the next one.
    return std::exchange(nextE, nextE + size);
  }

 private:
  const uint32* nextE;
  int32 leftE;
};

}  // namespace

// Counts words, not bytes: parts of 10 and 20 words need 5 + 10 + 20 = 35.
int32 vfr_FusedCue::exportSize() const {
  int32 words = kParts;
  for (int32 i = 0; i < parts.size(); ++i) {
    words += parts.elementAs<evc_Cue>(i).exportSize();
  }
  return words;
}

int32 vfr_FusedCue::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 words = exportSize();
  // Tested before anything is written, so too small an array is left unchanged.
  if (words > arrSizeA) {
    throw ert_Error(
        "%s:\ninsufficient external cue-memory allocated\n%i bytes "
        "required\n%i bytes allocated\n",
        "int32 vfr_FusedCue::exportArr( uint32* arrA, int32 arrSizeA ) const",
        4 * words, 4 * arrSizeA);
  }
  // Clears the unused word, and the check word, which must be 0 while the sum is taken.
  std::fill_n(arrA, words, 0);
  arrA[kLength] = static_cast<uint32>(words) * 4;
  arrA[kClass] = staticClassId().number;
  arrA[kPartCount] = static_cast<uint32>(parts.size());
  int32 position = kParts;
  for (int32 i = 0; i < parts.size(); ++i) {
    const auto& part = parts.elementAs<evc_Cue>(i);
    // The part gets only the room that is left after the words before it.
    part.exportArr(arrA + position, arrSizeA - position);
    position += part.exportSize();
  }
  // Has to come last, because the sum covers the header and all parts.
  arrA[kCheck] = ~evc_wordSum(arrA, words);
  return words;
}

float vfr_FusedCue::sim(const evc_Cue& cueA) const {
  const auto* const cue = ebs_cast<vfr_FusedCue>(cueA);
  if (cue == nullptr) {
    throw ert_Error("%s:\n cueA (%s) is not %s",
                    "float vfr_FusedCue::sim( const evc_Cue& cueA ) const",
                    cueA.classId().name, staticClassId().name);
  }
  // Parts without a partner are ignored: with 2 and 3 parts, the first 2 count. Similarities 0.6
  // and 0.8 give 0.7, without weights.
  const int32 count = std::min(parts.size(), cue->parts.size());
  float sum = 0;
  for (int32 i = 0; i < count; ++i) {
    sum += parts.elementAs<evc_Cue>(i).sim(cue->parts.elementAs<evc_Cue>(i));
  }
  return count > 0 ? sum / static_cast<float>(count) : 0;
}

esm_InStream& vfr_FusedRelator::read(esm_InStream& inA) {
  evc_Relator::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFields(*this, reader);
  // Only version 102 has these further lines. They are read in file order to bring the stream past
  // them, and their values are dropped.
  if (reader.version != 102) return inA;
  float threshold = 0;
  for (const char* const label : {"sim thr =", "max sim thr =", "fuse thr ="}) {
    reader(label, threshold);
  }
  int32 cap = 0;
  for (const char* const label :
       {"create clusters pairs cap =", "assign clusters pairs cap =",
        "compare clusters pairs cap ="}) {
    reader(label, cap);
  }
  vfr_SimNorm norm = vfr_SIM_NORM_MAX;
  reader("compare clusters norm =", norm);
  reader("compare to cluster norm =", norm);
  return inA;
}

void vfr_FusedRelator::free() {
  relators.free();
  // Goes together with the relators, since the comparison of arrays needs at least as many
  // relators as weights.
  weights.clear();
}

float vfr_FusedRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  return join(simsOfParts(
      cue1A, cue2A,
      "float vfr_FusedRelator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A "
      ") const"));
}

float vfr_FusedRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                            const uint32* arr2A, int32 arr2SizeA) const {
  constexpr const char* kSignature =
      "virtual float vfr_FusedRelator::sim( const uint32* arr1A, int32 "
      "arr1SizeA, const uint32* arr2A, int32 arr2SizeA ) const";
  constexpr ert_Require require{kSignature};
  const auto isWhole = [](const uint32* arr, int32 size) {
    return evc_wordCount(arr) >= kParts && evc_wordCount(arr) <= size;
  };
  // The order matters: the sizes are tested before the length word is used, and isWhole makes sure
  // that all five header words are there before class and part count are read.
  require(arr1SizeA >= 2 && arr2SizeA >= 2, "Incorrect cue formet");
  require(isWhole(arr1A, arr1SizeA) && isWhole(arr2A, arr2SizeA),
          "Corrupt cue data");
  require(arr1A[kClass] == vfr_FusedCue::staticClassId().number &&
              arr2A[kClass] == arr1A[kClass],
          "Cue relates to different object");
  // Stricter than the comparison of cue objects, which cuts to the shortest list: here the part
  // counts and the number of weights must agree. Surplus relators are allowed and stay unused.
  require(arr1A[kPartCount] == arr2A[kPartCount],
          "Number of fused cues differ");
  require(arr1A[kPartCount] == static_cast<uint32>(weights.size()),
          "Improper amount of weights");
  require(relators.size() >= weights.size(), "Improper amount of relators");

  ebs_FloatArr sims;
  sims.size(weights.size(), false);
  PartReader parts1(arr1A);
  PartReader parts2(arr2A);
  for (int32 i = 0; i < sims.size(); ++i) {
    // Both readers advance together, so the relator gets the same part of each cue even where
    // their lengths differ.
    const uint32* const part1 = parts1.next(kSignature);
    const uint32* const part2 = parts2.next(kSignature);
    sims[i] = relators.elementAs<evc_Relator>(i).sim(
        part1, evc_wordCount(part1), part2, evc_wordCount(part2));
  }
  return join(sims);
}

void vfr_FusedRelator::vec(const evc_Cue& cue1A, const evc_Cue& cue2A,
                           ets_FloatVec& vecA) const {
  // Gives one weighted number per part. Neither the scalar map nor the skipping of negative
  // similarities in join applies here.
  vecA = weighted(simsOfParts(cue1A, cue2A,
                              "float vfr_FusedRelator::vec( const evc_Cue& "
                              "cue1A, const evc_Cue& cue2A, "
                              "ets_FloatVec& vecA ) const"));
}

ebs_FloatArr vfr_FusedRelator::simsOfParts(const evc_Cue& cue1A,
                                           const evc_Cue& cue2A,
                                           const char* signatureA) const {
  const auto* const cue1 = ebs_cast<vfr_FusedCue>(cue1A);
  const auto* const cue2 = ebs_cast<vfr_FusedCue>(cue2A);
  if (cue1 == nullptr || cue2 == nullptr) {
    throw ert_Error("%s:\nCannot compare %s with %s", signatureA,
                    cue1A.classId().name, cue2A.classId().name);
  }
  ebs_FloatArr sims;
  // The shortest of the four lists decides, which also keeps weights[i] within range in weighted
  // and join. With 3 relators, 2 weights and 3 parts each, 2 are compared.
  sims.size(std::min({relators.size(), weights.size(), cue1->parts.size(),
                      cue2->parts.size()}),
            false);
  for (int32 i = 0; i < sims.size(); ++i) {
    sims[i] = relators.elementAs<evc_Relator>(i).sim(
        cue1->parts.elementAs<evc_Cue>(i), cue2->parts.elementAs<evc_Cue>(i));
  }
  return sims;
}

ets_FloatVec vfr_FusedRelator::weighted(const ebs_FloatArr& simsA) const {
  ets_FloatVec vec(simsA);
  for (int32 i = 0; i < vec.size(); ++i) vec[i] *= weights[i];
  return vec;
}

float vfr_FusedRelator::join(const ebs_FloatArr& simsA) const {
  // The map gets all weighted similarities, negative ones included, and its result is not divided
  // by the weights.
  if (scalarMap.ptr) {
    return scalarMap.object<ets_ScalarMap>().map(weighted(simsA));
  }
  float sum = 0;
  float weightSum = 0;
  for (int32 i = 0; i < simsA.size(); ++i) {
    // A negative similarity drops out along with its weight, so it does not pull the mean down.
    // Weights 1 and 3 with 0.8 and 0.4 give 2 / 4 = 0.5, but with 0.8 and -1 they give 0.8.
    if (simsA[i] < 0) continue;
    sum += weights[i] * simsA[i];
    weightSum += weights[i];
  }
  // Also covers the case where every part was skipped or there were none.
  return weightSum > 0 ? sum / weightSum : 0;
}

FACE_NAMESPACE_END
