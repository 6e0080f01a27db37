/*
 * Runs the helpers on small programs and pipelines, some built by hand and some parsed from text.
 * Options are checked both by the fields they set and by the errors they cause; the other tests
 * compare buffers, printed code, sets of indices and connections. Where a helper ends the process
 * on bad input, EXPECT_DEATH looks for the offending name or instruction in the message.
 */
#include "korvane/compiler/translation/util/program_util.h"

#include <memory>
#include <string>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/test_pipelines.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(ApplyOptionPropertiesTest, SetsNamedOptions) {
  Program program;
  ProgramProperties& properties = program.properties();
  properties.SetIntegerProperty("__translator_option_unroll_loops", 1);
  properties.SetIntegerProperty("__translator_option_custom_stride_x", 4);
  // Lacks the underscore after "option", so it doesn't have the prefix and is ignored rather than
  // refused.
  properties.SetIntegerProperty("__translator_optionmerge_blocks", 1);
  properties.SetStringProperty("__translator_option_fb_extra_rows",
                               {"__in:2", "__out:1"});
  // Names the same option as the integer 4 above. Strings are applied after integers, so 8 is
  // expected.
  properties.SetStringProperty("__translator_option_custom_stride_x", {"8"});
  TranslatorOptions options;
  EXPECT_TRUE(ApplyOptionProperties(program, &options).ok());
  EXPECT_TRUE(options.unroll_loops);
  EXPECT_FALSE(options.merge_blocks);
  // Just the first of the two entries ends up in the field. The second is still checked, as a case
  // of RefusesWhatNoOptionCanBe shows.
  EXPECT_EQ(options.fb_extra_rows, "__in:2");
  EXPECT_EQ(options.custom_stride_x, 8);
}

TEST(ApplyOptionPropertiesTest, ForwardsNothingWithoutTheRepository) {
  Program program;
  program.properties().SetIntegerProperty(
      "__translator_option_use_sheet_repository", 0);
  TranslatorOptions options;
  // Set directly and not by a property, to show that this combination passes validation and still
  // leaves the repository unused.
  options.forward_sheets = true;
  EXPECT_TRUE(ApplyOptionProperties(program, &options).ok());
  EXPECT_FALSE(options.UseSheetRepository());
}

TEST(ApplyOptionPropertiesTest, RefusesWhatNoOptionCanBe) {
  // Each property is pasted into a program's text as it stands: bare numbers become integer
  // properties, quoted texts become string properties, and a comma separates the entries of one
  // list. The errors are fragments, so they may begin or end in the middle of a message.
  const struct {
    const char* property;
    const char* error;
  } kCases[] = {
      {"nonsense=1", "Unknown translator option: nonsense"},
      {"enforce_paddin_method=\"__in:zero\"", "option: enforce_paddin_method"},
      {"unroll_loops=\"yes\"", "yes is no value for unroll_loops"},
      {"constant_table_page_size=24", "must be a power of two, not 24"},
      {"subsample_rate=3", "subsample_rate must be a power of two, not 3"},
      {"math_instruction_latency=2147483647",
       "math_instruction_latency can't be 2147483647, but 1 to 1000"},
      {"custom_stride_x=32", "custom_stride_x can't be 32, but 1 to 16"},
      {"memory_slot_config=1", "memory_slot_config can't be 1, but only 0"},
      {"insert_traversal_code=0", "insert_traversal_code can't be 0"},
      {"ignore_immediate_constraints=5", "ignore_immediate_constraints can't"},
      {"use_llvm_backend=1", "LLVM"},
      {"fb_extra_rows=2", "fb_extra_rows can't be \"2\""},
      {"fb_extra_rows=\"__in:2\",\"__out:two\"",
       "fb_extra_rows can't be \"__out:two\", but for example \"__in:2\""},
      {"enforce_padding_method=\"__in\"", "enforce_padding_method can't be"},
      {"skip_output_pixels=\"__out:-1:0\"", "skip_output_pixels can't be"},
      {"lbp_spanning=\"__in:1:2:3\"", "lbp_spanning can't be"},
  };
  for (const auto& [property, error] : kCases) {
    const auto program = ParseProgramFromString(absl::StrCat(
        "[blur]\n!visa\n.property __translator_option_", property, "\n"));
    // Must hold before the program is dereferenced below. It also keeps a mistake in the text
    // apart from a refused option.
    ASSERT_TRUE(program.ok()) << program.status();
    TranslatorOptions options;
    // The name from "[blur]" has to be in the message too, since users would otherwise not know
    // which program holds the bad property.
    EXPECT_THAT(ApplyOptionProperties(**program, &options).message(),
                AllOf(HasSubstr(error), HasSubstr("in program blur")));
  }
}

TEST(AddShiftedBlockConstantBuffersTest, CopiesBlockConstants) {
  Program program;
  for (const char* name : {"a", "b", "c"}) {
    ProgramBuffer buffer;
    buffer.name = name;
    // The third buffer has another type and must not be copied, so 3 buffers become 5, with the
    // copies behind the originals.
    buffer.type = *name == 'c' ? IO_CONSTANTS : IO_BLOCK_CONSTANTS;
    program.AddBuffer(buffer);
  }
  AddShiftedBlockConstantBuffers(&program);
  ASSERT_EQ(program.buffers().size(), 5u);
  EXPECT_EQ(program.buffers()[3].name, "a.shifted");
  EXPECT_EQ(program.buffers()[4].name, "b.shifted");
  EXPECT_EQ(program.buffers()[4].type, IO_LOCAL);
  EXPECT_EQ(program.FindShiftedBuffer(program.buffers()[0]),
            &program.buffers()[3]);
  // Still a block constant, but with the ending that copies get. The check meets it first, before
  // any copy is added.
  program.buffers()[0].name = "d.shifted";
  EXPECT_DEATH(AddShiftedBlockConstantBuffers(&program), "d.shifted");
}

TEST(ResolveSymbolsTest, PutsValuesIntoWords) {
  // Gives the symbol the value 7 and puts its reader into a word beside a nop, as ResolveSymbols()
  // looks for readers among the children of words.
  const std::unique_ptr<Program> program = *ParseProgramFromString(
      "[test]\n!pisa\n.set __gain=7\nadd st0 <- st0, __gain | nop;\n");
  ResolveSymbols(program.get());
  EXPECT_NE(program->ToString().find("add.b16 st0 <- st0, 7"),
            std::string::npos)
      << program->ToString();
  // A single instruction outside a word isn't accepted.
  EXPECT_DEATH(ResolveSymbols(ReadCode("nop;").get()), "nop");
}

TEST(CollectAccessIndicesTest, FindsEachOnce) {
  // Index 3 is stored to twice and must come out once. The store to __b and the load with index 5
  // must not show up among the stores to __a.
  const auto program = ReadCode(R"(output __a[x][y][3] <- 1;
output __a[x][y][3] <- 2;
output __a[x][y][1] <- 3;
output __b[x][y][2] <- 4;
input t0 <- __a[x][y][5];
)");
  EXPECT_THAT(CollectAccessIndices(*program, "__a", AccessKind::kStore),
              ElementsAre(1, 3));
  EXPECT_THAT(CollectAccessIndices(*program, "__a", AccessKind::kLoad),
              ElementsAre(5));
}

TEST(IsSoleConnectionTest, LooksForDetours) {
  Pipeline pipeline;
  PipelineStage* stages[3];
  for (PipelineStage*& stage : stages) {
    stage = pipeline.AddDmaStage(MakeInputOperation("__in"));
  }
  // Makes a new buffer for each connection, so that a stage can have several producers and several
  // readers.
  const auto connect = [&](PipelineStage* from, PipelineStage* to) {
    PipelineBuffer* const buffer =
        pipeline.AddBuffer("__mid", PipelineBuffer::Kind{});
    buffer->ConnectWriter(from);
    buffer->ConnectReader(to);
  };
  connect(stages[0], stages[1]);
  connect(stages[1], stages[2]);
  // Stage 2 has stage 1 as its one producer, so there is nothing to go round.
  EXPECT_TRUE(IsSoleConnection(*stages[1], *stages[2]));
  // Adds a direct way from 0 to 2 beside the one through 1. Stage 2 now has the producers 1 and 0,
  // and 1 depends on 0, which makes the last answer false. Stage 1 still has just the one
  // producer.
  connect(stages[0], stages[2]);
  EXPECT_TRUE(IsSoleConnection(*stages[0], *stages[1]));
  EXPECT_FALSE(IsSoleConnection(*stages[0], *stages[2]));
}

}  // namespace
}  // namespace korvane::translation
