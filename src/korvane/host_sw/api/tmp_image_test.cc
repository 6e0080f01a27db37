/*
 * Writes small images of 3 by 2 pixels with WriteTmpImage and compares the bytes of the file with
 * what is expected, for one and for two channels. Images in the wrong memory or with samples that
 * have no code must be refused.
 */
#include "korvane/host_sw/api/tmp_image.h"

#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"

namespace imx_internal {
namespace {

using common::software::BufferDescription;

BufferDescription MakeImage(int64_t planes, int64_t bits, const void* values) {
  BufferDescription image(3, 2, planes, bits);
  image.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  // The image only points to the values, so these must outlive it.
  image.base_address =
      static_cast<int64_t>(reinterpret_cast<uintptr_t>(values));
  return image;
}

TEST(TmpImageTest, HasAHeaderAndOneChannelAfterTheOther) {
  const base::TempFolder folder;
  const std::string path = folder.PathOf("new/image.tmp");
  const auto write = [&path](const BufferDescription& image) {
    EXPECT_TRUE(WriteTmpImage(image, path));
    return base::ReadFile(path);
  };
  EXPECT_EQ(
      write(MakeImage(1, 8, "abcdef")),
      std::string("\3\0\0\0\2\0\0\0\1\0\0\0\1\0\0\0\2\0\0\0", 20) + "abcdef");

  const int16_t values[] = {1, 2, 3, 4, 5, 6, -1, -2, -3, -4, -5, -6};
  BufferDescription image = MakeImage(2, 16, values);
  image.numeric_type = common::software::BUFFER_NUMERIC_TYPE_SINT;
  const std::string bytes = write(image);
  // The samples are 2 channels of 6 values with 2 bytes each.
  ASSERT_EQ(bytes.size(), 20u + 24u);
  // The fourth number, at byte 12, counts the channels; the fifth, at byte 16, is the code for
  // signed values of 2 bytes.
  EXPECT_EQ(bytes[12], 2);
  EXPECT_EQ(bytes[16], 5);
  EXPECT_EQ(bytes.substr(20, 4), std::string("\1\0\2\0", 4));
  // The second channel begins after 20 + 6 * 2 bytes, with -1 and -2.
  EXPECT_EQ(bytes.substr(32, 4), "\xff\xff\xfe\xff");
}

TEST(TmpImageTest, RefusesWhatItCannotWrite) {
  const base::TempFolder folder;
  BufferDescription image = MakeImage(1, 8, "abcdef");
  EXPECT_FALSE(WriteTmpImage(image, folder.PathOf("")));
  image.memory_space = common::software::BUFFER_MEMORY_SPACE_IPU;
  EXPECT_FALSE(WriteTmpImage(image, folder.PathOf("image.tmp")));
  image = MakeImage(1, 16, "abcdefabcdef");
  image.numeric_type = common::software::BUFFER_NUMERIC_TYPE_FLOAT;
  EXPECT_FALSE(WriteTmpImage(image, folder.PathOf("image.tmp")));
}

}  // namespace
}  // namespace imx_internal
