/*
 * Parses integers with strtoll and narrows them, with an empty optional for failure. The StringTo
 * functions share ParseOwnText, which turns that failure into a failed CHECK, while
 * SplitNameAndIndex passes it on.
 */
#include "korvane/base/parse_number.h"

#include <cerrno>
#include <cstdlib>
#include <limits>
#include <string>

#include "absl/strings/ascii.h"
#include "base/check.h"

namespace base {
namespace {

template <typename T>
T ParseOwnText(std::string_view text, int base) {
  const std::optional<T> value = ParseInteger<T>(text, base);
  CHECK(value.has_value()) << "input:'" << text << "' base:" << base;
  return *value;
}

}  // namespace

template <typename T>
std::optional<T> ParseInteger(std::string_view text, int base) {
  // strtoll needs the terminating zero that a string_view may lack.
  std::string digits(text);
  absl::StripAsciiWhitespace(&digits);
  if (digits.empty()) return std::nullopt;
  char* end;
  // strtoll sets errno on overflow but never resets it.
  errno = 0;
  const long long value = std::strtoll(digits.c_str(), &end, base);
  // Parsing must stop at the end of the text, which also refuses a zero byte inside it. The bounds
  // convert to long long, so -1 is below the 0 of uint32_t.
  if (errno != 0 || end != digits.data() + digits.size() ||
      value < std::numeric_limits<T>::min() ||
      value > std::numeric_limits<T>::max()) {
    return std::nullopt;
  }
  return static_cast<T>(value);
}

// The template's body is not in the header, so other types do not link.
template std::optional<int32_t> ParseInteger(std::string_view, int);
template std::optional<int64_t> ParseInteger(std::string_view, int);
template std::optional<uint32_t> ParseInteger(std::string_view, int);

int32_t StringToInt32(std::string_view text, int base) {
  return ParseOwnText<int32_t>(text, base);
}

int64_t StringToInt64(std::string_view text, int base) {
  return ParseOwnText<int64_t>(text, base);
}

uint32_t StringToUint32(std::string_view text, int base) {
  return ParseOwnText<uint32_t>(text, base);
}

std::optional<std::pair<std::string_view, uint32_t>> SplitNameAndIndex(
    std::string_view text) {
  size_t letters = 0;
  while (letters < text.size() && absl::ascii_isalpha(text[letters])) ++letters;
  const std::string_view name = text.substr(0, letters);
  if (letters == text.size()) return std::make_pair(name, 0u);
  // ParseInteger would skip the blank in "stp 1" or take the sign in "stp+1".
  if (!absl::ascii_isdigit(text[letters])) return std::nullopt;
  const auto index = ParseInteger<uint32_t>(text.substr(letters), 10);
  if (!index.has_value()) return std::nullopt;
  return std::make_pair(name, *index);
}

}  // namespace base
