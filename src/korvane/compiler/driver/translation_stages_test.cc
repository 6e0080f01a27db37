/*
 * Checks when stages of the translation table are switched on, without running a pass. The tests
 * look a stage up by its name, put a Translation around an empty Program, and call the condition
 * of the stage directly. What decides is an option in the first test, the instruction set of the
 * processor in the second, and the is_mirror_free flag in the third. The rest of the Translation
 * stays fixed meanwhile, so that a wrong answer points to that one input.
 */
#include "korvane/compiler/driver/translation_stages.h"

#include <algorithm>
#include <string>

#include "gtest/gtest.h"

namespace korvane::translation {
namespace {

// Returns the first stage of that name, or null, which callers have to rule out before they use
// it. The pointer leads into the table itself, not to a copy.
const TranslationStage* FindStage(const std::string& name) {
  const auto& stages = GetTranslationStages();
  const auto found = std::find_if(
      stages.begin(), stages.end(), [&name](const TranslationStage& stage) {
        // Stages between two named ones have a null name, and comparing that with a string would
        // be undefined.
        return stage.name != nullptr && stage.name == name;
      });
  return found == stages.end() ? nullptr : &*found;
}

// One row of the table below: the condition of the stage must hold with the option set to on, and
// fail with it set to off. The values are texts, as SetOption takes them. For lower_divison, on is
// "0", since that stage runs when use_llvm_backend is not set.
struct ConditionCase {
  const char* stage;
  const char* option;
  const char* on;
  const char* off;
};

class StageConditionTest : public testing::TestWithParam<ConditionCase> {};

TEST_P(StageConditionTest, OptionSwitchesStage) {
  const ConditionCase& c = GetParam();
  const TranslationStage* const stage = FindStage(c.stage);
  ASSERT_NE(stage, nullptr);
  Program program;
  const common::hardware::StencilProcessorDescription processor;
  for (const bool is_on : {true, false}) {
    // Made anew in each round, so that nothing set for the first value is left for the second.
    TranslatorOptions options;
    // What others also need.
    options.insert_traversal_code = options.reuse_sheets = true;
    options.generate_final_pisa = false;
    // The row of this stage varies generate_final_pisa while traversal code is off, the reverse of
    // what is set above.
    if (std::string(c.stage) == "replace_position_operands") {
      options.insert_traversal_code = false;
    }
    // Has to follow the settings above: the row of sheet_reuse, for one, tests reuse_sheets itself
    // and must be able to turn it off again.
    options.SetOption(c.option, is_on ? c.on : c.off);
    const Translation translation = {&program, processor, options};
    EXPECT_EQ(stage->condition(translation), is_on);
  }
}

// The name of the stage becomes the suffix of the test, which GoogleTest wants to be unique and
// made of letters, digits and underscores. So a stage can have one row here. The option would not
// do as a suffix, as generate_final_pisa switches many stages.
INSTANTIATE_TEST_SUITE_P(
    Options, StageConditionTest,
    testing::Values(
        ConditionCase{"loop_unrolling", "unroll_loops", "1", "0"},
        ConditionCase{"inner_loop_merging", "pipeline_inner_loops", "1", "0"},
        ConditionCase{"block_merging", "merge_blocks", "1", "0"},
        ConditionCase{"hoist_inputs", "early_loop_hoisting", "1", "0"},
        ConditionCase{"select_tree_optimization", "optimize_select_tree", "1",
                      "0"},
        ConditionCase{"32bit_io_emulation", "emulate_32bit", "1", "0"},
        ConditionCase{"8bit_io_emulation", "emulate_8bit", "1", "0"},
        ConditionCase{"insert_traversal_code", "insert_traversal_code", "1",
                      "0"},
        ConditionCase{"lower_assemble", "lower_assemble", "1", "0"},
        ConditionCase{"optimize_shifts", "optimize_shifts", "1", "0"},
        ConditionCase{"sheet_reuse", "reuse_sheets", "1", "0"},
        ConditionCase{"loop_pipelining", "pipeline_loops", "1", "0"},
        ConditionCase{"memory_footprint_reduction",
                      "memory_footprint_reduction", "1", "0"},
        ConditionCase{"minimize_liveness", "minimize_liveness", "1", "0"},
        ConditionCase{"lower_multiply", "use_specialized_multiplies", "1", "0"},
        ConditionCase{"emulate_floating_point", "emulate_floating_point", "1",
                      "0"},
        ConditionCase{"emulate_32bit", "emulate_32bit", "1", "0"},
        ConditionCase{"emulate_8bit", "emulate_8bit", "1", "0"},
        ConditionCase{"lower_divison", "use_llvm_backend", "0", "1"},
        ConditionCase{"pointer_update_insertion", "insert_pointer_updates", "1",
                      "0"},
        ConditionCase{"replace_position_operands", "generate_final_pisa", "1",
                      "0"},
        ConditionCase{"lower_dump", "lower_dump", "1", "0"},
        ConditionCase{"fuse_instructions", "fuse_instructions", "1", "0"},
        ConditionCase{"lower_memory_copy", "generate_final_pisa", "1", "0"},
        ConditionCase{"lower_sheet_accesses", "generate_final_pisa", "1", "0"},
        ConditionCase{"optimize_shg_writes", "generate_final_pisa", "1", "0"},
        ConditionCase{"make_patchable", "generate_final_pisa", "1", "0"},
        ConditionCase{"lower_immediates", "generate_final_pisa", "1", "0"},
        ConditionCase{"lower_loops", "generate_final_pisa", "1", "0"},
        ConditionCase{"patch_startio_targets", "generate_final_pisa", "1", "0"},
        ConditionCase{"lower_memory_move", "generate_final_pisa", "1", "0"},
        ConditionCase{"lower_branches", "generate_final_pisa", "1", "0"},
        ConditionCase{"create_broadcast_lane", "generate_final_pisa", "1",
                      "0"}),
    [](const auto& info) { return std::string(info.param.stage); });

// Early processors cannot count bits.
TEST(StageConditionTest, ProcessorDecidesAboutPopulationCounts) {
  using common::hardware::IsaVersion;
  const TranslationStage* const stage = FindStage("emulate_popcount");
  ASSERT_NE(stage, nullptr);
  Program program;
  const TranslatorOptions options;
  for (const IsaVersion version :
       {IsaVersion::TAVIK, IsaVersion::PELMAR, IsaVersion::MIRLOX}) {
    common::hardware::StencilProcessorDescription processor;
    processor.isa_version = version;
    // Expects the emulation for TAVIK and PELMAR, and none for MIRLOX.
    EXPECT_EQ(stage->condition({&program, processor, options}),
              version != IsaVersion::MIRLOX);
  }
}

// Loads may not move while an input repeats its image mirrored.
TEST(StageConditionTest, MirroredInputsForbidToMoveSheets) {
  Program program;
  const common::hardware::StencilProcessorDescription processor;
  TranslatorOptions options;
  // The condition of loop_pipelining also asks for this option. With it set, the mirror flag alone
  // decides.
  options.pipeline_loops = true;
  Translation translation = {&program, processor, options};
  for (const char* name : {"optimize_shifts", "loop_pipelining"}) {
    const TranslationStage* const stage = FindStage(name);
    ASSERT_NE(stage, nullptr);
    // The stage must first be shown to run with these options. Otherwise the second expectation
    // could hold for a reason that has nothing to do with mirrored inputs.
    translation.is_mirror_free = true;
    EXPECT_TRUE(stage->condition(translation)) << name;
    translation.is_mirror_free = false;
    EXPECT_FALSE(stage->condition(translation)) << name;
  }
}

}  // namespace
}  // namespace korvane::translation
