/*
 * Sets, checks, lists and prints translator options, and fills in presets for the known
 * configurations. Methods that deal with options by name expand KORVANE_TRANSLATOR_OPTIONS with
 * one macro for each of its three kinds, so the list of options is kept in one place. TrySetOption
 * just parses a value, Choose also checks its range or form, and Validate looks at all options
 * together. Presets start from the defaults and overwrite single members.
 */
#include "korvane/compiler/translation/util/translator_options.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <limits>
#include <optional>
#include <utility>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "base/check.h"
#include "base/log.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/parse_number.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

using common::hardware::TranslatorConfig;

constexpr int kMaxSize = 1 << 16;  // In elements or rows.

// Whether the text is a value for the option.
bool Parse(std::string_view text, std::string* option) {
  *option = text;
  return true;
}

// Leaves the option as it was if the text is no decimal number that fits.
bool Parse(std::string_view text, int* option) {
  const std::optional<int32_t> number = base::ParseInteger<int32_t>(text, 10);
  if (number.has_value()) *option = *number;
  return number.has_value();
}

bool Parse(std::string_view text, bool* option) {
  // Flags are written as numbers: "0" is false, "1" and "2" are true, and a word such as "true" is
  // refused.
  int number;
  if (!Parse(text, &number)) return false;
  *option = number != 0;
  return true;
}

// Both ends belong to the range, and by default it has no limits.
struct Range {
  int least = std::numeric_limits<int>::min();
  int greatest = std::numeric_limits<int>::max();
};

constexpr Range kAny;
constexpr Range kOn = {1, 1};
constexpr Range kOff = {0, 0};
constexpr Range Between(int least, int greatest) { return {least, greatest}; }
constexpr Range AtLeast(int least) { return {least, kAny.greatest}; }
constexpr Range AtMost(int greatest) { return {kAny.least, greatest}; }

std::ostream& operator<<(std::ostream& stream, const Range& range) {
  // A single value goes first, as it would otherwise read "1 to 1". The ends of kAny stand for a
  // missing limit. kAny itself is not printed by CheckRange, because every value lies in it.
  if (range.least == range.greatest) return stream << "only " << range.least;
  if (range.least == kAny.least) return stream << "at most " << range.greatest;
  if (range.greatest == kAny.greatest) {
    return stream << "at least " << range.least;
  }
  return stream << range.least << " to " << range.greatest;
}

util::Status CheckRange(std::string_view name, int value, const Range& range) {
  if (value >= range.least && value <= range.greatest) return util::OkStatus();
  return util::MakeInvalidArgumentStatus()
         << name << " can't be " << value << ", but " << range;
}

// Entries without fields say nothing.
util::Status CheckForm(std::string_view name, const std::string& entry,
                       const char* example) {
  // Empty and blank fields are dropped, so "4::8" has the same two fields as "4:8".
  const auto split = [](const std::string& text) -> std::vector<std::string> {
    return absl::StrSplit(text, ':', absl::SkipWhitespace());
  };
  // A number in the example demands a number from 0 to kMaxSize in the same place; any other text
  // in the example accepts everything there.
  const auto fits = [](const std::string& field, const std::string& model) {
    int number;
    return !Parse(model, &number) ||
           (Parse(field, &number) && number >= 0 && number <= kMaxSize);
  };
  const std::vector<std::string> fields = split(entry);
  const std::vector<std::string> model = split(example);
  // Comparing with both ends also demands equally many fields. For the example "a:16", "b:32"
  // fits, while "b", "b:-1" and "b:c" do not.
  if (model.empty() || fields.empty() ||
      std::equal(fields.begin(), fields.end(), model.begin(), model.end(),
                 fits)) {
    return util::OkStatus();
  }
  return util::MakeInvalidArgumentStatus()
         << name << " can't be \"" << entry << "\", but for example \""
         << example << "\"";
}

// True if the places are exactly 0 to kCount - 1 in some order. The bound is tested first, so that
// is_taken is not read outside its range, which a constant expression would not allow.
template <size_t kCount>
constexpr bool TakeEachPlaceOnce(const size_t (&places)[kCount]) {
  bool is_taken[kCount] = {};
  for (const size_t place : places) {
    if (place >= kCount || is_taken[place]) return false;
    is_taken[place] = true;
  }
  return true;
}

// What all presets for processors have in common.
void SetForHardware(TranslatorOptions* options) {
  options->use_halo_emulation = true;
  options->insert_traversal_code = true;
  options->insert_pointer_updates = true;
  options->do_pipeline_mapping = true;
  options->hide_memory_latency = 3;
  options->pipeline_loops = true;
  options->reuse_sheets = true;
  options->forward_sheets = true;
  options->generate_final_pisa = true;
  options->generate_blocking_kernel = true;
}

void SetForPelmar(TranslatorOptions* options) {
  // The common preset comes first, so that what follows adds to it or overrides it.
  SetForHardware(options);
  options->emulate_floating_point = true;
  options->support_absadd = true;
  options->pelmar_extended_isa = true;
  options->affinity_mapper_nodes_to_try = 4;
  options->affinity_mapper_max_iterations = 16;
}

}  // namespace

// Compares the name with each option in turn and returns at the one that matches, so reaching the
// end means that the name is unknown. The option's type selects the Parse overload. Ranges are not
// checked here.
util::Status TranslatorOptions::TrySetOption(std::string_view name,
                                             std::string_view value) {
#define KORVANE_PARSE(place, option, default_value, range)                \
  if (name == #option) {                                                  \
    return Parse(value, &option)                                          \
               ? util::OkStatus()                                         \
               : util::InvalidArgumentError(std::string(value) +          \
                                            " is no value for " #option); \
  }
  KORVANE_TRANSLATOR_OPTIONS(KORVANE_PARSE, KORVANE_PARSE, KORVANE_PARSE)
#undef KORVANE_PARSE
  return util::InvalidArgumentError("Unknown translator option: " +
                                    std::string(name));
}

// For names and values that must be right: a failure ends the process instead of being returned.
void TranslatorOptions::SetOption(std::string_view name,
                                  std::string_view value) {
  const util::Status status = TrySetOption(name, value);
  CHECK(status.ok()) << status.message();
}

// Takes all values given for one option, of which the first is stored. An empty list counts as an
// empty text. Further entries are allowed for options with an example, where each entry has to
// match its form.
util::Status TranslatorOptions::Choose(
    std::string_view name, const std::vector<std::string>& entries) {
  RETURN_IF_ERROR(TrySetOption(name, entries.empty() ? "" : entries.front()));
  // Forwarding depends on the repository, and Validate refuses the one without the other. This
  // runs whichever option was chosen, so asking for forwarding while the repository is off has no
  // effect.
  if (!use_sheet_repository) forward_sheets = false;
// Reads the member rather than the text, so the value must have been stored before. Flags convert
// to 0 or 1 here, which is how kOn and kOff apply to them.
#define KORVANE_CHECK_RANGE(place, option, default_value, range)            \
  if (name == #option) {                                                    \
    return entries.size() < 2                                               \
               ? CheckRange(name, option, range)                            \
               : util::InvalidArgumentError(#option " has several values"); \
  }
// Has no return for a match: if all entries fit, control runs through to the OkStatus at the end.
#define KORVANE_CHECK_FORM(place, option, default_value, example) \
  if (name == #option) {                                          \
    for (const std::string& entry : entries) {                    \
      RETURN_IF_ERROR(CheckForm(name, entry, example));           \
    }                                                             \
  }
  KORVANE_TRANSLATOR_OPTIONS(KORVANE_CHECK_RANGE, KORVANE_CHECK_RANGE,
                             KORVANE_CHECK_FORM)
#undef KORVANE_CHECK_RANGE
#undef KORVANE_CHECK_FORM
  return util::OkStatus();
}

// Judges the options as a whole and returns the first problem found. Members can be assigned
// without Choose, so ranges are checked again here.
util::Status TranslatorOptions::Validate() const {
#define KORVANE_SKIP(place, name, value, range)
// A default value passes even if it lies outside the range, which lets an option have a default
// that nobody may choose explicitly.
#define KORVANE_CHECK_RANGE(place, name, value, range) \
  if (name != value) RETURN_IF_ERROR(CheckRange(#name, name, range));
  KORVANE_TRANSLATOR_OPTIONS(KORVANE_SKIP, KORVANE_CHECK_RANGE, KORVANE_SKIP)
#undef KORVANE_SKIP
#undef KORVANE_CHECK_RANGE
  for (const auto& [name, value] :
       {std::pair("constant_table_page_size", constant_table_page_size),
        std::pair("subsample_rate", std::max(subsample_rate, 1))}) {
    // The subsample rate was raised to at least 1 above, so 0 counts as 1, a power of two, and
    // passes. The page size is taken as it is.
    if (base::is_power_of_two(value)) continue;
    return util::MakeInvalidArgumentStatus()
           << name << " must be a power of two, not " << value;
  }
  if (forward_sheets && !use_sheet_repository) {
    return util::InvalidArgumentError(
        "Sheet forwarding requires sheet repository to be active");
  }
  return use_llvm_backend
             ? util::InvalidArgumentError("LLVM backend not supported.")
             : util::OkStatus();
}

// Returns names with their values as text, ordered by the place that each option states and not by
// its position in the macro.
std::vector<std::pair<std::string, std::string>> TranslatorOptions::List()
    const {
#define KORVANE_PLACE(place, option, default_value, range) place,
  constexpr size_t kPlaces[] = {
      KORVANE_TRANSLATOR_OPTIONS(KORVANE_PLACE, KORVANE_PLACE, KORVANE_PLACE)};
#undef KORVANE_PLACE
  // Guards the indexing below: a gap or a duplicate would leave an empty pair in the list, and a
  // place that is too large would write behind its end.
  static_assert(TakeEachPlaceOnce(kPlaces),
                "A new option gets the place after all others.");
  std::vector<std::pair<std::string, std::string>> list(std::size(kPlaces));
#define KORVANE_LIST(place, option, default_value, range) \
  list[place] = {#option, absl::StrCat(option)};
  KORVANE_TRANSLATOR_OPTIONS(KORVANE_LIST, KORVANE_LIST, KORVANE_LIST)
#undef KORVANE_LIST
  return list;
}

std::ostream& TranslatorOptions::Print(std::ostream& stream) const {
  for (const auto& [name, value] : List()) {
    stream << name << ' ' << value << '\n';
  }
  return stream;
}

// An active repository is not enough: something has to use it, by forwarding or reusing sheets.
// The contradiction that Validate reports as an error ends the process here.
bool TranslatorOptions::UseSheetRepository() const {
  CHECK(!(forward_sheets && !use_sheet_repository))
      << "Sheet forwarding requires sheet repository to be active";
  return use_sheet_repository && (forward_sheets || reuse_sheets);
}

// Discards whatever was set before, so single options have to be set after this call.
void SetTranslatorOptionsForConfig(TranslatorOptions* options,
                                   TranslatorConfig config) {
  *options = TranslatorOptions();
  switch (config) {
    case TranslatorConfig::DEFAULT:
      return;
    case TranslatorConfig::STANDARD:
      SetForHardware(options);
      options->stage_merge_strategy = 1;
      options->automatic_super_pixel = true;
      return;
    case TranslatorConfig::RELEASE:
      SetForHardware(options);
      options->stage_merge_strategy = 2;
      options->automatic_super_pixel = true;
      options->use_new_pipeliner = true;
      return;
    case TranslatorConfig::API_DEFAULT:
      SetForHardware(options);
      return;
    case TranslatorConfig::TAVIK:
      SetForHardware(options);
      options->emulate_floating_point = true;
      return;
    case TranslatorConfig::PELMAR:
      SetForPelmar(options);
      return;
    case TranslatorConfig::BORVELL:
      SetForPelmar(options);
      options->print_profile = true;
      options->use_affinity_mapper = false;
      return;
    // Has no preset and ends the process, like a number outside the enumeration. There is no
    // default label, so compilers can warn when a new configuration is not handled.
    case TranslatorConfig::HYBRID:
      break;
  }
  LOG(FATAL) << "Unreachable code: no options for translator configuration "
             << static_cast<int>(config);
}

}  // namespace korvane::translation
