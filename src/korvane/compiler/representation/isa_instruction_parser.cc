/*
 * Turns the tokens of one instruction into an Instruction with its operands. Parse() reads the
 * operation, then collects outputs and inputs in two lists, and attaches and checks them only when
 * both are complete. All steps move the same token reader forward; a failing step returns false or
 * null and leaves the message in the reader. ParseSingleOperand() notes fractions in
 * has_fraction_, which CheckOperands() weighs once the whole instruction is known.
 */
#include "korvane/compiler/representation/isa_instruction_parser.h"

#include <algorithm>
#include <string>
#include <utility>

#include "absl/strings/str_cat.h"
#include "korvane/compiler/representation/bundled_instruction.h"
#include "korvane/compiler/representation/creation.h"

namespace korvane {
namespace {

// Whether no value comes behind a dependency. Texts may stand among the values
// that an instruction prints, but not among those that it stores.
bool HasDataFirst(const Instruction& instruction) {
  const auto is_last = [&instruction](const Operand* operand) {
    return !operand->IsData() && (operand->Type() == OPERAND_TYPE_DEPENDENCY ||
                                  instruction.IsStore());
  };
  // Each list is checked by itself. The search stops at the first operand that must be last, and a
  // value anywhere behind it breaks the rule: t1, dependency, t2 fails, while t1 followed by two
  // dependencies passes. Without such an operand the range is empty and the list passes.
  for (const auto* operands : {&instruction.Inputs(), &instruction.Outputs()}) {
    const auto last = std::find_if(operands->begin(), operands->end(), is_last);
    if (std::any_of(last, operands->end(),
                    [](const Operand* operand) { return operand->IsData(); })) {
      return false;
    }
  }
  return true;
}

// Only the bits would be left, such as 15872 for 1.5. These may be passed on,
// changed one by one, and recognised.
bool TakesFractions(const Instruction& instruction) {
  switch (instruction.Opcode()) {
    case OPCODE_and:
    case OPCODE_mov:
    case OPCODE_not:
    case OPCODE_or:
    case OPCODE_sel:
    case OPCODE_seq:
    case OPCODE_sne:
    case OPCODE_xor:
      return true;
    case OPCODE_i2f:
    case OPCODE_if:
    case OPCODE_loop:
      return false;
    case OPCODE_aadd:
    case OPCODE_input:
    case OPCODE_ldc:
    case OPCODE_load:
    case OPCODE_lut:
    case OPCODE_output:
      // Decided by the number format alone. The default below would also accept these whenever
      // IsArithmetic() is false.
      return instruction.IsFloatingPoint();
    default:
      return !instruction.IsArithmetic() || instruction.IsFloatingPoint();
  }
}

// Compiled programs count the position of all lanes themselves.
bool CanBeWritten(const Operand& output) {
  switch (output.ConstantType()) {
    case OPERAND_CONSTANT_Constant:
    case OPERAND_CONSTANT_PredicateConstant:
    case OPERAND_CONSTANT_ScalarPredicateConstant:
    case OPERAND_CONSTANT_Zero:
      return false;
    default:
      // Nulls are not refused above, since they fill the place of an output that the instruction
      // does not use. Of the positions, only scalar ones can be written.
      return !output.IsSymbol() && (!output.IsPosition() || output.IsScalar());
  }
}

}  // namespace

// add t0 <- t1, t2
std::unique_ptr<Instruction> IsaInstructionParser::Parse() {
  std::unique_ptr<Instruction> instruction = ParseOperation();
  if (instruction == nullptr) return nullptr;
  // One parser reads all slots of a word, so a fraction in one slot must not count against the
  // next.
  has_fraction_ = false;
  Operands outputs, inputs;
  const IsaToken& token = text_.token();
  // Decided before any operand is read, because the token is a reference that changes as the
  // reader moves on. An arrow, ; or | right behind the operation means that there are no outputs.
  const bool has_outputs =
      token.type != IsaToken::kArrow && !token.Is(';') && !token.Is('|');
  if (has_outputs && !ParseOperands(&outputs)) return nullptr;
  if (text_.Accept(IsaToken::kArrow) && !ParseOperands(&inputs)) return nullptr;
  // Something that was skipped.
  if (!text_.error().empty()) return nullptr;
  // The checks ask the instruction for its operands, so these must be attached first. If either
  // step fails, the instruction is deleted on return.
  const bool is_complete = AttachOperands(outputs, inputs, instruction.get()) &&
                           CheckOperands(*instruction);
  return is_complete ? std::move(instruction) : nullptr;
}

// add.s.b32, add&shl or add.shl
std::unique_ptr<Instruction> IsaInstructionParser::ParseOperation() {
  std::unique_ptr<Instruction> first = ParseMnemonic();
  if (first == nullptr) return nullptr;
  const bool has_suffix = text_.Accept('.');
  // A dot can start a modifier or the second half of a fused pair, and only the token behind it
  // tells which. In add.shl.s the first half therefore has no modifiers and s belongs to shl; in
  // add.s&shl the s belongs to add.
  const bool is_fused = has_suffix && text_.token().type == IsaToken::kMnemonic;
  if (has_suffix && !is_fused && !ParseModifiers(first.get())) return nullptr;
  if (!is_fused && !text_.Accept('&')) return first;

  std::unique_ptr<Instruction> second = ParseMnemonic();
  if (second == nullptr) return nullptr;
  if (text_.Accept('.') && !ParseModifiers(second.get())) return nullptr;
  if (is_fused) {
    return std::make_unique<FusedInstruction>(first.release(),
                                              second.release());
  }
  return std::make_unique<BundledInstruction>(first.release(),
                                              second.release());
}

std::unique_ptr<Instruction> IsaInstructionParser::ParseMnemonic() {
  IsaToken token;
  if (!text_.ReadToken(IsaToken::kMnemonic, &token)) return nullptr;
  std::unique_ptr<Instruction> instruction(
      CreateInstruction(nullptr, static_cast<Opcode>(token.value)));
  instruction->set_program(&program_);
  instruction->set_source_line(token.line);
  return instruction;
}

bool IsaInstructionParser::ParseModifiers(Instruction* instruction) {
  // The caller has already taken the first dot, so at least one modifier must follow. The set
  // reaches the instruction only when all of it has been read.
  InstructionModifiers modifiers;
  do {
    if (!text_.ReadModifier(&modifiers)) return false;
  } while (text_.Accept('.'));
  instruction->set_modifiers(modifiers);
  return true;
}

bool IsaInstructionParser::AttachOperands(const Operands& outputs,
                                          const Operands& inputs,
                                          Instruction* instruction) {
  const auto* const pair = dynamic_cast<BundledInstruction*>(instruction);
  // Outputs go first, because the loop over the inputs looks for what the pair puts into a bypass
  // and disowns outputs.
  for (Operand* output : outputs) instruction->AddOutput(output);
  for (Operand* input : inputs) {
    // HasInput() sees the inputs added so far, so the second mention fails. Values may repeat, as
    // in add t0 <- t1, t1, and so may dependencies at the start or end of a block.
    if (!input->IsData() && instruction->HasInput(input) &&
        !instruction->IsBlockStart() && !instruction->IsBlockEnd()) {
      return text_.Fail(
          absl::StrCat("Repeated dependency ", input->ToString()));
    }
    // Only a bundled pair is checked here: what it reads from a bypass must be among its own
    // outputs.
    const korvane::RegisterType type = input->RegisterType();
    if (pair != nullptr &&
        (type == OPERAND_REGISTER_Bypass ||
         type == OPERAND_REGISTER_PredicateBypass) &&
        !pair->HasOutputToBypass(input)) {
      return text_.Fail(
          absl::StrCat("Nothing to put into ", input->ToString()));
    }
    instruction->DisownOutput(input);
    instruction->AddInput(input);
  }
  instruction->ApplyDefaultSize();
  return true;
}

bool IsaInstructionParser::CheckOperands(const Instruction& instruction) {
  if (!HasDataFirst(instruction)) {
    return text_.Fail("Operands without a value must come last");
  }
  for (const Operand* output : instruction.Outputs()) {
    if (!CanBeWritten(*output)) {
      // Without an arrow, everything was read as outputs. In "mov t0, 1" the 1 is then an output
      // that cannot be written, and as there are no inputs, the message points to the arrow.
      return text_.Fail(absl::StrCat(
          output->ToString(), " cannot be written",
          instruction.Inputs().empty() ? ": no arrow, as in t0 <- t1" : ""));
    }
  }
  if (has_fraction_ && !TakesFractions(instruction)) {
    return text_.Fail(absl::StrCat("A fraction for ", instruction.Mnemonic()));
  }
  // Operands are counted, not items of the text: a buffer with [x][y][0] makes ten of them, the
  // buffer itself and nine for the place.
  const OperandCount least = LeastOperands(instruction.Opcode());
  if (!instruction.IsArithmetic() &&
      (instruction.Inputs().size() < least.inputs ||
       instruction.Outputs().size() < least.outputs)) {
    return text_.Fail(
        absl::StrCat("Too few operands for ", instruction.Mnemonic()));
  }
  return true;
}

bool IsaInstructionParser::ParseOperands(Operands* operands) {
  // At least one operand must follow, also behind each comma.
  do {
    if (!ParseOperand(operands)) return false;
  } while (text_.Accept(','));
  return true;
}

bool IsaInstructionParser::ParseOperand(Operands* operands) {
  const IsaToken& token = text_.token();
  if (token.Is('[')) return ParseCoordinate(operands);
  // Must be worked out before ParseSingleOperand(), since the token is a reference and shows the
  // next token afterwards. Behind other operands, such as registers, a [ is left unread, and the
  // caller then fails on it.
  const bool can_have_place =
      token.type == IsaToken::kName || token.type == IsaToken::kInteger ||
      token.type == IsaToken::kFloat || token.Is('-') || token.Is('+');
  Operand* operand;
  if (!ParseSingleOperand(&operand)) return false;
  operands->push_back(operand);
  return !can_have_place || !token.Is('[') || ParsePlace(operands);
}

bool IsaInstructionParser::ParseSingleOperand(Operand** operand) {
  // A copy, as its fields are still needed while the reader moves on.
  const IsaToken token = text_.token();
  const auto kind = static_cast<SimpleOperandKind>(token.kind);
  switch (token.type) {
    case IsaToken::kRegister:
    case IsaToken::kPosition:
      *operand = program_.GetOperand(kind, token.value);
      break;
    case IsaToken::kConstant:
      // Nulls are places, not values, so each stands alone.
      *operand = kind == SIMPLE_OPERAND_PredicateConstant ||
                         kind == SIMPLE_OPERAND_ScalarPredicateConstant
                     ? program_.GetOperand(kind, token.value)
                     : Keep(new SimpleOperand(kind, token.value));
      break;
    case IsaToken::kDependency:
      *operand = program_.GetDependency(
          static_cast<korvane::DependencyType>(token.kind), token.value);
      break;
    case IsaToken::kName:
      // HasSymbol() comes first so that GetSymbol() is only asked for names that exist. The |=
      // keeps a fraction found in an earlier operand.
      has_fraction_ |= program_.HasSymbol(token.text) &&
                       program_.symbol_table().GetSymbol(token.text).is_float;
      *operand = program_.GetSymbolOperand(token.text);
      break;
    case IsaToken::kString:
      *operand = Keep(new StringOperand(std::string(token.text)));
      break;
    case IsaToken::kFloat:
      has_fraction_ = true;
      *operand = program_.GetConstantOperand(token.value);
      break;
    case IsaToken::kNumberedWord:
    case IsaToken::kPatch:
      return ParseNumberedWord(operand);
    default: {
      int64_t value;
      // Covers integers with or without a sign and fails on whatever else gets here. ReadInteger()
      // moves the reader itself, so this case returns instead of reaching Advance() below.
      if (!text_.ReadInteger(&value)) return false;
      *operand = program_.GetConstantOperand(value);
      return true;
    }
  }
  text_.Advance();
  return true;
}

// src4, memimm(-3)
bool IsaInstructionParser::ParseNumberedWord(Operand** operand) {
  const IsaToken word = text_.token();
  const auto kind = static_cast<SimpleOperandKind>(word.kind);
  // Only memimm has parentheses, and its number may have a sign. The others take a bare integer
  // directly behind the word, as in src4.
  const bool has_parentheses =
      word.type == IsaToken::kNumberedWord && kind == SIMPLE_OPERAND_MemImm;
  int32_t value;
  text_.Advance();
  if (has_parentheses) {
    if (!text_.Expect('(') || !text_.ReadInteger(&value) || !text_.Expect(')'))
      return false;
  } else {
    IsaToken number;
    if (!text_.ReadToken(IsaToken::kInteger, &number)) return false;
    value = number.value;
  }
  *operand = word.type == IsaToken::kPatch ? Keep(new PatchOperand(value))
                                           : program_.GetOperand(kind, value);
  return true;
}

// [x], [x*2+1], [x/2] or [(x*2+1)/2]
bool IsaInstructionParser::ParseCoordinate(Operands* operands, bool* is_plain) {
  // Copied so that the message can quote the place from its opening bracket.
  const IsaToken start = text_.token();
  if (!text_.Expect('[')) return false;
  return ParseQuotient(operands, is_plain) ||
         text_.Fail(absl::StrCat("syntax error: ", text_.Quote(start, ']'),
                                 " is no place like [x+-1], [x*2+st0], [x/2] "
                                 "or [(x*3+1)/2]"));
}

bool IsaInstructionParser::ParseQuotient(Operands* operands, bool* is_plain) {
  Operand* value;
  // The four operands stand for (value * factor + offset) / divisor, and these defaults change
  // nothing. [x] gives x, 1, 0, 1; [x/2] gives x, 1, 0, 2; [(x*2+1)/2] gives x, 2, 1, 2.
  Operand* factor = program_.GetConstantOperand(1);
  Operand* offset = program_.GetConstantOperand(0);
  Operand* divisor = program_.GetConstantOperand(1);
  const bool has_parentheses = text_.Accept('(');
  if (!ParseWhole(&value)) return false;
  // Must be asked right behind the value. [x*1] gives the same four operands as [x] but is not
  // plain.
  if (is_plain != nullptr)
    *is_plain = !has_parentheses && text_.token().Is(']');
  if (!has_parentheses && text_.Accept('/')) {
    if (!ParseWhole(&divisor)) return false;
  } else {
    if (text_.Accept('*') && !ParseWhole(&factor)) return false;
    // Parentheses need an offset, so [(x*2)/2] is refused while [(x+1)/2] is fine. A negative
    // offset is written +-1, as only + is accepted.
    if (has_parentheses && !text_.token().Is('+')) return text_.FailAtToken();
    if (text_.Accept('+') && !ParseWhole(&offset)) return false;
    if (has_parentheses &&
        !(text_.Expect(')') && text_.Expect('/') && ParseWhole(&divisor))) {
      return false;
    }
  }
  operands->insert(operands->end(), {value, factor, offset, divisor});
  return text_.Expect(']');
}

// Only the bits of a fraction would be left, such as 15872 for 1.5.
bool IsaInstructionParser::ParseWhole(Operand** operand) {
  return text_.token().type == IsaToken::kFloat ? text_.FailAtToken()
                                                : ParseSingleOperand(operand);
}

// [x][y][0] or [5]
bool IsaInstructionParser::ParsePlace(Operands* operands) {
  // What the first bracket means shows only behind it, so its operands wait here. [5] with no
  // second bracket adds just the 5; [x][y][0] adds four operands for each coordinate and one for
  // the component.
  Operands column;
  bool is_plain;
  if (!ParseCoordinate(&column, &is_plain)) return false;
  if (is_plain && !text_.token().Is('[')) {
    operands->push_back(column.front());
    return true;
  }
  operands->insert(operands->end(), column.begin(), column.end());
  // A single bracket that is not plain, such as [x*2], also gets here and fails for lack of a
  // second one.
  if (!ParseCoordinate(operands)) return false;
  const IsaToken start = text_.token();
  if (!text_.Accept('[')) {
    return text_.FailAtToken("syntax error: no component, as in [x][y][0],");
  }
  Operand* component;
  if (!ParseWhole(&component) || !text_.Expect(']')) {
    return text_.Fail(absl::StrCat("syntax error: ", text_.Quote(start, ']'),
                                   " is no component like [1] or [st0]"));
  }
  operands->push_back(component);
  return true;
}

Operand* IsaInstructionParser::Keep(Operand* operand) {
  program_.Keep(operand);
  return operand;
}

}  // namespace korvane
