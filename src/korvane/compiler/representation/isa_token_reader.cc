/*
 * Reads a text with one token of lookahead: token_ is the next token not yet taken, and the
 * readers test it before Advance() moves on. A reader that fails returns false and leaves its
 * message in error_, where a later failure replaces it. Tokens taken before the failure are not
 * given back.
 */
#include "korvane/compiler/representation/isa_token_reader.h"

#include <cstddef>

#include "absl/strings/ascii.h"
#include "absl/strings/escaping.h"
#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

// The line from a place on, and from the beginning of the word around it.
std::string LineFrom(std::string_view text, size_t place) {
  constexpr size_t kMostCharacters = 60;
  const size_t first = place > kMostCharacters ? place - kMostCharacters : 0;
  // At the 10 of "add.s.f10" this goes back to the a, so that the message shows the whole word. It
  // can't cross a line break.
  while (place > first &&
         (absl::ascii_isalnum(text[place - 1]) || text[place - 1] == '_' ||
          text[place - 1] == '.' || text[place - 1] == '[')) {
    --place;
  }
  const std::string_view rest = text.substr(place, kMostCharacters);
  return std::string(rest.substr(0, rest.find('\n')));
}

}  // namespace

void IsaTokenReader::Advance() {
  token_ = scanner_.Next();
  place_ = token_.type == IsaToken::kEnd
               ? text_.size()
               : static_cast<size_t>(token_.text.data() - text_.data());
  line_ = token_.line;
  // The message is made before the loop skips to a known token. place_ and line_ stay at the
  // unknown character until the next Advance().
  if (token_.type == IsaToken::kUnknown) FailAtToken("Unknown character");
  while (token_.type == IsaToken::kUnknown) token_ = scanner_.Next();
}

bool IsaTokenReader::Accept(IsaToken::Type type) {
  if (token_.type != type) return false;
  Advance();
  return true;
}

bool IsaTokenReader::Accept(char punctuation) {
  if (!token_.Is(punctuation)) return false;
  Advance();
  return true;
}

bool IsaTokenReader::Expect(char punctuation) {
  return Accept(punctuation) || FailAtToken();
}

bool IsaTokenReader::ReadToken(IsaToken::Type type, IsaToken* token) {
  if (token_.type == IsaToken::kOutOfRange) {
    return FailAtToken("Number out of range");
  }
  if (token_.type != type) return FailAtToken();
  *token = token_;
  Advance();
  return true;
}

bool IsaTokenReader::ReadName(std::string* name) {
  IsaToken token;
  if (!ReadToken(IsaToken::kName, &token)) return false;
  *name = std::string(token.text);
  return true;
}

bool IsaTokenReader::ReadInteger(int32_t* value) {
  // Reading moves on to the next token, perhaps on another line, so the number's own line is kept
  // for the message.
  const int32_t line = token_.line;
  int64_t number;
  if (!ReadInteger(&number)) return false;
  *value = static_cast<int32_t>(number);
  return *value == number || Fail(line, "Number out of range");
}

bool IsaTokenReader::ReadInteger(int64_t* value) {
  const bool is_negative = token_.Is('-');
  if (is_negative || token_.Is('+')) Advance();
  IsaToken token;
  if (!ReadToken(IsaToken::kInteger, &token)) return false;
  *value = is_negative ? -token.value : token.value;
  // The shift gives 1 from 2^31 to 2^32 - 1: 0xFFFFFFFF becomes -1 and so fits the 32-bit
  // overload, while 0x100000000 stays as it is and fails there.
  if (*value >> 31 == 1) *value = static_cast<int32_t>(*value);
  return true;
}

bool IsaTokenReader::ReadRange(int64_t* first, int64_t* last) {
  return Expect('[') && ReadInteger(first) && Expect('.') && Expect('.') &&
         ReadInteger(last) && Expect(']');
}

bool IsaTokenReader::ReadModifier(InstructionModifiers* modifiers) {
  IsaToken token;
  if (!ReadToken(IsaToken::kModifier, &token)) return false;
  // As in .f10.
  const bool goes_on =
      token_.type == IsaToken::kInteger &&
      token_.text.data() == token.text.data() + token.text.size();
  // Touching texts are one word that the scanner split, here f1 and 0. After a space, the integer
  // is left for the caller.
  if (goes_on) return FailAtToken();
  const auto modifier = static_cast<InstructionModifier>(token.value);
  if (!modifiers->HasRoomFor(modifier)) {
    // Needs b8 to b64 to stay neighbours in the order of the modifiers.
    const bool is_size = modifier >= INSTRUCTION_MODIFIER_b8 &&
                         modifier <= INSTRUCTION_MODIFIER_b64;
    return Fail(
        absl::StrCat("Multiple ", is_size ? "size" : "precision",
                     " modifiers specified for ",
                     ModifiersToString(modifiers->mask() | 1u << modifier)));
  }
  modifiers->Add(modifier);
  return true;
}

std::string IsaTokenReader::Quote(const IsaToken& first, char last) const {
  const std::string_view rest =
      text_.substr(static_cast<size_t>(first.text.data() - text_.data()));
  const std::string_view line = rest.substr(0, rest.find('\n'));
  const size_t end = line.find(last);
  // If the line has no such character, end is npos and the whole rest of the line is quoted.
  return std::string(end < line.size() ? line.substr(0, end + 1) : line);
}

bool IsaTokenReader::FailAtToken(const std::string& message) {
  // Escaping makes characters such as a carriage return visible, as \r.
  const std::string place =
      place_ == text_.size()
          ? "the end"
          : absl::StrCat("\"", absl::CEscape(LineFrom(text_, place_)), "\"");
  return Fail(line_, absl::StrCat(message, " at ", place));
}

bool IsaTokenReader::Fail(int32_t line, const std::string& message) {
  error_ = absl::StrCat("Line ", line, ": ", message);
  return false;
}

}  // namespace korvane
