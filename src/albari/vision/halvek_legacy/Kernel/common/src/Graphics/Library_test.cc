/*
 * Tests the bitmap as an object of the library: created by number, cloned, assigned, compared and
 * stored through its base class. The fixture holds a small bitmap object, and the static type
 * through which it is written decides whether an object header goes in front. The last test covers
 * the drawing target and its pointer.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Library.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/BitmapObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_graphics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Set up while globals are initialized, so that the classes are registered before a test asks for
// them.
testing::Environment* const library = startBeforeTests(&egr_initLib);

using testing::ElementsAre;
using testing::HasSubstr;

class GraphicsLibraryTest : public testing::Test {
 protected:
  GraphicsLibraryTest() {
    // Names the assignment of the bitmap base, which takes a plain bitmap.
    bitmapObj.egr_Bitmap::operator=(makeBitmap(egr_LONG_RGB, 2, {1, 2}));
  }

  egr_BitmapObj bitmapObj;
};

TEST_F(GraphicsLibraryTest, CreatesOnlyBitmapObjects) {
  ebs_ObjectPtr object;
  // The created object belongs to the caller, and adopt hands it to the pointer.
  object.adopt(egr_create(8202));
  EXPECT_EQ(object->classId().number, 8202u);
  // 8193 is a known class that egr_create does not make; 0x2FFF, or 12287, is not known at all.
  EXPECT_THAT(errorOf([] { egr_create(8193); }),
              HasSubstr("'egr_Bitmap' is disabled or not implemented"));
  EXPECT_THAT(errorOf([] { egr_create(0x2FFF); }),
              HasSubstr("'12287' class is not registred"));
}

TEST_F(GraphicsLibraryTest, KeepsBitmapObjectsInObjectFiles) {
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Seen as ebs_Object, it is written with its class name in front, which ObjectRef needs to
    // create the right object when reading.
    const ebs_Object& object = bitmapObj;
    const ebs_ObjectPtr clone = object.clone();
    ebs_ObjectRef ref;
    readFrom(written(object, ioType), ref, ioType);
    EXPECT_TRUE(*ref.object() == object) << ioType;
    EXPECT_TRUE(*clone == object);
  }
  EXPECT_EQ(written<ebs_Object>(bitmapObj).substr(0, 25),
            "egr_BitmapObj egr_Bitmap ");
}

TEST_F(GraphicsLibraryTest, WritesImageFilesWithoutAnObjectHeader) {
  // Seen as egr_Bitmap, the same object gives a plain image file that begins with the magic number
  // of the format.
  const egr_Bitmap& bitmap = bitmapObj;
  const std::string data = written(bitmap, esm_IO_PPM);
  EXPECT_EQ(data.substr(0, 2), "P6");
  egr_BitmapObj copy;
  readFrom<egr_Bitmap>(data, copy, esm_IO_PPM);
  EXPECT_TRUE(copy == bitmapObj);
}

TEST_F(GraphicsLibraryTest, WritesEmptyBitmapsAfterFree) {
  // Freeing through the base class has to empty the bitmap as well, leaving a size of 0 by 0.
  static_cast<ebs_Object&>(bitmapObj).free();
  EXPECT_EQ(written<egr_Bitmap>(bitmapObj, esm_IO_PPM), "P6\n#\n0 0\n255\n");
}

TEST_F(GraphicsLibraryTest, AssignsOnlyBitmapObjects) {
  ebs_Object& object = bitmapObj;
  EXPECT_THAT(errorOf([&] { object = ebs_Object(); }),
              HasSubstr("cannot convert class 'ebs_Object&' into "
                        "'egr_BitmapObj&'"));
  // Assignment through the base class reaches the bitmap object and replaces its pixels with none.
  object = egr_BitmapObj();
  EXPECT_EQ(bitmapObj.width(), 0);
  // Comparing with another class gives false, whereas assigning from it raises.
  EXPECT_FALSE(bitmapObj == ebs_Object());
}

TEST_F(GraphicsLibraryTest, PaintersUseAPenOfTheirOwn) {
  egr_Bitmap surface = makeBitmap(egr_LONG_RGB, 3, {0, 0, 0});
  const TestGraphics graphics(surface);
  // The pen is a clone that draws on the same surface. Its red leaves the color of the original
  // alone, so the original still paints its pixel white.
  egr_GraphicsPtr pen(graphics);
  pen->setColor(255, 0, 0);
  pen->drawPoint(0, 0, 1);
  graphics.drawPoint(2, 0, 1);
  EXPECT_THAT(pixelsOf(surface), ElementsAre(0xFF0000, 0, 0xFFFFFF));

  // An empty object pointer clears the pen without an error.
  pen = ebs_ObjectPtr();
  EXPECT_FALSE(pen);
  ebs_ObjectPtr object;
  object.adopt(new egr_BitmapObj);
  EXPECT_THAT(errorOf([&] { pen = object; }),
              HasSubstr("cannot convert class 'egr_BitmapObj*' to "
                        "'egr_Graphics*'"));
}

}  // namespace

FACE_NAMESPACE_END
