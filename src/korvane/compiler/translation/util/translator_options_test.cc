#include "korvane/compiler/translation/util/translator_options.h"

#include <map>
#include <sstream>
#include <string>
#include <string_view>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::translation {
namespace {

using common::hardware::TranslatorConfig;
using testing::HasSubstr;
using testing::StartsWith;

std::string Print(const TranslatorOptions& options) {
  std::ostringstream text;
  options.Print(text);
  return text.str();
}

std::map<std::string, std::string> Parse(const std::string& text) {
  std::map<std::string, std::string> options;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    const size_t blank = line.find(' ');
    options[line.substr(0, blank)] = line.substr(blank + 1);
  }
  return options;
}

TEST(TranslatorOptionsTest, EveryOptionIsSetByNameAndPrinted) {
  const auto defaults = Parse(Print(TranslatorOptions()));
  EXPECT_GE(defaults.size(), 102u);  // Stored graphs know so many.
  for (const auto& [name, old_value] : defaults) {
    TranslatorOptions options;
    const std::string value = old_value == "0" ? "1" : "0";
    ASSERT_TRUE(options.TrySetOption(name, value).ok()) << name;
    auto expected = defaults;
    expected[name] = value;
    EXPECT_EQ(Parse(Print(options)), expected) << name;
  }
}

TEST(TranslatorOptionsTest, PrintsOneLineForEachOptionInOrder) {
  TranslatorOptions options;
  options.SetOption("fb_extra_rows", " a:2 ");
  options.SetOption("emulate_8bit", "2");
  EXPECT_THAT(
      Print(options),
      StartsWith("use_line_buffer_io 1\npreload_table_threshold 256\n"));
  EXPECT_THAT(Print(options),
              HasSubstr("\nfb_extra_rows  a:2 \nlbp_spanning \n"));
  EXPECT_THAT(Print(options), HasSubstr("\nemulate_8bit 1\n"));
  EXPECT_THAT(Print(options), HasSubstr("\nforce_stp_mapping -1\n"));
}

TEST(TranslatorOptionsTest, RefusesWhatIsNoOptionOrNoValue) {
  TranslatorOptions options;
  for (const auto& [name, value] : std::map<std::string_view, std::string_view>{
           {"unroll_loop", "1"},
           {"Unroll_loops", "1"},
           {"__option_final_pisa", "1"},
           {"unroll_loops", "yes"},
           {"max_unrolled_visa_size", "1.5"}}) {
    EXPECT_FALSE(options.TrySetOption(name, value).ok()) << name;
  }
  EXPECT_EQ(Print(options), Print(TranslatorOptions()));
  EXPECT_DEATH(options.SetOption("unroll_loop", "1"),
               "Unknown translator option: unroll_loop");
}

TEST(TranslatorOptionsTest, PresetsReplaceEveryOption) {
  using Changes = std::map<std::string, std::string>;
  const Changes kHardware = {
      {"use_halo_emulation", "1"},     {"insert_traversal_code", "1"},
      {"insert_pointer_updates", "1"}, {"do_pipeline_mapping", "1"},
      {"hide_memory_latency", "3"},    {"pipeline_loops", "1"},
      {"reuse_sheets", "1"},           {"forward_sheets", "1"},
      {"generate_final_pisa", "1"},    {"generate_blocking_kernel", "1"}};
  const Changes kPelmar = {{"emulate_floating_point", "1"},
                           {"support_absadd", "1"},
                           {"pelmar_extended_isa", "1"},
                           {"affinity_mapper_nodes_to_try", "4"},
                           {"affinity_mapper_max_iterations", "16"}};
  Changes borvell = kPelmar;
  borvell["print_profile"] = "1";
  borvell["use_affinity_mapper"] = "0";
  const std::map<TranslatorConfig, Changes> kPresets = {
      {TranslatorConfig::STANDARD,
       {{"stage_merge_strategy", "1"}, {"automatic_super_pixel", "1"}}},
      {TranslatorConfig::RELEASE,
       {{"stage_merge_strategy", "2"},
        {"automatic_super_pixel", "1"},
        {"use_new_pipeliner", "1"}}},
      {TranslatorConfig::API_DEFAULT, {}},
      {TranslatorConfig::TAVIK, {{"emulate_floating_point", "1"}}},
      {TranslatorConfig::PELMAR, kPelmar},
      {TranslatorConfig::BORVELL, borvell}};

  TranslatorOptions options;
  options.dump_path = "elsewhere";
  SetTranslatorOptionsForConfig(&options, TranslatorConfig::DEFAULT);
  EXPECT_EQ(Print(options), Print(TranslatorOptions()));
  for (const auto& [config, changes] : kPresets) {
    auto expected = Parse(Print(TranslatorOptions()));
    for (const auto& [name, value] : kHardware) expected[name] = value;
    for (const auto& [name, value] : changes) expected[name] = value;
    SetTranslatorOptionsForConfig(&options, config);
    EXPECT_EQ(Parse(Print(options)), expected) << static_cast<int>(config);
  }
  EXPECT_DEATH(
      SetTranslatorOptionsForConfig(&options, TranslatorConfig::HYBRID),
      "Unreachable code");
}

TEST(TranslatorOptionsTest, ForwardedSheetsNeedTheRepository) {
  TranslatorOptions options;
  EXPECT_FALSE(options.UseSheetRepository());
  options.reuse_sheets = true;
  EXPECT_TRUE(options.UseSheetRepository());
  options.use_sheet_repository = false;
  EXPECT_FALSE(options.UseSheetRepository());
  options.forward_sheets = true;
  EXPECT_DEATH(options.UseSheetRepository(),
               "Sheet forwarding requires sheet repository to be active");
}

}  // namespace
}  // namespace korvane::translation
