#include "wireless/android/camera/common/embedded_file.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

const uint8_t kText[] = "text";
const EmbeddedFile kTable[] = {
    {"a.vert", kText, 4, {}}, {"aa.vert", kText, 4, {}}, {}};

TEST(FindEmbeddedFileTest, MatchesWholeNamesInTwoPieces) {
  EXPECT_EQ(FindEmbeddedFile(kTable, "aa", ".vert"), &kTable[1]);
  EXPECT_EQ(FindEmbeddedFile(kTable, "a.vert"), &kTable[0]);
  EXPECT_EQ(FindEmbeddedFile(kTable, "a.vert", ".vert"), nullptr);
  EXPECT_EQ(FindEmbeddedFile(kTable, "a", ".frag"), nullptr);
  EXPECT_EQ(FindEmbeddedFile(kTable, ""), nullptr);
}

TEST(FindEmbeddedFileTest, TextEndsBeforeTheZeroByte) {
  EXPECT_EQ(kTable[0].Text(), "text");
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
