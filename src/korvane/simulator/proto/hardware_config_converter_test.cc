/*
 * Tests that take hardware configurations from message to struct and back. MakeMessage() gives the
 * least that the converter accepts, and the first two tests start from it. The last test fills a
 * message through reflection, converts it there and back, clears in the original what does not
 * come back, and compares the two.
 */
#include "korvane/simulator/proto/hardware_config_converter.h"

#include "google/protobuf/util/message_differencer.h"
#include "gtest/gtest.h"

namespace common::hardware {
namespace {

// One entry in each of the two repeated fields, since the converter refuses any other number of
// them.
proto::HardwareConfig MakeMessage() {
  proto::HardwareConfig message;
  message.set_hardware_id(8);
  message.add_stencil_processor_config();
  message.add_line_buffer_pool_config();
  return message;
}

// Only the id is set, so the other values expected here can come from defaults alone.
TEST(HardwareConfigConverterTest, ReadsDefaults) {
  const auto config = HardwareConfigFromProto(MakeMessage());
  // A failed conversion must end the test here, as there would be no value to read below.
  ASSERT_TRUE(config.ok());
  EXPECT_EQ(config->hardware_id, 8);
  EXPECT_EQ(config->dma_config.num_channels, 16);
  EXPECT_EQ(config->interrupt_controller_config.num_interrupts, 48);
  EXPECT_EQ(config->line_buffer_pool_config.size_kbytes, 128);
  EXPECT_EQ(config->hardware_version_major, HardwareVersionMajor::TAVIK_MAJOR);
}

TEST(HardwareConfigConverterTest, RefusesSeveralKindsOfUnits) {
  proto::HardwareConfig message = MakeMessage();
  // Two kinds are refused, and so are none after the clearing. The one pool stays, so it cannot be
  // the reason.
  message.add_stencil_processor_config();
  EXPECT_FALSE(HardwareConfigFromProto(message).ok());
  message.clear_stencil_processor_config();
  EXPECT_FALSE(HardwareConfigFromProto(message).ok());
}

// Gives every number another value, so that none can be mistaken for another.
void FillWithNumbers(google::protobuf::Message* message, int* number) {
  using google::protobuf::FieldDescriptor;
  // Nested messages go on with the same count, because they share the pointer to it. Fields of
  // other types, such as enums, keep their defaults. SetInt32() and SetString() take only singular
  // fields, so a repeated number would need a branch of its own, and a message type that held
  // itself would never end.
  const auto* const reflection = message->GetReflection();
  for (int i = 0; i < message->GetDescriptor()->field_count(); ++i) {
    const FieldDescriptor* const field = message->GetDescriptor()->field(i);
    if (field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE) {
      // A repeated message gets exactly one entry, which is what the converter asks for.
      FillWithNumbers(field->is_repeated()
                          ? reflection->AddMessage(message, field)
                          : reflection->MutableMessage(message, field),
                      number);
    } else if (field->cpp_type() == FieldDescriptor::CPPTYPE_INT32) {
      // Counted up before use, so a start at 100 makes 101 the first value.
      reflection->SetInt32(message, field, ++*number);
    } else if (field->cpp_type() == FieldDescriptor::CPPTYPE_STRING) {
      reflection->SetString(message, field, std::to_string(++*number));
    }
  }
}

TEST(HardwareConfigConverterTest, LosesOnlyWhatIsNotSent) {
  proto::HardwareConfig message;
  int number = 100;
  FillWithNumbers(&message, &number);
  const auto config = HardwareConfigFromProto(message);
  ASSERT_TRUE(config.ok());
  // The planes are read but not sent back, so the comparison at the end could not show that they
  // arrived.
  EXPECT_EQ(config->dma_config.max_planes, message.dma_config().max_planes());
  proto::HardwareConfig sent;
  HardwareConfigToProto(*config, &sent);
  EXPECT_FALSE(sent.has_cache_config());

  // The message is changed only after it was converted, so these fields had values and lost them
  // on the way. A new int32 or string field in these messages is filled without further work here.
  // It must then survive both directions or be cleared in this list, or the comparison fails.
  auto* const stp = message.mutable_stencil_processor_config(0);
  stp->clear_instruction_width_in_words();
  stp->clear_vote_delay_cycles();
  stp->mutable_sheet_generator_config()->clear_num_sheet_generator_registers();
  message.mutable_dma_config()->clear_max_planes();
  message.mutable_dma_config()->clear_max_dram_input_stripe_height();
  message.mutable_dma_config()->clear_max_dram_output_stripe_height();
  message.mutable_dma_config()->clear_mipi_input_noc_outstanding();
  message.mutable_dram_config()->clear_latency_in_ps();
  message.clear_cache_config();
  message.clear_hardware_version_minor();
  message.clear_hardware_version_increment();
  google::protobuf::util::MessageDifferencer differencer;
  // What was not set is sent as its default.
  differencer.set_message_field_comparison(
      google::protobuf::util::MessageDifferencer::EQUIVALENT);
  std::string differences;
  // Must be set before Compare(), which writes the report that a failure prints.
  differencer.ReportDifferencesToString(&differences);
  EXPECT_TRUE(differencer.Compare(message, sent)) << differences;
}

}  // namespace
}  // namespace common::hardware
