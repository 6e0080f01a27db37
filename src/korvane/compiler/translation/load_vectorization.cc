/*
 * Joins loads of single words into loads of two, where both words of a pair with an even address
 * are read. Translate() first infers alignments, which tell whether an address is even or odd.
 * Then it collects the loads by pair and by what else they must share, and finally lets Merge()
 * replace the pairs of which both words are wanted. No load changes before all are collected.
 */
#include "korvane/compiler/translation/load_vectorization.h"

#include <algorithm>
#include <map>
#include <optional>
#include <tuple>
#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

constexpr int32_t kWords = 2;
// The input of vldu with its stride.
constexpr int kVlduStride = 1;

struct Load {
  Instruction* instruction;
  int word;  // 0 or 1.
};

// The loads of one pair of words.
struct Pair {
  // Null if the address is a constant.
  Operand* base;
  int64_t offset;  // Of its first word.
  std::vector<Load> loads;
};

// No base and no block are keys as well, so they need a number of their own.
int32_t IdOf(const Operand* operand) {
  return operand == nullptr ? -1 : operand->id();
}

// What loads must have in common besides the address. Stores come between those
// with different numbers.
auto KindOf(const Instruction& load, int store_count) {
  // What vldu chooses from, and what each load waits for.
  std::vector<int32_t> inputs;
  // The address is left out, as it is compared apart from this. So is the stride of vldu, which
  // Merge() checks.
  for (size_t i = load.Opcode() == OPCODE_vldu ? kVlduStride + 1 : 1;
       i < load.Inputs().size(); ++i) {
    inputs.push_back(load.Inputs()[i]->id());
  }
  // The block is part of the key, so a pair is never taken from two blocks, of which perhaps only
  // one runs.
  return std::make_tuple(
      load.block_head() == nullptr ? -1 : load.block_head()->id(),
      load.Opcode(), load.width(), load.is_signed(), store_count, inputs);
}

// How far a word at this offset is behind one with an even address. Nothing if
// that is not known.
std::optional<int> WordInPair(const Program& program,
                              const OffsetOperand& address) {
  // Without a base this stands for 0, and the offset alone decides.
  Alignment alignment(0, 0);
  if (address.base != nullptr) {
    alignment = program.inferred_values().GetAlignment(address.base);
    // An odd factor would let the base be even at one time and odd at another.
    if (alignment.factor % kWords != 0) return {};
  }
  // Rounds towards minus infinity, as offsets can be negative: -1 is word 1 of the pair that
  // begins at -2.
  return static_cast<int>(base::remainder_round_minus_inf(
      alignment.offset + address.offset, kWords));
}

void Merge(const Pair& pair) {
  // The loads are in program order. The new one takes the place of the first, so its outputs are
  // there before any of the old values is used.
  Instruction* const first = pair.loads.front().instruction;
  Program* const program = first->program();
  const bool selects = first->Opcode() == OPCODE_vldu;
  std::vector<Operand*> inputs = {
      CreateAddressCalculation(first, pair.base, /*scale=*/1, pair.offset)};
  if (selects) {
    // Two neighbouring words can only stand for two loads if the stride is 1. The stride and the
    // inputs to choose from are copied, but not the dependencies, which are moved below.
    CHECK(first->IsConstantInt(kVlduStride, 1)) << *first;
    inputs.insert(inputs.end(), first->Inputs().begin() + kVlduStride,
                  first->Inputs().begin() + first->GetNumDataInputs());
  }
  Instruction* const merged = Emitter(first).EmitInto(
      nullptr, selects ? OPCODE_vldu : OPCODE_ldw, inputs);
  // The first output is the word with the even address, so a word's number is also that of its
  // output.
  for (int i = 0; i < kWords; ++i) merged->AddOutput(CreateScalarTempOperand());
  if (pair.base != nullptr && program->has_block_gates()) {
    ImportForAllConsumers(pair.base);
  }
  bool is_read[kWords] = {};
  for (const auto& [load, word] : pair.loads) {
    // The new load has to wait for all that any old one waited for, and whatever waited for an old
    // one now waits for it.
    MoveDependencyInputs(load, merged);
    MoveDependencyOutputs(load, merged);
    // Blocks can change one of two equal values, and keep the other.
    Operand* const value = is_read[word] ? EmitMove(load, merged->Output(word),
                                                    CreateScalarTempOperand())
                                         : merged->Output(word);
    is_read[word] = true;
    ReplaceAllUses(load->Output(0), value);
    // Comes last, when nothing uses the output or the dependencies of the old load any more.
    RemoveInstruction(load, /*recursive=*/true);
  }
}

}  // namespace

void LoadVectorization::Translate() {
  RefineBounds(program_);
  InferAlignments(program_);
  int store_count = 0;
  using Kind = decltype(KindOf(*program_->FirstInstruction(), store_count));
  std::map<std::tuple<Kind, int32_t, int64_t>, Pair> pairs;
  for (Instruction* load : program_->instructions()) {
    // A load before a store and one behind it get different numbers and never meet, as the store
    // may change the word in between.
    if (IsStuFamily(load)) ++store_count;
    // Loads with several outputs are wide already.
    if ((load->Opcode() != OPCODE_ldu && load->Opcode() != OPCODE_vldu) ||
        load->GetNumDataOutputs() != 1) {
      continue;
    }
    const OffsetOperand address = DecomposeOffsetOperand(load->Input(0));
    const std::optional<int> word = WordInPair(*program_, address);
    if (!word) continue;
    // Both words get the offset of the first one. With an odd base, offset 3 is word 0 and offset
    // 4 is word 1, and both belong to the pair at offset 3.
    const int64_t offset = address.offset - *word;
    Pair& pair =
        pairs[{KindOf(*load, store_count), IdOf(address.base), offset}];
    pair.base = address.base;
    pair.offset = offset;
    pair.loads.push_back({load, *word});
  }
  for (const auto& [key, pair] : pairs) {
    const int first = pair.loads.front().word;
    // One load with the other word is enough. Several loads of the same word alone stay as they
    // are.
    if (std::any_of(pair.loads.begin(), pair.loads.end(),
                    [first](const Load& load) { return load.word != first; })) {
      Merge(pair);
    }
  }
}

}  // namespace korvane::translation
