/*
 * Holds a set of wavelets as parallel arrays, and for compact sets also the six numbers from which
 * init() computes them. size() and set() turn any set into a free one, which is compared and
 * stored by its arrays instead. The lengths of the wave vectors are kept beside them but never
 * written, so read() computes them anew. Skipping levels relies on these lengths and on the sorted
 * flag, not on the number of directions, and thus works for free sets too.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;
constexpr int64 kMaxWavelets = 512;  // Far more than anybody needs.

}  // namespace

// Reads the numbers of paramA and not its wavelets, so paramA must be compact: size() and set()
// leave old numbers behind. With more levels than paramA has, the ladder goes on by the same
// factor.
egc_GaborParam::egc_GaborParam(const egc_GaborParam& paramA, int32 levelsA) {
  init(levelsA, paramA.directionsE, paramA.maximumE, paramA.factorE,
       paramA.sigmaE, paramA.precisionE);
}

ebs_Object& egc_GaborParam::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egc_GaborParam>(objectA);
}

bool egc_GaborParam::operator==(const ebs_Object& objectA) const {
  return equals(objectA, true);
}

bool egc_GaborParam::equalExceptPrecision(const ebs_Object& objectA) const {
  return equals(objectA, false);
}

bool egc_GaborParam::equals(const ebs_Object& objectA,
                            bool withPrecisionA) const {
  const auto* const param = ebs_cast<egc_GaborParam>(objectA);
  // A compact and a free set differ even when their wavelets are the same.
  if (param == nullptr || param->compactE != compactE) return false;
  if (!compactE) {
    // The flag says nothing about an empty set: it is false after size(0), but true once such a
    // set is read from text.
    return (isSorted() == param->isSorted() || size() == 0) &&
           kArrE == param->kArrE && sigmaArrE == param->sigmaArrE &&
           (!withPrecisionA || precisionArrE == param->precisionArrE);
  }
  return levelsE == param->levelsE && directionsE == param->directionsE &&
         ebs_almostEqual(maximumE, param->maximumE) &&
         ebs_almostEqual(factorE, param->factorE) &&
         ebs_almostEqual(sigmaE, param->sigmaE) &&
         (!withPrecisionA || ebs_almostEqual(precisionE, param->precisionE));
}

esm_OutStream& egc_GaborParam::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, staticClassId(), kVersion, false);
  // Text tells by its labels what follows.
  if (!outA.isText()) outA << compactE << isSorted();
  const ebs_FieldWriter writer{outA};
  compactE ? forNumbers(*this, writer) : forWavelets(*this, writer);
  return outA;
}

esm_InStream& egc_GaborParam::read(esm_InStream& inA) {
  // Everything is read into a local set first, so a parse error leaves this one as it was.
  egc_GaborParam param;
  ebs_Object::read(inA);
  ebs_version(inA, staticClassId(), kVersion, false);
  if (inA.isText()) {
    param.compactE = !inA.lookAhead("k arr");
  } else {
    inA >> param.compactE >> param.sortedE;
  }
  const ebs_FieldReader reader{inA};
  if (param.compactE) {
    forNumbers(param, reader);
#ifdef FACE_NAMESPACE
    // Trackers were tuned with two levels, whatever their files say.
    if (!inA.isText()) param.levelsE = 2;
#endif
    // The file has only the numbers; init() makes the wavelets, and refuses too many before it
    // changes anything.
    init(param.levelsE, param.directionsE, param.maximumE, param.factorE,
         param.sigmaE, param.precisionE);
    return inA;
  }
  forWavelets(param, reader);
  // The accessors use one index for all arrays, so these must have the same length.
  if (param.sigmaArrE.size() != param.size() ||
      param.precisionArrE.size() != param.size()) {
    inA.raiseParseError("%i wave vectors with %i widths and %i precisions",
                        param.size(), param.sigmaArrE.size(),
                        param.precisionArrE.size());
  }
  param.kLengthArrE.size(param.size(), false);
  for (int32 i = 0; i < param.size(); ++i) {
    param.kLengthArrE[i] = static_cast<float>(param.kArrE[i].norm());
  }
  // Needs the lengths from the loop above. Binary files have set the flag already.
  if (inA.isText()) param.sortedE = param.frequencyNeverRises();
  *this = param;
  return inA;
}

void egc_GaborParam::free() {
  kArrE.free();
  kLengthArrE.free();
  sigmaArrE.free();
  precisionArrE.free();
}

void egc_GaborParam::init(int32 levelsA, int32 directionsA, double maximumA,
                          double factorA, double sigmaA, double precisionA) {
  // The product is taken in 64 bits, as 2000000000 levels of 8 directions overflow 32. Zero
  // directions count as one, or they would let any number of levels pass.
  if (levelsA < 0 || directionsA < 0 ||
      int64{levelsA} * std::max(directionsA, 1) > kMaxWavelets) {
    throw ert_RangeError(
        "void egc_GaborParam::init(): cannot make %i levels of %i directions",
        levelsA, directionsA);
  }
  const auto sigma = static_cast<float>(sigmaA);
  const auto precision = static_cast<float>(precisionA);
  size(levelsA * directionsA);
  // Without directions the set is empty, so the divisions by directionsA are never reached.
  for (int32 i = 0; i < size(); ++i) {
    // Directions run fastest. With 8 of them, a maximum of pi / 2 and a factor of 0.7071, wavelet
    // 10 is in level 1 at direction 2: length 1.11, angle pi / 4, and so k = (0.785, 0.785).
    const double length = maximumA * std::pow(factorA, i / directionsA);
    const double angle = i % directionsA * M_PI / directionsA;
    set(i,
        {static_cast<float>(length * std::cos(angle)),
         static_cast<float>(length * std::sin(angle))},
        sigma, precision);
  }
  // Must follow the loop, since size() and set() clear both flags.
  compactE = true;
  sortedE = factorA <= 1;
  levelsE = levelsA;
  directionsE = directionsA;
  maximumE = static_cast<float>(maximumA);
  factorE = static_cast<float>(factorA);
  sigmaE = sigma;
  precisionE = precision;
}

void egc_GaborParam::size(int32 sizeA) {
  kArrE.size(sizeA, false);
  kLengthArrE.size(sizeA, false);
  sigmaArrE.size(sizeA, false);
  precisionArrE.size(sizeA, false);
  compactE = sortedE = false;
}

void egc_GaborParam::set(int32 indexA, const ets_Float2DVec& kA, float sigmaA,
                         float precisionA) {
  kArrE[indexA] = kA;
  kLengthArrE[indexA] = static_cast<float>(kA.norm());
  sigmaArrE[indexA] = sigmaA;
  precisionArrE[indexA] = precisionA;
  // A single change may break the order, and looking through the whole set at each call would be
  // wasteful, so the set counts as unsorted.
  compactE = sortedE = false;
}

bool egc_GaborParam::frequencyNeverRises() const {
  for (int32 i = 1; i < size(); ++i) {
    // Directions of one level differ by rounding, so a rise of up to about 0.1 percent passes:
    // 0.9995 before 1 is fine, 0.5 before 1 is not. A length of 0 can't be a rise and must not be
    // a divisor.
    if (kLength(i) > 0 && kLength(i - 1) / kLength(i) < 0.999f) return false;
  }
  return true;
}

int32 egc_GaborParam::highLevelBeginIndex(int32 skipHighLevelsA) const {
  if (!isSorted()) {
    throw ert_Error(
        "int32 egc_GaborParam::highLevelBeginIndex( int32 skipHighLevelsA ) "
        "const: parameters are not sorted");
  }
  int32 index = 0;
  // The index still moves on after the wavelet that ends a level. With 3 levels of 4, skipping 1
  // stops behind wavelet 3 and gives 4. The last wavelet ends no level, so skipping 3 or more
  // gives size().
  for (int32 level = 0; level < skipHighLevelsA && index < size(); ++index) {
    if (endsLevel(index)) ++level;
  }
  return index;
}

int32 egc_GaborParam::lowLevelEndIndex(int32 skipLowLevelsA) const {
  if (!isSorted()) {
    throw ert_Error(
        "int32 egc_GaborParam::lowLevelEndIndex( int32 skipHighLevelsA ) "
        "const: parameter are not sorted");
  }
  int32 end = size();
  for (int32 level = 0; level < skipLowLevelsA && end > 0;) {
    --end;
    // Looks at the wavelet before the new end, which must exist. With 3 levels of 4, end falls
    // from 12 to 8, where wavelet 7 ends its level; skipping all 3 runs down to 0.
    if (end > 0 && endsLevel(end - 1)) ++level;
  }
  return end;
}

FACE_NAMESPACE_END
