// Whatever a file says, reading it ends with an image or an error.

#include <gmock/gmock.h>

#include <cstring>
#include <limits>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/StereoImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// The sides differ so that each can be searched for by its value. The pixels are 7, 1 or 0 for the
// same reason.
constexpr int32 kWidth = 5;
constexpr int32 kHeight = 3;

// Objects of each class in each form; in text with numbers of one digit only.
struct StoredImage {
  std::string name;
  esm_IOType ioType;
  std::string data;
};

std::vector<StoredImage> storedImages() {
  std::vector<eim_ImagePtr> images;
  // The pointer takes over the object, so what is added must come from new and must not be deleted
  // elsewhere.
  const auto add = [&images](eim_Image* imagePtrA) {
    images.emplace_back();
    images.back().adopt(imagePtrA);
  };
  eim_ByteImage bytes(kWidth, kHeight);
  bytes.fill(7);
  bytes.pixel(4, 2) = 1;
  eim_ByteImage uncompressed(bytes);
  uncompressed.compressionType = eim_UNCOMPRESSED;
  add(new eim_ByteImage(bytes));
  add(new eim_ByteImage(uncompressed));
  add(new eim_UVByteImage(makeImage<eim_UVByteImage>(
      kWidth, PixelsOf<eim_UVByteImage>(kWidth * kHeight))));
  for (const eim_ImageType type :
       {eim_FLOAT_IMAGE, eim_COMPLEX_IMAGE, eim_ABS_PHASE_IMAGE,
        eim_RGB_BYTE_IMAGE, eim_SEGM_LC_BYTE_IMAGE, eim_INT_IMAGE,
        eim_SHORT_IMAGE}) {
    // Created by type and then filled by assignment, so each class holds the byte image in its own
    // kind of pixels.
    images.emplace_back();
    *images.back().create(type) = bytes;
  }
  auto* const pair = new eim_StereoImage;
  pair->left() = bytes;
  pair->right() = uncompressed;
  add(pair);

  std::vector<StoredImage> stored;
  for (const eim_ImagePtr& image : images) {
    // Each image is stored twice, and the form is kept with the data because reading needs to be
    // told which one it is.
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      stored.push_back(
          {image->classId().name, ioType, written(*image, ioType)});
    }
  }
  return stored;
}

std::string errorOfLoading(const std::string& dataA, esm_IOType ioTypeA) {
  // The end of a block of its own, where the sanitizers watch.
  const std::vector<char> block(dataA.begin(), dataA.end());
  // The class to create comes from the data, and the image is gone with the temporary pointer. An
  // empty string means that loading succeeded.
  return errorOf([&] {
    esm_InMemStream in(block.data(), static_cast<int64>(block.size()), ioTypeA);
    eim_ImagePtr().load(in);
  });
}

// The whole data has to load, and each shorter beginning has to fail. This is why text needs
// numbers of one digit: a final 12 cut to 1 would still be a complete image.
TEST(StoredImagesTest, AreReadWholeOrNotAtAll) {
  for (const StoredImage& image : storedImages()) {
    EXPECT_EQ(errorOfLoading(image.data, image.ioType), "") << image.name;
    // Spaces and line ends after the last number are not needed, so text without them would load
    // and must not count as cut.
    const size_t end = image.ioType == esm_IO_TEXT
                           ? image.data.find_last_not_of(" \n") + 1
                           : image.data.size();
    for (size_t length = 1; length < end; ++length) {
      EXPECT_NE(errorOfLoading(image.data.substr(0, length), image.ioType), "")
          << image.name << " of type " << image.ioType << " cut to " << length;
    }
  }
}

// Replaces each number of a width or height in turn, in text by its label and
// in binary data by its value.
template <typename Number>
void forEachSize(const StoredImage& imageA, Number sizeA,
                 const std::function<void(const std::string&)>& callA) {
  for (const int32 side : {kWidth, kHeight}) {
    // Holds the bytes of the number as they are in memory, for the search in binary data. Text
    // replaces both strings below, turning "width = 5" into "width = -1", for example.
    std::string old(sizeof(Number), '\0');
    std::string changed = old;
    const Number number = static_cast<Number>(side);
    std::memcpy(&old[0], &number, sizeof(Number));
    std::memcpy(&changed[0], &sizeA, sizeof(Number));
    if (imageA.ioType == esm_IO_TEXT) {
      const std::string label = side == kWidth ? "width = " : "height = ";
      old = label + std::to_string(side) + "\n";
      changed = label + std::to_string(sizeA) + "\n";
    }
    // Each round changes one place in a fresh copy, so an error can be traced to a single size; in
    // a pair the sides of both halves get their turn. Going on at start + 1 also finds matches
    // that overlap.
    for (size_t start = imageA.data.find(old); start != std::string::npos;
         start = imageA.data.find(old, start + 1)) {
      std::string data = imageA.data;
      callA(data.replace(start, old.size(), changed));
    }
  }
}

template <typename Number>
void expectErrors() {
  for (const StoredImage& image : storedImages()) {
    // Negative sizes and the largest one the type can hold, each of which asks for something that
    // the few stored pixels cannot provide.
    for (const Number size : {Number{-1}, std::numeric_limits<Number>::max(),
                              std::numeric_limits<Number>::min()}) {
      forEachSize(image, size, [&](const std::string& dataA) {
        EXPECT_NE(errorOfLoading(dataA, image.ioType), "")
            << image.name << " of type " << image.ioType << " with " << size;
      });
    }
    // Empty images are fine, and what follows them is none of their business.
    forEachSize(image, Number{0}, [&](const std::string& dataA) {
      // The result is dropped on purpose, since with a side of 0 both success and an error are
      // allowed. The call just has to come back.
      errorOfLoading(dataA, image.ioType);
    });
  }
}

TEST(StoredImagesTest, RefuseSizesThatTheirDataCannotFill) {
  // In text both types search for the same labels and differ in the limits they put in. In binary
  // data the width of the type also decides how many bytes are matched and replaced.
  expectErrors<int32>();
  expectErrors<int16>();  // Of compressed images.
}

// 0 x 2000000000 makes 0 pixels, so a check of the product alone would let it pass, although a
// loop over the rows would still run two billion times. Three empty rows show that a width of 0 as
// such is accepted.
TEST(StoredImagesTest, RefuseCountlessRowsWithoutPixels) {
  const std::string start = "eim_IntImage 1.00 width = 0\nheight = ";
  EXPECT_EQ(errorOfLoading(start + "3\n\n\n\n", esm_IO_TEXT), "");
  EXPECT_THAT(errorOfLoading(start + "2000000000\n", esm_IO_TEXT),
              testing::HasSubstr("cannot hold 0 x 2000000000 pixels"));
}

}  // namespace

FACE_NAMESPACE_END
