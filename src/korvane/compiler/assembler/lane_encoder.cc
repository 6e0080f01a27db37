#include "korvane/compiler/assembler/lane_encoder.h"

#include <algorithm>
#include <initializer_list>
#include <sstream>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::assembler {
namespace {

using common::hardware::IsaVersion;

// In front of a number that stands in a register's field itself.
constexpr char kNumberPrefix = '#';

const char* NameOf(Lane lane) {
  constexpr const char* kNames[] = {"Scalar", "Math", "Memory"};
  return kNames[static_cast<int>(lane)];
}

bool IsAnyOf(Opcode opcode, std::initializer_list<Opcode> list) {
  return std::find(list.begin(), list.end(), opcode) != list.end();
}

// Instructions that only the scalar unit has.
bool IsControl(Opcode opcode) {
  return IsAnyOf(opcode, {OPCODE_branch, OPCODE_stall, OPCODE_ldu, OPCODE_stu,
                          OPCODE_ldw, OPCODE_stw, OPCODE_startio, OPCODE_rdstat,
                          OPCODE_interrupt, OPCODE_stalli, OPCODE_startioi});
}

// Instructions of 32 bits that take both of a lane's operations.
bool IsWide(Opcode opcode) {
  return IsAnyOf(opcode, {OPCODE_addw, OPCODE_subw, OPCODE_maxw, OPCODE_satuw,
                          OPCODE_minw, OPCODE_absw, OPCODE_absaddw, OPCODE_clzw,
                          OPCODE_seqw, OPCODE_snew, OPCODE_sltw, OPCODE_slew,
                          OPCODE_avgw, OPCODE_divit, OPCODE_shrw, OPCODE_shlw});
}

bool HasSign(std::string_view operation) {
  return IsOneOf(operation, {"add", "avg", "max", "min", "shr", "sle", "slt",
                             "sub", "satu"});
}

bool IsBypass(const Operand& operand) {
  return operand.RegisterType() == OPERAND_REGISTER_Bypass ||
         operand.RegisterType() == OPERAND_REGISTER_PredicateBypass;
}

// What stands where an operation has no operand.
bool IsNothing(const Operand& operand) {
  switch (operand.ConstantType()) {
    case OPERAND_CONSTANT_Null:
    case OPERAND_CONSTANT_PredicateNull:
    case OPERAND_CONSTANT_Zero:
      return true;
    case OPERAND_CONSTANT_PredicateConstant:
    case OPERAND_CONSTANT_ScalarPredicateConstant:
      return operand.Index() == 0;
    default:
      return false;
  }
}

// Whether the field gets the operand's own number.
bool IsCode(const Operand& operand) {
  return operand.RegisterType() == OPERAND_REGISTER_Interlock ||
         operand.ConstantType() == OPERAND_CONSTANT_SourceEncoded;
}

}  // namespace

void FieldClaim::Set(std::string_view name) {
  CHECK(name_.empty() || name_ == "null" || name_ == name)
      << "Resource is already in use: " << name_ << ", not " << name;
  name_ = name;
}

bool LaneEncoder::Operation::Has(std::string_view flag) const {
  return name.find(flag) != std::string::npos;
}

LaneEncoder::LaneEncoder(Lane lane, const IsaEncoding* encoding,
                         const AssemblerOptions& options)
    : lane_(lane),
      format_(FormatOf(lane)),
      encoding_(*encoding),
      registers_(lane == Lane::kScalar ? encoding->scalar_registers
                                       : encoding->registers),
      predicates_(lane == Lane::kScalar ? encoding->scalar_predicates
                                        : encoding->predicates),
      options_(options),
      inputs_(static_cast<size_t>(format_.num_inputs)),
      outputs_(static_cast<size_t>(format_.num_outputs)) {}

void LaneEncoder::BeginWord(const Instruction* word) {
  word_ = word;
  instruction_ = nullptr;
  is_signed_ = mixes_signs_ = is_wide_ = is_mad_ = is_control_ = has_bypass_ =
      false;
  operations_.clear();
  registers_read_.clear();
  registers_written_.clear();
  for (FieldClaim& claim : inputs_) claim.Clear();
  for (FieldClaim& claim : outputs_) claim.Clear();
  shared_source_.Clear();
  immediate_.reset();
  memory_immediate_.reset();
}

void LaneEncoder::Encode(const Instruction& instruction) {
  instruction_ = &instruction;
  ReadOperations(instruction);
  for (const Operands* operands :
       {&instruction.Outputs(), &instruction.Inputs()}) {
    has_bypass_ |=
        std::any_of(operands->begin(), operands->end(),
                    [](const Operand* operand) { return IsBypass(*operand); });
  }
  ReadOutputs(instruction.Outputs());
  ReadInputs(instruction.Inputs());
  ReadFusedSelect(instruction.Inputs());
  OrderInputs();
  if (lane_ == Lane::kMemory) {
    AssignMemoryRegisters();
    return;
  }
  CHECK_LE(registers_read_.size(), inputs_.size()) << Context();
  CHECK_LE(registers_written_.size(), outputs_.size()) << Context();
  for (size_t i = 0; i < registers_read_.size(); ++i) {
    inputs_[i].Set(registers_read_[i].name);
  }
  for (size_t i = 0; i < registers_written_.size(); ++i) {
    outputs_[i].Set(registers_written_[i].name);
  }
}

void LaneEncoder::EncodeBroadcast(const Instruction& instruction) {
  if (instruction.Opcode() == OPCODE_nop) return;
  CHECK(instruction.Opcode() == OPCODE_set &&
        instruction.Inputs().size() == 1 && instruction.Outputs().size() == 1)
      << "Invalid broadcast" << Context();
  CHECK_EQ(instruction.Output(0)->ToString(), "bcast0")
      << "Invalid output" << Context();
  const Operand& input = *instruction.Input(0);
  if (input.Type() != OPERAND_TYPE_CONSTANT) {
    CHECK_EQ(input.RegisterType(), OPERAND_REGISTER_ScalarTemp)
        << "Invalid broadcast register type" << Context();
    inputs_[kBroadcastInput].Set(input.ToString());
  } else if (input.ConstantType() == OPERAND_CONSTANT_Zero ||
             input.ConstantType() == OPERAND_CONSTANT_Null) {
    inputs_[kBroadcastInput].Set("zero");
  } else {
    const int64_t value = ReadConstant(input);
    CHECK(value >= -32768 && value <= 65535)
        << "No broadcast of 16 bits: " << value << Context();
    EncodeBroadcast(static_cast<uint16_t>(value));
  }
}

void LaneEncoder::EncodeBroadcast(uint16_t value) {
  RecordImmediate(value);
  inputs_[kBroadcastInput].Set("imm");
}

bool LaneEncoder::Broadcasts(int32_t number) const {
  const std::string& name = inputs_[kBroadcastInput].name();
  return name == "imm" || (name == "zero" && number == 0);
}

void LaneEncoder::ClaimSharedSource(const FieldClaim& source) {
  if (source.InUse()) inputs_[2].Set(source.name());
}

void LaneEncoder::WriteTo(InstructionWord* bits) const {
  bits->Set(format_.Mode(), ModeBits());
  for (int32_t i = 0; i < format_.num_opcodes; ++i) {
    const size_t index = static_cast<size_t>(i);
    bits->Set(format_.Opcode(i), index < operations_.size()
                                     ? OperationCode(operations_[index].name)
                                     : OperationCode("nop"));
  }
  if (is_mad_) bits->Set(format_.Opcode(1), ShiftCode());

  const bool writes_predicates = (instruction_->Meta() & META_PREDICATE) != 0;
  const auto code_of = [this](const FieldClaim& claim) {
    return RegisterCode(claim.InUse() ? claim.name() : "zero");
  };
  for (int32_t i = 0; i < format_.num_outputs; ++i) {
    const FieldClaim& claim = outputs_[static_cast<size_t>(i)];
    if (writes_predicates && claim.InUse()) {
      CHECK(claim.name() == "zero" || predicates_.Has(Normalise(claim.name())))
          << "Expected a predicate register but got " << claim.name()
          << Context();
    }
    bits->Set(format_.Output(i), code_of(claim));
  }
  for (int32_t i = 0; i < format_.num_inputs; ++i) {
    bits->Set(format_.Input(i), code_of(inputs_[static_cast<size_t>(i)]));
  }
}

void LaneEncoder::ReadOperations(const Instruction& instruction) {
  const Opcode opcode = instruction.Opcode();
  is_signed_ = instruction.HasModifier(INSTRUCTION_MODIFIER_s) ||
               IsAnyOf(opcode, {OPCODE_rdnx, OPCODE_rdny, OPCODE_rdnxyi});
  is_mad_ = (instruction.Meta() & META_MULTIPLY) != 0;
  is_control_ = IsControl(opcode);
  is_wide_ = IsWide(opcode);
  if (opcode == OPCODE_shrw || opcode == OPCODE_shlw) {
    CHECK(encoding_.version > IsaVersion::TAVIK)
        << "Wide shift (shrw/shlw) not supported on Tavik" << Context();
  }

  if (instruction.Children().empty()) {
    std::string mnemonic = instruction.Mnemonic();
    if (is_wide_ && mnemonic.back() == 'w') mnemonic.pop_back();
    AddOperation(mnemonic, instruction.modifiers());
    if (is_wide_) AddOperation(mnemonic, instruction.modifiers());
  } else {
    for (const Instruction* child : instruction.Children()) {
      AddOperation(child->Mnemonic(), child->modifiers());
      mixes_signs_ |= child->is_signed() != instruction.is_signed();
      is_signed_ |= child->HasModifier(INSTRUCTION_MODIFIER_s);
    }
  }
  CHECK_LE(operations_.size(), static_cast<size_t>(format_.num_opcodes))
      << "Too many operations" << Context();
}

void LaneEncoder::AddOperation(std::string_view mnemonic,
                               const InstructionModifiers& modifiers) {
  CHECK(!modifiers.Has(INSTRUCTION_MODIFIER_b32))
      << "Found .b32 modifier" << Context();
  CHECK(!modifiers.Has(INSTRUCTION_MODIFIER_b8))
      << "Found .b8 modifier" << Context();
  std::string name(mnemonic);
  const auto append = [&](InstructionModifier modifier, const char* flag) {
    if (modifiers.Has(modifier)) name += flag;
  };
  const bool is_mad = IsMad(mnemonic);
  const bool has_carry = mnemonic == "add" || mnemonic == "sub";
  if (is_mad || HasSign(mnemonic)) append(INSTRUCTION_MODIFIER_s, ".s");
  if (is_mad) append(INSTRUCTION_MODIFIER_pk, ".pk");
  if (has_carry) {
    append(INSTRUCTION_MODIFIER_ci, ".ci");
    append(INSTRUCTION_MODIFIER_co, ".co");
  }
  if (is_mad || has_carry) append(INSTRUCTION_MODIFIER_ov, ".ov");
  operations_.push_back({std::move(name)});
}

void LaneEncoder::ReadOutputs(const Operands& operands) {
  int32_t next = 0;
  for (size_t i = 0; i < operations_.size(); ++i) {
    const std::string_view operation = operations_[i].base();
    const OperandCounts counts = CountOperands(lane_, operation);
    for (int32_t j = 0; j < counts.outputs; ++j) {
      registers_written_.push_back(
          ReadRegister(operation, operands, next++, /*is_input=*/false, j));
    }
    SkipPlaces(operands, counts.empty_outputs, &next, &registers_written_);
    if (IsLastHalf(i) &&
        (operations_[i].Has(".co") || operations_[i].Has(".ov"))) {
      ReadCarryOut(operands, i, next++);
    }
  }
  CheckEnd(operands, next);
}

void LaneEncoder::ReadInputs(const Operands& operands) {
  int32_t next = 0;
  std::vector<std::string> predicates;  // Those without a field.
  for (size_t i = 0; i < operations_.size(); ++i) {
    const std::string_view operation = operations_[i].base();
    const OperandCounts counts = CountOperands(lane_, operation);
    if (!is_wide_ || i == 0) {
      predicates.resize(static_cast<size_t>(counts.hidden_inputs));
      for (std::string& name : predicates) {
        name = GetOperand(operands, next++).ToString();
      }
    }
    const size_t first = registers_read_.size();
    for (int32_t j = 0; j < counts.inputs; ++j) {
      registers_read_.push_back(
          ReadRegister(operation, operands, next++, /*is_input=*/true, j));
    }
    const bool reads_bypass = has_bypass_ && i > 0;
    if (IsLastHalf(i) && !reads_bypass && lane_ != Lane::kMemory) {
      for (size_t j = 0; j < predicates.size(); ++j) {
        CheckSharedPredicate(operation, j, predicates[j],
                             registers_read_[first + j].name);
      }
    }
    if (operation == "startio" || operation == "startioi") {
      CheckTransferFlags(operands, next);
    }
    SkipPlaces(operands, counts.empty_inputs, &next, &registers_read_);
    if (IsLastHalf(i) && operations_[i].Has(".ci")) {
      ReadCarryIn(operands, i, next++);
    }
  }
  CheckEnd(operands, next);
}

// Control instructions also tell the compiler what they are about.
void LaneEncoder::CheckEnd(const Operands& operands, int32_t next) const {
  if (is_control_ || lane_ == Lane::kMemory) return;
  for (auto i = static_cast<size_t>(next); i < operands.size(); ++i) {
    CHECK(!operands[i]->IsData() || IsNothing(*operands[i]))
        << "No field for " << *operands[i] << Context();
  }
}

void LaneEncoder::SkipPlaces(const Operands& operands, int32_t count,
                             int32_t* next,
                             std::vector<Register>* registers) const {
  for (; count > 0; --count) {
    const auto index = static_cast<size_t>((*next)++);
    CHECK(index >= operands.size() || IsNothing(*operands[index]))
        << "No field for " << *operands[index] << Context();
    registers->push_back({"null", -1});
  }
}

LaneEncoder::Register LaneEncoder::ReadRegister(std::string_view operation,
                                                const Operands& operands,
                                                int32_t index, bool is_input,
                                                int32_t position) {
  const Operand& operand = GetOperand(operands, index);
  // The hardware hands a result over in the third field only.
  CHECK(!is_input || !IsBypass(operand) || registers_read_.size() == 2)
      << "Bypass in the wrong place" << Context();
  const bool is_predicate = is_input ? ReadsPredicate(operation, position)
                                     : WritesPredicates(operation);
  CHECK(IsNothing(operand) || IsBypass(operand) ||
        operand.IsPredicate() == is_predicate)
      << (is_predicate ? "Expected a predicate register but got "
                       : "No register of numbers: ")
      << operand << Context();
  CHECK(!IsCode(operand) ||
        IsOneOf(operation, {"rdstat", "stall", "startio", "startioi"}))
      << "No register: " << operand << Context();
  return {NameOf(operand, is_input, position), index};
}

const Operand& LaneEncoder::GetOperand(const Operands& operands,
                                       int32_t index) const {
  CHECK(index >= 0 && index < static_cast<int32_t>(operands.size()))
      << "Missing operand" << Context();
  return *operands[static_cast<size_t>(index)];
}

void LaneEncoder::ReadCarryIn(const Operands& operands, size_t operation,
                              int32_t predicate) {
  const size_t source = operation > 0 && !is_wide_ ? 2 : 0;
  CHECK_GT(registers_read_.size(), source) << Context();
  if (operation > 0 && has_bypass_) {
    CheckFusedPredicate(operands, predicate, registers_read_[source],
                        /*allow_data_bypass=*/false);
    registers_read_[2].name = "null";
  } else {
    CheckPredicateMatches(operands, /*is_input=*/true, predicate,
                          registers_read_[source].name);
  }
}

void LaneEncoder::ReadCarryOut(const Operands& operands, size_t operation,
                               int32_t predicate) {
  const size_t result =
      operation > 0 || HasWideResult(operations_[operation].base()) ? 1 : 0;
  CHECK_GT(registers_written_.size(), result) << Context();
  CheckPredicateMatches(operands, /*is_input=*/false, predicate,
                        registers_written_[result].name);
}

// A selection that reads the result of the first operation.
void LaneEncoder::ReadFusedSelect(const Operands& operands) {
  if (operations_.size() < 2 || !has_bypass_ ||
      !IsOneOf(operations_[1].base(), {"satu", "sel"})) {
    return;
  }
  CHECK_GT(registers_read_.size(), 2u) << "Missing register_name" << Context();
  CHECK(encoding_.version > IsaVersion::TAVIK ||
        IsOneOf(operations_[0].base(), {"slt", "sle", "seq", "sne"}))
      << "Invalid op fused with select" << Context();
  Register& data = registers_read_[2];
  CheckFusedPredicate(operands, data.operand - 1, data,
                      /*allow_data_bypass=*/true);
  data.name = "null";
}

// From the order of the text to that of the fields.
void LaneEncoder::OrderInputs() {
  std::vector<Register>& registers = registers_read_;
  const std::string_view operation = operations_.front().base();
  if (operation == "branch") {
    std::swap(registers.at(0), registers.at(1));
  } else if (is_mad_) {
    if (IsNarrowMad(operation)) registers.push_back({"null", -1});
    CHECK_EQ(registers.size(), 4u) << Context();
    std::swap(registers[2], registers[3]);
  }
}

std::string LaneEncoder::NameOf(const Operand& operand, bool is_input,
                                int32_t position) {
  if (operand.IsSymbol()) {
    return PlaceNumber(ReadConstant(operand), is_input, position);
  }
  if (operand.Type() == OPERAND_TYPE_CONSTANT) {
    return NameOfConstant(operand, is_input, position);
  }
  switch (operand.RegisterType()) {
    case OPERAND_REGISTER_Interlock:
      return kNumberPrefix + std::to_string(operand.Index());
    case OPERAND_REGISTER_Broadcast:
      return "imm";
    case OPERAND_REGISTER_Bypass:
    case OPERAND_REGISTER_PredicateBypass:
      return "null";
    default:
      return operand.ToString();
  }
}

std::string LaneEncoder::NameOfConstant(const Operand& operand, bool is_input,
                                        int32_t position) {
  switch (operand.ConstantType()) {
    case OPERAND_CONSTANT_SourceEncoded:
      return kNumberPrefix + std::to_string(operand.Index());
    case OPERAND_CONSTANT_PredicateConstant:
    case OPERAND_CONSTANT_ScalarPredicateConstant:
      return operand.ToString();
    case OPERAND_CONSTANT_Null:
    case OPERAND_CONSTANT_Zero:
      return "zero";
    case OPERAND_CONSTANT_PredicateNull:
      return "pf";
    case OPERAND_CONSTANT_MemImm:
      SetMemoryImmediate(
          ReadConstant(operand),
          IsAnyOf(instruction_->Opcode(), {OPCODE_rdnx, OPCODE_rdny}));
      return "memimm";
    default:
      return PlaceNumber(ReadConstant(operand), is_input, position);
  }
}

std::string LaneEncoder::PlaceNumber(int64_t value, bool is_input,
                                     int32_t position) {
  const Opcode opcode = instruction_->Opcode();
  const bool is_address =
      is_input &&
      ((position == 0 &&
        IsAnyOf(opcode,
                {OPCODE_ldu, OPCODE_stu, OPCODE_ldw, OPCODE_stw, OPCODE_ldp,
                 OPCODE_ldd, OPCODE_stp, OPCODE_stpm, OPCODE_stdm, OPCODE_stia,
                 OPCODE_mmov, OPCODE_quadrant})) ||
       (position == 1 && IsAnyOf(opcode, {OPCODE_branch, OPCODE_rdnxyi})));
  if (is_address) {
    SetMemoryImmediate(value, /*allow_signed=*/false);
    return "memimm";
  }
  SetImmediate(value);
  return "imm";
}

int64_t LaneEncoder::ReadConstant(const Operand& operand) const {
  const Program* const program = CHECK_NOTNULL(word_->program());
  if (operand.IsSymbol() && !program->HasSymbol(operand.ToString())) {
    CHECK(options_.allow_undefined_symbols)
        << "Undefined symbol: " << operand << Context();
    return 0;
  }
  return operand.Read(program->ConstantContext());
}

// The memory lane has two registers only. It may borrow a source of the math
// lane, and takes addresses from the word.
void LaneEncoder::AssignMemoryRegisters() {
  const auto read = [this](size_t index) -> const std::string& {
    return registers_read_.at(index).name;
  };
  const auto take_address = [this](int index) {
    SetMemoryImmediate(ReadConstant(*instruction_->Input(index)),
                       /*allow_signed=*/false);
  };
  // What it leaves alone where lanes are masked.
  const auto check_kept = [this](const Operand& kept, const char* error) {
    CHECK(kept.ToString() == instruction_->Output(0)->ToString())
        << error << Context();
  };
  if (!registers_written_.empty()) {
    outputs_[0].Set(registers_written_.front().name);
  }
  switch (instruction_->Opcode()) {
    case OPCODE_ldpm:
    case OPCODE_lddm:
      if (instruction_->Input(0)->ToString() != "zero") {
        check_kept(*instruction_->Input(0), "Invalid lddm/ldpm");
      }
      take_address(1);
      inputs_[0].Set(read(0));
      break;
    case OPCODE_stpm:
    case OPCODE_stdm:
      take_address(0);
      inputs_[0].Set(read(1));
      shared_source_.Set(read(2));
      break;
    case OPCODE_stp:
    case OPCODE_quadrant:
    case OPCODE_rdnx:
    case OPCODE_rdny:
      inputs_[0].Set(read(0));
      shared_source_.Set(read(1));
      break;
    case OPCODE_stia:
      take_address(0);
      inputs_[0].Set(read(1));
      break;
    case OPCODE_rdnxyi:
      if (instruction_->Inputs().size() > 2) {
        check_kept(*instruction_->Input(2),
                   "Only the output can keep its value");
      }
      take_address(1);
      inputs_[0].Set(read(0));
      break;
    default:
      CHECK_LE(registers_read_.size(), inputs_.size()) << Context();
      if (!registers_read_.empty()) inputs_[0].Set(read(0));
      break;
  }
}

void LaneEncoder::CheckSharedPredicate(std::string_view operation, size_t index,
                                       const std::string& predicate,
                                       const std::string& name) const {
  CHECK_EQ(CodeIn(registers_, name), CodeIn(predicates_, predicate))
      << "Invalid " << operation << ": predicate "
      << (operation == "dsel"
              ? absl::StrCat(index, " must match source ", index)
              : "must match 1st source register")
      << Context();
}

// The flags of a transfer share the fields of its last three registers. Null
// leaves them to what these happen to be. The sheet generator's registers are
// those of the interlock.
void LaneEncoder::CheckTransferFlags(const Operands& operands,
                                     int32_t first) const {
  for (int32_t i = 0; i < 3; ++i) {
    const Operand& flag = GetOperand(operands, first + i);
    if (flag.ConstantType() == OPERAND_CONSTANT_Null) continue;
    CheckSharedPredicate(instruction_->Mnemonic(), 0, flag.ToString(),
                         registers_read_[static_cast<size_t>(i + 1)].name);
  }
  if (instruction_->Opcode() != OPCODE_startio) return;
  const Operand& generator = GetOperand(operands, first + 3);
  CHECK(generator.RegisterType() == OPERAND_REGISTER_SheetGenerator &&
        generator.Index() == 16 * instruction_->Output(0)->Index())
      << "Not the interlock's registers: " << generator << Context();
}

void LaneEncoder::CheckPredicateMatches(const Operands& operands, bool is_input,
                                        int32_t predicate,
                                        const std::string& name) {
  const Operand& operand = GetOperand(operands, predicate);
  CHECK_EQ(CodeIn(predicates_, NameOf(operand, is_input, predicate)),
           CodeIn(registers_, name))
      << "Invalid predicate: must match register source" << Context();
}

// The second operation of a fused pair gets its predicate from the first. What
// it selects must come from there, too, or be what the first one reads.
void LaneEncoder::CheckFusedPredicate(const Operands& operands,
                                      int32_t predicate, const Register& data,
                                      bool allow_data_bypass) const {
  const bool has_data = HasDataResult(operations_.front().base());
  const RegisterType type = GetOperand(operands, predicate).RegisterType();
  CHECK(type == OPERAND_REGISTER_PredicateBypass ||
        (allow_data_bypass && !has_data && type == OPERAND_REGISTER_Bypass))
      << "Fused instruction must bypass predicate" << Context();
  if (has_data) {
    CHECK_EQ(GetOperand(operands, data.operand).RegisterType(),
             OPERAND_REGISTER_Bypass)
        << "Predicate bypass without data bypass" << Context();
  } else {
    CHECK_EQ(CodeIn(registers_, data.name),
             RegisterCode(registers_read_.front().name))
        << "Fused instruction without register bypass: src2 must match src0"
        << Context();
  }
}

void LaneEncoder::SetImmediate(int64_t value) {
  CheckRange(value, kImmediate.width, /*allow_signed=*/true);
  RecordImmediate(static_cast<int32_t>(value));
}

void LaneEncoder::RecordImmediate(int32_t value) {
  if (!immediate_.has_value()) immediate_ = value;
  CHECK_EQ(static_cast<uint16_t>(*immediate_), static_cast<uint16_t>(value))
      << "Immediate bits not equivalent" << Context();
}

void LaneEncoder::SetMemoryImmediate(int64_t value, bool allow_signed) {
  const bool is_scalar = lane_ == Lane::kScalar;
  CheckRange(value,
             is_scalar ? kScalarMemoryImmediateWidth : kMemoryImmediate.width,
             allow_signed || is_scalar);
  if (!memory_immediate_.has_value()) {
    memory_immediate_ = static_cast<int32_t>(value);
  }
  CHECK_EQ(*memory_immediate_, value)
      << "Memory immediates must be equal" << Context();
}

void LaneEncoder::CheckRange(int64_t value, int32_t width,
                             bool allow_signed) const {
  const bool is_signed =
      allow_signed &&
      (is_signed_ || IsAnyOf(instruction_->Opcode(),
                             {OPCODE_abs, OPCODE_absw, OPCODE_absadd,
                              OPCODE_absaddw, OPCODE_absd, OPCODE_dabs}));
  // Two operations may read the same bits in both ways.
  const bool is_unsigned = !is_signed || mixes_signs_;
  const int64_t half = int64_t{1} << (width - 1);
  const int64_t end = is_unsigned ? 2 * half : half;
  const int64_t min = is_signed ? -half : 0;
  CHECK(min <= value && value < end)
      << "Found immediate " << value << " outside " << width << "-bit range ["
      << min << ", " << end - 1 << "]" << Context();
}

const CodeTable& LaneEncoder::OperationTable() const {
  if (lane_ == Lane::kMemory) return encoding_.memory;
  if (is_mad_) return encoding_.mad;
  return is_control_ ? encoding_.scalar : encoding_.math;
}

uint32_t LaneEncoder::OperationCode(std::string_view name) const {
  const CodeTable& table = OperationTable();
  if (name == "mov" && options_.replace_mov_by_xor) name = "xor";
  // Newer processors add the zero that abs leaves in the next field.
  if (name == "abs" && !table.Has(name)) name = "absadd";
  CHECK(table.Has(name)) << "Map " << table.name() << " does not contain name "
                         << name << Context();
  return table.CodeOf(name);
}

std::string_view LaneEncoder::Normalise(std::string_view name) const {
  if (name == "pnull") name = "pf";
  if (name == "null") name = "zero";
  if (lane_ != Lane::kScalar) return name;
  if (name == "pf") return "spf";
  if (name == "pt") return "spt";
  if (name == "imm" || name == "memimm") return "simm";
  return name == "zero" ? "szero" : name;
}

uint32_t LaneEncoder::RegisterCode(std::string_view name) const {
  if (name.front() == kNumberPrefix) {
    const int32_t number = std::stoi(std::string(name.substr(1)));
    CHECK(number >= 0 && number < 1 << LaneFormat::kRegisterWidth)
        << "Source-encoded operands must be in the range [0,"
        << (1 << LaneFormat::kRegisterWidth) << ")" << Context();
    return static_cast<uint32_t>(number);
  }
  return CodeIn(registers_.Has(Normalise(name)) ? registers_ : predicates_,
                name);
}

uint32_t LaneEncoder::CodeIn(const CodeTable& table,
                             std::string_view name) const {
  if (name.front() == kNumberPrefix) return RegisterCode(name);
  name = Normalise(name);
  CHECK(table.Has(name)) << "Unknown register: " << name << Context();
  return table.CodeOf(name);
}

uint32_t LaneEncoder::ModeBits() const {
  const uint32_t control = is_control_ ? 4 : 0;  // Of the scalar lane only.
  return control | (is_mad_ || has_bypass_ ? 2 : 0) |
         (is_wide_ || has_bypass_ ? 1 : 0);
}

uint32_t LaneEncoder::ShiftCode() const {
  const InstructionModifiers& modifiers = instruction_->modifiers();
  std::string name = "f" + std::to_string(modifiers.fraction_bits());
  if (modifiers.Has(INSTRUCTION_MODIFIER_rtn)) name += ".rtn";
  CHECK(encoding_.mad_shift.Has(name))
      << "Unsupported shift modifier" << Context();
  return encoding_.mad_shift.CodeOf(name);
}

std::string LaneEncoder::Context() const {
  std::ostringstream text;
  text << "\nProblem assembling " << assembler::NameOf(lane_)
       << " lane in VLIW " << word_->sequence_number() << ":\n"
       << *word_ << "\n";
  // It knows the line of the source.
  if (instruction_ != nullptr) text << "from " << *instruction_;
  return text.str();
}

}  // namespace korvane::assembler
