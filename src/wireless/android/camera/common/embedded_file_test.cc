/*
 * Checks the lookup on a small handmade table, then on the table that the build makes from a
 * folder.
 */
#include "wireless/android/camera/common/embedded_file.h"

#include "gtest/gtest.h"
#include "wireless/android/camera/common/embedded_test_files.h"

namespace wireless_android_camera {
namespace common {
namespace {

// The literal brings its own zero byte, so the array has 5 bytes while the entries give 4 as the
// size.
const uint8_t kText[] = "text";
const EmbeddedFile kTable[] = {
    {"a.vert", kText, 4, {}}, {"aa.vert", kText, 4, {}}, {}};

TEST(FindEmbeddedFileTest, MatchesWholeNamesInTwoPieces) {
  EXPECT_EQ(FindEmbeddedFile(kTable, "aa", ".vert"), &kTable[1]);
  EXPECT_EQ(FindEmbeddedFile(kTable, "a.vert"), &kTable[0]);
  EXPECT_EQ(FindEmbeddedFile(kTable, "a.vert", ".vert"), nullptr);
  EXPECT_EQ(FindEmbeddedFile(kTable, "a", ".frag"), nullptr);
  // The last entry has a null name, not an empty one, so the loop ends before comparing it.
  EXPECT_EQ(FindEmbeddedFile(kTable, ""), nullptr);
}

TEST(FindEmbeddedFileTest, TextEndsBeforeTheZeroByte) {
  EXPECT_EQ(kTable[0].Text(), "text");
}

TEST(EmbeddedFilesTest, HoldWhatTheBuildFound) {
  const EmbeddedFile* const listed =
      FindEmbeddedFile(kEmbeddedTestFiles, "listed.txt");
  ASSERT_NE(listed, nullptr);
  // The length is explicit because a plain literal would end at the zero inside, after 17 of the
  // 31 characters.
  EXPECT_EQ(listed->Text(),
            absl::string_view("quote \" and zero \0 and newline\n", 31));
  EXPECT_EQ(listed->data[listed->size], 0);
  const EmbeddedFile* const found =
      FindEmbeddedFile(kEmbeddedTestFiles, "inner/found.txt");
  ASSERT_NE(found, nullptr);
  EXPECT_EQ(found->Text(), "found");
  EXPECT_EQ(kEmbeddedTestFiles[2].name, nullptr);
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
