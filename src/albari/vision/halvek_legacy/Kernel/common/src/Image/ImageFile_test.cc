// Data files name pictures like any other object.

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;

// Gives the tests a folder of their own and points TQL_PATH to it, so that references find files
// by their bare names. The process number in the folder's name keeps test programs that run at the
// same time apart. The variable belongs to the whole process, so the destructor removes it again.
class ImageFileTest : public testing::Test {
 protected:
  ImageFileTest()
      : folder(testing::TempDir() + "image_file_" + std::to_string(getpid())) {
    std::filesystem::create_directories(folder);
    setenv("TQL_PATH", folder.c_str(), 1);
  }
  ~ImageFileTest() override {
    unsetenv("TQL_PATH");
    std::filesystem::remove_all(folder);
  }

  void makeFile(const std::string& nameA, const std::string& dataA) const {
    // The stream is a temporary that closes at the end of the statement, so the file is complete
    // when the method returns.
    std::ofstream(folder + "/" + nameA, std::ios::binary) << dataA;
  }

  const std::string folder;
};

TEST_F(ImageFileTest, IsFoundByReferences) {
  // Two pixels of three bytes each follow the header. No byte may be 0, since the literal becomes
  // a string that would end there.
  makeFile("face.ppm", "P6 2 1 255\n\1\2\3\4\5\6");
  makeFile("face.pgm", "P5 2 1 255\n\7\x08");
  const auto colour = readFrom<ebs_ObjectFRef>("\"face.ppm\"");
  const auto gray = readFrom<ebs_ObjectFRef>("\"face.pgm\"");
  const auto* const colourImage = ebs_cast<eim_RGBByteImage>(*colour.object());
  const auto* const grayImage = ebs_cast<eim_ByteImage>(*gray.object());
  // The casts give null if a file was read as another class, so this must stop the test before the
  // pointers are used.
  ASSERT_TRUE(colourImage != nullptr && grayImage != nullptr);
  EXPECT_EQ(colourImage->width(), 2);
  EXPECT_THAT(*colourImage,
              ElementsAre(ebs_RGBByte(1, 2, 3), ebs_RGBByte(4, 5, 6)));
  EXPECT_THAT(*grayImage, ElementsAre(7, 8));
}

TEST_F(ImageFileTest, KeepsImages) {
  // Rows of three bytes are not a multiple of four, so the BMP form has to pad them. The colour
  // image below, one pixel wide, has such rows too.
  const auto gray = makeImage<eim_ByteImage>(3, {1, 2, 3, 4, 5, 6});
  for (const esm_IOType ioType : {esm_IO_BMP, esm_IO_PGM, esm_IO_TIFF}) {
    eim_ByteImage copy;
    readFrom<ebs_Object>(written<ebs_Object>(gray, ioType), copy, ioType);
    EXPECT_EQ(pixelsOf(copy), pixelsOf(gray)) << ioType;
  }
  const auto colour =
      makeImage<eim_RGBByteImage>(1, {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}});
  // PPM takes the place of PGM, which holds only one value per pixel.
  for (const esm_IOType ioType : {esm_IO_BMP, esm_IO_PPM, esm_IO_TIFF}) {
    eim_RGBByteImage copy;
    readFrom<ebs_Object>(written<ebs_Object>(colour, ioType), copy, ioType);
    EXPECT_EQ(pixelsOf(copy), pixelsOf(colour)) << ioType;
  }
}

}  // namespace

FACE_NAMESPACE_END
