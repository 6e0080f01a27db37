/*
 * Records which registers must keep a fixed distance from each other and derives from this the
 * number that an operand has to take. AddConstraintsOf turns an instruction into lists of places
 * with offsets and files each list under the instructions it mentions. Find then walks from an
 * operand through the lists it stands in until a settled register fixes the number or the whole
 * group is known. Places are resolved to operands when a question is asked, so operands that were
 * replaced in the meantime count. Constraints have to be added before the questions that depend on
 * them.
 */
#include "korvane/compiler/translation/register_constraints.h"

#include <algorithm>
#include <numeric>
#include <unordered_set>

#include "base/check.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/sheet_generator_registers.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

constexpr int kStartioRegisters = 7;  // The inputs from here on.

// The first input of a startio that is data, behind its registers.
int FirstStartioData(const StencilProcessorDescription& processor) {
  return kStartioRegisters +
         SheetGeneratorRegisters(
             {processor.lbp_spanning_supported, processor.padding_supported})
             .NumWords();
}

}  // namespace

std::vector<std::pair<int, int>> GetTiedOperands(
    const Instruction* instruction,
    const StencilProcessorDescription& processor) {
  std::vector<std::pair<int, int>> tied;
  // Pairs outputs with inputs one by one until either side ends. For a vstpm with three outputs,
  // tie(0, 4) gives (0, 4), (1, 5) and (2, 6); without optional inputs it gives nothing.
  const auto tie = [&](int output, int input) {
    const int outputs = instruction->GetNumDataOutputs();
    const int inputs = instruction->GetNumDataInputs();
    for (; output < outputs && input < inputs; ++output, ++input) {
      tied.emplace_back(output, input);
    }
  };
  switch (instruction->Opcode()) {
    case OPCODE_stall:
      // Input 0 is the interlock, so the data starts one place later than among the outputs.
      tie(0, 1);
      break;
    // Where the mask leaves a lane out, it keeps what was there.
    case OPCODE_ldpm:
    case OPCODE_lddm:
    case OPCODE_vldpm:
    case OPCODE_vlddm:
      tie(0, 0);
      // Only the first output has an input to keep; the next inputs have other meanings. The
      // minimum stops resize from adding a pair of zeros where nothing was tied.
      tied.resize(std::min<size_t>(tied.size(), 1));
      break;
    case OPCODE_vstpm:
      tie(0, 4);
      break;
    case OPCODE_ldsheet:
      // Output 0 is the interlock. A load that ends with input 13 has no former value to keep and
      // stays untied.
      tie(1, 14);
      break;
    case OPCODE_rdnxyi:
      tie(0, 2);
      break;
    case OPCODE_startio:
      tie(1, FirstStartioData(processor));
      break;
    case OPCODE_makehalo:
      tie(0, 1);
      tied.resize(std::min<size_t>(tied.size(), 1));
      break;
    default:
      break;
  }
  return tied;
}

// --- Constraints

void RegisterConstraints::AddConstraintsOf(Instruction* instruction) {
  // The start adds the constraints for both ends of its block, so the end needs no case of its
  // own.
  if (instruction->IsBlockStart()) AddBlock(instruction);
  for (const auto& [output, input] : GetTiedOperands(instruction, processor_)) {
    Add({{instruction, true, output}, {instruction, false, input}});
  }
  switch (instruction->Opcode()) {
    case OPCODE_vstpm:
      AddVector(instruction, true, 0, instruction->ReadConstantInput(3));
      break;
    case OPCODE_vldpm:
    case OPCODE_vlddm:
      AddVector(instruction, false, 4, instruction->ReadConstantInput(3));
      break;
    case OPCODE_vldu:
      AddVector(instruction, false, 2, instruction->ReadConstantInput(1));
      break;
    case OPCODE_declvec:
      AddVector(instruction, false, 0, 1);
      break;
    case OPCODE_ldsheet:
      AddVector(instruction, true, 1, 1);
      break;
    case OPCODE_stsheet:
      AddVector(instruction, false, 14, 1);
      break;
    case OPCODE_startio:
      AddStartio(instruction);
      break;
    case OPCODE_FUSED:
      if (FusedHasNamedPredicateInput(instruction)) {
        AddPredicate(instruction, false, 0, 1);
      }
      break;
    case OPCODE_BUNDLED:
      break;  // Made of registers that have their numbers.
    default:
      // A predicate input stands before its data, at 0 and 1, while a predicate output stands
      // behind it, at 1 and 0.
      if (HasNamedPredicateInput(instruction)) {
        AddPredicate(instruction, false, 0, 1);
      }
      if (HasNamedPredicateOutput(instruction)) {
        AddPredicate(instruction, true, 1, 0);
      }
      break;
  }
}

// A value stays in one register from the start to the end, however often, if at
// all, the block runs. Without a name of its own in the block, the operands at
// both ends may be parts of one that was split.
void RegisterConstraints::AddBlock(Instruction* start) {
  Instruction* const end = GetBlockHandleTarget(start);
  // A loop's own operands are carried, too; the condition of an if is not.
  const int first =
      start->Opcode() == OPCODE_loop ? 1 : GetBlockImportIndex(start);
  // The same index names a value at all four places. In "if handle0, null, t4 <- null, sp0, t0"
  // with "endif null, null, t11 <- handle0, sp0, t8", index 2 ties t0, t4, t8 and t11. Constants
  // and nulls, such as the limits of a loop, drop out in Add.
  for (int i = first; i < start->GetNumDataInputs(); ++i) {
    Add({{start, false, i}, {start, true, i}, {end, false, i}, {end, true, i}});
  }
}

void RegisterConstraints::AddVector(Instruction* instruction, bool is_output,
                                    int first, int64_t stride) {
  const int count = is_output ? instruction->GetNumDataOutputs()
                              : instruction->GetNumDataInputs();
  if (count - first < 2) return;
  Constraint vector;
  // With a stride of 2, three elements get the offsets 0, 2 and 4.
  for (int i = first; i < count; ++i) {
    vector.push_back({instruction, is_output, i,
                      static_cast<int32_t>((i - first) * stride)});
  }
  Add(std::move(vector));
}

void RegisterConstraints::AddPredicate(Instruction* instruction, bool is_output,
                                       int predicate, int data) {
  // The predicate comes first because Add looks at the first place to decide whether the
  // constraint matters. A run that assigns only data registers thus ignores it.
  Constraint constraint = {{instruction, is_output, predicate},
                           {instruction, is_output, data}};
  const Operand* const operand = constraint[0].operand();
  if (!operand->IsRegister()) return;
  CHECK(operand->IsPredicate()) << *instruction;
  // Scalar predicates and those of Shift registers share the number of their data. For others, all
  // Shift registers count first: with 4 of them, data in t2 means predicate 6.
  if (!operand->IsScalar() &&
      constraint[1].operand()->RegisterType() != OPERAND_REGISTER_Shift) {
    constraint[0].offset =
        processor_.number_of_register[OPERAND_REGISTER_Shift];
  }
  Add(std::move(constraint));
}

void RegisterConstraints::AddStartio(Instruction* startio) {
  // The predicates of inputs 1, 2 and 3 are inputs 4, 5 and 6, just before the register words.
  for (const int i : {1, 2, 3}) AddPredicate(startio, false, i + 3, i);
  if (startio->GetNumDataOutputs() > 0) AddVector(startio, true, 1, 1);
  AddVector(startio, false, FirstStartioData(processor_), 1);
}

void RegisterConstraints::Add(Constraint constraint) {
  constraint.erase(std::remove_if(constraint.begin(), constraint.end(),
                                  [](const Place& place) {
                                    return !place.operand()->IsRegister();
                                  }),
                   constraint.end());
  // One register alone has nothing to keep a distance from. The first remaining place speaks for
  // the kind of all others.
  if (constraint.size() < 2 || !is_allocated_(constraint[0].operand())) return;
  constraints_.push_back(std::move(constraint));
  // The pointer stays valid because a deque does not move its elements when it grows at the end.
  const Constraint* const added = &constraints_.back();
  for (const Place& place : *added) {
    std::vector<const Constraint*>& known = by_instruction_[place.instruction];
    // A vector names its instruction many times in a row, so comparing with the last entry is
    // enough to list the constraint once.
    if (known.empty() || known.back() != added) known.push_back(added);
  }
}

// --- Questions

template <typename Function>
void RegisterConstraints::ForEachPlaceOf(const Operand* operand,
                                         Function function) const {
  // An instruction may read the operand more than once and then appear repeatedly among the
  // consumers. Its places must still be reported just once each.
  std::unordered_set<const Instruction*> seen;
  const auto visit = [&](const Instruction* instruction) {
    const auto found = by_instruction_.find(instruction);
    if (found == by_instruction_.end() || !seen.insert(instruction).second) {
      return;
    }
    for (const Constraint* constraint : found->second) {
      for (const Place& place : *constraint) {
        if (place.instruction == instruction && place.operand() == operand) {
          function(*constraint, place);
        }
      }
    }
  };
  visit(operand->producer());
  for (const Instruction* consumer : operand->consumers()) visit(consumer);
}

// Goes on from operand to operand until no other follows.
RegisterConstraints::Answer RegisterConstraints::Find(Operand* operand) const {
  Answer answer;
  answer.number = find_settled_(operand);
  if (answer.number.has_value()) return answer;
  answer.members = {{operand, 0}};
  std::unordered_set<const Operand*> known = {operand};
  // The list grows during the walk, hence the index, and the entry is copied because growth can
  // move the elements.
  for (size_t i = 0; i < answer.members.size(); ++i) {
    const auto [member, distance] = answer.members[i];
    ForEachPlaceOf(
        member, [&, distance = distance](const Constraint& constraint,
                                         const Place& place) {
          for (const Place& other : constraint) {
            Operand* const follower = other.operand();
            if (!known.insert(follower).second) continue;
            // In a vector with stride 1, starting from its second element, the first gets 0 + 0 -
            // 1 = -1 and the third 0 + 2 - 1 = 1.
            const int32_t offset = distance + other.offset - place.offset;
            const std::optional<int32_t> settled = find_settled_(follower);
            if (!settled.has_value()) {
              answer.members.emplace_back(follower, offset);
              continue;
            }
            // If that third element is settled in 5, the start must be in 5 - 1 = 4. The walk goes
            // on afterwards, so that other settled registers are compared with this number; a
            // contradiction ends the program.
            const int32_t demanded = *settled - offset;
            CHECK(!answer.number.has_value() || *answer.number == demanded)
                << *operand << " cannot be in register " << *answer.number
                << " and " << demanded;
            answer.number = demanded;
          }
        });
  }
  return answer;
}

std::vector<int> RegisterConstraints::OrderInputs(
    const Instruction* instruction) const {
  std::vector<int> order(instruction->Inputs().size());
  std::iota(order.begin(), order.end(), 0);
  const auto found = by_instruction_.find(instruction);
  if (found == by_instruction_.end()) return order;
  std::unordered_set<int> bound;
  for (const Constraint* constraint : found->second) {
    // Constraints among inputs alone, such as a vector that is read, do not bind an input to an
    // output.
    if (std::none_of(constraint->begin(), constraint->end(),
                     [instruction](const Place& place) {
                       return place.instruction == instruction &&
                              place.is_output;
                     })) {
      continue;
    }
    for (const Place& place : *constraint) {
      if (place.instruction == instruction && !place.is_output) {
        bound.insert(place.index);
      }
    }
  }
  // For "rdnxyi t2 <- t0, 257, t1", the order becomes 2, 0, 1. The partition is stable, so inputs
  // of equal standing keep their order.
  std::stable_partition(order.begin(), order.end(),
                        [&bound](int input) { return bound.count(input) > 0; });
  return order;
}

bool RegisterConstraints::IsConstrained(const Operand* operand) const {
  bool is_constrained = false;
  ForEachPlaceOf(
      operand, [&](const Constraint&, const Place&) { is_constrained = true; });
  return is_constrained;
}

bool RegisterConstraints::IsConstrainedAt(const Instruction* instruction,
                                          const Operand* operand) const {
  bool is_constrained = false;
  ForEachPlaceOf(operand, [&](const Constraint&, const Place& place) {
    // The walk covers all instructions around the operand, and only places in the given one count.
    is_constrained |= place.instruction == instruction;
  });
  return is_constrained;
}

}  // namespace korvane::translation
