/*
 * Goes through the catalogue's table of image classes and checks that what can be created can also
 * be cloned, written and read back, and that the rest raises. Images get a size and zeros first,
 * so that what is written is defined. The joined names then pin down which classes can be created
 * and in which order they are numbered.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Catalogue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/StereoImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Pixels have no value before.
void fillWithZeros(eim_Image& imageA) {
  // The function is called with the image as its own class if that is listed, and nothing happens
  // otherwise. So the three visits can stand in a row, and an image passes through those that do
  // not concern it.
  eim_visit<eim_AbsPhaseImage, eim_ByteImage, eim_ComplexImage, eim_FloatImage,
            eim_IntImage, eim_RGBByteImage, eim_ShortImage, eim_UVByteImage>(
      imageA, [](auto& image) { image.fill({}); });
  // This class and the stereo one are made of other images, so each part is filled by a further
  // call.
  eim_visit<eim_SegmLCByteImage>(imageA, [](auto& image) {
    fillWithZeros(image.yImage());
    fillWithZeros(image.uvImage());
  });
  eim_visit<eim_StereoImage>(imageA, [](auto& image) {
    fillWithZeros(image.left());
    fillWithZeros(image.right());
  });
}

TEST(ImageLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  std::string created;
  for (int32 i = 0; i < ebs_classTable("eim").size; ++i) {
    // Numbers start at 0x4000, which is 16384, and follow the table: entry 12 is 16396, the number
    // of eim_Image used below.
    const uint32 number = 0x4000 + i;
    ebs_ObjectPtr ptr;
    // The pointer takes the new object over, which is why one reference is counted below. If
    // creation raises, it stays empty.
    const std::string error = errorOf([&] { ptr.adopt(eim_create(number)); });
    if (!ptr) {
      EXPECT_THAT(error, HasSubstr("is disabled or not implemented"));
      continue;
    }
    created += ptr->classId().name + std::string(" ");
    EXPECT_EQ(ptr->classId().number, number);
    EXPECT_EQ(ptr->refCount, 1);
    EXPECT_EQ(ptr->clone()->classId().number, number);
    // Null for objects that are no images and so have no pixels to fill.
    if (auto* const image = ebs_cast<eim_Image>(*ptr)) {
      image->size(4, 2);
      fillWithZeros(*image);
    }
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      // Pyramids refuse to be written in either form, so there is nothing to read back.
      if (ptr->classId().name == std::string("eim_PyramidalImage")) {
        EXPECT_THAT(errorOf([&] { written(*ptr, ioType); }),
                    HasSubstr("ert_NotImplementedError"));
        continue;
      }
      // Through a reference, which finds the class in the data.
      ebs_ObjectRef ref;
      readFrom(written(*ptr, ioType), ref, ioType);
      // Compares what both objects write, which works for classes of any kind.
      EXPECT_EQ(written(*ref.object(), ioType), written(*ptr, ioType));
    }
  }
  // The order is that of the numbers, not of the list in eim_create(), so the last two stand
  // behind the others.
  EXPECT_EQ(created,
            "eim_AbsPhaseImage eim_ByteImage eim_Camera eim_ComplexImage "
            "eim_FloatImage eim_HistEqualization eim_ImageInfo eim_IntImage "
            "eim_PyramidalImage eim_RGBByteImage eim_SegmLCByteImage "
            "eim_ShortImage eim_StereoImage eim_ToneDownBckSpp eim_UVByteImage "
            "eim_BoundaryExtractor eim_Sep2DConvolution ");
}

TEST(ImageLibraryTest, SaysWhatItCannotCreate) {
  // 16396 is in the table but cannot be created, so the error knows its name. 0x4FFF is 20479 and
  // has no class, so only the number can be told.
  EXPECT_EQ(errorOf([] { eim_create(16396); }),
            "ert_Error ebs_Object* eim_create( uint32 classIdA ): creation of "
            "class 'eim_Image' is disabled or not implemented");
  EXPECT_EQ(errorOf([] { eim_create(0x4FFF); }),
            "ert_Error ebs_Object* eim_create( uint32 classIdA ): cannot "
            "create class of type number '20479' class is not registred");
}

}  // namespace

FACE_NAMESPACE_END
