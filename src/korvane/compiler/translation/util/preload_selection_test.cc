/*
 * Checks which buffers SelectPreloadBuffers() flags, and that a stored list outlives a change of
 * options. Programs are built by AddBuffer() with little more than names, types and depths, and
 * Preloaded() reads the flags back in the order of the program's buffers, which the expectations
 * follow.
 */
#include "korvane/compiler/translation/util/preload_selection.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::translation {
namespace {

using testing::ElementsAre;

void AddBuffer(Program* program, const char* name, ProgramBufferType type,
               int64_t max_z = 0) {
  ProgramBuffer buffer;
  buffer.name = name;
  buffer.type = type;
  buffer.max_z = max_z;
  program->AddBuffer(buffer);
}

std::vector<std::string> Preloaded(const Program& program) {
  std::vector<std::string> names;
  for (const ProgramBuffer& buffer : program.buffers()) {
    if (buffer.is_preloaded) names.push_back(buffer.name);
  }
  return names;
}

TEST(SelectPreloadBuffersTest, ChoosesByKindAndSizeOnce) {
  Program program;
  AddBuffer(&program, "in", IO_INPUT);
  AddBuffer(&program, "accumulator", IO_ACCUMULATOR);
  AddBuffer(&program, "lut", IO_LUT, 9999);
  // These two differ by one element in z, 255 against 256, and lie on either side of the default
  // threshold.
  AddBuffer(&program, "small", IO_CONSTANTS, 254);
  AddBuffer(&program, "large", IO_CONSTANTS, 255);
  // Only 128 elements, but of 32 bits: in 16-bit words the last bit, 4095, falls into word 255,
  // which makes 256 words, too many again.
  AddBuffer(&program, "wide", IO_BLOCK_CONSTANTS, 127);
  program.FindBuffer("wide")->element = InstructionModifiers::Signed32();
  AddBuffer(&program, "local", IO_LOCAL);
  AddBuffer(&program, "x.ipu_params", IO_LOCAL);
  TranslatorOptions options;
  SelectPreloadBuffers(&program, options);
  // The parameters are flagged by their name and so don't appear in the stored list below.
  EXPECT_THAT(Preloaded(program), ElementsAre("lut", "small", "x.ipu_params"));
  EXPECT_THAT(program.properties().GetStringProperty(kPreloadBufferList),
              ElementsAre("lut", "small"));

  // Would now select the input and the accumulator too, if the first call hadn't stored its list.
  options.use_line_buffer_io = false;
  SelectPreloadBuffers(&program, options);
  EXPECT_THAT(Preloaded(program), ElementsAre("lut", "small", "x.ipu_params"));
  program.properties().SetStringProperty(kPreloadBufferList,
                                         {"missing", "large"});
  // The unknown name is passed over, and "small" loses the flag that it had from the calls before.
  SelectPreloadBuffers(&program, options);
  EXPECT_THAT(Preloaded(program), ElementsAre("large", "x.ipu_params"));
}

TEST(SelectPreloadBuffersTest, LoadsImagesWithoutLineBuffers) {
  Program program;
  AddBuffer(&program, "in", IO_INPUT);
  AddBuffer(&program, "group", IO_GROUP_LOCAL);
  AddBuffer(&program, "out", IO_OUTPUT);
  TranslatorOptions options;
  options.use_line_buffer_io = false;
  SelectPreloadBuffers(&program, options);
  EXPECT_THAT(Preloaded(program), ElementsAre("in", "group", "out"));
}

}  // namespace
}  // namespace korvane::translation
