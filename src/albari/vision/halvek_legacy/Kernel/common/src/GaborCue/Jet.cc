/*
 * Compares jets, and stores them. Similarity is a sum of products of magnitudes; where phases are
 * used, too, Displacement first estimates the shift between two jets and then weighs each product
 * by how well the phases agree after that shift. The cue classes check classes and sizes, and hand
 * plain component pointers to the functions that calculate. Whole jets are compared without
 * scaling, so normalize them first if results have to be comparable, while the range methods
 * divide by the lengths of the range themselves.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Jet.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CreateTrafo.h"

FACE_NAMESPACE_BEGIN

namespace {

// Phases count 65536 steps to a full turn, so 16384 steps are pi / 2.
constexpr double kRadiansPerStep = M_PI / 32768;

void scaleBy(float& componentA, float factorA) { componentA *= factorA; }
void scaleBy(ebs_AbsPhase& componentA, float factorA) {
  componentA.abs *= factorA;
}

// Estimates how far apart two jets are. A shift by d turns the phase of each
// wavelet by k * d, but phases are only known up to full turns. So the estimate
// begins with the long waves, and tells the turns of the shorter ones.
class Displacement {
 public:
  Displacement(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A,
               const egc_GaborParam& paramA)
      : jet1(jet1A), jet2(jet2A), param(paramA) {}

  // Solves the least-squares problem after each level, for all components up to
  // there.
  void estimate(int32 startA, int32 endA) {
    // Runs backwards because the long waves come last. With levels of 4 and a range from 0 to 8,
    // it adds 7 to 4, solves, then adds 3 to 0 and solves again. The test for startA also covers a
    // level that the range cuts.
    for (int32 i = endA - 1; i >= startA; --i) {
      add(i);
      if (i == startA || param.endsLevel(i - 1)) solve();
    }
  }

  // The cosine of what phases still differ is taken as 1 - x * x / 2.
  float sim(int32 startA, int32 endA) const {
    float sum = 0;
    for (int32 i = startA; i < endA; ++i) {
      // The parabola falls below the cosine for large rests: half a turn gives about -3.9 instead
      // of -1, so a bad match costs more.
      const double rest = restOf(i);
      sum = static_cast<float>(sum + weight(i) * (1 - rest * rest / 2));
    }
    return sum;
  }

  ets_Float2DVec vec() const { return {x, -y}; }

 private:
  float weight(int32 i) const { return jet1[i].abs * jet2[i].abs; }
  float expected(int32 i) const { return param.k(i).x * x + param.k(i).y * y; }
  // In radians, within half a turn.
  double restOf(int32 i) const {
    const ebs_Phase rest =
        jet1[i].phase - jet2[i].phase - ebs_Phase::fromRadians(expected(i));
    return rest.steps * kRadiansPerStep;
  }

  void add(int32 i) {
    const ets_Float2DVec& k = param.k(i);
    const double w = weight(i);
    // Puts back the turns that the phases lost. If the estimate so far expects 7 radians and the
    // phases differ by 0.5, the rest is 0.5 - 7 + 2 * pi = -0.217, and the angle becomes 6.783,
    // which is 0.5 plus one turn.
    const double angle = expected(i) + restOf(i);
    xx += w * k.x * k.x;
    yy += w * k.y * k.y;
    xy += w * k.x * k.y;
    xAngle += w * k.x * angle;
    yAngle += w * k.y * angle;
  }

  void solve() {
    // The equations are xx * x + xy * y = xAngle and xy * x + yy * y = yAngle. For weights of 1, k
    // = (1, 0) and (0, 1), and angles of 0.3 and 0.2, det is 1 and the result is (0.3, 0.2).
    const double det = xx * yy - xy * xy;
    // Waves of a single direction tell nothing about the other one.
    if (!(det > 1e-9 * xx * yy)) return;
    x = static_cast<float>((yy * xAngle - xy * yAngle) / det);
    y = static_cast<float>((xx * yAngle - xy * xAngle) / det);
  }

  const ebs_AbsPhase* const jet1;
  const ebs_AbsPhase* const jet2;
  const egc_GaborParam& param;
  // The estimate so far, which restOf() needs for the next level. If solve() returns early, it
  // stays at what the longer waves gave, or at 0.
  float x = 0;
  float y = 0;  // Upwards.
  double xx = 0, yy = 0, xy = 0, xAngle = 0, yAngle = 0;
};

// Of jets as if they had length 1.
float normalized(float productA, const ebs_AbsPhase* jet1A,
                 const ebs_AbsPhase* jet2A, int32 sizeA) {
  // For lengths 3 and 4 this is sqrt(9 * 16) = 12, so a product of 6 gives 0.5. A jet of zeros
  // gives 0 instead of a division by zero.
  const float norms = std::sqrt(egc_absProduct(jet1A, jet1A, sizeA) *
                                egc_absProduct(jet2A, jet2A, sizeA));
  return norms > 0 ? productA / norms : 0;
}

void requireRange(const egc_APhCue& cueA, int32 startA, int32 sizeA) {
  // Subtracts sizeA rather than adding it to startA, which could overflow. Of 16 components, 8
  // from 8 on are fine and 8 from 9 on are not.
  if (startA >= 0 && sizeA >= 0 && startA <= cueA.size() - sizeA) return;
  throw ert_RangeError("egc_APhCue: no %i components from %i on, but %i", sizeA,
                       startA, cueA.size());
}

}  // namespace

template <typename Component>
void egc_normalize(Component* jetA, int32 sizeA) {
  const float length = std::sqrt(egc_absProduct(jetA, jetA, sizeA));
  if (!(length > 0)) return;
  for (int32 i = 0; i < sizeA; ++i) scaleBy(jetA[i], 1 / length);
}

template void egc_normalize(float*, int32);
template void egc_normalize(ebs_AbsPhase*, int32);

template <typename Self, typename Arr>
esm_OutStream& egc_TmplJet<Self, Arr>::write(esm_OutStream& outA) const {
  evc_Cue::write(outA);
  if (!outA.isText()) {
    outA << gaborParam << size();
    for (const Component& component : components) outA << component;
    return outA;
  }
  outA << "gabor param ref = " << gaborParam << "\nsize = " << size() << "\n";
  for (const Component& component : components) outA << component << " ";
  return outA << "\n";
}

template <typename Self, typename Arr>
esm_InStream& egc_TmplJet<Self, Arr>::read(esm_InStream& inA) {
  egc_GaborParam param;
  evc_Cue::read(inA);
  ebs_readField(inA, "gabor param ref =", param);
  if (inA.isText()) inA.expect("size =");
  const int32 count = inA.readCount(ebs_minElementSize<Component>);
  gaborParam = param;
  components.size(count, false);
  for (Component& component : components) inA >> component;
  return inA;
}

template <typename Self, typename Arr>
ebs_ObjectPtr egc_TmplJet<Self, Arr>::createTrafo(int32 precisionA) const {
  return egc_createTrafo(Self::staticClassId(), gaborParam, precisionA);
}

template <typename Self, typename Arr>
void egc_TmplJet<Self, Arr>::init(const egc_GaborParam& gaborParamA) {
  gaborParam = gaborParamA;
  components.size(gaborParam.size(), false);
  components.fill(Component());
}

template class egc_TmplJet<egc_APhCue, ebs_AbsPhaseArr>;
template class egc_TmplJet<egc_AbsCue, ebs_FloatArr>;

ebs_Object& egc_APhCue::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egc_APhCue>(objectA);
}

float egc_APhCue::sim(const evc_Cue& cueA) const {
  constexpr const char* kSignature =
      "float egc_APhCue::sim( const evc_Cue& cueA ) const";
  const uint32 number = cueA.classId().number;
  // egc_AbsCue::sim() handles this pair itself and does not call back. Class numbers are compared
  // exactly, so a derived class is refused.
  if (number == egc_AbsCue::staticClassId().number) return cueA.sim(*this);
  if (number != egc_APhCue::staticClassId().number) {
    throw ert_Error("%s: cannot compare %s to %s", kSignature, classId().name,
                    cueA.classId().name);
  }
  const auto& cue = static_cast<const egc_APhCue&>(cueA);
  egc_requireSize(size(), cue.size(), kSignature);
  return egc_absProduct(components.data, cue.components.data, size());
}

float egc_APhCue::disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const {
  constexpr const char* kSignature =
      "float egc_APhCue::disp( const evc_Cue& cueA, ets_Float2DVec& vecA ) "
      "const";
  const auto& cue = ebs_convert<egc_APhCue>(cueA, kSignature);
  egc_requireSize(size(), cue.size(), kSignature);
  // read() takes the number of components as stored, which need not be that of the wavelets, but
  // each component needs its wave vector here.
  egc_requireSize(size(), gaborParam.size(), kSignature);
  return egc_phaseDisp(components.data, cue.components.data, gaborParam, vecA);
}

float egc_APhCue::rangeSim(const egc_APhCue& cueA, int32 startA,
                           int32 sizeA) const {
  requireRange(*this, startA, sizeA);
  requireRange(cueA, startA, sizeA);
  // Shifted pointers will do here since magnitudes need no wavelets; rangeDisp() has to pass whole
  // jets, whose indices also pick the wave vectors.
  const ebs_AbsPhase* const jet1 = components.data + startA;
  const ebs_AbsPhase* const jet2 = cueA.components.data + startA;
  return normalized(egc_absProduct(jet1, jet2, sizeA), jet1, jet2, sizeA);
}

float egc_APhCue::rangeDisp(const egc_APhCue& cueA, int32 startA, int32 sizeA,
                            ets_Float2DVec& vecA) const {
  requireRange(*this, startA, sizeA);
  requireRange(cueA, startA, sizeA);
  egc_requireSize(size(), gaborParam.size(), "egc_APhCue::rangeDisp()");
  return egc_phaseDispRange(components.data, cueA.components.data, gaborParam,
                            startA, sizeA, vecA);
}

ebs_Object& egc_AbsCue::operator=(const ebs_Object& objectA) {
  if (const auto* const cue = ebs_cast<egc_APhCue>(objectA)) {
    gaborParam = cue->gaborParam;
    components = cue->components;
    return *this;
  }
  return *this = ebs_convert<egc_AbsCue>(objectA);
}

float egc_AbsCue::sim(const evc_Cue& cueA) const {
  const uint32 number = cueA.classId().number;
  const bool isAbs = number == egc_AbsCue::staticClassId().number;
  const auto product = [&](const auto& cueWithAbsA) {
    const int32 otherSize = cueWithAbsA.size();
    // Another egc_AbsCue may be longer, and its surplus is ignored: 16 components compare to 24,
    // but 24 to 16 raises. An egc_APhCue must have the same size.
    if (isAbs ? otherSize < size() : otherSize != size()) {
      throw ert_Error(
          "float egc_AbsCue::sim( const evc_APhCue& cueA ) const: *this (%i) "
          "and cueA (%i) differ in size",
          size(), otherSize);
    }
    return egc_absProduct(components.data, cueWithAbsA.components.data, size());
  };
  if (isAbs) {
    return product(static_cast<const egc_AbsCue&>(cueA));
  }
  if (number == egc_APhCue::staticClassId().number) {
    return product(static_cast<const egc_APhCue&>(cueA));
  }
  throw ert_Error(
      "float egc_AbsCue::sim( const evc_Cue& cueA ) const: cannot compare %s "
      "to %s",
      classId().name, cueA.classId().name);
}

float egc_phaseDisp(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A,
                    const egc_GaborParam& gaborParamA, ets_Float2DVec& vecA) {
  vecA = {};
  // A shift has two unknowns, so one wavelet cannot tell it; similarity and vector are then 0.
  if (gaborParamA.size() < 2) return 0;
  Displacement displacement(jet1A, jet2A, gaborParamA);
  displacement.estimate(0, gaborParamA.size());
  vecA = displacement.vec();
  return displacement.sim(0, gaborParamA.size());
}

float egc_phaseDispRange(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A,
                         const egc_GaborParam& gaborParamA, int32 startA,
                         int32 sizeA, ets_Float2DVec& vecA) {
  vecA = {};
  if (sizeA < 2) return 0;
  Displacement displacement(jet1A, jet2A, gaborParamA);
  displacement.estimate(startA, startA + sizeA);
  vecA = displacement.vec();
  // The sum covers only the range, so the lengths have to do the same.
  return normalized(displacement.sim(startA, startA + sizeA), jet1A + startA,
                    jet2A + startA, sizeA);
}

void egc_requireSize(int32 size1A, int32 size2A, const char* signatureA) {
  if (size1A == size2A) return;
  throw ert_Error("%s: jets of %i and %i components differ in size", signatureA,
                  size1A, size2A);
}

void egc_checkSize(const esm_InStream& inA, int64 sizeA, int64 expectedA) {
  if (sizeA == expectedA) return;
  inA.raiseParseError("%lld components do not fit wavelets for %lld", sizeA,
                      expectedA);
}

void egc_checkJets(const esm_InStream& inA, int64 sizeA, int32 jetsA,
                   const egc_GaborParam& gaborParamA) {
  egc_checkSize(inA, sizeA, int64{jetsA} * gaborParamA.size());
  // Without wavelets the check above lets any count pass: 5 jets of 0 wavelets need 0 components.
  // Such a count is refused here, and so is a negative one, while 0 jets are fine.
  if (jetsA == 0 || (jetsA > 0 && gaborParamA.size() > 0)) return;
  inA.raiseParseError("%i jets of %i wavelets", jetsA, gaborParamA.size());
}

FACE_NAMESPACE_END
