// What images can do without pixels, and what pointers to them do.

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <functional>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// Compares whole messages, the class of the error included, so any change of wording shows up
// here.
TEST(ImageTest, NamesTheClassThatLacksAnOperation) {
  eim_ComplexImage image;
  const eim_FloatImage other;
  const struct {
    std::function<void()> call;
    const char* error;
  } cases[] = {
      {[&] { image.mirrorX(); },
       "ert_NotImplementedError mirrorX() not implemented for "
       "'eim_ComplexImage'"},
      {[&] { image.warp(other, ets_Float2DAlt(), 1, 1); },
       "ert_NotImplementedError eim_Image::warp( const eim_Image&, const "
       "ets_Float2Alt&, int32, int32 ) not implemented for eim_ComplexImage"},
      {[&] { image.rotate(other, 1, 0, 0); },
       "ert_NotImplementedError rotate( const eim_Image&, float, int32, int32 "
       ") not implemented for 'eim_ComplexImage'"},
      // These two blame the other image.
      {[&] { image.rescale(other, 8, 8); },
       "ert_Error rescale( const eim_Image&, int32, int32 ) not implementd for "
       "'eim_FloatImage'"},
      {[&] { image.rescale(other, other.rect(), 8, 8); },
       "ert_Error rescale( const eim_Image&, const ets_IntRect&, int32, int32 "
       ") not implementd for 'eim_FloatImage'"},
  };
  for (const auto& c : cases) EXPECT_EQ(errorOf(c.call), c.error);
}

TEST(ImageTest, AssignsAndEqualsOnlyImages) {
  eim_IntImage image;
  // Through the base reference, assignment and comparison go to the virtual operators that take
  // any object.
  ebs_Object& object = image;
  EXPECT_THAT(errorOf([&] { object = ets_FloatVec(); }),
              EndsWith("cannot convert class 'ets_FloatVec&' into "
                       "'eim_Image&'"));
  // The float image is converted on the way in: 2.5 loses its fraction and becomes 2.
  object = makeImage<eim_FloatImage>(1, {2.5f});
  EXPECT_EQ(pixelsOf(image), PixelsOf<eim_IntImage>{2});
  // The pixel is 2 on both sides, but images of different classes are not equal.
  EXPECT_FALSE(object == makeImage<eim_FloatImage>(1, {2}));
  EXPECT_TRUE(object == makeImage<eim_IntImage>(1, {2}));
}

TEST(ImageTest, IsEmptyAfterFree) {
  auto image = makeImage<eim_IntImage>(2, {1, 2});
  // Set beforehand to show that free() gives up the pixels but keeps this setting.
  image.exactSize(true);
  EXPECT_TRUE(image.ownData());
  image.free();
  // None of the three is negative, so a sum of 0 means that each of them is 0.
  EXPECT_EQ(image.width() + image.height() + image.pixelCount(), 0);
  EXPECT_EQ(image.allocatedSize(), 0);
  EXPECT_FALSE(image.ownData());
  EXPECT_TRUE(image.exactSize());
}

TEST(ImageTest, RefusesSizesThatNoMemoryCanHold) {
  eim_FloatImage image;
  // 65536 x 65536 is 2^32, which would wrap to 0 in 32 bits and pass for an empty image if the
  // product were not checked.
  EXPECT_THAT(errorOf([&] { image.size(65536, 65536); }),
              HasSubstr("no room for 65536 x 65536 pixels"));
  EXPECT_THAT(errorOf([&] { image.size(-1, 1); }), HasSubstr("-1 x 1"));
  EXPECT_EQ(image.pixelCount(), 0);
}

// Sanitizers end the program instead.
#ifndef __SANITIZE_ADDRESS__
TEST(ImageTest, RaisesWhenMemoryRunsOut) {
  rlimit limit;
  getrlimit(RLIMIT_AS, &limit);
  // Allows 1 GiB of address space, while 40000 x 40000 floats of 4 bytes need 6.4 GB. Their count,
  // 1.6 billion, still fits into an int32, so the allocation fails and not the check of the size.
  // The hard limit stays, or the old soft limit could not be set again.
  const rlimit tight = {1 << 30, limit.rlim_max};
  // Has a pixel before the limit drops, to show that a failed size() leaves the image empty and
  // not as it was.
  auto image = makeImage<eim_FloatImage>(1, {1});
  setrlimit(RLIMIT_AS, &tight);
  const std::string error = errorOf([&] { image.size(40000, 40000); });
  // The limit is restored before anything is checked, as the checks may need memory themselves.
  setrlimit(RLIMIT_AS, &limit);
  EXPECT_THAT(error, EndsWith("no memory for 40000 x 40000 pixels"));
  EXPECT_EQ(image.width() + image.pixelCount(), 0);
}
#endif

TEST(ImagePtrTest, CreatesImagesByType) {
  eim_ImagePtr image;
  // Above 256 the types are combined: 257 is a pyramid of bytes, 513 to 521 are stereo pairs, and
  // 769 is 512 | 256 | 1, a pair of pyramids.
  for (const int32 type :
       {1, 2, 3, 4, 6, 9, 10, 11, 257, 513, 518, 520, 521, 769}) {
    image.create(static_cast<eim_ImageType>(type));
    EXPECT_EQ(image->type(), type);
    // The pointer is the sole holder of what it has just created.
    EXPECT_EQ(image->refCount, 1);
  }
  // Remembered to show that a create() that raises leaves the pointer with the image it had.
  const eim_Image* const last = image.objectPtr;
  EXPECT_THAT(errorOf([&] { image.create(eim_UV_BYTE_IMAGE); }),
              EndsWith("unhandled type 'UVByteImage'"));
  // 1025 is 1024 | 1. Like the chroma type it has a name but nothing to make it with, so the error
  // can tell the name.
  EXPECT_THAT(errorOf([&] { image.create(static_cast<eim_ImageType>(1025)); }),
              EndsWith("unhandled type 'ByteImageSequence'"));
  EXPECT_EQ(image.objectPtr, last);
}

TEST(ImagePtrTest, HoldsAndLoadsOnlyImages) {
  eim_ImagePtr image;
  image.create(eim_IntImage::staticClassId());
  EXPECT_EQ(image->type(), eim_INT_IMAGE);
  EXPECT_THAT(errorOf([&] { image.create(ets_FloatVec::staticClassId()); }),
              HasSubstr("'ets_FloatVec' that is not derived from eim_Image"));

  // An ebs_ObjectPtr may hold any object, so whether it is an image shows only when the program
  // runs.
  const ebs_ObjectPtr vec = ets_FloatVec().clone();
  EXPECT_THAT(errorOf([&] { image = vec; }),
              HasSubstr("references wrong object 'ets_FloatVec'"));
  const ebs_ObjectPtr other = makeImage<eim_IntImage>(1, {3}).clone();
  image = other;
  // Two references mean that the pointers share one object and nothing was copied.
  EXPECT_EQ(other->refCount, 2);
  // An empty pointer is no error; it makes the image pointer empty too.
  image = ebs_ObjectPtr();
  EXPECT_FALSE(image);

  const auto load = [&](const std::string& dataA) {
    esm_InMemStream in(dataA.data(), dataA.size(), esm_IO_TEXT);
    image.load(in);
  };
  // The pointer is empty at this point, so load() has to find the class in the data and create the
  // image itself.
  load(written(*other));
  EXPECT_TRUE(*image == *other);
  // The first names a class that exists but is no image, the second a class that does not exist.
  // Both end in the same error.
  for (const std::string& data :
       {written(*vec), std::string("eim_Nothing 1")}) {
    EXPECT_THAT(errorOf([&] { load(data); }),
                EndsWith("unsupported file format"));
  }
}

}  // namespace

FACE_NAMESPACE_END
