#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_

#include <cstdint>
#include <map>
#include <set>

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
class EmulateFloatingPoint final : public FallibleTranslation {
 public:
  using FallibleTranslation::FallibleTranslation;

  // Whether there is anything to do.
  bool NeedsEmulation() const;
  // An error if the program asks for what isn't known here.
  util::Status TryTranslate() override;

 private:
  void FindUnreadValues();
  void Rewrite(Instruction* instruction);
  void RewriteUnpack(Instruction* unpack);
  void RewriteDump(Instruction* dump);
  void RewriteArithmetic(Instruction* instruction);
  void Refuse(const char* fault, const Instruction& instruction,
              const char* remedy);

  FloatPair GetPair(const Operand* value, const Instruction* reader);
  void SetPair(Instruction* instruction, const FloatPair& pair);

  std::map<int32_t, FloatPair> pairs_;  // By the ids of floats.
  // The ids of what blocks carry in a float's place, and nobody reads as one.
  std::set<int32_t> unread_;
  util::Status status_ = util::OkStatus();
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_
