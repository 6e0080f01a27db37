// Image files come from anywhere: whatever stands in them, reading ends with a
// picture or an error.

#include <gmock/gmock.h>

#include <algorithm>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

struct FileCase {
  const char* name;
  esm_IOType ioType;
  egr_PixelType pixelType;
};

// Each test runs once for each FileCase listed at the end, on a small picture written in that
// format.
class ImageFilesTest : public testing::TestWithParam<FileCase> {
 protected:
  // Checks that a failure changes nothing and that a picture is not larger than
  // its data can make it.
  void read(const std::string& dataA) const {
    const egr_Bitmap before = makeBitmap(egr_BYTE_GRAY, 1, {7});
    egr_Bitmap bitmap = before;
    if (errorOf([&] { readFrom(dataA, bitmap, GetParam().ioType); }) == "") {
      // A 1-bit BMP pixel becomes 4 bytes in memory, which is 32 times its size in the file.
      EXPECT_LE(bitmap.size(), 32 * dataA.size());
    } else {
      EXPECT_EQ(bitmap, before);
    }
  }

  // Has to be declared before data, which is written from it when the members are initialized in
  // order.
  const egr_Bitmap bitmap =
      makeBitmap(GetParam().pixelType, 3, {0x112233, 0, 1, 2, 3, 0x445566});
  const std::string data = written(bitmap, GetParam().ioType);
};

TEST_P(ImageFilesTest, KeepPictures) {
  egr_Bitmap copy;
  readFrom(data, copy, GetParam().ioType);
  EXPECT_EQ(copy, bitmap);
}

TEST_P(ImageFilesTest, MayEndAnywhere) {
  // Begins with an empty file and stops one byte short of the whole one.
  for (size_t size = 0; size < data.size(); ++size) read(data.substr(0, size));
}

TEST_P(ImageFilesTest, MayHoldAnyNumber) {
  // Numbers that steer the reading stand near the front, and the limit keeps the number of trials
  // small.
  const size_t headerSize = std::min<size_t>(data.size(), 160);
  for (const size_t size : {1, 2, 4}) {
    // The last three are 0x7FFFFFFF, 0x80000000 and 1 with their bytes reversed, for formats that
    // put the highest byte first. On a machine with the lowest byte first, shorter sizes take the
    // low bytes, so 0xFFFFFF7F also gives 0x7F.
    for (const uint32 value : {0u, 1u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu,
                               0xFFFFFF7Fu, 0x00000080u, 0x01000000u}) {
      for (size_t at = 0; at + size <= headerSize; ++at) {
        std::string changed = data;
        changed.replace(at, size, reinterpret_cast<const char*>(&value), size);
        read(changed);
      }
    }
  }
}

TEST_P(ImageFilesTest, MayHoldAnyNumberAsText) {
  constexpr char kDigits[] = "0123456789";
  size_t end = 0;
  for (;;) {
    const size_t start = data.find_first_of(kDigits, end);
    if (start == std::string::npos) break;
    // If the digits reach the end of the data, the search finds nothing and the size is used
    // instead. The next search starts behind this number, so the loop ends.
    end = std::min(data.find_first_not_of(kDigits, start), data.size());
    // 4294967297 is 2 to the power of 32 plus 1 and would pass for 1 if cut to 32 bits.
    for (const char* const number :
         {"0", "1", "-1", "2147483647", "-2147483648", "4294967297"}) {
      std::string changed = data;
      read(changed.replace(start, end - start, number));
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    Bitmap, ImageFilesTest,
    testing::Values(FileCase{"Text", esm_IO_TEXT, egr_LONG_RGB},
                    FileCase{"Binary", esm_IO_BINARY, egr_SHORT_565_RGB},
                    FileCase{"GrayBmp", esm_IO_BMP, egr_BYTE_GRAY},
                    FileCase{"Bmp", esm_IO_BMP, egr_LONG_RGB},
                    FileCase{"Pgm", esm_IO_PGM, egr_BYTE_GRAY},
                    FileCase{"Ppm", esm_IO_PPM, egr_LONG_RGB},
                    FileCase{"GrayTiff", esm_IO_TIFF, egr_BYTE_GRAY},
                    FileCase{"Tiff", esm_IO_TIFF, egr_LONG_RGB}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace

FACE_NAMESPACE_END
