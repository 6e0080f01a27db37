/*
 * Translates one lane's instruction into its fields of an instruction word, and ends the process
 * with the source text when something does not fit. BeginWord clears the state, Encode and
 * EncodeBroadcast collect claims on fields and immediates by name, and WriteTo looks up the codes
 * and sets the bits. Claims let several operands share a field as long as they agree. Operands
 * without a field, such as carries and shared predicates, are checked against the field that
 * implies them. BeginWord has to come first, since constants and error texts need the word, and
 * WriteTo relies on the instruction given to Encode.
 */
#include "korvane/compiler/assembler/lane_encoder.h"

#include <algorithm>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::assembler {
namespace {

// In front of a number that stands in a register's field itself.
constexpr char kNumberPrefix = '#';

// The names stand in the order of the Lane values, which serve as index.
const char* NameOf(Lane lane) {
  constexpr const char* kNames[] = {"Scalar", "Math", "Memory"};
  return kNames[static_cast<int>(lane)];
}

// Such an operand is handed from the first operation of a pair to the second and claims no field.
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
      // A predicate constant counts as nothing only with index 0; one with another index needs a
      // real field.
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

// Claiming a field again under the same name is fine, which lets two operations read one register.
// The names are compared as text: t1 after t1 passes, t2 after t1 ends the process.
void FieldClaim::Set(std::string_view name) {
  CHECK(name_.empty() || name_ == name)
      << "Resource is already in use: " << name_ << ", not " << name;
  name_ = name;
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

// All claims and flags belong to one word. A claim left over from the word before would clash with
// the new one or be written in its place.
void LaneEncoder::BeginWord(const Instruction* word) {
  word_ = word;
  instruction_ = nullptr;
  is_signed_ = mixes_signs_ = is_wide_ = has_bypass_ = false;
  operations_.clear();
  for (FieldClaim& claim : inputs_) claim.Clear();
  for (FieldClaim& claim : outputs_) claim.Clear();
  shared_source_.Clear();
  immediate_.reset();
  memory_immediate_.reset();
}

void LaneEncoder::Encode(const Instruction& instruction) {
  // Set before anything is read, so that the error texts below can quote the instruction.
  instruction_ = &instruction;
  // The operations come first: their places say how to read the operands, and their signs decide
  // which immediates are in range.
  ReadOperations();
  for (const Operands* operands :
       {&instruction.Outputs(), &instruction.Inputs()}) {
    has_bypass_ |=
        std::any_of(operands->begin(), operands->end(),
                    [](const Operand* operand) { return IsBypass(*operand); });
  }
  ReadOutputs();
  ReadInputs();
}

// Accepts nop, which claims nothing, or a plain set of bcast0 from a scalar temporary, a zero or a
// number. A nop leaves the field free, so it is written as zero unless something else claims it.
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
    // Zero has a register code of its own, so the immediate stays free for other uses.
    inputs_[kBroadcastInput].Set("zero");
  } else {
    const int64_t value = ReadConstant(input);
    // The range joins the signed and the unsigned reading of 16 bits. The cast keeps the bits, so
    // -1 and 65535 both become 0xffff.
    CHECK(value >= -32768 && value <= 65535)
        << "No broadcast of 16 bits: " << value << Context();
    EncodeBroadcast(static_cast<uint16_t>(value));
  }
}

// The number comes as bare bits, so there is no sign to check and SetImmediate with its range
// check is passed over.
void LaneEncoder::EncodeBroadcast(uint16_t value) {
  RecordImmediate(value);
  inputs_[kBroadcastInput].Set("imm");
}

// A claim on the immediate counts for any number here, because differing bits are found in
// RecordImmediate once that number is recorded. A claim on zero serves the number 0 alone.
bool LaneEncoder::Broadcasts(int32_t number) const {
  const std::string& name = inputs_[kBroadcastInput].name();
  return name == "imm" || (name == "zero" && number == 0);
}

// The memory lane's second source travels in this field of the math lane, which is where the
// decoder looks for it. The claim fails if the math lane already reads another register there.
void LaneEncoder::ClaimSharedSource(const FieldClaim& source) {
  if (source.InUse()) inputs_[kBorrowedInput].Set(source.name());
}

void LaneEncoder::WriteTo(InstructionWord* bits) const {
  bits->Set(format_.Mode(), ModeBits());
  for (size_t i = 0; i < static_cast<size_t>(format_.num_opcodes); ++i) {
    std::string_view name = "nop";
    if (i < operations_.size()) name = operations_[i].name;
    // A wide instruction repeats its opcode in both fields, also when it is a single entry. The
    // decoder insists on equal codes.
    if (is_wide_) name = operations_.front().name;
    bits->Set(format_.Opcode(static_cast<int32_t>(i)), OperationCode(name));
  }
  // The second opcode field holds the shift in this set, so it is written after the loop, which
  // has put a nop there.
  if (set_ == OperationSet::kMad) bits->Set(format_.Opcode(1), ShiftCode());

  const bool writes_predicates = (instruction_->Meta() & META_PREDICATE) != 0;
  for (int32_t i = 0; i < format_.num_outputs; ++i) {
    const FieldClaim& claim = outputs_[static_cast<size_t>(i)];
    if (writes_predicates && claim.InUse()) {
      // Registers and predicates share the output fields, and RegisterCode accepts names of either
      // kind. Without this check a register of numbers would be encoded as the predicate with the
      // same code. A result that is dropped has the name zero and passes.
      CHECK(claim.name() == "zero" || predicates_.Has(Normalise(claim.name())))
          << "Expected a predicate register but got " << claim.name()
          << Context();
    }
    bits->Set(format_.Output(i), CodeOf(claim));
  }
  for (int32_t i = 0; i < format_.num_inputs; ++i) {
    bits->Set(format_.Input(i), CodeOf(inputs_[static_cast<size_t>(i)]));
  }
}

void LaneEncoder::ReadOperations() {
  is_signed_ = instruction_->HasModifier(INSTRUCTION_MODIFIER_s);
  // Set early because the error text for an unknown operation names this table. An instruction
  // without children replaces it below with the set of its operation.
  set_ = lane_ == Lane::kMemory ? OperationSet::kMemory : OperationSet::kMath;
  for (const Instruction* child : instruction_->Children()) {
    AddOperation(*child);
    const bool is_signed =
        child->is_signed() || operations_.back().machine->IsSigned();
    // One child may be signed and the other not. Then both readings of an immediate are allowed,
    // which CheckRange needs to know.
    mixes_signs_ |= is_signed != instruction_->is_signed();
    is_signed_ |= is_signed;
  }
  // Without children, the instruction is itself the only operation.
  if (operations_.empty()) {
    AddOperation(*instruction_);
    const MachineOperation& operation = *operations_.front().machine;
    set_ = operation.set;
    is_signed_ |= operation.IsSigned();
  }
  // A wide version takes two entries, so it cannot be paired with a further operation where the
  // lane has two opcodes.
  CHECK_LE(operations_.size(), static_cast<size_t>(format_.num_opcodes))
      << "Too many operations" << Context();
}

void LaneEncoder::AddOperation(const Instruction& instruction) {
  const InstructionModifiers& modifiers = instruction.modifiers();
  CHECK(!modifiers.Has(INSTRUCTION_MODIFIER_b32))
      << "Found .b32 modifier" << Context();
  CHECK(!modifiers.Has(INSTRUCTION_MODIFIER_b8))
      << "Found .b8 modifier" << Context();
  const std::string mnemonic = instruction.Mnemonic();
  const MachineOperation* const machine = FindOperation(lane_, mnemonic);
  CHECK(machine != nullptr) << NoSuchName(mnemonic);
  std::string name(machine->name);
  // The order is fixed because the tables are searched by the full name: an add with carry out and
  // sign is add.s.co, however its modifiers were written. Those that the operation does not take
  // are left out of the name.
  for (const auto& [modifier, text] :
       {std::pair(INSTRUCTION_MODIFIER_s, ".s"),
        std::pair(INSTRUCTION_MODIFIER_pk, ".pk"),
        std::pair(INSTRUCTION_MODIFIER_ci, ".ci"),
        std::pair(INSTRUCTION_MODIFIER_co, ".co"),
        std::pair(INSTRUCTION_MODIFIER_ov, ".ov")}) {
    if (modifiers.Has(modifier) && machine->Takes(text)) name += text;
  }
  operations_.push_back({machine, name});
  is_wide_ |= machine->IsWide();
  // A mnemonic that differs from the name of the machine operation asks for its wide version,
  // which not every processor has.
  if (mnemonic == machine->name) return;
  CHECK(machine->wide_versions.Has(encoding_.version))
      << (mnemonic == "shrw" || mnemonic == "shlw"
              ? "Wide shift (shrw/shlw) not supported on Tavik" + Context()
              : NoSuchName(mnemonic));
  is_wide_ = true;
  // The two halves are the same operation on separate registers, so the entry is doubled and each
  // copy reads its own operands.
  operations_.push_back(operations_.back());
}

// Walks the operands in written order, with next as the position. In a wide add with carry out,
// whose halves have one output each, t0 goes to field 0, t1 to field 1, and the predicate after
// them is checked against field 1.
void LaneEncoder::ReadOutputs() {
  const Operands& operands = instruction_->Outputs();
  int32_t next = 0;
  for (size_t i = 0; i < operations_.size(); ++i) {
    const OperationForm& operation = operations_[i];
    size_t field = i;
    for (const Place& place : operation.machine->places.outputs()) {
      field = i + place.field;
      ReadField(place, operands, next++, GetField(&outputs_, field));
    }
    if (IsLastHalf(i) && (operation.Has(".co") || operation.Has(".ov"))) {
      CheckCarry(GetOperand(operands, next++), outputs_[field]);
    }
  }
  CheckEnd(operands, next);
}

void LaneEncoder::ReadInputs() {
  const Operands& operands = instruction_->Inputs();
  int32_t next = 0;
  // These operands are checked against fields, so they wait until those are claimed. For a wide
  // instruction that means until both halves are read, though the operands are written with the
  // first half. Their positions are taken at once to keep next in step.
  std::vector<std::pair<Place, int32_t>> without_field;
  for (size_t i = 0; i < operations_.size(); ++i) {
    const size_t first = 2 * i;
    for (const Place& place : operations_[i].machine->places.inputs()) {
      if (place.HasField()) {
        ReadField(place, operands, next++,
                  GetField(&inputs_, first + place.field));
      } else if (!is_wide_ || i == 0) {
        without_field.emplace_back(place, next++);
      }
    }
    if (!IsLastHalf(i)) continue;
    for (const auto& [place, index] : without_field) {
      ReadWithoutField(place, index, i);
    }
    without_field.clear();
    if (!operations_[i].Has(".ci")) continue;
    const Operand& carry = GetOperand(operands, next++);
    if (IsFused(i)) {
      CheckFusedPredicate(carry, /*allow_data_bypass=*/false);
    } else {
      // The carry enters through the lower half of a wide instruction, so it is compared with
      // field 0 there, and with the operation's own first field otherwise.
      CheckCarry(carry, inputs_[is_wide_ ? 0 : first]);
    }
  }
  CheckEnd(operands, next);
}

// Whatever the memory lane has no field for is known to the compiler alone.
void LaneEncoder::CheckEnd(const Operands& operands, int32_t next) const {
  if (lane_ == Lane::kMemory) return;
  for (auto i = static_cast<size_t>(next); i < operands.size(); ++i) {
    CheckNothing(operands, i);
  }
}

// Control instructions also tell the compiler what they are about.
void LaneEncoder::CheckNothing(const Operands& operands, size_t index) const {
  // An operand that is absent is as good as nothing, so the index may lie past the end.
  if (set_ == OperationSet::kControl || index >= operands.size()) return;
  const Operand& operand = *operands[index];
  CHECK(!operand.IsData() || IsNothing(operand))
      << "No field for " << operand << Context();
}

void LaneEncoder::ReadField(const Place& place, const Operands& operands,
                            int32_t index, FieldClaim* field) {
  if (place.kind == Place::kNothing) {
    CheckNothing(operands, static_cast<size_t>(index));
    return;
  }
  const Operand& operand = GetOperand(operands, index);
  CheckKind(place, operand, field);
  // A bypass leaves the field unclaimed, and CheckFusedPredicate takes a free field as the sign
  // that data is bypassed.
  if (!IsBypass(operand)) field->Set(NameOf(operand, place));
}

// An operand that means nothing fits registers and predicates alike. The field may be null for
// places without one, which then refuse a bypass.
void LaneEncoder::CheckKind(const Place& place, const Operand& operand,
                            const FieldClaim* field) const {
  // The hardware hands a result over in the third field only.
  CHECK(!IsBypass(operand) || (field == &inputs_[kBorrowedInput] &&
                               operations_.size() == 2 && !is_wide_))
      << "Bypass in the wrong place" << Context();
  const bool is_predicate = place.kind == Place::kPredicate;
  CHECK(IsNothing(operand) || IsBypass(operand) ||
        operand.IsPredicate() == is_predicate)
      << (is_predicate ? "Expected a predicate register but got "
                       : "No register of numbers: ")
      << operand << Context();
  CHECK(!IsCode(operand) || place.kind == Place::kSource ||
        place.kind == Place::kInterlock)
      << "No register: " << operand << Context();
}

// Each kind of place has its own rule for what the operand must equal. It is called when the
// fields of the operation, or of both halves, are claimed.
void LaneEncoder::ReadWithoutField(const Place& place, int32_t index,
                                   size_t operation) {
  const Operands& operands = instruction_->Inputs();
  // This operand may be missing. It returns before GetOperand, which would end the process.
  if (place.kind == Place::kOptionalOldResult &&
      index >= static_cast<int32_t>(operands.size())) {
    return;
  }
  const Operand& operand = GetOperand(operands, index);
  const auto is_old_result = [&] {
    return operand.ToString() == instruction_->Output(0)->ToString();
  };
  switch (place.kind) {
    case Place::kWordAddress:
      CheckKind(place, operand, /*field=*/nullptr);
      SetMemoryImmediate(ReadConstant(operand), /*allow_signed=*/false);
      break;
    case Place::kOldResult:
      CHECK(operand.ToString() == "zero" || is_old_result())
          << "Invalid lddm/ldpm" << Context();
      break;
    case Place::kOptionalOldResult:
      CHECK(is_old_result())
          << "Only the output can keep its value" << Context();
      break;
    case Place::kInterlockRegisters:
      // An interlock covers 16 registers: interlock 2 goes with the one of index 32, as the
      // decoder prints it.
      CHECK(operand.RegisterType() == OPERAND_REGISTER_SheetGenerator &&
            operand.Index() == 16 * instruction_->Output(0)->Index())
          << "Not the interlock's registers: " << operand << Context();
      break;
    default:
      if (IsFused(operation)) {
        // The selection gets its predicate inside the processor, so the first operation has to be
        // one that can feed it on this version.
        CHECK(operations_.front().machine->FeedsSelection(encoding_.version))
            << "Invalid op fused with select" << Context();
        CheckFusedPredicate(operand, /*allow_data_bypass=*/true);
      } else if (place.kind != Place::kSharedFlag ||
                 operand.ConstantType() != OPERAND_CONSTANT_Null) {
        CheckSharedPredicate(place, operand, operation);
      }
  }
}

FieldClaim* LaneEncoder::GetField(std::vector<FieldClaim>* fields,
                                  size_t index) {
  // Stores of the memory lane have two registers, and one field.
  if (lane_ == Lane::kMemory && index == 1) return &shared_source_;
  CHECK_LT(index, fields->size()) << Context();
  return &(*fields)[index];
}

const Operand& LaneEncoder::GetOperand(const Operands& operands,
                                       int32_t index) const {
  CHECK(index >= 0 && index < static_cast<int32_t>(operands.size()))
      << "Missing operand" << Context();
  return *operands[static_cast<size_t>(index)];
}

// Gives the name to look up in the code tables. It is not a mere conversion: a constant also
// records its value as an immediate, and that can fail when another operand has taken those bits.
std::string LaneEncoder::NameOf(const Operand& operand, const Place& place) {
  if (operand.IsSymbol()) {
    return PlaceNumber(ReadConstant(operand), place);
  }
  if (operand.Type() == OPERAND_TYPE_CONSTANT) {
    return NameOfConstant(operand, place);
  }
  switch (operand.RegisterType()) {
    case OPERAND_REGISTER_Interlock:
      // The prefix makes RegisterCode use the number itself, so interlock 3 is "#3" and gets code
      // 3.
      return kNumberPrefix + std::to_string(operand.Index());
    case OPERAND_REGISTER_Broadcast:
      // A broadcast value is read through the same code as an immediate.
      return "imm";
    default:
      return operand.ToString();
  }
}

std::string LaneEncoder::NameOfConstant(const Operand& operand,
                                        const Place& place) {
  switch (operand.ConstantType()) {
    case OPERAND_CONSTANT_SourceEncoded:
      return kNumberPrefix + std::to_string(operand.Index());
    case OPERAND_CONSTANT_PredicateConstant:
    case OPERAND_CONSTANT_ScalarPredicateConstant:
      return operand.ToString();
    case OPERAND_CONSTANT_Null:
    case OPERAND_CONSTANT_Zero:
      // Both spellings get one name, or two operands that mean zero would clash in a shared field.
      return "zero";
    case OPERAND_CONSTANT_PredicateNull:
      return "pf";
    case OPERAND_CONSTANT_MemImm:
      // Only a distance may be negative outside the scalar lane, and the decoder reads the sign by
      // the same rule.
      SetMemoryImmediate(ReadConstant(operand), place.kind == Place::kDistance);
      return "memimm";
    default:
      return PlaceNumber(ReadConstant(operand), place);
  }
}

// The kind of place decides which immediate takes the number. In the scalar lane both names end up
// as simm, and the decoder again tells them apart by the place.
std::string LaneEncoder::PlaceNumber(int64_t value, const Place& place) {
  if (place.kind == Place::kAddress) {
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
    // Stands in for the undefined symbol, so that the rest can still be assembled.
    return 0;
  }
  return operand.Read(program->ConstantContext());
}

// The predicate has no field and is implied by the register beside it, so the two codes must
// agree, not the names. For a wide instruction the operation is the upper half, whose fields start
// at 2.
void LaneEncoder::CheckSharedPredicate(const Place& place,
                                       const Operand& predicate,
                                       size_t operation) const {
  const std::string_view name = operations_[operation].machine->name;
  CHECK_EQ(CodeOf(inputs_[2 * operation + place.field]),
           CodeIn(predicates_, predicate.ToString()))
      << "Invalid " << name << ": predicate "
      << (name == "dsel"
              ? absl::StrCat(place.field, " must match source ", place.field)
              : "must match 1st source register")
      << Context();
}

void LaneEncoder::CheckCarry(const Operand& predicate,
                             const FieldClaim& field) {
  // NameOf turns a null predicate into pf, which has a code. A field that nobody claimed counts as
  // zero.
  CHECK_EQ(CodeIn(predicates_, NameOf(predicate, {Place::kPredicate})),
           CodeOf(field))
      << "Invalid predicate: must match register source" << Context();
}

// The second operation of a fused pair gets its predicate from the first. What
// it selects must come from there, too, or be what the first one reads.
void LaneEncoder::CheckFusedPredicate(const Operand& predicate,
                                      bool allow_data_bypass) {
  FieldClaim& data = inputs_[kBorrowedInput];
  const bool has_data = operations_.front().machine->WritesRegister();
  const RegisterType type = predicate.RegisterType();
  CHECK(type == OPERAND_REGISTER_PredicateBypass ||
        (allow_data_bypass && !has_data && type == OPERAND_REGISTER_Bypass))
      << "Fused instruction must bypass predicate" << Context();
  // If the first operation writes a register, the selection must take that result by bypass, which
  // leaves the field free. If it writes none, the field has to name the same register as the first
  // input.
  if (has_data) {
    CHECK(!data.InUse()) << "Predicate bypass without data bypass" << Context();
  } else {
    CHECK_EQ(CodeOf(data), CodeOf(inputs_.front()))
        << "Fused instruction without register bypass: src2 must match src0"
        << Context();
  }
  // A fused pair does not need this field in the word. Releasing it lets a store in the memory
  // lane claim it.
  data.Clear();
}

void LaneEncoder::SetImmediate(int64_t value) {
  // The check comes before the cast below, which could otherwise cut off high bits unseen.
  CheckRange(value, kImmediate.width, /*allow_signed=*/true);
  RecordImmediate(static_cast<int32_t>(value));
}

void LaneEncoder::RecordImmediate(int32_t value) {
  if (!immediate_.has_value()) immediate_ = value;
  // Only the low 16 bits are compared, since that is what the operations share: -1 and 65535
  // agree, while 1 and 2 do not. The first value is the one that is kept.
  CHECK_EQ(static_cast<uint16_t>(*immediate_), static_cast<uint16_t>(value))
      << "Immediate bits not equivalent" << Context();
}

void LaneEncoder::SetMemoryImmediate(int64_t value, bool allow_signed) {
  const bool is_scalar = lane_ == Lane::kScalar;
  // The scalar lane has its own width here and takes signed numbers in every place.
  CheckRange(value,
             is_scalar ? kScalarMemoryImmediateWidth : kMemoryImmediate.width,
             allow_signed || is_scalar);
  if (!memory_immediate_.has_value()) {
    memory_immediate_ = static_cast<int32_t>(value);
  }
  // Unlike the other immediate, this one is compared by value, so the same bits with another sign
  // do not pass.
  CHECK_EQ(*memory_immediate_, value)
      << "Memory immediates must be equal" << Context();
}

// With 16 bits, signed operations allow -32768 to 32767 and unsigned ones 0 to 65535. A pair that
// mixes both allows -32768 to 65535. The result rests on the signs found by ReadOperations.
void LaneEncoder::CheckRange(int64_t value, int32_t width,
                             bool allow_signed) const {
  const bool is_signed = allow_signed && is_signed_;
  // Two operations may read the same bits in both ways.
  const bool is_unsigned = !is_signed || mixes_signs_;
  const int64_t half = int64_t{1} << (width - 1);
  const int64_t end = is_unsigned ? 2 * half : half;
  const int64_t min = is_signed ? -half : 0;
  CHECK(min <= value && value < end)
      << "Found immediate " << value << " outside " << width << "-bit range ["
      << min << ", " << end - 1 << "]" << Context();
}

uint32_t LaneEncoder::OperationCode(std::string_view name) const {
  const CodeTable& table = encoding_.OperationsOf(set_);
  // The second source of a mov is unclaimed and encoded as zero, and xor with zero gives the same
  // result.
  if (name == "mov" && options_.replace_mov_by_xor) name = "xor";
  // Newer processors add the zero that abs leaves in the next field.
  if (name == "abs" && !table.Has(name)) name = "absadd";
  CHECK(table.Has(name)) << NoSuchName(name);
  return table.CodeOf(name);
}

std::string LaneEncoder::NoSuchName(std::string_view operation) const {
  return "Map " + encoding_.OperationsOf(set_).name() +
         " does not contain name " + std::string(operation) + Context();
}

std::string_view LaneEncoder::Normalise(std::string_view name) const {
  // The general names are settled first because the scalar ones build on them: pnull becomes pf
  // and then spf, null becomes zero and then szero.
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
  // Registers are tried first, then predicates. A name found in neither ends the process in
  // CodeIn, which calls back here for numbered names alone, so the two do not loop.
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

uint32_t LaneEncoder::CodeOf(const FieldClaim& field) const {
  // A free field is written as the zero register, not left unset.
  return RegisterCode(field.InUse() ? field.name() : "zero");
}

// Gives the decoder's modes: 0 for a pair, 1 for wide, 2 for a multiplication with shift, 3 for a
// fused pair and 4 for control. A bypass sets both low bits, which makes the 3.
uint32_t LaneEncoder::ModeBits() const {
  return (set_ == OperationSet::kControl ? 4 : 0) |
         (set_ == OperationSet::kMad || has_bypass_ ? 2 : 0) |
         (is_wide_ || has_bypass_ ? 1 : 0);
}

uint32_t LaneEncoder::ShiftCode() const {
  const InstructionModifiers& modifiers = instruction_->modifiers();
  // Builds the table's spelling: 8 fraction bits with rtn give f8.rtn. A shift that the table
  // lacks has no code.
  std::string name = "f" + std::to_string(modifiers.fraction_bits());
  if (modifiers.Has(INSTRUCTION_MODIFIER_rtn)) name += ".rtn";
  CHECK(encoding_.mad_shift.Has(name))
      << "Unsupported shift modifier, unless with .b32," << Context();
  return encoding_.mad_shift.CodeOf(name);
}

std::string LaneEncoder::Context() const {
  base::TextStream text;
  // It knows the line of the source.
  if (instruction_ != nullptr) text << " in " << *instruction_;
  // The namespace is needed because the member NameOf hides the function above.
  text << "\nProblem assembling " << assembler::NameOf(lane_)
       << " lane in VLIW " << word_->sequence_number() << ":\n"
       << *word_;
  return text.str();
}

}  // namespace korvane::assembler
