/*
 * Converts between directions, angles in 16-bit steps and complex numbers, with lookup tables in
 * place of most trigonometry. direction() reduces a vector to a ratio from 0 to 1, looks up its
 * arctangent and moves the result to the right eighth of the circle. sin() and cos() split the
 * steps into one of 512 cells and an offset from its middle, then follow the slope there. The
 * conversions of ebs_Complex and ebs_AbsPhase build on these, so they share the small table
 * errors.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Phase.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr double kPi = 3.14159265358979323846;
constexpr int32 kHalfTurn = 32768;
constexpr int32 kQuarterTurn = kHalfTurn / 2;
constexpr int32 kCells = 512;
// 65536 steps over 512 cells make 128 steps for each.
constexpr int32 kStepsPerCell = 2 * kHalfTurn / kCells;

struct Tables {
  Tables() {
    for (int32 i = 0; i < kCells; ++i) {
      const double angle = (i + 0.5) * 2 * kPi / kCells;
      sines[i] = static_cast<float>(std::sin(angle));
      cosines[i] = static_cast<float>(std::cos(angle));
    }
    // The upper end is included because equal coordinates give the ratio 1 and thus the index
    // 16384. Its entry is 8192, an eighth of a turn.
    for (int32 i = 0; i <= kQuarterTurn; ++i) {
      const double angle = std::atan(static_cast<double>(i) / kQuarterTurn);
      arctangents[i] =
          static_cast<int16>(std::floor(0.5 + angle * kHalfTurn / kPi));
    }
  }

  // At the middle of each cell.
  float sines[kCells];
  float cosines[kCells];
  // From 0 to an eighth of a turn.
  int16 arctangents[kQuarterTurn + 1];
};

const Tables& tables() {
  // Filled on the first call; the language makes this happen once, even if several threads arrive
  // together.
  static const Tables tables;
  return tables;
}

// The angle of a direction that rises by smallerA over largerA, both positive.
int32 arctangent(float smallerA, float largerA) {
  // Callers must put the smaller magnitude on top, or the index leaves the table. Two negative
  // values also work, as their signs cancel.
  const float ratio = smallerA / largerA;
  return tables().arctangents[ebs_roundToInt32(ratio * kQuarterTurn)];
}

int32 direction(float xA, float yA) {
  if (xA >= 0 && yA >= 0) {
    if (xA > yA) return arctangent(yA, xA);
    // Above the diagonal the ratio is inverted and the angle counted back from a quarter turn: (1,
    // 1) gives 16384 - 8192. yA is 0 here only for (0, 0), which would divide zero by zero.
    return yA == 0 ? 0 : kQuarterTurn - arctangent(xA, yA);
  }
  if (xA >= 0) {
    if (-yA < xA) return -arctangent(-yA, xA);
    return arctangent(xA, -yA) - kQuarterTurn;
  }
  if (yA >= 0) {
    if (-xA > yA) return kHalfTurn - arctangent(yA, -xA);
    return kQuarterTurn + arctangent(-xA, yA);
  }
  // Both are negative, so xA < yA means that x has the larger magnitude. (-2, -1) gives 4836 +
  // 32768 = 37604, which the constructor's cast to int16 wraps to -27932.
  if (xA < yA) return arctangent(yA, xA) + kHalfTurn;
  return -kQuarterTurn - arctangent(xA, yA);
}

// The value at the middle of a cell, moved along its slope.
float interpolate(float valueA, float slopeA, int32 stepsA) {
  // The offset is turned into radians, because the slopes are derivatives by radians: the cosine
  // for a sine, the negative sine for a cosine.
  return static_cast<float>(valueA + slopeA * stepsA * (kPi / kHalfTurn));
}

int32 cellOf(int16 stepsA) {
  // As unsigned, negative angles get the cells of the second half circle: -16384 becomes 49152 and
  // cell 384.
  return static_cast<uint16>(stepsA) / kStepsPerCell;
}

int32 stepsFromMiddle(int16 stepsA) {
  // From -64 to 63. Angle 0 lies 64 steps before the middle of cell 0, which is why its cosine
  // comes out slightly above 1.
  return static_cast<uint16>(stepsA) % kStepsPerCell - kStepsPerCell / 2;
}

}  // namespace

ebs_Phase::ebs_Phase(float xA, float yA)
    : steps(static_cast<int16>(direction(xA, yA))) {}

ebs_Phase ebs_Phase::fromRadians(double radiansA) {
  return ebs_Phase(ebs_toInt16(radiansA * (kHalfTurn / kPi)));
}

float ebs_Phase::sin() const {
  const int32 cell = cellOf(steps);
  return interpolate(tables().sines[cell], tables().cosines[cell],
                     stepsFromMiddle(steps));
}

float ebs_Phase::cos() const {
  const int32 cell = cellOf(steps);
  return interpolate(tables().cosines[cell], -tables().sines[cell],
                     stepsFromMiddle(steps));
}

ebs_Phase& ebs_Phase::operator+=(ebs_Phase phaseA) {
  // The sum is formed in int and wraps in the cast: 30000 + 10000 gives -25536.
  steps = static_cast<int16>(steps + phaseA.steps);
  return *this;
}

ebs_Phase& ebs_Phase::operator-=(ebs_Phase phaseA) {
  steps = static_cast<int16>(steps - phaseA.steps);
  return *this;
}

esm_OutStream& ebs_Phase::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << steps;
  return outA << static_cast<double>(steps) / kHalfTurn << "PI ";
}

esm_InStream& ebs_Phase::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> steps;
  float halfTurns;
  inA >> halfTurns;
  inA.expect("PI");
  steps = ebs_toInt16(halfTurns * kHalfTurn);
  return inA;
}

ebs_Complex::ebs_Complex(const ebs_AbsPhase& absPhaseA)
    : re(absPhaseA.abs * absPhaseA.phase.cos()),
      im(absPhaseA.abs * absPhaseA.phase.sin()) {}

float ebs_Complex::abs() const {
  // Squared as doubles, since the squares of large floats would overflow a float.
  const double square =
      static_cast<double>(re) * re + static_cast<double>(im) * im;
  return static_cast<float>(std::sqrt(square));
}

esm_OutStream& ebs_Complex::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << re << im;
  return outA << "( " << re << " + i" << im << " )";
}

esm_InStream& ebs_Complex::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> re >> im;
  inA.expect("(");
  inA >> re;
  inA.expect("+ i");
  inA >> im;
  inA.expect(")");
  return inA;
}

ebs_AbsPhase::ebs_AbsPhase(const ebs_Complex& complexA)
    : abs(complexA.abs()), phase(complexA.re, complexA.im) {}

ebs_AbsPhase& ebs_AbsPhase::operator*=(float factorA) {
  abs *= std::abs(factorA);
  // Half a turn is the same in both directions, but only -32768 fits into int16.
  if (factorA < 0) phase += ebs_Phase(static_cast<int16>(-kHalfTurn));
  return *this;
}

esm_OutStream& ebs_AbsPhase::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << abs << phase;
  return outA << abs << " exp( " << phase << "i ) ";
}

esm_InStream& ebs_AbsPhase::read(esm_InStream& inA) {
  // The magnitude comes first in both forms; only the words around the phase belong to text.
  inA >> abs;
  if (inA.isText()) inA.expect("exp( ");
  inA >> phase;
  if (inA.isText()) inA.expect("i )");
  return inA;
}

FACE_NAMESPACE_END
