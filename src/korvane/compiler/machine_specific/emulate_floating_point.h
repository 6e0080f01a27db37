#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_

#include <cstdint>
#include <map>
#include <queue>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/base_translation.h"
#include "util/task/status.h"

namespace korvane::translation {

// A number with a point in two registers: mantissa * 2^(exponent - 141). The
// mantissa has 14 bits behind its first one, and the sign. Zero is (0, 0); see
// base::SoftwareFloat.
struct FloatPair {
  // That of products, so that the sum of two still has 16 bits. Numbers that
  // grow from round to round stay large.
  static constexpr int32_t kLargestExponent = 10000;

  Operand* exponent = nullptr;
  Operand* mantissa = nullptr;
  int32_t max_exponent = kLargestExponent;  // Of what blocks carry, too.
};

// Computes with floats on processors that only have integers. Floats come from
// constants and i2f, and go to f2i, comparisons and dumps. There is no
// infinity: results that are too large are wrong.
//
// A value is a float if somebody reads it as one, maybe behind blocks. These
// carry 0 where it hasn't become one yet, and where nobody reads a float.
class EmulateFloatingPoint final : public FallibleTranslation {
 public:
  using FallibleTranslation::FallibleTranslation;

  // Whether there is anything to do.
  bool NeedsEmulation() const;
  // An error if the program asks for what isn't known here.
  util::Status TryTranslate() override;

 private:
  // What one end of a block takes in place of a float.
  struct CarriedFloat {
    Instruction* boundary;
    const Operand* value;
    FloatPair pair;
  };

  void Rewrite(Instruction* instruction);
  void RewriteDump(Instruction* dump);
  void RewriteArithmetic(Instruction* instruction);
  void Refuse(const char* fault, const Instruction& instruction,
              const char* remedy);

  FloatPair GetPair(const Operand* value, const Instruction* reader);
  void SetPair(Instruction* instruction, const FloatPair& pair);
  // At both ends of a block, beside the value at this place.
  void CarryPair(const Instruction& boundary, int place);
  void Fill(const CarriedFloat& carried);
  // Their instructions are gone.
  void ReplaceCarriedFloats();

  std::map<int32_t, FloatPair> pairs_;  // By the ids of floats.
  std::queue<CarriedFloat> carried_;
  util::Status status_ = util::OkStatus();
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_
