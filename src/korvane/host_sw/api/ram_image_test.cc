#include "korvane/host_sw/api/ram_image.h"

#include <fstream>
#include <numeric>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"

namespace imx_internal {
namespace {

using testing::ElementsAreArray;

std::vector<int> BytesOf(RamImage* image) {
  EXPECT_EQ(image->Lock(), IMX_SUCCESS);
  const std::vector<int> bytes(image->bytes().begin(), image->bytes().end());
  image->Unlock();
  return bytes;
}

TEST(RamImageTest, WordsOfProgramsRunBackwards) {
  const auto allocator = MemoryAllocator::CreateForHeap();
  std::vector<uint8_t> program(20);
  std::iota(program.begin(), program.end(), 0);
  const auto image = RamImage::CreateForProgram(*allocator, program);
  ASSERT_NE(image, nullptr);
  EXPECT_FALSE(image->IsLocked());
  EXPECT_THAT(BytesOf(image.get()),
              ElementsAreArray({15, 14, 13, 12, 11, 10, 9,  8,  7,  6, 5,
                                4,  3,  2,  1,  0,  11, 10, 9,  8,  7, 6,
                                5,  4,  3,  2,  1,  0,  19, 18, 17, 16}));
  EXPECT_EQ(image->description().width, 4);
  EXPECT_EQ(image->description().height, 4);
  EXPECT_NE(RamImage::CreateForProgram(*allocator, {}), nullptr);
}

TEST(RamImageTest, FilesMustBeLongEnough) {
  const auto allocator = MemoryAllocator::CreateForHeap();
  const base::TempFolder folder;
  const std::string path = folder.PathOf("123.bpisa");
  std::ofstream(path) << "0123";
  const auto image = RamImage::CreateFromFile(*allocator, path, 4);
  ASSERT_NE(image, nullptr);
  EXPECT_THAT(BytesOf(image.get()), ElementsAreArray({'0', '1', '2', '3'}));
  EXPECT_EQ(RamImage::CreateFromFile(*allocator, path, 5), nullptr);
  EXPECT_EQ(RamImage::CreateFromFile(*allocator, path + "x", 4), nullptr);
}

TEST(RamImageTest, ParametersHaveAPlaceForEachLane) {
  const common::hardware::StencilProcessorDescription stp;
  const auto image =
      VectorRamImage::Create(*MemoryAllocator::CreateForHeap(), stp);
  ASSERT_NE(image, nullptr);
  EXPECT_EQ(image->ram().buffer()->size(), 16u * 16 * 128 * 2);
  ASSERT_EQ(image->ram().Lock(), IMX_SUCCESS);
  const auto lanes = image->GetHostDescription();
  lanes.WriteComponent(5, 1, 1, 77);
  // The second tile of the second plane, in its second row.
  EXPECT_EQ(image->ram().bytes()[2 * (256 + 16 + 4 + 1)], 77);
  image->ram().Unlock();
}

}  // namespace
}  // namespace imx_internal
