/*
 * Compares, word by word, the records that JqsCommandAdapter makes of commands, and checks the
 * statuses that it makes of the chip's records. Commands are written as protobuf text: Parse reads
 * them, Translate runs them through an adapter, and Words cuts the result into 32-bit numbers. An
 * adapter remembers which unit has which interrupt, so the tests of waiting bind units first,
 * while the others can do with a fresh adapter.
 */
#include "korvane/host_sw/command/transport/jqs_command_adapter.h"

#include <cstring>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"

namespace ipu {
namespace {

using testing::ElementsAre;

CommandMessage Parse(const std::string& text) {
  CommandMessage command;
  // EXPECT and not ASSERT, because ASSERT only works in functions that return void.
  EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &command))
      << text;
  return command;
}

std::vector<uint32_t> Words(const std::string& bytes) {
  // Bytes behind the last whole word would be dropped. Records have none, as their sizes are
  // multiples of 4.
  std::vector<uint32_t> words(bytes.size() / 4);
  std::memcpy(words.data(), bytes.data(), 4 * words.size());
  return words;
}

// An empty text if the command is refused.
std::string Translate(const JqsCommandAdapter& adapter,
                      const std::string& command) {
  std::string records;
  const auto error = adapter.Translate(Parse(command), &records);
  // A refusal must leave no half-written record behind, and a success must have written something.
  EXPECT_EQ(error == CommandStatusMessage::ERROR_NONE, !records.empty());
  return records;
}

TEST(JqsCommandAdapterTest, WritesBytesBehindTheirRecord) {
  // 28 bytes of WriteRam and 5 of data make 33, which is rounded up to 36. The fifth word still
  // tells the true length, 5, and the last one holds the fifth byte and three zeros.
  const std::string record =
      Translate({},
                "cmd_id: 9 type: STP_WRITE_SCRAM stp_write_ram { stp_id: 2 "
                "offset: 8 data: '\\001\\002\\003\\004\\005' }");
  EXPECT_THAT(Words(record),
              ElementsAre(36, 717, 9, 2, 5, 8, 0, 0x04030201, 5));
}

TEST(JqsCommandAdapterTest, CutsLongWritesIntoPieces) {
  // A record has room for 1024 - 28 = 996 bytes of data. So the first one is full, and the second
  // takes the one byte that is left, padded to 28 + 4 = 32, with its offset moved on by 996.
  const std::string records = Translate(
      {}, "cmd_id: 9 type: LBP_WRITE_RAM lbp_write_ram { offset: 100 data: '" +
              std::string(997, 'x') + "' }");
  ASSERT_EQ(records.size(), 1024u + 32u);
  EXPECT_THAT(Words(records.substr(1024, 28)),
              ElementsAre(32, 603, 9, 0, 1, 100 + 996, 0));
}

// Blocks are counted from 0 on the chip, but not here.
TEST(JqsCommandAdapterTest, AcquiresCountersByTheSentNumber) {
  // The same block goes out as 3 when it is acquired, but as 2 when it is released.
  EXPECT_THAT(Words(Translate({},
                              "type: PMON_ACQUIRE pmon_acquire { block: "
                              "PMON_BLOCK_DMA }")),
              ElementsAre(16, 800, 0, 3));
  EXPECT_THAT(Words(Translate({},
                              "type: PMON_RELEASE pmon_release { block: "
                              "PMON_BLOCK_DMA }")),
              ElementsAre(16, 801, 0, 2));
}

TEST(JqsCommandAdapterTest, RefusesWhatTheChipDoesNotKnow) {
  // Among these are a missing body, a body of another command, a wait for no interrupt, and a
  // transfer from LBP to STP, for which there is no TransferKind.
  for (const char* const command :
       {"type: STP_START", "type: STP_WRITE_NRAM",
        "type: STP_START stp_reset { }", "type: IRQ_WAIT irq_wait { }",
        "type: DMA_SETUP dma_setup { src_terminal: TERMINAL_LBP "
        "dst_terminal: TERMINAL_STP buf_desc { layout: LAYOUT_LINEAR } }",
        "type: DMA_SETUP dma_setup { src_terminal: TERMINAL_DRAM "
        "dst_terminal: TERMINAL_STP buf_desc { layout: LAYOUT_LINEAR } "
        "lb_offset { y: 2 } }"}) {
    EXPECT_EQ(Translate({}, command), "") << command;
  }
}

std::string Wait(int32_t interrupt_id) {
  return "type: IRQ_WAIT irq_wait { irqs { required: true irq_id: " +
         std::to_string(interrupt_id) + " } }";
}

TEST(JqsCommandAdapterTest, WaitsForTheUnitThatWasBoundLast) {
  JqsCommandAdapter adapter;
  const auto bind = [&adapter](const char* command) {
    EXPECT_EQ(adapter.BindInterrupt(Parse(command)),
              CommandStatusMessage::ERROR_NONE);
  };
  bind("dma_bind_irq { chan_id: 2 irq_id: 5 }");
  bind("stp_bind_irq { stp_id: 3 irq_id: 6 }");
  // The fourth word is the gap before the 64-bit timeout. Channel 2 is bit 1 << 2 = 4 in the first
  // group, and processor 3 is bit 1 << 3 = 8 in the second, both as interrupt and as required.
  EXPECT_THAT(Words(Translate(adapter, Wait(5))),
              ElementsAre(48, 503, 0, 0, 0, 0, 4, 4, 0, 0, 0, 0));
  EXPECT_THAT(Words(Translate(adapter, Wait(6))),
              ElementsAre(48, 503, 0, 0, 0, 0, 0, 0, 0, 8, 8, 0));
  bind("dma_bind_irq { chan_id: 2 irq_id: 7 }");
  // A channel has one interrupt at a time, so binding it to 7 took 5 away.
  EXPECT_EQ(Translate(adapter, Wait(5)), "");
  bind("dma_bind_irq { chan_id: 2 irq_id: -1 }");
  EXPECT_EQ(Translate(adapter, Wait(7)), "");
  bind("stp_unbind_irq { stp_id: 3 }");
  EXPECT_EQ(Translate(adapter, Wait(6)), "");
  // Units are bits of a 32-bit mask, which ends with 31.
  EXPECT_EQ(adapter.BindInterrupt(Parse("dma_bind_irq { chan_id: 32 }")),
            CommandStatusMessage::ERROR_INVALID);
}

struct StatusCase {
  const char* name;
  std::vector<uint32_t> words;
  bool succeeds;
};

class JqsStatusTest : public testing::TestWithParam<StatusCase> {};

TEST_P(JqsStatusTest, MakesAStatus) {
  JqsCommandAdapter adapter;
  adapter.BindInterrupt(Parse("dma_bind_irq { chan_id: 0 irq_id: 5 }"));
  const std::vector<uint32_t>& words = GetParam().words;
  const CommandStatusMessage status = adapter.TranslateStatus(
      {reinterpret_cast<const char*>(words.data()), 4 * words.size()});
  // The id must survive even if the rest of the record is refused, or nobody could tell which
  // command failed.
  EXPECT_EQ(status.cmd_id(), 9u);
  EXPECT_EQ(status.error(), GetParam().succeeds
                                ? CommandStatusMessage::ERROR_NONE
                                : CommandStatusMessage::ERROR_FAILED);
}

// The fourth word, the chip's own error, is 1 throughout, so each failure here comes from the
// translation. Channel 0, which is bit 1, is the only one bound: mask 2 names a unit without an
// interrupt. Data of 5 bytes would need 20 + 5 = 25, but the record has 24.
INSTANTIATE_TEST_SUITE_P(
    JqsCommandAdapter, JqsStatusTest,
    testing::Values(
        StatusCase{"Plain", {16, 0, 9, 1}, true},
        StatusCase{"Timestamp", {24, 102, 9, 1, 5, 0}, true},
        StatusCase{"TimestampTooShort", {20, 102, 9, 1, 5}, false},
        StatusCase{"Interrupt", {32, 503, 9, 1, 1, 0, 0, 0}, true},
        StatusCase{"UnboundInterrupt", {32, 503, 9, 1, 2, 0, 0, 0}, false},
        StatusCase{"BothMasks", {32, 503, 9, 1, 1, 1, 0, 0}, false},
        StatusCase{"Data", {24, 604, 9, 1, 3, 0x030201}, true},
        StatusCase{"DataTooShort", {24, 604, 9, 1, 5, 0x030201}, false},
        StatusCase{"UnknownResult", {16, 717, 9, 1}, false}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace ipu
