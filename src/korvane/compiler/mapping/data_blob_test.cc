/*
 * Checks the bookkeeping of a DataBlob: named positions in a flat array of entries, the host
 * buffer behind them, and the memories it is placed in. Most tests start from Numbers(), a blob of
 * seven 16-bit entries with "blur" at entry 0 and "last" at entry 6. They then write by name or by
 * position and read the same entry back another way. Refusals are tested as failed statuses, right
 * at the edges of the valid range.
 */
#include "korvane/compiler/mapping/data_blob.h"

#include <limits>
#include <sstream>
#include <vector>

#include "gtest/gtest.h"

namespace korvane::mapping {
namespace {

using common::hardware::IpuMemoryLocation;

IpuMemoryLocation OnProcessor(int32_t stp_id,
                              common::hardware::IpuMemoryType type) {
  return {{{common::hardware::STP_NODE, stp_id}, type}, 64};
}

// Seven numbers, the last of which is "last".
DataBlob Numbers() {
  DataBlob blob("blur.ipu_params.data", "blur.ipu_params");
  blob.set_data_type(common::software::DATA_TYPE_INT16);
  EXPECT_TRUE(blob.SetExtents({7}).ok());
  EXPECT_TRUE(blob.AddParameter("blur", 0).ok());
  EXPECT_TRUE(blob.AddParameter("last", 6).ok());
  // Seven entries of two bytes each fill the 14 bytes exactly, so entry 6 is the last that can be
  // read.
  blob.SetHostBuffer(std::vector<uint8_t>(14));
  return blob;
}

TEST(DataBlobTest, KeepsWhatIsWrittenByName) {
  DataBlob blob = Numbers();
  ASSERT_TRUE(blob.UpdateParameter("last", -5).ok());
  // The index counts from the parameter's own place: "blur" is at 0, so its index 6 is the entry
  // that "last" names.
  EXPECT_EQ(*blob.ReadParameter("blur", 6), -5);
  EXPECT_EQ(*blob.ReadParameter("blur", 5), 0);
  // The value comes first and the position second: this writes 9 to entry 6.
  ASSERT_TRUE(blob.UpdateInt16Entry(9, 6).ok());
  EXPECT_EQ(*blob.ReadParameter("last"), 9);
}

TEST(DataBlobTest, RefusesToTouchWhatLiesOutside) {
  DataBlob blob = Numbers();
  constexpr int32_t kMax = std::numeric_limits<int32_t>::max();
  // "last" is at 6, so 1 leads to entry 7, just behind the end, and -7 to entry -1, just before
  // the start. Adding 6 to kMax doesn't fit into 32 bits, so a range check on a wrapped sum could
  // miss it.
  for (const int32_t index : {1, -7, kMax, -kMax - 1}) {
    EXPECT_FALSE(blob.UpdateParameter("last", 1, index).ok()) << index;
    EXPECT_FALSE(blob.ReadParameter("last", index).ok()) << index;
  }
  EXPECT_FALSE(blob.UpdateParameter("unknown", 1).ok());
  EXPECT_FALSE(blob.UpdateInt16Entry(1, -1).ok());
  EXPECT_FALSE(blob.UpdateInt16Entry(1, 7).ok());
  EXPECT_FALSE(blob.AddParameter("before", -1).ok());
  EXPECT_FALSE(blob.AddParameter("behind", 7).ok());

  // Seven bytes hold three numbers.
  blob.SetHostBuffer(std::vector<uint8_t>(7));
  // Entry 2 takes bytes 4 and 5. Entry 3 would need bytes 6 and 7, and byte 7 doesn't exist,
  // although the extents still promise seven entries.
  EXPECT_TRUE(blob.ReadParameter("blur", 2).ok());
  EXPECT_FALSE(blob.ReadParameter("blur", 3).ok());
  // As programs read a zoom with ldc.
  blob.set_data_type(common::software::DATA_TYPE_UINT16);
  EXPECT_TRUE(blob.ReadParameter("blur", 0).ok());
  blob.set_data_type(common::software::DATA_TYPE_INT8);
  EXPECT_FALSE(blob.ReadParameter("blur", 0).ok());
}

// The low half holds bits, not a number of its own: -31072 has the bits of 34464, and 1 * 65536 +
// 34464 = 100000. With -1 as the high half, -65536 + 34464 gives -31072 again.
TEST(DataBlobTest, JoinsHalvesTo32Bits) {
  DataBlob blob = Numbers();
  ASSERT_TRUE(blob.AddParameter("scale.lo", 2).ok());
  ASSERT_TRUE(blob.UpdateParameter("scale.lo", -31072).ok());
  // Without a high half, the low one is extended with its sign.
  EXPECT_EQ(*blob.ReadParameterInt32("scale"), -31072);
  ASSERT_TRUE(blob.AddParameter("scale.hi", 3).ok());
  ASSERT_TRUE(blob.UpdateParameter("scale.hi", 1).ok());
  EXPECT_EQ(*blob.ReadParameterInt32("scale"), 100000);
  ASSERT_TRUE(blob.UpdateParameter("scale.hi", -1).ok());
  EXPECT_EQ(*blob.ReadParameterInt32("scale"), -31072);
  EXPECT_FALSE(blob.ReadParameterInt32("blur").ok());
}

// Adding a name again at the same place does no harm, but another place is refused and the first
// one stays.
TEST(DataBlobTest, AParameterHasOnePlace) {
  DataBlob blob = Numbers();
  EXPECT_TRUE(blob.AddParameter("last", 6).ok());
  EXPECT_FALSE(blob.AddParameter("last", 5).ok());
  EXPECT_EQ(blob.parameters().at("last"), 6);
}

TEST(DataBlobTest, LiesInDifferentMemoriesOfOneType) {
  using common::hardware::STP_SCALAR_DATA_MEMORY;
  using common::hardware::STP_VECTOR_MEMORY;
  DataBlob blob = Numbers();
  EXPECT_TRUE(blob.AddIpuLocation(OnProcessor(1, STP_SCALAR_DATA_MEMORY)).ok());
  EXPECT_TRUE(blob.AddIpuLocation(OnProcessor(2, STP_SCALAR_DATA_MEMORY)).ok());
  EXPECT_FALSE(
      blob.AddIpuLocation(OnProcessor(1, STP_SCALAR_DATA_MEMORY)).ok());
  // Processor 3 is new to the blob; the other memory type alone is the reason to refuse.
  EXPECT_FALSE(blob.AddIpuLocation(OnProcessor(3, STP_VECTOR_MEMORY)).ok());
  EXPECT_EQ(blob.ipu_locations().size(), 2);
}

TEST(DataBlobTest, RefusesImpossibleExtents) {
  DataBlob blob = Numbers();
  constexpr int32_t kMax = std::numeric_limits<int32_t>::max();
  // This product is close to 2 to the power of 124, too large even for 64 bits.
  EXPECT_FALSE(blob.SetExtents({kMax, kMax, kMax, kMax}).ok());
  // A zero makes the product 0 whatever the other extents are, so the negative one must be found
  // by itself.
  EXPECT_FALSE(blob.SetExtents({0, 16, -1}).ok());
  EXPECT_FALSE(blob.SetExtents({1, 1, 1, 1, 1}).ok());
  // Refused extents leave the old ones in place.
  EXPECT_EQ(blob.num_entries(), 7);
  EXPECT_TRUE(blob.SetExtents({16, 16, 3}).ok());
  EXPECT_EQ(blob.num_entries(), 768);
}

TEST(DataBlobTest, KnowsTheGraphsOwnScalars) {
  EXPECT_TRUE(Numbers().IsIpuParamsBlob());
  // This blob and the next differ just in their second name, so that name decides.
  EXPECT_TRUE(DataBlob("", ".ipu_params").IsIpuParamsBlob());
  EXPECT_FALSE(DataBlob("", "curve").IsIpuParamsBlob());
}

TEST(DataBlobTest, PrintsWhereItLies) {
  // No data type, extents or host buffer are set, so the expected text also fixes how a fresh blob
  // prints.
  DataBlob blob("curve.data", "curve");
  EXPECT_TRUE(
      blob.AddIpuLocation(
              OnProcessor(3, common::hardware::STP_VECTOR_BROADCAST_MEMORY))
          .ok());
  std::ostringstream text;
  text << blob;
  EXPECT_EQ(text.str(),
            "[curve.data:curve:data:unknown:null:size 0:"
            "stp3[stp_vector_broadcast][64]:]");
}

}  // namespace
}  // namespace korvane::mapping
