/*
 * Leaves both questions to Abseil, which respects case and finds an empty affix in every text.
 */
#include "base/affix.h"

#include "absl/strings/match.h"

namespace base {

bool starts_with(absl::string_view text, absl::string_view prefix) {
  return absl::StartsWith(text, prefix);
}

bool ends_with(absl::string_view text, absl::string_view suffix) {
  return absl::EndsWith(text, suffix);
}

}  // namespace base
