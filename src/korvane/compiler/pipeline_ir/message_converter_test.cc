/*
 * Feeds the converters mostly with messages written as text and compares what they return. Parse
 * makes the message and ValueOf turns a result into an optional, so that a table can list values
 * and errors side by side, with nullopt for an error. Line buffer sizes are compared as printed
 * text instead.
 */
#include "korvane/compiler/pipeline_ir/message_converter.h"

#include <optional>

#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"

namespace pipeline_ir {
namespace {

using common::hardware::PaddingMethod;

// A text that does not parse fails the test but does not stop it. An empty text gives a message
// with nothing set.
template <typename Message>
Message Parse(const char* text) {
  Message message;
  EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &message));
  return message;
}

// Nothing for an error.
template <typename T>
std::optional<T> ValueOf(const util::StatusOr<T>& result) {
  return result.ok() ? std::optional<T>(*result) : std::nullopt;
}

TEST(MessageConverterTest, ConvertsTypesThatMemoriesHold) {
  // The types with nullopt can be stored, but have no counterpart in memory.
  const struct {
    NumericType stored;
    std::optional<common::software::DataType> converted;
  } cases[] = {
      {NUMERIC_TYPE_UNSPECIFIED, std::nullopt},
      {INT8, common::software::DATA_TYPE_INT8},
      {UINT8, common::software::DATA_TYPE_UINT8},
      {INT10, std::nullopt},
      {UINT12, std::nullopt},
      {INT16, common::software::DATA_TYPE_INT16},
      {UINT16, common::software::DATA_TYPE_UINT16},
      {INT32, common::software::DATA_TYPE_INT32},
      {UINT32, common::software::DATA_TYPE_UINT32},
      {FLOAT16, common::software::DATA_TYPE_FLOAT16},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(ValueOf(ConvertNumericType(c.stored)), c.converted) << c.stored;
  }
}

TEST(MessageConverterTest, SaysWhatItCannotConvert) {
  EXPECT_EQ(ConvertNumericType(INT10).status().message(),
            "Unknown data type: int10");
  // No method is set, so the number of the unspecified one is printed.
  EXPECT_EQ(ConvertPaddingParameter(PaddingParameter()).status().message(),
            "Unsupported padding method: 0");
}

TEST(MessageConverterTest, NamesTheMemoryOfALocation) {
  using namespace common::hardware;
  // The id of the line buffer is dropped, and a node without an id gets 0. The errors are a node
  // kind without counterpart, no node at all, no location, and a processor memory without a kind.
  const struct {
    const char* stored;
    std::optional<IpuMemoryIdentifier> memory;
  } cases[] = {
      {"node_id { kind: STP_NODE id: 3 } "
       "processor_memory_location { kind: VECTOR_BROADCAST_MEMORY }",
       {{{STP_NODE, 3}, STP_VECTOR_BROADCAST_MEMORY}}},
      {"node_id { kind: STP_NODE id: 1 } "
       "processor_memory_location { kind: SCALAR_CONSTANT_MEMORY }",
       {{{STP_NODE, 1}, STP_SCALAR_CONSTANT_MEMORY}}},
      {"node_id { kind: LBP_NODE } line_buffer_location { line_buffer_id: 4 }",
       {{{LBP_NODE, 0}, LBP_MEMORY}}},
      {"node_id { kind: MIPI_NODE } line_buffer_location {}", std::nullopt},
      {"line_buffer_location {}", std::nullopt},
      {"node_id { kind: STP_NODE }", std::nullopt},
      {"node_id { kind: STP_NODE } processor_memory_location {}", std::nullopt},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(ValueOf(ConvertIpuMemoryLocation(
                  Parse<pipeline_ir::IpuMemoryLocation>(c.stored))),
              c.memory)
        << c.stored;
  }
}

TEST(MessageConverterTest, ConvertsPaddingsThatAreComplete) {
  // MIRROR_INTERIOR ignores its value of 9. CONSTANT with only a period and PERIODIC with only a
  // value are incomplete, and a value alone has no method.
  const struct {
    const char* stored;
    std::optional<common::hardware::BufferPadding> padding;
  } cases[] = {
      {"method: CONSTANT value: -7", {{PaddingMethod::CONSTANT, -7, {}}}},
      {"method: PERIODIC period: 2", {{PaddingMethod::PERIODIC, 2, {}}}},
      {"method: MIRROR_IMAGE", {{PaddingMethod::MIRROR_IMAGE, 0, {}}}},
      {"method: MIRROR_INTERIOR value: 9",
       {{PaddingMethod::MIRROR_INTERIOR, 0, {}}}},
      {"method: CONSTANT period: 2", std::nullopt},
      {"method: PERIODIC value: 2", std::nullopt},
      {"value: 2", std::nullopt},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(
        ValueOf(ConvertPaddingParameter(Parse<PaddingParameter>(c.stored))),
        c.padding)
        << c.stored;
  }
}

TEST(MessageConverterTest, ConvertsSizesOfLineBuffers) {
  // Each text lists only the fields of its mapping. In the first row reuse_rows is not stored and
  // therefore 0.
  const struct {
    const char* stored;
    const char* size;  // Empty if there is none.
  } cases[] = {
      {"sb_size { fb_rows: 8 sb_rows: 36 sb_cols: 40 fb_offset: -4 }",
       " buffer_type: MAPPING_SLIDING fb_rows: 8 sb_rows: 36 sb_cols: 40 "
       "fb_offset: -4 reuse_rows: 0"},
      {"fb_size { fb_rows: 8 reuse_rows: 2 }",
       " buffer_type: MAPPING_FULLWIDTH fb_rows: 8 reuse_rows: 2"},
      {"cb_size { num_entries: 16 }",
       " buffer_type: MAPPING_CONSTANT cb_num_entries: 16"},
      {"", ""},
  };
  for (const auto& c : cases) {
    const auto size = ConvertLineBufferSizeParameter(
        Parse<LineBufferSizeParameter>(c.stored));
    // An error becomes the empty text that the last row expects, where the message has no size at
    // all.
    EXPECT_EQ(size.ok() ? testing::PrintToString(*size) : "", c.size);
  }
}

TEST(MessageConverterTest, ConvertsPartitionsOfUpToEight) {
  const auto convert = [](const char* text) {
    return ValueOf(ConvertPartitionParameter(Parse<PartitionParameter>(text)));
  };
  EXPECT_EQ(convert("partition_bits: 2 vector_bits: 3"),
            base::PartitionParameters(4, 8));
  // Unset bits are 0, and 1 << 0 is 1.
  EXPECT_EQ(convert(""), base::PartitionParameters(1, 1));
  // 3 bits are the most, so 4 is refused, and so is a negative number.
  EXPECT_EQ(convert("partition_bits: 4"), std::nullopt);
  EXPECT_EQ(convert("vector_bits: -1"), std::nullopt);
}

}  // namespace
}  // namespace pipeline_ir
