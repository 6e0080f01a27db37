#include "korvane/compiler/representation/isa_parser.h"

#include <algorithm>
#include <array>
#include <string>
#include <utility>

#include "absl/strings/ascii.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "korvane/base/data_type.h"
#include "korvane/base/partition_parameters.h"
#include "korvane/compiler/representation/bundled_instruction.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/isa_scanner.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"

namespace korvane {
namespace {

using common::software::DataType;

struct OperandCount {
  size_t inputs;
  size_t outputs;
};

// What an instruction cannot run without. Arithmetic takes missing inputs for
// 0, and the ends of blocks are completed later.
OperandCount MinimumOperands(Opcode opcode) {
  switch (opcode) {
    case OPCODE_ldu:
    case OPCODE_stall:
    case OPCODE_stalli:
    case OPCODE_assert:
    case OPCODE_voteand:
    case OPCODE_voteor:
    case OPCODE_vldu:
    case OPCODE_dumpc:
      return {1, 0};
    case OPCODE_FUSED:
    case OPCODE_ldp:
    case OPCODE_ldd:
    case OPCODE_rdstat:
    case OPCODE_srdstat:
    case OPCODE_i2f:
    case OPCODE_f2i:
    case OPCODE_vbranch:
    case OPCODE_is_first_xy:
      return {1, 1};
    case OPCODE_ldw:
    case OPCODE_unpack:
      return {1, 2};
    case OPCODE_stu:
    case OPCODE_stp:
    case OPCODE_stia:
    case OPCODE_branch:
    case OPCODE_interrupt:
      return {2, 0};
    case OPCODE_ldc:
    case OPCODE_lut:
    case OPCODE_load:
    case OPCODE_rdnx:
    case OPCODE_rdny:
    case OPCODE_rdnxyi:
    case OPCODE_quadrant:
    case OPCODE_pack:
    case OPCODE_makehalo:
      return {2, 1};
    case OPCODE_stw:
    case OPCODE_stpm:
    case OPCODE_stdm:
    case OPCODE_store:
      return {3, 0};
    case OPCODE_ldpm:
    case OPCODE_lddm:
    case OPCODE_daadd:
    case OPCODE_daaddfp:
    case OPCODE_shift:
    case OPCODE_share_group:
    case OPCODE_compact:
    case OPCODE_expand:
      return {3, 1};
    case OPCODE_vstpm:
      return {4, 0};
    case OPCODE_vldpm:
    case OPCODE_vlddm:
    case OPCODE_dsel:
    case OPCODE_butterfly:
      return {4, 1};
    case OPCODE_broadcast:
    case OPCODE_ldvec:
      return {5, 1};
    case OPCODE_consume:
    case OPCODE_commit:
      return {8, 0};
    case OPCODE_startio:
    case OPCODE_startioi:
    case OPCODE_assemble:
      return {8, 1};
    case OPCODE_input:
      return {10, 1};
    case OPCODE_output:
    case OPCODE_aadd:
    case OPCODE_aaddfp:
      return {11, 0};
    case OPCODE_ldsheet:
    case OPCODE_stsheet:
    case OPCODE_stvec:
      return {14, 1};
    default:
      return {0, 0};
  }
}

// Whether no value comes behind a dependency. Texts may stand among the values
// that an instruction prints, but not among those that it stores.
bool HasDataFirst(const Instruction& instruction) {
  const auto is_last = [&instruction](const Operand* operand) {
    return !operand->IsData() && (operand->Type() == OPERAND_TYPE_DEPENDENCY ||
                                  instruction.IsStore());
  };
  for (const auto* operands : {&instruction.Inputs(), &instruction.Outputs()}) {
    const auto last = std::find_if(operands->begin(), operands->end(), is_last);
    if (std::any_of(last, operands->end(),
                    [](const Operand* operand) { return operand->IsData(); })) {
      return false;
    }
  }
  return true;
}

// DATA_TYPE_UNKNOWN if there is none.
DataType FindDataType(int32_t element_type, int32_t bits) {
  static constexpr struct {
    int32_t element_type, bits;
    DataType type;
  } kTypes[] = {
      {IsaToken::kInt, 8, common::software::DATA_TYPE_INT8},
      {IsaToken::kInt, 16, common::software::DATA_TYPE_INT16},
      {IsaToken::kInt, 32, common::software::DATA_TYPE_INT32},
      {IsaToken::kUint, 1, common::software::DATA_TYPE_UINT8},
      {IsaToken::kUint, 8, common::software::DATA_TYPE_UINT8},
      {IsaToken::kUint, 16, common::software::DATA_TYPE_UINT16},
      {IsaToken::kUint, 32, common::software::DATA_TYPE_UINT32},
      {IsaToken::kFloatingPoint, 16, common::software::DATA_TYPE_FLOAT16},
      {IsaToken::kFloatingPoint, 32, common::software::DATA_TYPE_FLOAT32}};
  for (const auto& row : kTypes) {
    if (row.element_type == element_type && row.bits == bits) return row.type;
  }
  return common::software::DATA_TYPE_UNKNOWN;
}

// A recursive descent: one function for each construct of the language. They
// return false after an error, which is the parser's result then.
class Parser {
 public:
  explicit Parser(std::string_view text) : scanner_(text) { Advance(); }

  util::StatusOr<std::vector<std::unique_ptr<Program>>> Parse(bool only_one);

 private:
  using Operands = std::vector<Operand*>;

  // --- Tokens

  void Advance();
  // For the statement that is being read, and for this token.
  bool Fail(const std::string& message) { return Fail(line_, message); }
  bool FailAtToken(const char* message = "syntax error") {
    return Fail(token_.line, message);
  }
  bool Fail(int32_t line, const std::string& message);
  // These go on to the next token if this one fits.
  bool Accept(IsaToken::Type type);
  bool Accept(char punctuation);
  bool Expect(char punctuation);
  bool ReadToken(IsaToken::Type type, IsaToken* token);
  bool ReadName(std::string* name);
  // With or without a sign.
  bool ReadInteger(int64_t* value);
  bool ReadInteger(int32_t* value);
  bool ReadRange(int64_t* first, int64_t* last);

  // --- Programs

  bool ParseSection();
  bool ParseStatement();
  bool ParseLabel();
  bool ParseWord();

  // --- Declarations

  bool ParseDirective();
  bool ParseBuffer();
  bool ParseElementType(InstructionModifiers* modifiers);
  bool ParseAccess(ProgramBuffer* buffer);
  bool ParseBufferMapping();
  bool ParseMappedSize(LineBufferMapping* mapping);
  bool ParseMappedNumber(int32_t* value);
  bool ParseBufferImageRegion();
  bool ParseSet();
  bool DefineSymbol(const SymbolInfo& symbol);
  bool ParseProperty();
  bool ParseStrings(std::vector<std::string>* strings);
  bool ParseExternalType();
  bool ParsePartition();
  bool ParsePartitionMinimumSize();
  bool ParseSymbolBound();
  bool ParsePositionalDirective();
  bool CheckIsNoLabel(const std::string& name);
  bool CheckIsNew(const std::string& name);

  // --- Instructions

  bool ParseInstruction(std::unique_ptr<Instruction>* instruction);
  bool ParseOperation(std::unique_ptr<Instruction>* instruction);
  bool ParseMnemonic(std::unique_ptr<Instruction>* instruction);
  bool ParseModifier(Instruction* instruction);
  bool AttachOperands(const Operands& outputs, const Operands& inputs,
                      Instruction* instruction);
  bool CheckOperands(const Instruction& instruction);

  bool ParseOperands(Operands* operands);
  bool ParseOperand(Operands* operands);
  bool ParseSingleOperand(Operand** operand);
  bool ParseNumberedWord(Operand** operand);
  // Appends the value, its factor, an offset and a divisor. Plain is "[x]".
  bool ParseCoordinate(Operands* operands, bool* is_plain = nullptr);
  // Behind a buffer or table.
  bool ParsePlace(Operands* operands);

  // The program deletes it if no instruction takes it.
  Operand* Keep(Operand* operand) {
    program_->Keep(operand);
    return operand;
  }

  IsaScanner scanner_;
  IsaToken token_;
  int32_t line_ = 1;  // Where the statement begins.
  std::string error_;
  std::unique_ptr<Program> program_;  // That is being read.
};

util::StatusOr<std::vector<std::unique_ptr<Program>>> Parser::Parse(
    bool only_one) {
  std::vector<std::unique_ptr<Program>> programs;
  do {
    if (!ParseSection()) break;
    programs.push_back(std::move(program_));
  } while (token_.type != IsaToken::kEnd && !only_one);
  if (error_.empty() && token_.type != IsaToken::kEnd) FailAtToken();
  if (!error_.empty()) return util::InvalidArgumentError(error_);
  return programs;
}

void Parser::Advance() {
  token_ = scanner_.Next();
  while (token_.type == IsaToken::kUnknown) {
    FailAtToken("Unknown character");
    token_ = scanner_.Next();
  }
}

bool Parser::Fail(int32_t line, const std::string& message) {
  error_ = absl::StrCat("Line ", line, ": ", message);
  return false;
}

bool Parser::Accept(IsaToken::Type type) {
  if (token_.type != type) return false;
  Advance();
  return true;
}

bool Parser::Accept(char punctuation) {
  if (!token_.Is(punctuation)) return false;
  Advance();
  return true;
}

bool Parser::Expect(char punctuation) {
  return Accept(punctuation) || FailAtToken();
}

bool Parser::ReadToken(IsaToken::Type type, IsaToken* token) {
  if (token_.type == IsaToken::kOutOfRange)
    return FailAtToken("Number out of range");
  if (token_.type != type) return FailAtToken();
  *token = token_;
  Advance();
  return true;
}

bool Parser::ReadName(std::string* name) {
  IsaToken token;
  if (!ReadToken(IsaToken::kName, &token)) return false;
  *name = std::string(token.text);
  return true;
}

bool Parser::ReadInteger(int32_t* value) {
  const bool is_negative = token_.Is('-');
  if (is_negative || token_.Is('+')) Advance();
  IsaToken token;
  if (!ReadToken(IsaToken::kInteger, &token)) return false;
  // All numbers have 32 bits.
  *value = static_cast<int32_t>(is_negative ? -int64_t{token.value}
                                            : int64_t{token.value});
  return true;
}

bool Parser::ReadInteger(int64_t* value) {
  int32_t number;
  if (!ReadInteger(&number)) return false;
  *value = number;
  return true;
}

bool Parser::ReadRange(int64_t* first, int64_t* last) {
  return Expect('[') && ReadInteger(first) && Expect('.') && Expect('.') &&
         ReadInteger(last) && Expect(']');
}

bool Parser::ParseSection() {
  IsaToken name;
  if (!ReadToken(IsaToken::kSection, &name)) return false;
  program_ = std::make_unique<Program>();
  program_->set_name(std::string(name.text));
  if (token_.type == IsaToken::kProgramHeader) {
    program_->set_type(static_cast<ProgramType>(token_.value));
    Advance();
    do {
      if (!ParseStatement()) return false;
    } while (token_.type != IsaToken::kEnd &&
             token_.type != IsaToken::kSection);
  }
  program_->CloseOperandPools();
  const ProgramProperties& properties = program_->properties();
  return properties.HasIntegerProperty(kStartAddressAlignmentX) ==
             properties.HasIntegerProperty(kStartAddressAlignmentY) ||
         Fail("Start addresses are aligned along one axis only");
}

bool Parser::ParseStatement() {
  line_ = token_.line;
  if (token_.type == IsaToken::kLabel) return ParseLabel();
  if (token_.type == IsaToken::kDirective) return ParseDirective();
  if (program_->Type() == PROGRAM_PISA) return ParseWord();
  std::unique_ptr<Instruction> instruction;
  if (!ParseInstruction(&instruction) || !Expect(';')) return false;
  program_->AppendInstruction(instruction.release());
  return true;
}

bool Parser::ParseLabel() {
  if (!CheckIsNew(std::string(token_.text))) return false;
  program_->DefineLabel(token_.text);
  Advance();
  return true;
}

bool Parser::ParseWord() {
  auto word = std::make_unique<VeryLargeInstructionWord>();
  word->set_program(program_.get());
  word->set_source_line(token_.line);
  do {
    std::unique_ptr<Instruction> instruction;
    if (!ParseInstruction(&instruction)) return false;
    word->AddSlot(instruction.release());
  } while (Accept('|'));
  if (!Expect(';')) return false;
  program_->AppendInstruction(word.release());
  return true;
}

bool Parser::ParseDirective() {
  const int32_t directive = token_.value;
  Advance();
  switch (directive) {
    case IsaToken::kBuffer:
      return ParseBuffer();
    case IsaToken::kBufferImageRegion:
      return ParseBufferImageRegion();
    case IsaToken::kExternalType:
      return ParseExternalType();
    case IsaToken::kSymbolBound:
      return ParseSymbolBound();
    case IsaToken::kPartition:
      return ParsePartition();
    case IsaToken::kPartitionMinimumSize:
      return ParsePartitionMinimumSize();
    case IsaToken::kBufferMapping:
      return ParseBufferMapping();
    case IsaToken::kPositionalDirective:
      return ParsePositionalDirective();
    case IsaToken::kProperty:
      return ParseProperty();
    default:
      return ParseSet();
  }
}

// .buffer __in IN[0].b16 2/1:1/1 [0..1][0..0][0..0][0..-1][0..-1] 0 1 16
// .buffer __lut LUT[0].b16 [0..255]/4,1 0 256 16
bool Parser::ParseBuffer() {
  ProgramBuffer buffer;
  std::string name;
  IsaToken type;
  int32_t partitions = 1, granularity = 1;
  if (!ReadName(&name) || !ReadToken(IsaToken::kBufferType, &type) ||
      !Expect('[') || !ReadInteger(&buffer.type_index) || !Expect(']') ||
      !ParseElementType(&buffer.element)) {
    return false;
  }
  buffer.name = name;
  buffer.type = static_cast<ProgramBufferType>(type.value);
  if (token_.Is('[')) {
    if (!ReadRange(&buffer.min_z, &buffer.max_z) || !Expect('/') ||
        !ReadInteger(&partitions) || !Expect(',') ||
        !ReadInteger(&granularity)) {
      return false;
    }
    if (buffer.type != IO_LUT ||
        !base::PartitionParameters::IsSupported(partitions) ||
        !base::PartitionParameters::IsSupported(granularity)) {
      return Fail("Only look-up tables have partitions: 1, 2, 4 or 8");
    }
  } else if (!ParseAccess(&buffer)) {
    return false;
  }
  if (!ReadInteger(&buffer.address) || !ReadInteger(&buffer.size) ||
      !ReadInteger(&buffer.element_width)) {
    return false;
  }
  const util::Status status = buffer.Validate();
  if (!status.ok()) return Fail(std::string(status.message()));
  if (!CheckIsNew(name)) return false;
  buffer.Init();
  buffer.partition_parameters = {partitions, granularity};
  program_->AddBuffer(buffer);
  return true;
}

bool Parser::ParseElementType(InstructionModifiers* modifiers) {
  while (Accept('.')) {
    IsaToken modifier;
    if (!ReadToken(IsaToken::kModifier, &modifier)) return false;
    const auto value = static_cast<InstructionModifier>(modifier.value);
    if (!modifiers->HasRoomFor(value)) return Fail("Two sizes or precisions");
    modifiers->Add(value);
  }
  return true;
}

bool Parser::ParseAccess(ProgramBuffer* buffer) {
  int64_t write_x[2], write_y[2];
  if (!ReadInteger(&buffer->x.scale) || !Expect('/') ||
      !ReadInteger(&buffer->x.divisor) || !Expect(':') ||
      !ReadInteger(&buffer->y.scale) || !Expect('/') ||
      !ReadInteger(&buffer->y.divisor) ||
      !ReadRange(&buffer->x.min_offset, &buffer->x.max_offset) ||
      !ReadRange(&buffer->y.min_offset, &buffer->y.max_offset) ||
      !ReadRange(&buffer->min_z, &buffer->max_z) ||
      !ReadRange(&write_x[0], &write_x[1]) ||
      !ReadRange(&write_y[0], &write_y[1])) {
    return false;
  }
  buffer->x.write_offsets = {static_cast<int32_t>(write_x[0]),
                             static_cast<int32_t>(write_x[1])};
  buffer->y.write_offsets = {static_cast<int32_t>(write_y[0]),
                             static_cast<int32_t>(write_y[1])};
  return true;
}

// .buffer_mapping __in[3:5:0] buffer_type: MAPPING_CONSTANT cb_num_entries: 8
//     base_address: 64
bool Parser::ParseBufferMapping() {
  LineBufferMapping mapping;
  std::string name;
  if (!ReadName(&name) || !Expect('[') ||
      !ReadInteger(&mapping.address.pool_id) || !Expect(':') ||
      !ReadInteger(&mapping.address.lb_id) || !Expect(':') ||
      !ReadInteger(&mapping.address.ptr_id)) {
    return false;
  }
  if (Accept(':') &&
      !(ReadInteger(&mapping.address.slice_id_width) && Expect(':') &&
        ReadInteger(&mapping.address.slice_id_lsb))) {
    return false;
  }
  if (!Expect(']') || !ParseMappedSize(&mapping) ||
      !ParseMappedNumber(&mapping.base_address)) {
    return false;
  }
  if (mapping.size.type == common::hardware::MAPPING_UNKNOWN &&
      mapping.base_address != LineBufferMapping::kNone) {
    return Fail("Line buffer of unknown size with an address");
  }
  if (program_->IsLineBufferMapped(name)) {
    return Fail(absl::StrCat("Second line buffer for ", name));
  }
  mapping.line_buffer_name = name;
  program_->AddLineBufferMapping(mapping);
  return true;
}

bool Parser::ParseMappedSize(LineBufferMapping* mapping) {
  common::hardware::LineBufferSize& size = mapping->size;
  IsaToken type;
  if (!Accept(IsaToken::kLabel)) return FailAtToken();
  if (!ReadToken(IsaToken::kMappingType, &type)) return false;
  size.type = static_cast<common::hardware::LineBufferSizeType>(type.value);
  switch (size.type) {
    case common::hardware::MAPPING_FULLWIDTH:
      return ParseMappedNumber(&size.fb_rows) &&
             ParseMappedNumber(&size.reuse_rows);
    case common::hardware::MAPPING_SLIDING:
      return ParseMappedNumber(&size.fb_rows) &&
             ParseMappedNumber(&size.sb_rows) &&
             ParseMappedNumber(&size.sb_cols) &&
             ParseMappedNumber(&size.fb_offset) &&
             ParseMappedNumber(&size.reuse_rows);
    case common::hardware::MAPPING_CONSTANT:
      return ParseMappedNumber(&size.cb_num_entries);
    case common::hardware::MAPPING_UNKNOWN:
      break;
  }
  return true;
}

// The word before it is for people.
bool Parser::ParseMappedNumber(int32_t* value) {
  return (Accept(IsaToken::kLabel) || FailAtToken()) && ReadInteger(value);
}

// .buffer_image_region __in 0 1919 0 1079
bool Parser::ParseBufferImageRegion() {
  std::string name;
  base::ImageRegion region;
  if (!ReadName(&name) || !ReadInteger(&region.left) ||
      !ReadInteger(&region.right) || !ReadInteger(&region.top) ||
      !ReadInteger(&region.bottom)) {
    return false;
  }
  if (!region.IsValid()) {
    return Fail(absl::StrCat("Image region of ", name, " is empty"));
  }
  program_->AddManualBufferImageRegion(name, region);
  return true;
}

// .set __limit=4
// .set __limit=4 __parameters[7]
bool Parser::ParseSet() {
  SymbolInfo symbol;
  std::string name;
  if (!ReadName(&name) || !Expect('=')) return false;
  symbol.name = name;
  if (token_.type == IsaToken::kFloat) {
    symbol.value = token_.value;
    Advance();
  } else if (!ReadInteger(&symbol.value)) {
    return false;
  }
  if (token_.type == IsaToken::kName || token_.text == SymbolInfo::kNoBuffer) {
    symbol.store_in_buffer = true;
    symbol.buffer_name = std::string(token_.text);
    Advance();
    if (!Expect('[') || !ReadInteger(&symbol.buffer_index) || !Expect(']')) {
      return false;
    }
  }
  return DefineSymbol(symbol);
}

bool Parser::DefineSymbol(const SymbolInfo& symbol) {
  if (program_->HasSymbol(symbol.name)) {
    return program_->symbol_table().GetSymbol(symbol.name) == symbol ||
           CheckIsNew(symbol.name);
  }
  if (!symbol.store_in_buffer) {
    program_->DefineSymbol(symbol.name, symbol.value);
    return true;
  }
  if (symbol.IsAllocatedInBuffer()
          ? !program_->HasIOBufferWithName(symbol.buffer_name)
          : symbol.buffer_index != SymbolInfo::kInvalidBufferIndex) {
    return Fail(absl::StrCat("No place ", symbol.buffer_index, " in buffer ",
                             symbol.buffer_name));
  }
  if (program_->IsOptionSet(kPhaseParameterBufferAllocation)) {
    return Fail("The program's parameters have their places already");
  }
  program_->DefineExternalSymbol(symbol.name, symbol.value, symbol.buffer_name,
                                 symbol.buffer_index);
  return true;
}

// .property __option=1
// .property __list="a","b"
bool Parser::ParseProperty() {
  std::string name;
  if (!ReadName(&name) || !Expect('=')) return false;
  if (token_.type == IsaToken::kString) {
    std::vector<std::string> strings;
    if (!ParseStrings(&strings)) return false;
    program_->properties().SetStringProperty(name, std::move(strings));
    return true;
  }
  int32_t value;
  if (!ReadInteger(&value)) return false;
  program_->properties().SetIntegerProperty(name, value);
  return true;
}

bool Parser::ParseStrings(std::vector<std::string>* strings) {
  do {
    IsaToken token;
    if (!ReadToken(IsaToken::kString, &token)) return false;
    std::string text =
        absl::StrReplaceAll(std::string(token.text), {{"\\\"", "\""}});
    absl::StripAsciiWhitespace(&text);
    if (!text.empty()) strings->push_back(std::move(text));
  } while (Accept(','));
  return true;
}

// .external_type __in FLOAT 16
bool Parser::ParseExternalType() {
  std::string name;
  IsaToken element_type;
  int32_t bits;
  if (!ReadName(&name) || !ReadToken(IsaToken::kElementType, &element_type) ||
      !ReadInteger(&bits) || !CheckIsNoLabel(name)) {
    return false;
  }
  const DataType type = FindDataType(element_type.value, bits);
  if (type == common::software::DATA_TYPE_UNKNOWN) {
    return Fail(absl::StrCat("Unknown bit width: ", bits));
  }
  ProgramSymbolTable& symbols = program_->symbol_table();
  if (symbols.GetExternalType(name) != common::software::DATA_TYPE_UNKNOWN) {
    return Fail(absl::StrCat("Second type for ", name));
  }
  symbols.SetExternalType(name, type);
  return true;
}

// .partition __lut /4,2
bool Parser::ParsePartition() {
  std::string name;
  int32_t partitions, granularity;
  if (!ReadName(&name) || !Expect('/') || !ReadInteger(&partitions) ||
      !Expect(',') || !ReadInteger(&granularity) || !CheckIsNoLabel(name)) {
    return false;
  }
  if (!base::PartitionParameters::IsSupported(partitions) ||
      !base::PartitionParameters::IsSupported(granularity)) {
    return Fail("Partitions and their granularity must be 1, 2, 4 or 8");
  }
  program_->symbol_table().SetPartition(name, {partitions, granularity});
  return true;
}

// .partition_minimum_size __lut 64
bool Parser::ParsePartitionMinimumSize() {
  std::string name;
  int32_t size;
  if (!ReadName(&name) || !ReadInteger(&size) || !CheckIsNoLabel(name)) {
    return false;
  }
  const ProgramBuffer* const buffer = program_->FindBuffer(name);
  if (buffer != nullptr && buffer->type != IO_LUT) {
    return Fail(absl::StrCat(name, " is no look-up table"));
  }
  program_->SetPartitionMinimumSize(name, size);
  return true;
}

// .symbol_bound __limit 0 255
bool Parser::ParseSymbolBound() {
  std::string name;
  int64_t minimum, maximum;
  if (!ReadName(&name) || !ReadInteger(&minimum) || !ReadInteger(&maximum)) {
    return false;
  }
  if (minimum > maximum || program_->symbol_bounds().count(name) > 0) {
    return Fail(absl::StrCat("Second or wrong bounds for ", name));
  }
  program_->AddSymbolBound(name, static_cast<double>(minimum),
                           static_cast<double>(maximum));
  return true;
}

// .positional_directive __start_code_overlay=4096
bool Parser::ParsePositionalDirective() {
  std::string name;
  int32_t value;
  if (!ReadName(&name) || !Expect('=') || !ReadInteger(&value)) return false;
  if (name != kStartCodeOverlay) {
    return Fail(absl::StrCat("Unknown directive ", name));
  }
  program_->SetPositionalProperty(name, value);
  return true;
}

bool Parser::CheckIsNoLabel(const std::string& name) {
  return !program_->HasSymbol(name) ||
         program_->symbol_table().GetSymbol(name).kind != SYMBOL_LABEL ||
         Fail(absl::StrCat(name, " is a label"));
}

bool Parser::CheckIsNew(const std::string& name) {
  return !program_->HasSymbol(name) ||
         Fail(absl::StrCat("Second definition of ", name));
}

// add t0 <- t1, t2
bool Parser::ParseInstruction(std::unique_ptr<Instruction>* instruction) {
  if (!ParseOperation(instruction)) return false;
  Operands outputs, inputs;
  const bool has_outputs =
      token_.type != IsaToken::kArrow && !token_.Is(';') && !token_.Is('|');
  if (has_outputs && !ParseOperands(&outputs)) return false;
  if (Accept(IsaToken::kArrow) && !ParseOperands(&inputs)) return false;
  return AttachOperands(outputs, inputs, instruction->get()) &&
         CheckOperands(**instruction);
}

// add.s.b32, add&shl or add.shl
bool Parser::ParseOperation(std::unique_ptr<Instruction>* instruction) {
  if (!ParseMnemonic(instruction)) return false;
  std::unique_ptr<Instruction> second;
  bool has_modifiers = false;
  while (Accept('.')) {
    if (token_.type == IsaToken::kMnemonic && !has_modifiers) {
      if (!ParseMnemonic(&second)) return false;
      while (Accept('.')) {
        if (!ParseModifier(second.get())) return false;
      }
      *instruction = std::make_unique<FusedInstruction>(instruction->release(),
                                                        second.release());
      return true;
    }
    if (!ParseModifier(instruction->get())) return false;
    has_modifiers = true;
  }
  if (!Accept('&')) return true;
  if (!ParseMnemonic(&second)) return false;
  while (Accept('.')) {
    if (!ParseModifier(second.get())) return false;
  }
  *instruction = std::make_unique<BundledInstruction>(instruction->release(),
                                                      second.release());
  return true;
}

bool Parser::ParseMnemonic(std::unique_ptr<Instruction>* instruction) {
  IsaToken token;
  if (!ReadToken(IsaToken::kMnemonic, &token)) return false;
  instruction->reset(
      CreateInstruction(nullptr, static_cast<Opcode>(token.value)));
  (*instruction)->set_program(program_.get());
  (*instruction)->set_source_line(token.line);
  return true;
}

bool Parser::ParseModifier(Instruction* instruction) {
  IsaToken token;
  if (!ReadToken(IsaToken::kModifier, &token)) return false;
  const auto modifier = static_cast<InstructionModifier>(token.value);
  if (!instruction->modifiers().HasRoomFor(modifier)) {
    return Fail("Two sizes or precisions");
  }
  instruction->AddModifier(modifier);
  return true;
}

bool Parser::AttachOperands(const Operands& outputs, const Operands& inputs,
                            Instruction* instruction) {
  const auto* const pair = dynamic_cast<BundledInstruction*>(instruction);
  for (Operand* output : outputs) instruction->AddOutput(output);
  for (Operand* input : inputs) {
    if (!input->IsData() && instruction->HasInput(input) &&
        !instruction->IsBlockStart() && !instruction->IsBlockEnd()) {
      return Fail(absl::StrCat("Repeated dependency ", input->ToString()));
    }
    const korvane::RegisterType type = input->RegisterType();
    if (pair != nullptr &&
        (type == OPERAND_REGISTER_Bypass ||
         type == OPERAND_REGISTER_PredicateBypass) &&
        !pair->HasOutputToBypass(input)) {
      return Fail(absl::StrCat("Nothing to put into ", input->ToString()));
    }
    instruction->DisownOutput(input);
    instruction->AddInput(input);
  }
  instruction->ApplyDefaultSize();
  return true;
}

bool Parser::CheckOperands(const Instruction& instruction) {
  if (!HasDataFirst(instruction)) {
    return Fail("Operands without a value must come last");
  }
  for (const Operand* output : instruction.Outputs()) {
    if (output->IsSymbol()) {
      return Fail(absl::StrCat(output->ToString(), " cannot be written"));
    }
  }
  const OperandCount minimum = MinimumOperands(instruction.Opcode());
  if (instruction.Inputs().size() < minimum.inputs ||
      instruction.Outputs().size() < minimum.outputs) {
    return Fail(absl::StrCat("Too few operands for ", instruction.Mnemonic()));
  }
  return true;
}

bool Parser::ParseOperands(Operands* operands) {
  do {
    if (!ParseOperand(operands)) return false;
  } while (Accept(','));
  return true;
}

bool Parser::ParseOperand(Operands* operands) {
  if (token_.Is('[')) return ParseCoordinate(operands);
  const bool can_have_place =
      token_.type == IsaToken::kName || token_.type == IsaToken::kInteger ||
      token_.type == IsaToken::kFloat || token_.Is('-') || token_.Is('+');
  Operand* operand;
  if (!ParseSingleOperand(&operand)) return false;
  operands->push_back(operand);
  return !can_have_place || !token_.Is('[') || ParsePlace(operands);
}

bool Parser::ParseSingleOperand(Operand** operand) {
  const IsaToken token = token_;
  const auto kind = static_cast<SimpleOperandKind>(token.kind);
  switch (token.type) {
    case IsaToken::kRegister:
    case IsaToken::kPosition:
      *operand = program_->GetOperand(kind, token.value);
      break;
    case IsaToken::kConstant:
      // Nulls are places, not values, so each stands alone.
      *operand = kind == SIMPLE_OPERAND_PredicateConstant ||
                         kind == SIMPLE_OPERAND_ScalarPredicateConstant
                     ? program_->GetOperand(kind, token.value)
                     : Keep(new SimpleOperand(kind, token.value));
      break;
    case IsaToken::kDependency:
      *operand = program_->GetDependency(
          static_cast<korvane::DependencyType>(token.kind), token.value);
      break;
    case IsaToken::kName:
      *operand = program_->GetSymbolOperand(token.text);
      break;
    case IsaToken::kString:
      *operand = Keep(new StringOperand(std::string(token.text)));
      break;
    case IsaToken::kFloat:
      *operand = program_->GetConstantOperand(token.value);
      break;
    case IsaToken::kNumberedWord:
    case IsaToken::kPatch:
      return ParseNumberedWord(operand);
    default: {
      int32_t value;
      if (!ReadInteger(&value)) return false;
      *operand = program_->GetConstantOperand(value);
      return true;
    }
  }
  Advance();
  return true;
}

// src4, memimm(-3)
bool Parser::ParseNumberedWord(Operand** operand) {
  const IsaToken word = token_;
  const auto kind = static_cast<SimpleOperandKind>(word.kind);
  const bool has_parentheses =
      word.type == IsaToken::kNumberedWord && kind == SIMPLE_OPERAND_MemImm;
  int32_t value;
  Advance();
  if (has_parentheses) {
    if (!Expect('(') || !ReadInteger(&value) || !Expect(')')) return false;
  } else {
    IsaToken number;
    if (!ReadToken(IsaToken::kInteger, &number)) return false;
    value = number.value;
  }
  *operand = word.type == IsaToken::kPatch ? Keep(new PatchOperand(value))
                                           : program_->GetOperand(kind, value);
  return true;
}

// [x], [x*2+1], [x/2] or [(x*2+1)/2]
bool Parser::ParseCoordinate(Operands* operands, bool* is_plain) {
  Operand* value;
  Operand* factor = program_->GetConstantOperand(1);
  Operand* offset = program_->GetConstantOperand(0);
  Operand* divisor = program_->GetConstantOperand(1);
  if (!Expect('[')) return false;
  const bool has_parentheses = Accept('(');
  if (!ParseSingleOperand(&value)) return false;
  if (is_plain != nullptr) *is_plain = !has_parentheses && token_.Is(']');
  if (!has_parentheses && Accept('/')) {
    if (!ParseSingleOperand(&divisor)) return false;
  } else {
    if (Accept('*') && !ParseSingleOperand(&factor)) return false;
    if (has_parentheses && !token_.Is('+')) return FailAtToken();
    if (Accept('+') && !ParseSingleOperand(&offset)) return false;
    if (has_parentheses &&
        !(Expect(')') && Expect('/') && ParseSingleOperand(&divisor))) {
      return false;
    }
  }
  operands->insert(operands->end(), {value, factor, offset, divisor});
  return Expect(']');
}

// [x][y][0] or [5]
bool Parser::ParsePlace(Operands* operands) {
  Operands column;
  bool is_plain;
  if (!ParseCoordinate(&column, &is_plain)) return false;
  if (is_plain && !token_.Is('[')) {
    operands->push_back(column.front());
    return true;
  }
  operands->insert(operands->end(), column.begin(), column.end());
  Operand* component;
  if (!ParseCoordinate(operands) || !Expect('[') ||
      !ParseSingleOperand(&component) || !Expect(']')) {
    return false;
  }
  operands->push_back(component);
  return true;
}

}  // namespace

util::StatusOr<std::vector<std::unique_ptr<Program>>> ParseProgramsFromString(
    std::string_view text) {
  return Parser(text).Parse(/*only_one=*/false);
}

util::StatusOr<std::unique_ptr<Program>> ParseProgramFromString(
    std::string_view text) {
  auto programs = Parser(text).Parse(/*only_one=*/true);
  if (!programs.ok()) return programs.status();
  return std::move(programs->front());
}

}  // namespace korvane
