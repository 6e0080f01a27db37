#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PHASE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PHASE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// An angle in 65536 steps for the full circle, so that sums and differences
// wrap around by themselves. Text "0.5PI " for a quarter turn.
class ebs_Phase {
 public:
  ebs_Phase() = default;
  explicit ebs_Phase(int16 stepsA) : steps(stepsA) {}
  // Of the direction (x, y), by table: off by up to a step. (0, 0) gives 0.
  ebs_Phase(float xA, float yA);
  static ebs_Phase fromRadians(double radiansA);

  // By table, too: the cosine of 0 is 1.0000188.
  float sin() const;
  float cos() const;

  ebs_Phase& operator+=(ebs_Phase phaseA);
  ebs_Phase& operator-=(ebs_Phase phaseA);
  bool operator==(ebs_Phase phaseA) const { return steps == phaseA.steps; }
  bool operator!=(ebs_Phase phaseA) const { return steps != phaseA.steps; }

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  int16 steps = 0;
};

inline ebs_Phase operator+(ebs_Phase aA, ebs_Phase bA) { return aA += bA; }
inline ebs_Phase operator-(ebs_Phase aA, ebs_Phase bA) { return aA -= bA; }

class ebs_AbsPhase;

// Text "( 3 + i4 )".
class ebs_Complex {
 public:
  ebs_Complex() = default;
  ebs_Complex(float reA, float imA) : re(reA), im(imA) {}
  explicit ebs_Complex(const ebs_AbsPhase& absPhaseA);

  float abs() const;

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  float re = 0;
  float im = 0;
};

// A complex number as magnitude and angle. Text "2 exp( 0.5PI i ) ".
class ebs_AbsPhase {
 public:
  ebs_AbsPhase() = default;
  ebs_AbsPhase(float absA, ebs_Phase phaseA) : abs(absA), phase(phaseA) {}
  explicit ebs_AbsPhase(const ebs_Complex& complexA);

  // A negative factor turns it half around.
  ebs_AbsPhase& operator*=(float factorA);

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  float abs = 0;
  ebs_Phase phase;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PHASE_H_
