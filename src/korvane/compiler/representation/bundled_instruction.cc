/*
 * Joins two instructions into a pair that owns them and lists the operands of both. If either
 * child has inputs, the constructor checks the two and moves their operands and dependencies to
 * the pair through TakeOperands(). If neither has, AddInput() and AddOutput() pass on to the
 * children what the pair gets, which needs modifiers first, then outputs, then inputs. A fused
 * pair also routes the first result through a bypass register, either in its constructor or, for
 * the short form, in FinalizeOperands().
 */
#include "korvane/compiler/representation/bundled_instruction.h"

#include <algorithm>
#include <iterator>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"

namespace korvane {
namespace {

// Keeps the order of first appearance, so a dependency that both children share is listed once by
// the pair.
void AddIfNew(Operand* operand, std::vector<Operand*>* operands) {
  if (std::find(operands->begin(), operands->end(), operand) ==
      operands->end()) {
    operands->push_back(operand);
  }
}

// Gives a child of a pair other operands.
void SetOperands(Instruction* child, const std::vector<Operand*>& inputs,
                 const std::vector<Operand*>& outputs) {
  // A copy, as the loops below empty the child's lists. For the same reason the new operands must
  // not be passed as references to those lists.
  std::vector<Operand*> old_operands = child->Inputs();
  old_operands.insert(old_operands.end(), child->Outputs().begin(),
                      child->Outputs().end());
  // Old operands may be among the new ones, so they stay pinned while the child lists none of
  // them. One that is listed twice is pinned and unpinned twice.
  for (Operand* operand : old_operands) operand->Pin();
  while (!child->Inputs().empty()) child->RemoveInputAt(0);
  while (!child->Outputs().empty()) child->RemoveOutputAt(0);
  for (Operand* input : inputs) child->AddInput(input);
  for (Operand* output : outputs) child->AddOutput(output);
  for (Operand* operand : old_operands) operand->Unpin();
}

}  // namespace

// Null is allowed and gives false. The test for outputs has to come before the one that reads
// Output(0).
bool IsBundleable(const Instruction* instruction) {
  return instruction != nullptr && !instruction->Outputs().empty() &&
         instruction->GetNumDataOutputs() == 1 &&
         !instruction->HasSideEffects() && !instruction->RunsInShiftNetwork() &&
         (instruction->Meta() & META_BUNDLEABLE) != 0 &&
         (instruction->Output(0)->Meta() & OPERAND_SPECIAL) == 0 &&
         std::none_of(instruction->Inputs().begin(),
                      instruction->Inputs().end(), [](const Operand* input) {
                        return input->Type() == OPERAND_TYPE_PLACEHOLDER;
                      });
}

// The order of the two makes no difference here, nor does it matter whether one reads the other's
// result.
bool CanBeBundled(const Instruction* a, const Instruction* b) {
  return IsBundleable(a) && IsBundleable(b) && a->IsScalar() == b->IsScalar();
}

bool CanBeFused(const Instruction* a, const Instruction* b) {
  if (!CanBeBundled(a, b) || a->width() != b->width()) return false;
  // A move of a predicate is no operation of a pair.
  if (b->Opcode() == OPCODE_mov && b->Output(0)->IsPredicate()) return false;
  // As the second of a pair, sel needs a first one that has META_PREDICATE and whose input 0 is
  // also input 1 of the sel.
  if (b->Opcode() == OPCODE_sel &&
      !((a->Meta() & META_PREDICATE) != 0 && a->Input(0) == b->Input(1))) {
    return false;
  }
  // The list has an entry for each read, so a result that b reads twice is refused as well. A
  // further output of a, even a dependency, also rules the pair out.
  const auto& consumers = a->Output(0)->consumers();
  if (a->Outputs().size() != 1 || consumers.size() != 1 ||
      consumers.front() != b) {
    return false;
  }
  // The bypass becomes the first input of b. With the result in input 1, an add can swap its
  // inputs, but a shl can't.
  return (b->Meta() & META_COMMUTATIVE) != 0 || b->Input(0)->producer() == a;
}

BundledInstruction::BundledInstruction(korvane::Opcode opcode, Instruction* a,
                                       Instruction* b)
    : Instruction(opcode, a),
      deals_out_operands_(a->Inputs().empty() && b->Inputs().empty()),
      children_{a, b} {
  // Children that already have inputs keep their links until TakeOperands() has read their
  // dependencies.
  if (!deals_out_operands_) return;
  for (Instruction* child : children_) child->HandOverLinks();
}

BundledInstruction::BundledInstruction(Instruction* a, Instruction* b)
    : BundledInstruction(OPCODE_BUNDLED, a, b) {
  if (deals_out_operands_) {
    for (Instruction* child : children_) child->ApplyDefaultSize();
    // Calls the base class, since the override would also give the modifiers of b to a.
    Instruction::set_modifiers(b->modifiers());
    return;
  }
  CHECK(CanBeBundled(a, b)) << *a << " " << *b;
  std::vector<Operand*> inputs = FirstInputs();
  std::copy_if(b->Inputs().begin(), b->Inputs().end(),
               std::back_inserter(inputs),
               [](const Operand* input) { return input->IsData(); });
  // The override would fail its check here, because this pair deals out nothing.
  Instruction::set_modifiers(a->modifiers());
  TakeOperands(inputs, {a->Output(0), b->Output(0)});
}

BundledInstruction::~BundledInstruction() {
  for (Instruction* child : children_) delete child;
}

std::string BundledInstruction::Mnemonic() const {
  return first()->Mnemonic() + "&" + second()->Mnemonic();
}

void BundledInstruction::set_modifiers(const InstructionModifiers& modifiers) {
  CHECK(deals_out_operands_) << *this;
  Instruction::set_modifiers(modifiers);
  for (Instruction* child : children_) child->set_modifiers(modifiers);
}

// Has to come before the operands: ci, co and ov on the first child change how many of them it is
// dealt.
void BundledInstruction::AddModifier(InstructionModifier modifier) {
  CHECK(deals_out_operands_) << *this;
  Instruction::AddModifier(modifier);
  for (Instruction* child : children_) child->AddModifier(modifier);
}

void BundledInstruction::AddInput(Operand* operand) {
  Instruction::AddInput(operand);
  if (!deals_out_operands_ || !operand->IsData()) return;
  // The first child is filled up before the second gets anything. With sel in front, which takes
  // 3, the inputs st3 to st7 are split into st3, st4, st5 and st6, st7.
  if (static_cast<int>(first()->Inputs().size()) < FirstInputCount()) {
    first()->AddInput(operand);
    return;
  }
  // The first child must write what the second reads from the bypass, so its outputs have to be
  // there by now. A null output gives way to the bypass, while a real one is kept beside it in a
  // tee.
  const korvane::RegisterType type = operand->RegisterType();
  if (type == OPERAND_REGISTER_Bypass ||
      type == OPERAND_REGISTER_PredicateBypass) {
    set_opcode(OPCODE_FUSED);
    const int index = FindOutputToBypass(operand);
    CHECK_GE(index, 0) << "No output to bypass in " << *this;
    Operand* const output = first()->Output(index);
    const bool is_unused = IsNull(output);
    first()->ReplaceOutputAt(
        index, is_unused ? operand : new TeeOperand(operand, output));
  }
  second()->AddInput(operand);
}

void BundledInstruction::AddOutput(Operand* operand) {
  Instruction::AddOutput(operand);
  if (!deals_out_operands_ || !operand->IsData()) return;
  // With co or ov the first child has two results, so three data outputs are split into two and
  // one.
  const size_t first_outputs =
      first()->HasModifier(INSTRUCTION_MODIFIER_co) ||
              first()->HasModifier(INSTRUCTION_MODIFIER_ov)
          ? 2
          : 1;
  Instruction* const child =
      first()->Outputs().size() < first_outputs ? first() : second();
  child->AddOutput(Outputs().back());
}

bool BundledInstruction::HasOutputToBypass(const Operand* bypass) const {
  return FindOutputToBypass(bypass) >= 0;
}

// Dependencies don't count, and a pair without data outputs is scalar.
bool BundledInstruction::IsScalar() const {
  return std::all_of(Outputs().begin(), Outputs().end(), [](const Operand* op) {
    return !op->IsData() || op->IsScalar();
  });
}

void BundledInstruction::PrintMnemonic(std::ostream& stream) const {
  first()->PrintMnemonic(stream);
  stream << "&";
  second()->PrintMnemonic(stream);
}

// Goes by the places that the pair reserves, not by what the child reads: abs has one input but
// takes up two places.
int BundledInstruction::FirstInputCount() const {
  switch (first()->Opcode()) {
    case OPCODE_sel:
    case OPCODE_satu:
      return 3;
    case OPCODE_dsel:
      return 4;
    default:
      return first()->HasModifier(INSTRUCTION_MODIFIER_ci) ? 3 : 2;
  }
}

std::vector<Operand*> BundledInstruction::FirstInputs() const {
  std::vector<Operand*> inputs;
  for (Operand* input : first()->Inputs()) {
    if (input->IsData()) inputs.push_back(input);
  }
  // For abs with st0 alone this gives st0, null, so that the second child's inputs begin at index
  // 2.
  while (static_cast<int>(inputs.size()) < FirstInputCount()) {
    inputs.push_back(CreateNull());
  }
  return inputs;
}

void BundledInstruction::TakeOperands(const std::vector<Operand*>& inputs,
                                      const std::vector<Operand*>& outputs) {
  // Collected before the children hand over their links, as the test below asks for the producer
  // of a dependency.
  std::vector<Operand*> input_dependencies, output_dependencies;
  for (Instruction* child : children_) {
    for (Operand* input : child->Inputs()) {
      // That the second child waits for the first goes without saying.
      if (!input->IsData() && input->producer() != first()) {
        AddIfNew(input, &input_dependencies);
      }
    }
    for (Operand* output : child->Outputs()) {
      if (!output->IsData()) AddIfNew(output, &output_dependencies);
    }
  }
  for (Instruction* child : children_) child->HandOverLinks();
  // Data goes before dependencies, because ConnectChildren() counts the first child's inputs from
  // the start of the list and expects the second result in Output(1).
  for (Operand* input : inputs) AppendInput(input);
  for (Operand* input : input_dependencies) AppendInput(input);
  for (Operand* output : outputs) AppendOutput(output);
  for (Operand* output : output_dependencies) AppendOutput(output);
}

int BundledInstruction::FindOutputToBypass(const Operand* bypass) const {
  const std::vector<Operand*>& outputs = first()->Outputs();
  const bool is_predicate =
      bypass->RegisterType() == OPERAND_REGISTER_PredicateBypass;
  for (size_t i = 0; i < outputs.size(); ++i) {
    if (outputs[i]->IsPredicate() == is_predicate) return static_cast<int>(i);
  }
  // A predicate needs an output of its own kind. Another bypass can fall back on output 0, even if
  // that is a predicate.
  return is_predicate || outputs.empty() ? -1 : 0;
}

FusedInstruction::FusedInstruction(Instruction* a, Instruction* b)
    : BundledInstruction(OPCODE_FUSED, a, b) {
  if (deals_out_operands()) {
    b->ApplyDefaultSize();
    // The short form has its size at the end, on the second child. The default size is applied
    // before this, so that a gets that one, too.
    a->set_modifiers(b->modifiers());
    Instruction::set_modifiers(b->modifiers());
    return;
  }
  CHECK(CanBeFused(a, b)) << *a << " " << *b;
  Operand* const result = a->Output(0);
  Operand* const bypass = CreateOperand(OPERAND_REGISTER_Bypass, 0);
  std::vector<Operand*> inputs = FirstInputs();
  inputs.push_back(bypass);
  // The bypass takes the place of the result. Where that is not the first
  // input, the two can change places.
  bool found_result = false;
  // For sub st1 <- st0, 1 and add st3 <- 7, st1 the inputs become st0, 1, bypass0, 7. Dependencies
  // are skipped here, since TakeOperands() adds them.
  for (Operand* input : b->Inputs()) {
    if (!input->IsData()) continue;
    if (input == result && !found_result) {
      found_result = true;
    } else {
      inputs.push_back(input);
    }
  }
  Instruction::set_modifiers(a->modifiers());
  // The only reader now takes the value from the bypass, so no register is written for the first
  // result.
  TakeOperands(inputs, {CreateNull(), b->Output(0)});
  ConnectChildren(bypass);
}

// The first child gets no output here, since its result will go to the bypass.
void FusedInstruction::AddOutput(Operand* operand) {
  Instruction::AddOutput(operand);
  if (deals_out_operands() && operand->IsData()) {
    second()->AddOutput(Outputs().back());
  }
}

void FusedInstruction::FinalizeOperands() {
  Instruction::FinalizeOperands();
  if (!deals_out_operands()) return;
  // SetOperands() below adds operands to this very pair, which would otherwise deal them out to
  // the children again.
  StopDealingOut();
  Operand* const bypass = CreateOperand(OPERAND_REGISTER_Bypass, 0);
  std::vector<Operand*> inputs = Inputs();
  std::vector<Operand*> outputs = Outputs();
  // The bypass can only be inserted at this index if the list is at least that long.
  while (static_cast<int>(inputs.size()) < FirstInputCount()) {
    inputs.push_back(CreateNull());
  }
  // With satu in front, which takes 3, st1, st2, st3, st4 becomes st1, st2, st3, bypass0, st4.
  inputs.insert(inputs.begin() + FirstInputCount(), bypass);
  outputs.insert(outputs.begin(), CreateNull());
  SetOperands(this, inputs, outputs);
  ConnectChildren(bypass);
}

void FusedInstruction::PrintMnemonic(std::ostream& stream) const {
  if (!deals_out_operands()) return BundledInstruction::PrintMnemonic(stream);
  stream << first()->Mnemonic() << ".";
  second()->PrintMnemonic(stream);
}

// Needs the final lists of the pair, with the bypass right after the first child's inputs. The
// children are left with data only, while the dependencies stay with the pair. Nulls that fill
// places go to the first child as well.
void FusedInstruction::ConnectChildren(Operand* bypass) {
  const auto second_input = Inputs().begin() + FirstInputCount();
  std::vector<Operand*> second_inputs;
  std::copy_if(second_input, Inputs().end(), std::back_inserter(second_inputs),
               [](const Operand* input) { return input->IsData(); });
  SetOperands(first(), {Inputs().begin(), second_input}, {bypass});
  SetOperands(second(), second_inputs, {Output(1)});
}

}  // namespace korvane
