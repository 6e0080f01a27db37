#ifndef KORVANE_BASE_PARSE_NUMBER_H_
#define KORVANE_BASE_PARSE_NUMBER_H_

#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

namespace base {

// The number that the whole text is, blanks around it aside. Base 0 chooses by
// the prefix: "0x1f", "017", "15". Nothing if the text is no number, or too
// large a one. For int32_t, int64_t and uint32_t.
template <typename T>
std::optional<T> ParseInteger(std::string_view text, int base);

// The same for texts that this library wrote itself: others end the process.
int32_t StringToInt32(std::string_view text, int base);
int64_t StringToInt64(std::string_view text, int base);
uint32_t StringToUint32(std::string_view text, int base);

// "stp12" is "stp" and 12, "stp" is "stp" and 0. Nothing if the name is not of
// letters only, or something else follows.
std::optional<std::pair<std::string_view, uint32_t>> SplitNameAndIndex(
    std::string_view text);

}  // namespace base

#endif  // KORVANE_BASE_PARSE_NUMBER_H_
