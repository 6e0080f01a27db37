#include "korvane/compiler/testing/instruction_pairs.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <set>
#include <utility>

#include "absl/strings/str_cat.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/interpreted_arithmetic.h"
#include "korvane/compiler/testing/random_stage.h"

namespace korvane {
namespace {

constexpr size_t kPairsPerProgram = 8;

struct Word {
  Opcode opcode;
  ElementType type;
};

// What people write for numbers.
bool IsArithmetic(Opcode opcode) {
  constexpr uint32_t kOthers = META_SIDE_EFFECTS | META_MEMORY_ACCESS |
                               META_SHIFT_NETWORK | META_FLOATING_POINT |
                               META_DECLARATION | META_SCALAR | META_WIDE;
  if ((OpcodeAttributes(opcode) & kOthers) != 0 ||
      LeastOperands(opcode).outputs != 1 || opcode == OPCODE_f2i) {
    return false;
  }
  const size_t count = LeastOperands(opcode).inputs;
  std::string inputs = "t0";
  for (size_t i = 1; i < count; ++i) inputs += ", t0";
  const std::unique_ptr<Program> program =
      ReadCode(absl::StrCat(OpcodeName(opcode), " t1 <- ", inputs, ";"));
  return InterpretArithmetic(*program->instructions().front(),
                             std::vector<int64_t>(count, 1))
      .has_value();
}

std::vector<Word> FindWords() {
  std::vector<Word> words;
  for (int32_t i = OPCODE_add; i < OPCODE_unknown; ++i) {
    const auto opcode = static_cast<Opcode>(i);
    if (!IsArithmetic(opcode)) continue;
    for (const int width : {8, 16, 32}) {
      if (width != 16 && HasTrait(opcode, TRAIT_DEPENDS_ON_WIDTH)) continue;
      words.push_back({opcode, {width, false}});
      words.push_back({opcode, {width, true}});
    }
  }
  return words;
}

void Write(const Word& word, const std::string& result,
           const std::string& number, RandomStage* stage) {
  const size_t count = LeastOperands(word.opcode).inputs;
  std::string inputs = number;
  if (word.opcode == OPCODE_sel) {
    stage->Add("slt p0 <- x, 20");
    inputs = "p0, " + number;
  }
  for (size_t i = word.opcode == OPCODE_sel ? 2 : 1; i < count; ++i) {
    const bool shifts = word.opcode == OPCODE_shl || word.opcode == OPCODE_shr;
    absl::StrAppend(&inputs, ", ",
                    shifts ? stage->AnyShift(word.type.width)
                           : stage->AnyLimit(word.type.width));
  }
  stage->Add(OpcodeName(word.opcode), word.type.modifiers(), " ", result,
             " <- ", inputs);
}

}  // namespace

std::vector<std::string> MakeInstructionPairs(std::mt19937* random) {
  const std::vector<Word> words = FindWords();
  std::vector<std::pair<Word, Word>> pairs;
  for (const Word& writer : words) {
    for (const Word& reader : words) pairs.emplace_back(writer, reader);
  }
  std::shuffle(pairs.begin(), pairs.end(), *random);
  std::vector<std::string> programs;
  for (size_t first = 0; first < pairs.size(); first += kPairsPerProgram) {
    const std::set<std::string> without;
    RandomStage stage(random, without, "");
    const size_t end = std::min(first + kPairsPerProgram, pairs.size());
    for (size_t i = first; i < end; ++i) {
      const ElementType type = {stage.Pick({8, 16, 32}), stage.Chance(2)};
      stage.Add("input", type.modifiers(), " t0 <- __in", type.width,
                type.is_signed ? "s" : "", "[x][y][0]");
      Write(pairs[i].first, "t1", "t0", &stage);
      Write(pairs[i].second, "t2", "t1", &stage);
      stage.Add("output.b32 __out", i - first, "[x][y][0] <- t2");
    }
    programs.push_back(
        absl::StrCat("[pairs]\n!visa\n", stage.code(), "terminate;\n"));
  }
  return programs;
}

}  // namespace korvane
