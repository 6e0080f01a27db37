/*
 * Turns one declaration line of a program's text into entries of the program, such as buffers,
 * symbols, properties and bounds. Parse takes the directive from the token reader and hands the
 * rest of the line to the function for it. These functions read from left to right, where a chain
 * of conditions stops at the first token that does not fit. They tell the program only after their
 * checks, so a line that fails adds nothing to it. The reader and the program are held by
 * reference and must outlive the parser.
 */
#include "korvane/compiler/representation/isa_declaration_parser.h"

#include <optional>
#include <utility>

#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "korvane/base/data_type.h"
#include "korvane/base/parse_number.h"
#include "korvane/base/partition_parameters.h"

namespace korvane {
namespace {

using common::software::DataType;

// DATA_TYPE_UNKNOWN if there is none.
DataType FindDataType(int32_t element_type, int32_t bits) {
  // One bit is widened to UINT8. Pairs without a row, such as a floating-point type of 8 bits, end
  // as DATA_TYPE_UNKNOWN, which ParseExternalType reports as an error.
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

}  // namespace

bool IsaDeclarationParser::Parse() {
  // Kept before Advance, after which the current token is the one behind the directive.
  const int32_t directive = text_.token().value;
  text_.Advance();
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
    // A directive without a case of its own is read like .set, so a new one needs a case here, or
    // its line is taken for a symbol.
    default:
      return ParseSet();
  }
}

// .buffer __in IN[0].b16 2/1:1/1 [0..1][0..0][0..0][0..-1][0..-1] 0 1 16
// .buffer __lut LUT[0].b16 [0..255]/4,1 0 256 16
bool IsaDeclarationParser::ParseBuffer() {
  // Both forms begin with name, type and index and end with address, size and element width. In
  // the second example, 0 and 255 become min_z and max_z, and 4,1 are the partitions and their
  // granularity. The middle of the first example is left to ParseAccess.
  ProgramBuffer buffer;
  std::string name;
  IsaToken type;
  int32_t partitions = 1, granularity = 1;
  if (!text_.ReadName(&name) ||
      !text_.ReadToken(IsaToken::kBufferType, &type) || !text_.Expect('[') ||
      !text_.ReadInteger(&buffer.type_index) || !text_.Expect(']')) {
    return false;
  }
  // There may be several modifiers or none. They must come before the '[' or the scale that
  // follows.
  while (text_.Accept('.')) {
    if (!text_.ReadModifier(&buffer.element)) return false;
  }
  buffer.name = name;
  buffer.type = static_cast<ProgramBufferType>(type.value);
  // The next token decides the form: a partitioned table goes on with a range, other accesses with
  // the number of the x scale.
  if (text_.token().Is('[')) {
    if (!text_.ReadRange(&buffer.min_z, &buffer.max_z) || !text_.Expect('/') ||
        !text_.ReadInteger(&partitions) || !text_.Expect(',') ||
        !text_.ReadInteger(&granularity)) {
      return false;
    }
    if (buffer.type != IO_LUT ||
        !base::PartitionParameters::IsSupported(partitions) ||
        !base::PartitionParameters::IsSupported(granularity)) {
      return text_.Fail("Only look-up tables have partitions: 1, 2, 4 or 8");
    }
  } else if (!ParseAccess(&buffer)) {
    return false;
  }
  if (!text_.ReadInteger(&buffer.address) || !text_.ReadInteger(&buffer.size) ||
      !text_.ReadInteger(&buffer.element_width)) {
    return false;
  }
  // Validate sees the buffer before Init and without its partitions, which were checked above. Its
  // message becomes the parser's error.
  const util::Status status = buffer.Validate();
  if (!status.ok()) return text_.Fail(std::string(status.message()));
  // A known name is an error even if the buffer is the same, unlike in DefineSymbol.
  if (!CheckIsNew(name, SYMBOL_BUFFER)) return false;
  buffer.Init();
  buffer.partition_parameters = {partitions, granularity};
  program_.AddBuffer(buffer);
  return true;
}

// Reads the middle of a line such as 2/1:1/1 [0..1][0..0][0..0][0..-1][0..-1]: x has scale 2 and
// divisor 1, y has 1 and 1. The ranges are, in this order, the offsets in x, those in y, z, and
// the write offsets in x and y. The order is fixed, as nothing in the text tells the ranges apart.
bool IsaDeclarationParser::ParseAccess(ProgramBuffer* buffer) {
  int64_t write_x[2], write_y[2];
  if (!text_.ReadInteger(&buffer->x.scale) || !text_.Expect('/') ||
      !text_.ReadInteger(&buffer->x.divisor) || !text_.Expect(':') ||
      !text_.ReadInteger(&buffer->y.scale) || !text_.Expect('/') ||
      !text_.ReadInteger(&buffer->y.divisor) ||
      !text_.ReadRange(&buffer->x.min_offset, &buffer->x.max_offset) ||
      !text_.ReadRange(&buffer->y.min_offset, &buffer->y.max_offset) ||
      !text_.ReadRange(&buffer->min_z, &buffer->max_z) ||
      !text_.ReadRange(&write_x[0], &write_x[1]) ||
      !text_.ReadRange(&write_y[0], &write_y[1])) {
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
bool IsaDeclarationParser::ParseBufferMapping() {
  // In the example, the address has pool_id 3, lb_id 5 and ptr_id 0. ParseMappedSize reads the
  // type and the 8, and the 64 is the base address.
  LineBufferMapping mapping;
  std::string name;
  if (!text_.ReadName(&name) || !text_.Expect('[') ||
      !text_.ReadInteger(&mapping.address.pool_id) || !text_.Expect(':') ||
      !text_.ReadInteger(&mapping.address.lb_id) || !text_.Expect(':') ||
      !text_.ReadInteger(&mapping.address.ptr_id)) {
    return false;
  }
  // A third colon must bring two more numbers, slice_id_width and then slice_id_lsb. Without it,
  // both keep their defaults.
  if (text_.Accept(':') &&
      !(text_.ReadInteger(&mapping.address.slice_id_width) &&
        text_.Expect(':') &&
        text_.ReadInteger(&mapping.address.slice_id_lsb))) {
    return false;
  }
  // The short form comes here too, so the defaults must be supported as well.
  if (!LineBufferMapping::IsSliceIdSupported(mapping.address.slice_id_width,
                                             mapping.address.slice_id_lsb)) {
    return text_.Fail("No processor has such slices");
  }
  if (!text_.Expect(']') || !ParseMappedSize(&mapping) ||
      !ParseMappedNumber(&mapping.base_address)) {
    return false;
  }
  // Even a mapping of unknown size must spell out a base address, but only kNone is accepted
  // there.
  if (mapping.size.type == common::hardware::MAPPING_UNKNOWN &&
      mapping.base_address != LineBufferMapping::kNone) {
    return text_.Fail("Line buffer of unknown size with an address");
  }
  // A name can be mapped once, and repeating the same line is an error too. Whether there is a
  // buffer of that name is not asked here.
  if (program_.IsLineBufferMapped(name)) {
    return text_.Fail(absl::StrCat("Second line buffer for ", name));
  }
  mapping.line_buffer_name = name;
  program_.AddLineBufferMapping(mapping);
  return true;
}

// The type decides how many numbers follow. Their labels are not compared with anything, so the
// order of the calls below is the format: to change it means to change what existing texts mean.
// In the example, MAPPING_CONSTANT takes just cb_num_entries, and the base address is left to the
// caller.
bool IsaDeclarationParser::ParseMappedSize(LineBufferMapping* mapping) {
  common::hardware::LineBufferSize& size = mapping->size;
  IsaToken type;
  if (!text_.Accept(IsaToken::kLabel)) return text_.FailAtToken();
  if (!text_.ReadToken(IsaToken::kMappingType, &type)) return false;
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
    // No numbers belong to an unknown size, so the base address comes next.
    case common::hardware::MAPPING_UNKNOWN:
      break;
  }
  return true;
}

// The word before it is for people.
bool IsaDeclarationParser::ParseMappedNumber(int32_t* value) {
  return (text_.Accept(IsaToken::kLabel) || text_.FailAtToken()) &&
         text_.ReadInteger(value);
}

// .buffer_image_region __in 0 1919 0 1079
bool IsaDeclarationParser::ParseBufferImageRegion() {
  // The order is left, right, top, bottom: in the example, x goes from 0 to 1919 and y from 0 to
  // 1079.
  std::string name;
  base::ImageRegion region;
  if (!text_.ReadName(&name) || !text_.ReadInteger(&region.left) ||
      !text_.ReadInteger(&region.right) || !text_.ReadInteger(&region.top) ||
      !text_.ReadInteger(&region.bottom)) {
    return false;
  }
  if (!region.IsValid()) {
    return text_.Fail(absl::StrCat(
        "Found invalid manual image region override specified for ", name, " ",
        region.left, ", ", region.right, ", ", region.top, ", ",
        region.bottom));
  }
  program_.AddManualBufferImageRegion(name, region);
  return true;
}

// .set __limit=4
// .set __limit=4 __parameters[7]
bool IsaDeclarationParser::ParseSet() {
  // The second example gives the value 4, to be stored in the buffer __parameters at index 7. In
  // the first, store_in_buffer stays unset, and DefineSymbol needs no buffer.
  SymbolInfo symbol;
  std::string name;
  if (!text_.ReadName(&name) || !text_.Expect('=')) return false;
  symbol.name = name;
  // The token's value is taken as it stands, and is_float tells how to understand it.
  if (text_.token().type == IsaToken::kFloat) {
    symbol.value = text_.token().value;
    symbol.is_float = true;
    text_.Advance();
  } else if (!text_.ReadInteger(&symbol.value)) {
    return false;
  }
  // kNoBuffer is compared as text, so that it can stand where a buffer's name would. An index in
  // brackets must follow either of them.
  if (text_.token().type == IsaToken::kName ||
      text_.token().text == SymbolInfo::kNoBuffer) {
    symbol.store_in_buffer = true;
    symbol.buffer_name = std::string(text_.token().text);
    text_.Advance();
    if (!text_.Expect('[') || !text_.ReadInteger(&symbol.buffer_index) ||
        !text_.Expect(']')) {
      return false;
    }
  }
  return DefineSymbol(symbol);
}

// An equal symbol may be defined again, which changes nothing. If it differs, CheckIsNew is sure
// to fail, as the name is known, and only words the error.
bool IsaDeclarationParser::DefineSymbol(const SymbolInfo& symbol) {
  if (program_.HasSymbol(symbol.name)) {
    return program_.symbol_table().GetSymbol(symbol.name) == symbol ||
           CheckIsNew(symbol.name, symbol.kind);
  }
  if (!symbol.store_in_buffer) {
    program_.symbol_table().AddSymbol(symbol);
    return true;
  }
  // A symbol with a place needs its buffer to be known already, so the .buffer line must come
  // first. One without a place must carry kInvalidBufferIndex and no other number.
  if (symbol.IsAllocatedInBuffer()
          ? !program_.HasIOBufferWithName(symbol.buffer_name)
          : symbol.buffer_index != SymbolInfo::kInvalidBufferIndex) {
    return text_.Fail(absl::StrCat("No place ", symbol.buffer_index,
                                   " in buffer ", symbol.buffer_name));
  }
  // Plain symbols and equal repetitions have returned above, so they are still accepted after the
  // allocation.
  if (program_.IsOptionSet(kPhaseParameterBufferAllocation)) {
    return text_.Fail(
        "Cannot add a symbol in buffer after parameter buffer allocation");
  }
  program_.DefineExternalSymbol(symbol.name, symbol.value, symbol.buffer_name,
                                symbol.buffer_index);
  return true;
}

// .property __option=1
// .property __option="1"
// .property __list="a","b"
bool IsaDeclarationParser::ParseProperty() {
  // Quotes alone do not make a string: the first two examples both store the integer 1, and the
  // third stores a list of two strings.
  std::string name;
  if (!text_.ReadName(&name) || !text_.Expect('=')) return false;
  if (text_.token().type == IsaToken::kString) {
    std::vector<std::string> strings;
    if (!ParseStrings(&strings)) return false;
    // Stages may have numbers as names, and hints list these.
    const auto number =
        strings.size() == 1 && !absl::StartsWith(name, "__hint_")
            ? base::ParseInteger<int32_t>(strings.front(), 10)
            : std::nullopt;
    // Several strings, hints and text that is no number stay a list. So does a value of only blank
    // strings, whose list is empty.
    if (number.has_value()) {
      program_.properties().SetIntegerProperty(name, *number);
    } else {
      program_.properties().SetStringProperty(name, std::move(strings));
    }
    return true;
  }
  int32_t value;
  if (!text_.ReadInteger(&value)) return false;
  program_.properties().SetIntegerProperty(name, value);
  return true;
}

// Needs at least one string, and another one after each comma, so a comma at the end is an error.
// Blank strings are read but dropped: "a"," ","b" gives two strings, which matters to
// ParseProperty, as it counts them.
bool IsaDeclarationParser::ParseStrings(std::vector<std::string>* strings) {
  do {
    IsaToken token;
    if (!text_.ReadToken(IsaToken::kString, &token)) return false;
    // Only an escaped quote is replaced; other backslashes stay as they are.
    std::string text =
        absl::StrReplaceAll(std::string(token.text), {{"\\\"", "\""}});
    absl::StripAsciiWhitespace(&text);
    if (!text.empty()) strings->push_back(std::move(text));
  } while (text_.Accept(','));
  return true;
}

// .external_type __in FLOAT 16
bool IsaDeclarationParser::ParseExternalType() {
  std::string name;
  IsaToken element_type;
  int32_t bits;
  if (!text_.ReadName(&name) ||
      !text_.ReadToken(IsaToken::kElementType, &element_type) ||
      !text_.ReadInteger(&bits) || !CheckIsNoLabel(name)) {
    return false;
  }
  const DataType type = FindDataType(element_type.value, bits);
  if (type == common::software::DATA_TYPE_UNKNOWN) {
    return text_.Fail(absl::StrCat("Unknown bit width: ", bits));
  }
  ProgramSymbolTable& symbols = program_.symbol_table();
  // A second type is refused even if it is the same as the first.
  if (symbols.GetExternalType(name) != common::software::DATA_TYPE_UNKNOWN) {
    return text_.Fail(absl::StrCat("Second type for ", name));
  }
  symbols.SetExternalType(name, type);
  return true;
}

// .partition __lut /4,2
bool IsaDeclarationParser::ParsePartition() {
  std::string name;
  int32_t partitions, granularity;
  if (!text_.ReadName(&name) || !text_.Expect('/') ||
      !text_.ReadInteger(&partitions) || !text_.Expect(',') ||
      !text_.ReadInteger(&granularity) || !CheckIsNoLabel(name)) {
    return false;
  }
  if (!base::PartitionParameters::IsSupported(partitions) ||
      !base::PartitionParameters::IsSupported(granularity)) {
    return text_.Fail("Partitions and their granularity must be 1, 2, 4 or 8");
  }
  // Kept with the symbol, not with a buffer as in ParseBuffer, so the name need not be declared
  // yet.
  program_.symbol_table().SetPartition(name, {partitions, granularity});
  return true;
}

// .partition_minimum_size __lut 64
bool IsaDeclarationParser::ParsePartitionMinimumSize() {
  std::string name;
  int32_t size;
  if (!text_.ReadName(&name) || !text_.ReadInteger(&size) ||
      !CheckIsNoLabel(name)) {
    return false;
  }
  // A name without a buffer is accepted. Only a buffer that is declared by now can be refused for
  // its type.
  const ProgramBuffer* const buffer = program_.FindBuffer(name);
  if (buffer != nullptr && buffer->type != IO_LUT) {
    return text_.Fail(absl::StrCat(name, " is no look-up table"));
  }
  program_.SetPartitionMinimumSize(name, size);
  return true;
}

// .symbol_bound __limit 0 255
bool IsaDeclarationParser::ParseSymbolBound() {
  std::string name;
  int64_t minimum, maximum;
  if (!text_.ReadName(&name) || !text_.ReadInteger(&minimum) ||
      !text_.ReadInteger(&maximum)) {
    return false;
  }
  // Equal bounds are fine and leave a single value. Any second line for a name fails, even with
  // the same numbers.
  if (minimum > maximum || program_.symbol_bounds().count(name) > 0) {
    return text_.Fail(absl::StrCat("Second or wrong bounds for ", name));
  }
  program_.AddSymbolBound(
      name, {static_cast<double>(minimum), static_cast<double>(maximum)});
  return true;
}

// .positional_directive __start_code_overlay=4096
bool IsaDeclarationParser::ParsePositionalDirective() {
  std::string name;
  int32_t value;
  if (!text_.ReadName(&name) || !text_.Expect('=') ||
      !text_.ReadInteger(&value))
    return false;
  // This is the only name that is accepted; another one needs its own check here.
  if (name != kStartCodeOverlay) {
    return text_.Fail(absl::StrCat("unsupported positional_property: ", name));
  }
  program_.SetPositionalProperty(name, value);
  return true;
}

// Names that are not defined yet pass, so these lines may come before the symbol. Fail gives
// false, which makes it the result for a label.
bool IsaDeclarationParser::CheckIsNoLabel(const std::string& name) {
  return !program_.HasSymbol(name) ||
         program_.symbol_table().GetSymbol(name).kind != SYMBOL_LABEL ||
         text_.Fail(absl::StrCat(name, " is a label"));
}

// Passes only for a name that the program does not know. The kind does not change the result, only
// whether the message blames the value or the kind.
bool IsaDeclarationParser::CheckIsNew(const std::string& name,
                                      SymbolKind kind) {
  if (!program_.HasSymbol(name)) return true;
  const bool has_same_kind =
      program_.symbol_table().GetSymbol(name).kind == kind;
  return text_.Fail(absl::StrCat(
      "Conflicting symbol ", has_same_kind ? "value" : "kind", " for ", name));
}

}  // namespace korvane
