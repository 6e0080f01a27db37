/*
 * Runs small programs on one simulated processor that reads line buffer 3 and fills line buffer 4,
 * on two chips. The same "add one" exists as a C++ function, as text and as assembled words, so
 * that the forms can be held against each other. Other tests check that a program waits for its
 * images, exchanges scalars with its surroundings and reports what cannot be run. A program that
 * has not come to an end shows up as ETIMEDOUT from WaitForAllProcessorsIdle.
 */
#include "korvane/simulator/simulated_program.h"

#include <cstdint>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "base/check.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/sheet_generator_registers.h"

namespace korvane {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr int32_t kSize = 16;  // One sheet.
constexpr int32_t kInput = 3, kOutput = 4;
constexpr int32_t kProcessor = 2;

void AddOne(const HostKernelCall& call) {
  for (int32_t y = 0; y < kSize; ++y) {
    for (int32_t x = 0; x < kSize; ++x) {
      call.outputs[0]->image.At(x, y, 0) =
          static_cast<uint16_t>(call.inputs[0]->image.At(x, y, 0) + 1);
    }
  }
}

// Moves a sheet between a line buffer of pool 0 and an entry of the lanes'
// memory, on the channel of the same number as the line buffer.
std::string TransferText(const common::hardware::IpuDescription& ipu,
                         int32_t line_buffer, bool is_load, int32_t entry) {
  SheetGeneratorRegisters registers(
      {ipu.stp_desc.lbp_spanning_supported, ipu.stp_desc.padding_supported});
  // The line buffer's number also serves as the number of the channel and of the interlock below,
  // so transfers of different line buffers do not get into each other's way.
  registers.lb_id = line_buffer;
  registers.x_scale_whole = registers.y_scale_whole = 1;
  (is_load ? registers.mode : registers.dst) = 1;
  registers.target = 1;
  registers.ram_rf_address = entry;
  registers.x_size = registers.y_size = kSize;
  std::string text;
  // Every register word takes two instructions, one to put it into st0 and one to store it. A
  // channel has 16 registers: word 2 for line buffer 3 goes to the base + 16 * 3 + 2, that is, the
  // base + 50.
  for (int32_t word = 0; word < registers.NumWords(); ++word) {
    absl::StrAppend(
        &text, "nop | add st0 <- zero, ", registers.EncodeWord(word),
        " | nop | nop;\nnop | stu ",
        ipu.stp_desc.transaction_register_base + 16 * line_buffer + word,
        " <- st0 | nop | nop;\n");
  }
  // Starts the transfer and then stalls until it is over, so the code that follows may use the
  // data. For line buffer 3 the text says interlock3 and shg48. It reads st1 and sp1, which the
  // caller must have set.
  absl::StrAppend(
      &text, absl::StrReplaceAll(
                 "nop | startio interlock# <- spt, st1, st1, st1, sp1, sp1, "
                 "sp1, shg@ | nop | nop;\n"
                 "nop | stall <- interlock# | nop | nop;\n",
                 {{"#", absl::StrCat(line_buffer)},
                  {"@", absl::StrCat(16 * line_buffer)}}));
  return text;
}

// First sets st1 to 0 and sp1 to false, as 0 is not unequal to zero; both transfers read them. The
// input is loaded into entry 2, the sum is written to entry 5, and that entry goes to the output.
std::string AddOneText(const common::hardware::IpuDescription& ipu) {
  // Machine words give the place of a transfer and its flags the same numbers.
  return absl::StrCat(
      "[add_one]\n!pisa\n"
      "nop | add st1 <- zero, 0 | nop | nop;\n"
      "nop | sne sp1 <- st1, zero | nop | nop;\n",
      TransferText(ipu, kInput, true, 2),
      "nop | nop | nop | ldp t0 <- memimm(2);\n"
      "nop | nop | add t1 <- t0, 1 | nop;\n"
      "nop | nop | nop | stp memimm(5) <- t1;\n",
      TransferText(ipu, kOutput, false, 5));
}

// An older (6) and a newer (11) image processor.
class SimulatedProgramTest : public testing::TestWithParam<Chip> {
 protected:
  // CHECK is used because the ASSERT macros return from their function, which a constructor does
  // not allow. The test object itself is the owner in all calls to ipu_.
  SimulatedProgramTest() : ipu_(GetParam()) {
    ipu_.SetProgramRunner(MakeProgramRunner({{"add_one", AddOne}}));
    CHECK_EQ(ipu_.Allocate(this, SimulatedIpu::kProcessor, kProcessor), 0);
    CHECK_EQ(ipu_.Allocate(this, SimulatedIpu::kLineBufferPool, 0), 0);
    for (const int32_t line_buffer : {kInput, kOutput}) {
      common::hardware::LineBufferConfig config;
      config.image_width = config.image_height = kSize;
      // With one consumer, read pointer 0 is the one that has to read an image before its place is
      // free again.
      config.num_components = config.num_consumers = 1;
      CHECK_EQ(ipu_.UseLineBufferPool(this, 0,
                                      [&](SimulatedLineBufferPool* pool) {
                                        return pool->SetUpLineBuffer(
                                            line_buffer, config);
                                      }),
               0);
    }
  }

  SimulatedLineBuffer& line_buffer(int32_t id) {
    return *ipu_.units().FindLineBuffer(0, id);
  }

  // Makes every pixel of the sheet different, as x stays below 100: with first = 7, column 2 of
  // row 3 holds 7 + 300 + 2 = 309.
  void FillInput(uint16_t first) {
    for (int32_t y = 0; y < kSize; ++y) {
      for (int32_t x = 0; x < kSize; ++x) {
        line_buffer(kInput).image.At(x, y, 0) =
            static_cast<uint16_t>(first + 100 * y + x);
      }
    }
    line_buffer(kInput).SetFilled();
  }

  int Run(const void* program, size_t size) {
    const int error =
        ipu_.UseProcessor(this, kProcessor, [&](SimulatedProcessor* stp) {
          return stp->SetProgram(program, size) + stp->Start();
        });
    // An error from the upload or the start is returned at once; otherwise the result tells
    // whether the program ended in time.
    return error != 0 ? error : ipu_.WaitForAllProcessorsIdle(this);
  }
  int Run(const std::string& text) { return Run(text.data(), text.size()); }

  SimulatedIpu ipu_;
};

INSTANTIATE_TEST_SUITE_P(HardwareId, SimulatedProgramTest,
                         testing::Values(kTavik, kMirlox),
                         [](const auto& info) {
                           return NameOfChip(info.param);
                         });

// Each form gets a fresh image and must free the input, fill the output and add 1 to the pixels.
TEST_P(SimulatedProgramTest, AllFormsGiveTheSamePicture) {
  const std::string text = AddOneText(ipu_.description());
  assembler::AssemblerOptions options;
  options.isa_version = ipu_.description().isa_version;
  const auto program = ParseProgramFromString(text);
  ASSERT_TRUE(program.ok()) << program.status();
  // Assembled from the text of the second form for the chip's own instruction set, so that the
  // forms differ in nothing but how they are read.
  const std::vector<uint8_t> words =
      assembler::Assembler(options).Assemble(program->get()).binary;
  const std::string forms[] = {
      "//<HostKernel> add_one 0:3:0 -> 0:4\n",
      "//<FakeBinaryPisa>\n" + text,
      std::string(words.begin(), words.end()),
  };
  uint16_t first = 7;
  for (const std::string& form : forms) {
    // 18 characters are just enough for the whole text prefix.
    SCOPED_TRACE(form.substr(0, 18));
    FillInput(first);
    ASSERT_EQ(Run(form), 0);
    ASSERT_TRUE(line_buffer(kInput).CanBeFilled());
    ASSERT_TRUE(line_buffer(kOutput).CanBeRead(0));
    // Goes along the diagonal from bottom left to top right, which meets each row and column once
    // and would show exchanged axes. In the first round, i = 0 looks at row 15 and expects 7 +
    // 1500 + 0 + 1 = 1508.
    for (int32_t i = 0; i < kSize; ++i) {
      EXPECT_EQ(line_buffer(kOutput).image.At(i, kSize - 1 - i, 0),
                first + 100 * (kSize - 1 - i) + i + 1);
    }
    // Frees the output for the next form. The higher start value keeps a picture left over from
    // this round from passing in the next.
    line_buffer(kOutput).SetRead(0);
    first += 1000;
  }
}

// Takes away one obstacle after the other: at first there is no input, then the output is still
// occupied, and at last the program can finish without a new start.
TEST_P(SimulatedProgramTest, WaitsForItsImages) {
  for (const std::string& form :
       {std::string("//<HostKernel> add_one 0:3:0 -> 0:4\n"),
        "//<FakeBinaryPisa>\n" + AddOneText(ipu_.description())}) {
    SCOPED_TRACE(form.substr(0, 18));
    EXPECT_EQ(Run(form), ETIMEDOUT);
    FillInput(1);
    line_buffer(kOutput).SetFilled();  // Somebody still reads the last image.
    EXPECT_EQ(ipu_.WaitForAllProcessorsIdle(this), ETIMEDOUT);
    line_buffer(kOutput).SetRead(0);
    EXPECT_EQ(ipu_.WaitForAllProcessorsIdle(this), 0);
    // The input's first pixel is 1, so the sum is 2.
    EXPECT_EQ(line_buffer(kOutput).image.At(0, 0, 0), 2);
    // The next form must find the output free, or it would wait for the wrong reason.
    line_buffer(kOutput).SetRead(0);
  }
}

// Address 1030 is constant 1030 - 1024 = 6. Scalars have 16 bits, so its low byte is byte 12 of
// the constant memory.
TEST_P(SimulatedProgramTest, SeesUploadedScalarsAndLeavesItsOwn) {
  const std::string text =
      "//<FakeBinaryPisa>\n[scalars]\n!pisa\n"
      "ldu st0 <- 1030;\nadd st1 <- st0, 1;\nstu 5 <- st1;\n"
      "interrupt <- spt, 9;\nterminate;\n";
  auto& processor = ipu_.units().processor(kProcessor);
  // Constants follow 1024 words of data.
  processor.memories[common::hardware::STP_SCALAR_CONSTANT_MEMORY][12] = 41;
  // The interrupt stalls the processor before it reaches terminate, so the wait runs out until
  // Resume is called.
  EXPECT_EQ(Run(text), ETIMEDOUT);
  EXPECT_TRUE(processor.stalled);
  EXPECT_EQ(processor.interrupt_payload, 9);
  ASSERT_EQ(processor.Resume(), 0);
  EXPECT_EQ(ipu_.WaitForAllProcessorsIdle(this), 0);
  // The sum 41 + 1 went to word 5 of the data memory, whose low byte is byte 10.
  EXPECT_EQ(processor.memories[common::hardware::STP_SCALAR_DATA_MEMORY][10],
            42);
}

// Covers an unknown function, a bad reference, an instruction that does not parse and a register
// read before it is written.
TEST_P(SimulatedProgramTest, SaysWhatItCannotRun) {
  struct Case {
    const char* text;
    const char* message;
  };
  for (const Case& c :
       {Case{"//<HostKernel> add_two 0:3:0 -> 0:4\n", "No function add_two"},
        Case{"//<HostKernel> add_one 0:x -> 0:4\n", "No line buffer: 0:x"},
        Case{"//<FakeBinaryPisa>\n[p]\n!pisa\nad st0;\n", "Line"},
        Case{"//<FakeBinaryPisa>\n[p]\n!pisa\nadd st0 <- st1, 1;\n",
             "nothing was written"}}) {
    SCOPED_TRACE(c.text);
    // Made anew for each case, so errors of an earlier one do not count.
    base::LogCapture log;
    EXPECT_EQ(Run(c.text), ETIMEDOUT);
    // ElementsAre with one matcher also demands that there is exactly one error, however many
    // turns the processor gets.
    EXPECT_THAT(log.Errors(), ElementsAre(HasSubstr(c.message)));
    // The program would wait forever, so it is stopped before the next case uploads its own.
    ASSERT_EQ(
        ipu_.UseProcessor(this, kProcessor,
                          [](SimulatedProcessor* stp) { return stp->Stop(); }),
        0);
  }
}

}  // namespace
}  // namespace korvane
