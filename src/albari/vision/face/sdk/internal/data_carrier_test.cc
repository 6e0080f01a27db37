#include "albari/vision/face/sdk/internal/data_carrier.h"

#include "albari/vision/face/sdk/internal/scripted_face_library.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace albari_vision_face_sdk {
namespace {

using testing::ElementsAre;

TEST(DataCarrierTest, TurnsColoursIntoLumaAndChroma) {
  // White, red, blue and black, with a fourth byte that does not count.
  const uint8_t pixels[] = {255, 255, 255, 9, 255, 0, 0, 9, 0,  // Next row.
                            0,   0,   255, 9, 0,   0, 0, 9};
  ScriptedCarrier carrier;
  carrier.PutImage(pixels, 2, 2, /*channels=*/4, /*stride=*/9);
  EXPECT_THAT(carrier.luma, ElementsAre(255, 76, 29, 0));
  EXPECT_THAT(carrier.chroma,
              ElementsAre(128, 128, 91, 255, 239, 102, 128, 128));
}

TEST(DataCarrierDeathTest, EndsTheProcessWhereImagesMakeNoSense) {
  ScriptedCarrier carrier;
  const uint8_t pixel[4] = {};
  EXPECT_DEATH(carrier.PutImage(pixel, 1, 1, /*channels=*/2, 2),
               "channels == 2 is not supported!");
  EXPECT_DEATH(carrier.PutImage(pixel, 32768, 32768, /*channels=*/3, 0),
               "Image is too large.");
}

}  // namespace
}  // namespace albari_vision_face_sdk
