#include "korvane/compiler/translation/util/translator_options.h"

#include <cstdint>
#include <optional>

#include "base/check.h"
#include "base/log.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/parse_number.h"

namespace korvane::translation {
namespace {

using common::hardware::TranslatorConfig;

constexpr int kMaxSize = 1 << 16;  // In elements or rows.
// In cycles. The scheduler keeps a list for each.
constexpr int kMaxLatency = 1000;

// Whether the text is a value for the option.
bool Parse(std::string_view text, std::string* option) {
  *option = text;
  return true;
}

bool Parse(std::string_view text, int* option) {
  const std::optional<int32_t> number = base::ParseInteger<int32_t>(text, 10);
  if (number.has_value()) *option = *number;
  return number.has_value();
}

bool Parse(std::string_view text, bool* option) {
  int number;
  if (!Parse(text, &number)) return false;
  *option = number != 0;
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
  SetForHardware(options);
  options->emulate_floating_point = true;
  options->support_absadd = true;
  options->pelmar_extended_isa = true;
  options->affinity_mapper_nodes_to_try = 4;
  options->affinity_mapper_max_iterations = 16;
}

}  // namespace

util::Status TranslatorOptions::TrySetOption(std::string_view name,
                                             std::string_view value) {
#define KORVANE_PARSE(option, default_value)                              \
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

void TranslatorOptions::SetOption(std::string_view name,
                                  std::string_view value) {
  const util::Status status = TrySetOption(name, value);
  CHECK(status.ok()) << status.message();
}

util::Status TranslatorOptions::Validate() const {
  const struct {
    const char* name;
    int value, min, max;
  } ranges[] = {
#define KORVANE_RANGE(name, min, max) {#name, name, min, max}
      KORVANE_RANGE(affinity_mapper_max_iterations, 0, 1000),
      KORVANE_RANGE(clone_pipeline, 0, 1000),
      KORVANE_RANGE(constant_table_page_size, 16, 1024),
      KORVANE_RANGE(dma_transfer_region_height_rows, 0, kMaxSize),
      KORVANE_RANGE(dma_transfer_region_width_words, 1, kMaxSize),
      KORVANE_RANGE(dma_transfer_sheet_height_rows, 1, kMaxSize),
      KORVANE_RANGE(math_instruction_latency, 1, kMaxLatency),
      KORVANE_RANGE(memory_instruction_latency, 1, kMaxLatency),
      KORVANE_RANGE(memory_slot_config, 0, 3),
      KORVANE_RANGE(scalar_instruction_latency, 1, kMaxLatency),
      KORVANE_RANGE(shift_instruction_latency, 1, kMaxLatency),
      KORVANE_RANGE(stage_merge_strategy, -1, 2),
      KORVANE_RANGE(support_alignment_x, 1, kMaxSize),
      KORVANE_RANGE(support_alignment_y, 1, kMaxSize),
#undef KORVANE_RANGE
  };
  for (const auto& range : ranges) {
    if (range.value >= range.min && range.value <= range.max) continue;
    return util::InvalidArgumentError(std::string(range.name) + " can't be " +
                                      std::to_string(range.value));
  }
  if (!base::is_power_of_two(constant_table_page_size)) {
    return util::InvalidArgumentError(
        "constant_table_page_size must be a power of two");
  }
  if (forward_sheets && !use_sheet_repository) {
    return util::InvalidArgumentError(
        "Sheet forwarding requires sheet repository to be active");
  }
  return use_llvm_backend
             ? util::InvalidArgumentError("LLVM backend not supported.")
             : util::OkStatus();
}

std::ostream& TranslatorOptions::Print(std::ostream& stream) const {
#define KORVANE_PRINT(option, default_value) \
  stream << #option " " << option << '\n';
  KORVANE_TRANSLATOR_OPTIONS(KORVANE_PRINT, KORVANE_PRINT, KORVANE_PRINT)
#undef KORVANE_PRINT
  return stream;
}

bool TranslatorOptions::UseSheetRepository() const {
  CHECK(!(forward_sheets && !use_sheet_repository))
      << "Sheet forwarding requires sheet repository to be active";
  return use_sheet_repository && (forward_sheets || reuse_sheets);
}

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
    case TranslatorConfig::HYBRID:
      break;
  }
  LOG(FATAL) << "Unreachable code: no options for translator configuration "
             << static_cast<int>(config);
}

}  // namespace korvane::translation
