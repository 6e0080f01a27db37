/*
 * Checks how a program tells its line buffers that places are done with, partly by running it and
 * partly by reading what the pass leaves in it. ReadLoops() puts a body into a fixed pair of
 * loops, the pass changes that program, and the simulator runs it. In such a run,
 * LineBufferPointers stands between the processor and its own model of transfers: it compares each
 * request that carries data with the pointer for that side of the buffer, moves the pointer, and
 * passes the request on.
 */
#include "korvane/compiler/translation/pointer_update_insertion.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/random_order.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane::translation {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Line buffers that give away, row by row of sheets, what a pointer has passed.
class LineBufferPointers final : public IoModel {
 public:
  explicit LineBufferPointers(IoModel* transfers) : transfers_(transfers) {}

  void Handle(const IoRequest& request) override {
    const bool is_read =
        request.type == IoRequest::kLoad || request.type == IoRequest::kConsume;
    // A buffer that is both read and written, as __acc is, has two entries, which move
    // independently.
    Pointer& pointer = pointers_[{request.buffer->name, is_read}];
    const bool has_data = !request.registers.empty();
    if (has_data) {
      // The checks come before the pointer moves, so a sheet that moves it by its own transfer is
      // compared with what earlier requests gave away, not with its own end.
      EXPECT_EQ(pointer.images, 0) << request.buffer->name;
      // What a request skips may lie behind the pointer: with the pointer at x = 16, a request
      // from x = 15 passes if it skips 1 column.
      EXPECT_GE(request.x + request.skip_x, pointer.x) << request.buffer->name;
      EXPECT_GE(request.y + request.skip_y, pointer.y) << request.buffer->name;
    }
    // The flags are tried from the widest step to the narrowest, so a request that ends the image
    // counts just as that, whatever its other flags say.
    if (request.flags.flag[2]) {
      ++pointer.images;
    } else if (request.flags.flag[1]) {
      // The next row of sheets may start at the left again, but not above this y: after y = 16, a
      // transfer from y = 15 fails unless it skips that row.
      pointer = {kBegin, request.y, pointer.images};
    } else if (request.flags.flag[0]) {
      // A transfer names its first column, so the pointer goes to its end, as in 16 + 16 = 32; a
      // request without data names the new place itself.
      pointer.x = has_data ? request.x + request.width : request.x;
    }
    transfers_->Handle(request);
  }

  struct Pointer {
    int64_t x = kBegin;
    int64_t y = kBegin;
    int images = 0;
  };
  const std::map<std::pair<std::string, bool>, Pointer>& pointers() const {
    return pointers_;
  }

 private:
  // Lies before the first column and row that these programs access, which is -1, so a new pointer
  // lets them pass.
  static constexpr int64_t kBegin = -1000;

  IoModel* const transfers_;
  std::map<std::pair<std::string, bool>, Pointer> pointers_;
};

struct PointerCase {
  const char* name;
  const char* body;  // In the loops.
  std::vector<std::string> implicit_inputs;
  std::vector<std::string> implicit_outputs;
};

// The body is in the loops over columns and rows.
std::unique_ptr<Program> ReadLoops(const std::string& body) {
  // The body has to leave its result in sheet1, which the last stsheet writes to __out. A run
  // takes 48 / 16 = 3 steps in each of 32 / 16 = 2 rows of sheets.
  std::unique_ptr<Program> program = ReadCode(std::string(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __wide IN[1].b16 1/1:1/1 [-1..1][-1..1][0..0][0..-1][0..-1] 0 1 16
.buffer __acc ACCUM[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.buffer __shared OUT[1].b16 1/32:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.property __option_traversal_loops=1
loop.s handle0, sy, null, null <- null, 0, 32, 16;
  loop.s handle1, sx, null, null <- null, 0, 48, 16;
)") + body + R"(
    stsheet interlock2 <- __out, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet1;
    stall <- interlock2, sheet1;
  endloop.s null, sx, null, null <- handle1, sx, 48, 16;
endloop.s null, sy, null, null <- handle0, sy, 32, 16;
terminate;
)");
  program->set_has_block_gates(true);
  for (const char* buffer : {"__in", "__wide", "__acc"}) {
    program->DefineSymbol(std::string("__test.") + buffer + ".update_bound.top",
                          -100);
  }
  return program;
}

class PointerUpdateTest : public testing::TestWithParam<PointerCase> {
 protected:
  static std::unique_ptr<Program> Read() { return ReadLoops(GetParam().body); }
};

TEST_P(PointerUpdateTest, NothingIsReadBehindItsPointer) {
  for (uint32_t seed = 0; seed < 5; ++seed) {
    const std::unique_ptr<Program> program = Read();
    PointerUpdateInsertion(program.get()).Translate();
    VerifyProgram(*program);
    // Seed 0 keeps the order in which the pass leaves the instructions.
    if (seed > 0) ShuffleInstructions(program.get(), seed);

    LaneProcessor processor(LaneProcessor::ConfigForLanes(16, 16));
    for (const DataMemory memory : {DATA_MEMORY_INPUT, DATA_MEMORY_ACCUMULATOR})
      processor.GetDataMemory(memory)->set_source(
          [](const auto&) { return 1; });
    // Gets the processor's own model before the next line replaces it; in the other order it would
    // pass requests to itself without end.
    LineBufferPointers pointers(processor.io_model());
    processor.set_io_model(&pointers);
    const util::Status status = processor.Run(program.get());
    ASSERT_TRUE(status.ok()) << status << "\n" << program->ToString();
    EXPECT_FALSE(pointers.pointers().empty());
    // A count of 0 would mean that a side never heard of the image's end, and 2 that it heard of
    // it twice.
    for (const auto& [side, pointer] : pointers.pointers()) {
      EXPECT_EQ(pointer.images, 1) << side.first << "\n" << program->ToString();
    }
  }
}

TEST_P(PointerUpdateTest, TellsWhichBuffersMoveByThemselves) {
  const std::unique_ptr<Program> program = Read();
  PointerUpdateInsertion(program.get()).Translate();
  EXPECT_TRUE(program->IsOptionSet(kOptionConsumeAndCommit));
  EXPECT_EQ(
      program->properties().GetStringProperty(kImplicitUpdateInputBufferList),
      GetParam().implicit_inputs);
  EXPECT_EQ(
      program->properties().GetStringProperty(kImplicitUpdateOutputBufferList),
      GetParam().implicit_outputs);
}

// Sheets of 16 by 16 in steps of 16 meet without overlap, so their transfers can move the pointer.
// Sheets of 18 overlap: one from x = -1 ends before 17, while the next starts at 15. An element of
// __shared stands for 32 places, so one step of 16 doesn't finish it. __acc is expected to move by
// itself as an output, but not as an input.
INSTANTIATE_TEST_SUITE_P(Sheets, PointerUpdateTest,
                         testing::Values(PointerCase{"ExactSheets",
                                                     R"(
ldsheet interlock0, sheet0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall sheet1 <- interlock0, sheet0;)",
                                                     {"__in"},
                                                     {"__out"}},
                                         PointerCase{"OverlappingSheets",
                                                     R"(
add st0 <- sx, -1;
add st1 <- sy, -1;
ldsheet interlock0, sheet0 <- __wide, st0, st1, 0, spt, spf, spf, spf, 0, 0, 18, 18, 0, 0;
stall sheet1 <- interlock0, sheet0;)",
                                                     {},
                                                     {"__out"}},
                                         PointerCase{"Accumulator",
                                                     R"(
ldsheet interlock0, sheet0 <- __acc, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall sheet1 <- interlock0, sheet0;
stsheet interlock3 <- __acc, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet1;
stall <- interlock3, sheet1;)",
                                                     {},
                                                     {"__acc", "__out"}},
                                         // Two steps write each element.
                                         PointerCase{"SharedElements",
                                                     R"(
ldsheet interlock0, sheet0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall sheet1 <- interlock0, sheet0;
stsheet interlock3 <- __shared, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet1;
stall <- interlock3, sheet1;)",
                                                     {"__in"},
                                                     {"__out"}}),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

// So do the sheets' own transfers, and the line buffer keeps rows for the next.
TEST(PointerUpdateRowsTest, PassTheLastElementAlthoughRowsShareIt) {
  const std::unique_ptr<Program> program = ReadLoops(R"(
ldsheet interlock0, sheet0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall sheet1 <- interlock0, sheet0;)");
  // Row 15, the last of the first sheet, is now in element 15 / 3 = 5, which also holds rows 16
  // and 17.
  program->FindBuffer("__in")->y.divisor = 3;
  PointerUpdateInsertion(program.get()).Translate();
  for (const Instruction* update : program->instructions()) {
    if (update->Opcode() != OPCODE_consume) continue;
    // The first row behind element 5 is (5 + 1) * 3 = 18, so the offset from sy is 18 and not the
    // sheet's height of 16. The first consume in the program decides the test.
    EXPECT_EQ(DecomposeOffsetOperand(update->Input(IO_INPUT_Y)).offset, 18);
    return;
  }
  FAIL() << program->ToString();
}

}  // namespace
}  // namespace korvane::translation
