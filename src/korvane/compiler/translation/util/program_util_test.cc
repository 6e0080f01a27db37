#include "korvane/compiler/translation/util/program_util.h"

#include <cstdint>
#include <memory>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/test_pipelines.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(ApplyOptionPropertiesTest, SetsNamedOptions) {
  Program program;
  ProgramProperties& properties = program.properties();
  properties.SetIntegerProperty("__translator_option_unroll_loops", 1);
  properties.SetIntegerProperty("__translator_option_custom_stride_x", -3);
  properties.SetIntegerProperty("__translator_optionmerge_blocks", 1);
  properties.SetStringProperty("__translator_option_lbp_spanning", {"__in"});
  properties.SetStringProperty("__translator_option_custom_stride_x", {"8"});
  TranslatorOptions options;
  EXPECT_TRUE(ApplyOptionProperties(program, &options).ok());
  EXPECT_TRUE(options.unroll_loops);
  EXPECT_FALSE(options.merge_blocks);
  EXPECT_EQ(options.lbp_spanning, "__in");
  EXPECT_EQ(options.custom_stride_x, 8);
}

TEST(ApplyOptionPropertiesTest, RefusesWhatNoOptionCanBe) {
  const auto apply = [](const char* option, const char* text, int32_t number) {
    Program program;
    program.set_name("blur");
    const std::string name = std::string("__translator_option_") + option;
    if (text != nullptr) {
      program.properties().SetStringProperty(name, {text});
    } else {
      program.properties().SetIntegerProperty(name, number);
    }
    TranslatorOptions options;
    return std::string(ApplyOptionProperties(program, &options).message());
  };
  EXPECT_THAT(apply("nonsense", nullptr, 1), HasSubstr("option: nonsense"));
  EXPECT_THAT(apply("unroll_loops", "yes", 0), HasSubstr("in program blur"));
  EXPECT_THAT(apply("constant_table_page_size", nullptr, 24),
              HasSubstr("power of two"));
  EXPECT_THAT(apply("math_instruction_latency", nullptr, INT32_MAX),
              HasSubstr("math_instruction_latency can't be"));
  EXPECT_THAT(apply("use_llvm_backend", nullptr, 1), HasSubstr("LLVM"));
}

TEST(AddShiftedBlockConstantBuffersTest, CopiesBlockConstants) {
  Program program;
  for (const char* name : {"a", "b", "c"}) {
    ProgramBuffer buffer;
    buffer.name = name;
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
  program.buffers()[0].name = "d.shifted";
  EXPECT_DEATH(AddShiftedBlockConstantBuffers(&program), "d.shifted");
}

TEST(ResolveSymbolsTest, PutsValuesIntoWords) {
  const std::unique_ptr<Program> program = *ParseProgramFromString(
      "[test]\n!pisa\n.set __gain=7\nadd st0 <- st0, __gain | nop;\n");
  ResolveSymbols(program.get());
  EXPECT_NE(program->ToString().find("add.b16 st0 <- st0, 7"),
            std::string::npos)
      << program->ToString();
  EXPECT_DEATH(ResolveSymbols(ReadCode("nop;").get()), "nop");
}

TEST(CollectAccessIndicesTest, FindsEachOnce) {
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
  const auto connect = [&](PipelineStage* from, PipelineStage* to) {
    PipelineBuffer* const buffer =
        pipeline.AddBuffer("__mid", PipelineBuffer::Kind{});
    buffer->ConnectWriter(from);
    buffer->ConnectReader(to);
  };
  connect(stages[0], stages[1]);
  connect(stages[1], stages[2]);
  EXPECT_TRUE(IsSoleConnection(*stages[1], *stages[2]));
  connect(stages[0], stages[2]);
  EXPECT_TRUE(IsSoleConnection(*stages[0], *stages[1]));
  EXPECT_FALSE(IsSoleConnection(*stages[0], *stages[2]));
}

}  // namespace
}  // namespace korvane::translation
