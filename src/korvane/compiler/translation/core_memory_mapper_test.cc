#include "korvane/compiler/translation/core_memory_mapper.h"

#include <memory>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/sheet_entries.h"

namespace korvane::translation {
namespace {

using testing::ElementsAre;

constexpr char kBuffers[] = R"(
.buffer __in IN[0].b16 2/1:1/1 [0..1][0..0][0..2][0..-1][0..-1] -1 -1 16
.buffer __lut LUT[0].b16 [0..255]/4,1 -1 -1 16
.buffer __constants CONST[0].b16 1/1:1/1 [0..0][0..0][0..9][0..-1][0..-1] -1 -1 16
.buffer __parameters CONST[1].b16 1/1:1/1 [0..0][0..0][0..4][0..-1][0..-1] -1 -1 16
.buffer __local LOCAL[0].b16 1/1:1/1 [0..0][0..0][0..3][0..-1][0..-1] -1 -1 16
.buffer __large LOCAL[1].b16 1/1:1/1 [0..0][0..0][0..99][0..-1][0..-1] -1 -1 16
.buffer __shared GROUP_LOCAL[2].b16 1/1:1/1 [0..0][0..0][0..8][0..-1][0..-1] -1 -1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] -1 -1 16
terminate;
)";

struct Place {
  int64_t address;
  int64_t size;
};
bool operator==(const Place& a, const Place& b) {
  return a.address == b.address && a.size == b.size;
}
void PrintTo(const Place& place, std::ostream* stream) {
  *stream << place.size << " at " << place.address;
}

class CoreMemoryMapperTest : public testing::Test {
 protected:
  CoreMemoryMapperTest() {
    processor_.private_memory_entries = 128;
    processor_.private_memory_halo_entries = 64;
  }

  std::vector<Place> Map() {
    mapper_ = std::make_unique<CoreMemoryMapper>(program_.get(), processor_,
                                                 TranslatorOptions());
    mapper_->Translate();
    std::vector<Place> places;
    for (const ProgramBuffer& buffer : program_->buffers()) {
      places.push_back({buffer.address, buffer.size});
    }
    return places;
  }

  common::hardware::StencilProcessorDescription processor_;
  std::unique_ptr<Program> program_ = ReadCode(kBuffers);
  std::unique_ptr<CoreMemoryMapper> mapper_;
};

// Private sheets have three components of two phases. 256 entries for four
// partitions make 64 in each, 8 words of a lane group.
TEST_F(CoreMemoryMapperTest, FillsMemoriesFromTheirEnds) {
  program_->FindBuffer("__in")->is_preloaded = true;
  EXPECT_THAT(Map(), ElementsAre(Place{58, 6}, Place{120, 8}, Place{2033, 10},
                                 Place{2043, 5}, Place{116, 4}, Place{120, 0},
                                 Place{114, 2}, Place{128, 0}));
  EXPECT_EQ(mapper_->CountSheetSlots(), 58);
  EXPECT_EQ(mapper_->CountSpillSlots(), 50);
  EXPECT_EQ(mapper_->CountScalarSpillSlots(), 2033);
  EXPECT_EQ(GetReservedEntries(*program_, kReserveSheetAsSpill), 0);
}

TEST_F(CoreMemoryMapperTest, SpilledRegistersTakeTheRoomOfSheets) {
  program_->SetOption(kReserveSpillEntries, 40);
  program_->SetOption(kReserveSheetEntries, 34);
  Map();
  EXPECT_EQ(GetReservedEntries(*program_, kReserveSheetAsSpill), 6)
      << "There are 10 entries behind the sheets";
  EXPECT_EQ(mapper_->CountSpillSlots(), 16);
  EXPECT_EQ(mapper_->CountSheetSlots(), 24);
}

TEST_F(CoreMemoryMapperTest, ConstantsMustFit) {
  processor_.scalar_memory_entries = 10;
  processor_.const_memory_entries = 4;
  EXPECT_DEATH(Map(), "No memory for CONST buffers of test.*15 limits them");
}

}  // namespace
}  // namespace korvane::translation
