#ifndef BASE_AFFIX_H_
#define BASE_AFFIX_H_

#include "absl/strings/string_view.h"

// How texts begin and end.
namespace base {

bool starts_with(absl::string_view text, absl::string_view prefix);
bool ends_with(absl::string_view text, absl::string_view suffix);

}  // namespace base

#endif  // BASE_AFFIX_H_
