/*
 * Cuts program text into tokens, one for each call of Next(). That skips what lies between tokens,
 * lets Match() choose a matcher by the first character, moves on by the token's length and then
 * strips quotes, brackets or colon. The matchers are free functions that look at the start of the
 * remaining text and keep no state; they report trouble as a kUnknown or kOutOfRange token, or
 * give nullopt so that another one can try. Position, line and the end of the current row of label
 * characters stay in IsaScanner between calls.
 */
#include "korvane/compiler/representation/isa_scanner.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>
#include <unordered_map>

#include "absl/strings/numbers.h"
#include "korvane/base/parse_number.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"

namespace korvane {
namespace {

struct Word {
  IsaToken::Type type;
  // A SimpleOperandKind or DependencyType, and 0 for token types that need neither.
  int32_t kind;
  // Mostly an enum value. For pt and spt it is -1, which has all bits set, and for pf and spf 0.
  // For prefixes it is 0 until MatchNumbered() puts the number in.
  int32_t value;
};

using WordTable = std::unordered_map<std::string_view, Word>;

const WordTable& Words() {
  // Built at the first call, while other threads wait, and not deleted, so it can be used until
  // the process ends. The keys are views of string literals, which live as long.
  static const auto& words = *new WordTable{
#define KORVANE_WORD(mnemonic, ...) \
  {#mnemonic, {IsaToken::kMnemonic, 0, OPCODE_##mnemonic}},
      KORVANE_OPCODES(KORVANE_WORD)
#undef KORVANE_WORD
#define KORVANE_WORD(name) \
  {#name, {IsaToken::kModifier, 0, INSTRUCTION_MODIFIER_##name}},
          KORVANE_INSTRUCTION_MODIFIERS(KORVANE_WORD)
#undef KORVANE_WORD
              {"null", {IsaToken::kConstant, SIMPLE_OPERAND_Null, 0}},
      {"pnull", {IsaToken::kConstant, SIMPLE_OPERAND_PredicateNull, 0}},
      {"zero", {IsaToken::kConstant, SIMPLE_OPERAND_Zero, 0}},
      {"pt", {IsaToken::kConstant, SIMPLE_OPERAND_PredicateConstant, -1}},
      {"pf", {IsaToken::kConstant, SIMPLE_OPERAND_PredicateConstant, 0}},
      {"spt",
       {IsaToken::kConstant, SIMPLE_OPERAND_ScalarPredicateConstant, -1}},
      {"spf", {IsaToken::kConstant, SIMPLE_OPERAND_ScalarPredicateConstant, 0}},
      {"internal",
       {IsaToken::kNumberedWord, SIMPLE_OPERAND_InternalConstant, 0}},
      {"memimm", {IsaToken::kNumberedWord, SIMPLE_OPERAND_MemImm, 0}},
      {"src", {IsaToken::kNumberedWord, SIMPLE_OPERAND_SourceEncoded, 0}},
      {"patch", {IsaToken::kPatch, 0, 0}},
      {"x", {IsaToken::kPosition, SIMPLE_OPERAND_Position, 0}},
      {"y", {IsaToken::kPosition, SIMPLE_OPERAND_Position, 1}},
      {"id", {IsaToken::kPosition, SIMPLE_OPERAND_Position, 2}},
      {"lx", {IsaToken::kPosition, SIMPLE_OPERAND_Position, 3}},
      {"ly", {IsaToken::kPosition, SIMPLE_OPERAND_Position, 4}},
      {"sx", {IsaToken::kPosition, SIMPLE_OPERAND_ScalarPosition, 0}},
      {"sy", {IsaToken::kPosition, SIMPLE_OPERAND_ScalarPosition, 1}},
      {"IN", {IsaToken::kBufferType, 0, IO_INPUT}},
      {"OUT", {IsaToken::kBufferType, 0, IO_OUTPUT}},
      {"LUT", {IsaToken::kBufferType, 0, IO_LUT}},
      {"CONST", {IsaToken::kBufferType, 0, IO_CONSTANTS}},
      {"ACCUM", {IsaToken::kBufferType, 0, IO_ACCUMULATOR}},
      {"LOCAL", {IsaToken::kBufferType, 0, IO_LOCAL}},
      {"BLOCK_CONST", {IsaToken::kBufferType, 0, IO_BLOCK_CONSTANTS}},
      {"GROUP_LOCAL", {IsaToken::kBufferType, 0, IO_GROUP_LOCAL}},
      {"INT", {IsaToken::kElementType, 0, IsaToken::kInt}},
      {"UINT", {IsaToken::kElementType, 0, IsaToken::kUint}},
      {"FLOAT", {IsaToken::kElementType, 0, IsaToken::kFloatingPoint}},
      {"MAPPING_UNKNOWN",
       {IsaToken::kMappingType, 0, common::hardware::MAPPING_UNKNOWN}},
      {"MAPPING_FULLWIDTH",
       {IsaToken::kMappingType, 0, common::hardware::MAPPING_FULLWIDTH}},
      {"MAPPING_SLIDING",
       {IsaToken::kMappingType, 0, common::hardware::MAPPING_SLIDING}},
      {"MAPPING_CONSTANT",
       {IsaToken::kMappingType, 0, common::hardware::MAPPING_CONSTANT}},
      {"!visa", {IsaToken::kProgramHeader, 0, PROGRAM_VISA}},
      {"!pisa", {IsaToken::kProgramHeader, 0, PROGRAM_PISA}},
  };
  return words;
}

// What a number follows directly.
const WordTable& Prefixes() {
  // Apart from Words(), as these count only with a number behind them. The s is in both: s3 is a
  // register, but in add.s no digit follows and it stays a modifier.
  static const auto& prefixes = *new WordTable{
      {"t", {IsaToken::kRegister, SIMPLE_OPERAND_Temp, 0}},
      {"s", {IsaToken::kRegister, SIMPLE_OPERAND_Shift, 0}},
      {"p", {IsaToken::kRegister, SIMPLE_OPERAND_Predicate, 0}},
      {"st", {IsaToken::kRegister, SIMPLE_OPERAND_ScalarTemp, 0}},
      {"sp", {IsaToken::kRegister, SIMPLE_OPERAND_ScalarPredicate, 0}},
      {"bcast", {IsaToken::kRegister, SIMPLE_OPERAND_Broadcast, 0}},
      {"bypass", {IsaToken::kRegister, SIMPLE_OPERAND_Bypass, 0}},
      {"pbypass", {IsaToken::kRegister, SIMPLE_OPERAND_PredicateBypass, 0}},
      {"interlock", {IsaToken::kRegister, SIMPLE_OPERAND_Interlock, 0}},
      {"spill", {IsaToken::kRegister, SIMPLE_OPERAND_Spill, 0}},
      {"sspill", {IsaToken::kRegister, SIMPLE_OPERAND_ScalarSpill, 0}},
      {"sconst", {IsaToken::kRegister, SIMPLE_OPERAND_ScalarConst, 0}},
      {"sheet", {IsaToken::kRegister, SIMPLE_OPERAND_Sheet, 0}},
      {"shg", {IsaToken::kRegister, SIMPLE_OPERAND_SheetGenerator, 0}},
      {"handle", {IsaToken::kRegister, SIMPLE_OPERAND_Handle, 0}},
      {"vote", {IsaToken::kRegister, SIMPLE_OPERAND_Vote, 0}},
      {"dep", {IsaToken::kDependency, OPERAND_DEPENDENCY_Generic, 0}},
      {"nulldep", {IsaToken::kDependency, OPERAND_DEPENDENCY_Null, 0}},
      {"lmdep", {IsaToken::kDependency, OPERAND_DEPENDENCY_LocalMemory, 0}},
      {"gmdep", {IsaToken::kDependency, OPERAND_DEPENDENCY_GlobalMemory, 0}},
      {"rsdep", {IsaToken::kDependency, OPERAND_DEPENDENCY_Resource, 0}},
  };
  return prefixes;
}

const WordTable& Directives() {
  static const auto& directives = *new WordTable{
      {".buffer", {IsaToken::kDirective, 0, IsaToken::kBuffer}},
      {".buffer_image_region",
       {IsaToken::kDirective, 0, IsaToken::kBufferImageRegion}},
      {".external_type", {IsaToken::kDirective, 0, IsaToken::kExternalType}},
      {".symbol_bound", {IsaToken::kDirective, 0, IsaToken::kSymbolBound}},
      {".partition", {IsaToken::kDirective, 0, IsaToken::kPartition}},
      {".partition_minimum_size",
       {IsaToken::kDirective, 0, IsaToken::kPartitionMinimumSize}},
      {".buffer_mapping", {IsaToken::kDirective, 0, IsaToken::kBufferMapping}},
      {".positional_directive",
       {IsaToken::kDirective, 0, IsaToken::kPositionalDirective}},
      {".property", {IsaToken::kDirective, 0, IsaToken::kProperty}},
      {".set", {IsaToken::kDirective, 0, IsaToken::kSet}},
  };
  return directives;
}

// Comparisons also work for negative char values, which <cctype> functions do not accept, and
// ignore the locale. Bytes beyond ASCII are no letters.
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLower(char c) { return c >= 'a' && c <= 'z'; }
bool IsLetter(char c) { return IsLower(c) || (c >= 'A' && c <= 'Z'); }
bool StartsName(char c) { return IsLetter(c) || c == '_'; }

// How many characters from the start are letters, digits, "_" or one of these.
size_t NameLength(std::string_view text, const char* others) {
  const auto end = std::find_if_not(text.begin(), text.end(), [others](char c) {
    // strchr() also finds the zero that ends its list, so without the check a zero byte in the
    // text would belong to a name.
    return StartsName(c) || IsDigit(c) ||
           (c != '\0' && std::strchr(others, c) != nullptr);
  });
  return static_cast<size_t>(end - text.begin());
}

// Of a name, which may have pairs of parentheses. Others are around it, as in
// (x*2+__shift)/2.
size_t PairedLength(std::string_view text) {
  const size_t length = NameLength(text, "$.()");
  // In __b)/3 the ) at index 3 takes the depth to -1, so the name has 3 characters. In __a(int)
  // the depth comes back to 0 and the name keeps its 8. A parenthesis left open does not shorten
  // it.
  int depth = 0;
  for (size_t i = 0; i < length; ++i) {
    if (text[i] == '(') ++depth;
    if (text[i] == ')' && --depth < 0) return i;
  }
  return length;
}

size_t CountDigits(std::string_view text, size_t begin) {
  size_t end = begin;
  while (end < text.size() && IsDigit(text[end])) ++end;
  return end - begin;
}

char At(std::string_view text, size_t index) {
  // Zero stands for the end, so matchers can look ahead without checking the length.
  return index < text.size() ? text[index] : '\0';
}

IsaToken MakeToken(IsaToken::Type type, std::string_view text) {
  IsaToken token;
  token.type = type;
  token.text = text;
  return token;
}

IsaToken MakeToken(const Word& word, std::string_view text) {
  IsaToken token = MakeToken(word.type, text);
  token.kind = word.kind;
  token.value = word.value;
  return token;
}

IsaToken UnknownToken(std::string_view rest) {
  return MakeToken(IsaToken::kUnknown, rest.substr(0, 1));
}

// The longest word of the table that the text begins with.
std::optional<IsaToken> MatchWord(const WordTable& words,
                                  std::string_view text) {
  // Bounds the lookups in a long row of letters. A longer word would not be found, so this must
  // grow with the tables: .partition_minimum_size has 22 characters behind its dot.
  constexpr size_t kLongest = 24;
  const size_t start = text[0] == '.' || text[0] == '!' ? 1 : 0;
  const size_t length = start + NameLength(text.substr(start, kLongest), "");
  // From long to short, so that .buffer_mapping is not taken for .buffer. src4 is tried whole,
  // then src is found and the 4 is left for the next token.
  for (size_t i = length; i > 0; --i) {
    const auto found = words.find(text.substr(0, i));
    if (found != words.end()) {
      return MakeToken(found->second, text.substr(0, i));
    }
  }
  return std::nullopt;
}

// "st12": one of the prefixes with its number.
std::optional<IsaToken> MatchNumbered(std::string_view text) {
  constexpr size_t kLongest = 16;
  // Takes the whole run of small letters, so st12 is looked up as st and not as s.
  size_t letters = 0;
  while (letters < kLongest && IsLower(At(text, letters))) ++letters;
  const auto prefix = Prefixes().find(text.substr(0, letters));
  if (prefix == Prefixes().end()) return std::nullopt;
  const size_t digits = CountDigits(text, letters);
  if (digits == 0) return std::nullopt;
  IsaToken token = MakeToken(prefix->second, text.substr(0, letters + digits));
  const auto number =
      base::ParseInteger<int32_t>(text.substr(letters, digits), 10);
  // The token still covers the digits, so reading does not go on in the middle of the number.
  if (!number) token.type = IsaToken::kOutOfRange;
  token.value = number.value_or(0);
  return token;
}

// The text begins with this many characters that labels can have.
IsaToken MatchNameOrWord(std::string_view text, size_t label) {
  IsaToken best = UnknownToken(text);
  // Empty, so that a candidate of any length beats it.
  best.text = text.substr(0, 0);
  const auto consider = [&best](const std::optional<IsaToken>& token) {
    // Equal lengths keep the earlier candidate, so the order of the calls below counts.
    if (token && token->text.size() > best.text.size()) best = *token;
  };
  consider(MatchWord(Words(), text));
  consider(MatchNumbered(text));
  // The colon counts in the length, so a label beats a word with the same letters: "loop:" has 5
  // characters, the mnemonic 4.
  if (At(text, label) == ':') {
    consider(MakeToken(IsaToken::kLabel, text.substr(0, label + 1)));
  }
  if (text.substr(0, 2) == "__" && StartsName(At(text, 2))) {
    consider(MakeToken(IsaToken::kName, text.substr(0, PairedLength(text))));
  }
  // An empty token would keep Next() at the same place, so one character is taken.
  return best.text.empty() ? UnknownToken(text) : best;
}

// What the processor makes of a number in single precision: it cuts off what
// does not fit and knows no subnormal numbers.
uint16_t TruncateToHalf(uint32_t bits) {
  const uint32_t sign = bits >> 31 << 15;
  const uint32_t exponent = bits >> 23 & 0xFF;
  const uint32_t fraction = bits & 0x7FFFFF;
  // Single precision stores exponents plus 127 and half precision plus 15, so 112 comes off.
  constexpr uint32_t kRebias = 127 - 15;
  // Below 2^-14 a half would be subnormal, so only the sign is left, as 0 or -0.
  if (exponent <= kRebias) return static_cast<uint16_t>(sign);
  // From 65536 on, whose stored exponent is 143, the result is infinity. NaN ends here too and
  // loses its fraction.
  if (exponent >= kRebias + 31) return static_cast<uint16_t>(sign | 0x7C00);
  // For -1.5, which is 0xBFC00000, the sign gives 0x8000, the exponent 127 - 112 = 15 gives 0x3C00
  // and the fraction 0x400000 >> 13 gives 0x200, together 0xBE00.
  return static_cast<uint16_t>(sign | (exponent - kRebias) << 10 |
                               fraction >> 13);
}

// A number with a fraction, and its sign.
std::optional<IsaToken> MatchFloat(std::string_view text) {
  const size_t start = text[0] == '+' || text[0] == '-' ? 1 : 0;
  size_t end = start + (At(text, start) == '0' ? 1 : CountDigits(text, start));
  if (end == start || At(text, end) != '.') return std::nullopt;
  // A digit must follow the point. In the range 0..0 another point does, so MatchInteger() gets
  // the 0.
  const size_t decimals = CountDigits(text, end + 1);
  if (decimals == 0) return std::nullopt;
  end += 1 + decimals;
  // Without digits behind it the e is left for the next token.
  if (At(text, end) == 'e') {
    const char sign = At(text, end + 1);
    const size_t exponent = end + (sign == '+' || sign == '-' ? 2 : 1);
    const size_t digits = CountDigits(text, exponent);
    if (digits > 0) end = exponent + digits;
  }
  double number = 0;
  if (!absl::SimpleAtod(std::string(text.substr(0, end)), &number))
    return std::nullopt;
  const float single = static_cast<float>(number);
  uint32_t bits;
  std::memcpy(&bits, &single, sizeof(bits));
  const char suffix = At(text, end);
  IsaToken token =
      MakeToken(IsaToken::kFloat,
                text.substr(0, end + (suffix == 'f' || suffix == 'h' ? 1 : 0)));
  // With f the value has all 32 bits, 0x3FC00000 for 1.5f. With h or no suffix it has the 16 bits
  // of the half, 0x3E00 for 1.5.
  token.value =
      static_cast<int32_t>(suffix == 'f' ? bits : TruncateToHalf(bits));
  return token;
}

IsaToken MatchInteger(std::string_view text) {
  // Without a hex digit behind 0x, the 0 is a number and the x a token of its own. At the end of
  // the text the search gives npos, which min() turns into the size.
  const size_t hex_digits =
      At(text, 0) == '0' && At(text, 1) == 'x'
          ? std::min(text.find_first_not_of("0123456789abcdefABCDEF", 2),
                     text.size()) -
                2
          : 0;
  const bool is_hex = hex_digits > 0;
  const size_t start = is_hex ? 2 : 0;
  // A leading 0 ends a decimal number, so 007 gives three tokens.
  const size_t digits = is_hex           ? hex_digits
                        : text[0] == '0' ? 1
                                         : CountDigits(text, 0);
  IsaToken token =
      MakeToken(IsaToken::kInteger, text.substr(0, start + digits));
  const auto number =
      base::ParseInteger<int64_t>(text.substr(start, digits), is_hex ? 16 : 10);
  // This is about 64 bits. 4294967295, too large for a signed 32-bit number, passes and is left to
  // whoever takes the token.
  if (!number) token.type = IsaToken::kOutOfRange;
  token.value = number.value_or(0);
  return token;
}

// Up to the last quote that is alone or comes after a backslash and more
// quotes.
IsaToken MatchString(std::string_view text) {
  size_t end = 0;
  for (size_t i = 1; i < text.size() && text[i] != '\n'; ++i) {
    if (text[i] != '"') continue;
    // Kept even behind a backslash, in case no other quote follows in the line: "a\" then ends
    // here. In "a\"b" the search goes on to the last quote, and the backslash stays in the text.
    end = i;
    if (text[i - 1] != '\\') break;
  }
  // Still 0 if the line has no second quote.
  return end == 0 ? UnknownToken(text)
                  : MakeToken(IsaToken::kString, text.substr(0, end + 1));
}

std::optional<IsaToken> MatchSection(std::string_view text) {
  // A letter or _ must follow, so [0..0] is no header even in the first column.
  if (!StartsName(At(text, 1))) return std::nullopt;
  const size_t end = 1 + NameLength(text.substr(1), "$()-.");
  if (At(text, end) != ']') return std::nullopt;
  return MakeToken(IsaToken::kSection, text.substr(0, end + 1));
}

IsaToken MatchPunctuation(std::string_view text) {
  if (text.substr(0, 2) == "<-") {
    return MakeToken(IsaToken::kArrow, text.substr(0, 2));
  }
  // The zero byte is asked for first, as strchr() would find it at the end of its list.
  if (text[0] == '\0' || std::strchr(",;:[]()|*/+-=.&", text[0]) == nullptr) {
    return UnknownToken(text);
  }
  IsaToken token = MakeToken(IsaToken::kPunctuation, text.substr(0, 1));
  token.value = text[0];
  return token;
}

}  // namespace

IsaToken IsaScanner::Next() {
  SkipBlanksAndComments();
  IsaToken token;
  // At the end the token stays kEnd with an empty text, so further calls give kEnd again.
  if (position_ < text_.size()) token = Match();
  // Taken after the skipping, so it is the line of the token itself. Tokens hold no newline, which
  // is why only SkipBlanksAndComments() counts lines.
  token.line = line_;
  // Must come before the text is shortened: [sum] moves on by 5 and then becomes sum. Otherwise
  // the next call would start inside this token.
  position_ += token.text.size();
  switch (token.type) {
    case IsaToken::kLabel:
      token.text.remove_suffix(1);
      break;
    case IsaToken::kSection:
    case IsaToken::kString:
      token.text = token.text.substr(1, token.text.size() - 2);
      break;
    default:
      break;
  }
  return token;
}

void IsaScanner::SkipBlanksAndComments() {
  for (; position_ < text_.size(); ++position_) {
    const char c = text_[position_];
    if (c == '\n') {
      ++line_;
    } else if (c == '/' && At(text_, position_ + 1) == '/') {
      const size_t end = text_.find('\n', position_);
      if (end == std::string_view::npos) return;
      // One before the newline, as ++position_ then lands on it and the next round counts the
      // line.
      position_ = end - 1;
    } else if (c != ' ' && c != '\t') {
      return;
    }
  }
}

IsaToken IsaScanner::Match() {
  const std::string_view rest = text_.substr(position_);
  const char c = rest[0];
  if (StartsName(c)) {
    // Measured again only behind the old end. Tokens that start inside a row share its end, so a
    // row of many tokens is walked through once and not for each of them.
    if (label_end_ <= position_)
      label_end_ = position_ + NameLength(rest, "$.");
    return MatchNameOrWord(rest, label_end_ - position_);
  }
  // A sign joins a number only if that has a fraction: -1.5 is one token, but -3 is two, and so
  // x+3 can be read as a sum.
  if (IsDigit(c) || c == '+' || c == '-') {
    if (const auto number = MatchFloat(rest)) return *number;
  }
  if (IsDigit(c)) return MatchInteger(rest);
  if (c == '"') return MatchString(rest);
  if (c == '!') return MatchWord(Words(), rest).value_or(UnknownToken(rest));
  // Elsewhere [ opens an index and a dot comes before a modifier. What fits no header or directive
  // falls through to punctuation.
  if (IsAtLineStart()) {
    const auto token = c == '['   ? MatchSection(rest)
                       : c == '.' ? MatchWord(Directives(), rest)
                                  : std::nullopt;
    if (token) return *token;
  }
  return MatchPunctuation(rest);
}

}  // namespace korvane
