/*
 * Compares two sets of jets in whole numbers and returns the mean of their similarities, jet by
 * jet. Both forms of sim() descend through collections with bestOf(), bring what they find there
 * into compact form and end in compare(). That calls prepare() for the waves and then absSim() or
 * dispSim() for each pair of jets. The const methods write to cues1E, cues2E and wavesE, so calls
 * on the same relator must not overlap.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CompactCueArrRelator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/DispRelator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

// This file is compiled so that integers wrap around: with sums from templates
// that nobody has checked, too.

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kArrSignature =
    "float egc_APhCompactCueArrRelator::sim( const uint32* arr1A, int32 "
    "arr1SizeA, const uint32* arr2A, int32 arr2SizeA ) const";

// Compares exact numbers, whereas takes() also accepts derived classes.
bool isJets(uint32 classNumberA) {
  return classNumberA == egc_APhCompactCueArr::staticClassId().number ||
         classNumberA == egc_APhReducedCueArr::staticClassId().number;
}

bool takes(const ebs_ClassId& classIdA) {
  return classIdA.isDerivedFrom(egc_APhCompactCueArr::staticClassId()) ||
         classIdA.isDerivedFrom(egc_APhReducedCueArr::staticClassId());
}

// The cue as compact jets, which may be put into scratchA. Null if it is
// something else.
const egc_APhCompactCueArr* toCompact(const evc_Cue& cueA,
                                      egc_APhCompactCueArr& scratchA) {
  // Reduced jets are unpacked into scratchA and stay valid until it is next written. Compact jets
  // are used where they are, without a copy.
  if (ebs_cast<egc_APhReducedCueArr>(cueA) != nullptr) {
    scratchA.copy(cueA);
    return &scratchA;
  }
  return ebs_cast<egc_APhCompactCueArr>(cueA);
}

// simA( cue ) for the best cue of a collection, at least 0.
template <typename Sim>
float bestOf(const evc_Cue& cueA, const char* nameA, const char* endA,
             const Sim& simA) {
  const auto* const coll = ebs_cast<evc_CueCollection>(cueA);
  if (coll == nullptr) {
    throw ert_Error(
        "float egc_APhCompactCueArrRelator::sim( const evc_Cue& cue1A, const "
        "evc_Cue& cue2A ) const:\n%s '%s' is incompatible with "
        "relator%s\nPossibly caused by invalid combination of modules.",
        nameA, cueA.classId().name, endA);
  }
  // An empty collection gives 0. As simA leads back to sim(), collections may be nested.
  float best = 0;
  for (int32 i = 0; i < coll->size(); ++i) {
    best = std::max(best, simA(coll->cue(i)));
  }
  return best;
}

// The same for the template of an array.
template <typename Sim>
float bestOf(const uint32* arrA, int32 arrSizeA, const Sim& simA) {
  if (arrA[1] != evc_CueArr::staticClassId().number) {
    throw ert_Error(
        "%s:\nCannot handle object %s\n", kArrSignature,
        ebs_isClassId(arrA[1]) ? ebs_classId(arrA[1]).name : "ebs_NoClass");
  }
  if (evc_wordCount(arrA) > arrSizeA) {
    throw ert_Error("%s:\nBuffer too small\n", kArrSignature);
  }
  float best = 0;
  // The function hands back the length of each element in words, which for jets is word 0 itself.
  evc_forTemplates(arrA, arrSizeA, kArrSignature,
                   [&](const uint32* cueA, int32 sizeA) {
                     best = std::max(best, simA(cueA, sizeA));
                     // Jets count words.
                     return isJets(cueA[1]) ? static_cast<int32>(cueA[0])
                                            : evc_wordCount(cueA);
                   });
  return best;
}

}  // namespace

ebs_Object& egc_APhCompactCueArrRelator::operator=(const ebs_Object& objectA) {
  const auto* const relator = ebs_cast<egc_DispCueArrThrRelator>(objectA);
  if (relator == nullptr) return ebs_TmplRecord::operator=(objectA);
  // Only the threshold is taken over; useDispSim stays as it is.
  threshold = relator->threshold;
  return *this;
}

bool egc_APhCompactCueArrRelator::isCue1Class(
    const ebs_ClassId& classIdA) const {
  return takes(classIdA);
}

bool egc_APhCompactCueArrRelator::isCue2Class(
    const ebs_ClassId& classIdA) const {
  return takes(classIdA);
}

float egc_APhCompactCueArrRelator::sim(const evc_Cue& cue1A,
                                       const evc_Cue& cue2A) const {
  // The first cue is resolved before the second, so collections of 3 and 2 sets lead to 6
  // comparisons, of which the best counts.
  const auto* const cues1 = toCompact(cue1A, cues1E);
  if (cues1 == nullptr) {
    return bestOf(cue1A, "cue1A", ".",
                  [&](const evc_Cue& cueA) { return sim(cueA, cue2A); });
  }
  const auto* const cues2 = toCompact(cue2A, cues2E);
  if (cues2 == nullptr) {
    return bestOf(cue2A, "cue2A", "",
                  [&](const evc_Cue& cueA) { return sim(cue1A, cueA); });
  }
  return compare(*cues1, *cues2);
}

float egc_APhCompactCueArrRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                                       const uint32* arr2A,
                                       int32 arr2SizeA) const {
  // Word 1, the class number, decides how each template is treated, so two words must be there
  // before it is read.
  if (arr1SizeA < 2 || arr2SizeA < 2) {
    throw ert_Error("%s:\nBuffer too small\n", kArrSignature);
  }
  if (!isJets(arr1A[1])) {
    return bestOf(arr1A, arr1SizeA, [&](const uint32* cueA, int32 sizeA) {
      return sim(cueA, sizeA, arr2A, arr2SizeA);
    });
  }
  if (!isJets(arr2A[1])) {
    return bestOf(arr2A, arr2SizeA, [&](const uint32* cueA, int32 sizeA) {
      return sim(arr1A, arr1SizeA, cueA, sizeA);
    });
  }
  // Unpacks reduced templates, too, and checks the contents before they are compared.
  cues1E.importArr(arr1A, arr1SizeA);
  cues2E.importArr(arr2A, arr2SizeA);
  return compare(cues1E, cues2E);
}

float egc_APhCompactCueArrRelator::compare(
    const egc_APhCompactCueArr& cues1A,
    const egc_APhCompactCueArr& cues2A) const {
  const int32 cues = cues1A.size();
  if (cues != cues2A.size() || !cues1A.ladder().matches(cues2A.ladder())) {
    throw ert_Error(
        "float egc_APhCompactCueArrRelator::sim( const evc_Cue& cue1A, const "
        "evc_Cue& cue2A ) const:\ncues don't match");
  }
  const int64 numbers = 2 * cues1A.ladder().size();
  // Templates may claim countless jets of no components.
  if (cues == 0 || numbers == 0) return 0;
  prepare(cues1A.ladder());
  float sum = 0;
  for (int32 i = 0; i < cues; ++i) {
    const int16* const jet1 = cues1A.data().data + i * numbers;
    const int16* const jet2 = cues2A.data().data + i * numbers;
    const int32 product = useDispSim ? dispSim(jet1, jet2) : absSim(jet1, jet2);
    // Equal jets of length 1 give about 1 << 22 from either method, so four times that over 1 <<
    // 24 is 1.
    const float sim = static_cast<float>(4 * product) / (1 << 24);
    // A jet below the threshold adds nothing but still counts in the mean: 0.9 and 0.2 with a
    // threshold of 0.5 give 0.45.
    if (sim >= threshold) sum += sim;
  }
  return sum / static_cast<float>(cues);
}

void egc_APhCompactCueArrRelator::prepare(const egc_Ladder& ladderA) const {
  // The waves are kept from call to call and computed anew only for another ladder. The size test
  // also catches a relator that has none yet.
  if (wavesE.x.size() == ladderA.size() && wavesE.ladder.matches(ladderA)) {
    return;
  }
  egc_GaborParam param;
  param.init(ladderA.levels, ladderA.directions, ladderA.maximum,
             ladderA.factor, ladderA.sigma, 1);
  wavesE.x.size(param.size(), false);
  wavesE.y.size(param.size(), false);
  for (int32 i = 0; i < param.size(); ++i) {
    // 12 bits of fraction: 1.5 becomes 6144, and an int16 has room for values below 8.
    wavesE.x[i] = ebs_toInt16(param.k(i).x * 4096);
    wavesE.y[i] = ebs_toInt16(param.k(i).y * 4096);
  }
  wavesE.ladder = ladderA;
}

int32 egc_APhCompactCueArrRelator::absSim(const int16* jet1A,
                                          const int16* jet2A) const {
  int32 sum = 0;
  for (int32 i = 0; i < wavesE.x.size(); ++i)
    sum += jet1A[2 * i] * jet2A[2 * i];
  // Magnitudes of 1 are 1 << 14, so their products sum up to 1 << 28 and leave here as 1 << 22.
  // Adding 32 rounds.
  return (sum + 32) >> 6;
}

// What egc_phaseDisp() does, in steps of 1/1024 pixel. The constants are 2 * pi
// and its inverse.
int32 egc_APhCompactCueArrRelator::dispSim(const int16* jet1A,
                                           const int16* jet2A) const {
  const int32 count = wavesE.x.size();
  // One wave cannot settle two coordinates.
  if (count < 2) return 0;
  int32 dx = 0;
  int32 dy = 0;  // Downwards.
  // The phase turn that the current displacement causes, with 1 << 22 for a radian: 1024 steps for
  // a pixel times 4096 for the wave.
  const auto expected = [&](int32 i) {
    return dx * wavesE.x[i] - dy * wavesE.y[i];
  };
  // The phase difference left after the expected turn, in steps of 1/65536 of a circle. 163 / 1024
  // is about 1 / (2 * pi), so a radian, 65536 after the shift by 6, becomes 10432 steps. The cast
  // to int16 wraps the result to within half a circle.
  const auto rest = [&](int32 i, int32 expectedA) {
    return static_cast<int16>(jet1A[2 * i + 1] - jet2A[2 * i + 1] -
                              (((expectedA >> 6) * 163) >> 10));
  };
  int32 xx = 0, yy = 0, xy = 0, xAngle = 0, yAngle = 0;
  // Begins with the last level, which has the longest waves if the factor is below 1. Each
  // estimate tells the next level which whole turns to add to its phases. The sums run on over the
  // levels and are not reset.
  for (int32 level = wavesE.ladder.levels; level >= 1; --level) {
    const int32 begin = (level - 1) * wavesE.ladder.directions;
    for (int32 i = begin + wavesE.ladder.directions - 1; i >= begin; --i) {
      const int32 x = wavesE.x[i];
      const int32 y = -wavesE.y[i];
      const int32 turn = expected(i);
      // 3217 / 512 is about 2 * pi. Adding the expected turn again gives the full phase
      // difference, with 4096 for a radian.
      const int32 angle = (((rest(i, turn) * 3217) >> 9) + (turn >> 6)) >> 4;
      const int32 weight = (jet1A[2 * i] * jet2A[2 * i] + 8192) >> 14;
      const int32 weightX = (weight * x) >> 14;
      const int32 weightY = (weight * y) >> 14;
      xx += (weightX * x) >> 2;
      yy += (y * weightY) >> 2;
      xy += (weightX * y) >> 2;
      xAngle += (weightX * angle) >> 2;
      yAngle += (angle * weightY) >> 2;
    }
    // The sums grow as more levels enter, and so does the shift: 8 at level 5, 9 at level 3, 10 at
    // level 1. This holds the products below in range.
    const int32 shift = std::max(10 - (level >> 1), 0);
    const int32 a = xx >> shift;
    const int32 e = yy >> shift;
    const int32 f = xy >> shift;
    const int32 b = yAngle >> shift;
    const int32 c = xAngle >> shift;
    const int32 det = (a * e - f * f) >> 6;
    // No unique solution, and no division by zero: the estimate of the levels before is kept.
    if (det == 0) continue;
    const int32 inverse = (1 << 30) / det;
    // Solves the two linear equations by Cramer's rule. The shifts by 6, 10 and 16 together with 1
    // << 30 leave a factor of 1024, the steps of a pixel.
    dy = (((b * a - c * f) >> 10) * inverse) >> 16;
    dx = (((c * e - b * f) >> 10) * inverse) >> 16;
  }
  int32 sum = 0;
  for (int32 i = 0; i < count; ++i) {
    const int32 angle = (rest(i, expected(i)) * 3217) >> 13;
    // The first two terms of the cosine's series, with 8192 for 1. An angle of half a radian,
    // 2048, gives 7168, or 0.875. Near half a circle the value falls well below -1.
    const int32 cosine = ((1 << 24) - ((angle * angle) >> 1)) >> 11;
    // For magnitudes of 1 at angle 0, 4096 * 8192 >> 3 is 1 << 22, the scale of absSim().
    sum += (((jet1A[2 * i] * jet2A[2 * i]) >> 16) * cosine + 4) >> 3;
  }
  return sum;
}

FACE_NAMESPACE_END
