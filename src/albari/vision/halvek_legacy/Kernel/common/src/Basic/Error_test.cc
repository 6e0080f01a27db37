/*
 * Checks that an error's text starts with its class, that long texts aren't cut, and that warnings
 * reach the current handler.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

#include <gtest/gtest.h>

FACE_NAMESPACE_BEGIN

namespace {

TEST(ErrorTest, TextBeginsWithTheKind) {
  try {
    throw esm_AccessError("void f( int32 aA ): %i is '%s'", 7, "odd");
  } catch (const ert_Error& error) {
    EXPECT_STREQ(error.className(), "esm_AccessError");
    EXPECT_STREQ(error.text(),
                 "esm_AccessError void f( int32 aA ): 7 is 'odd'");
  }
}

TEST(ErrorTest, KeepsLongTextsWhole) {
  const std::string text(5000, 'x');
  EXPECT_EQ(ert_Error("%s", text.c_str()).text(), "ert_Error " + text);
}

// Outside the test, because a handler is a plain function pointer and its lambda can't capture.
std::string lastWarning;

TEST(WarningTest, GoesToTheHandlerOfThisBuild) {
  ert_setWarningHandler([](const char* textA) { lastWarning = textA; });
  ert_warn("%s is empty", "array");
  EXPECT_EQ(lastWarning, "array is empty");
  ert_setWarningHandler(nullptr);
  // The handler stays null afterwards for later tests in the same process.
  ert_warn("nobody hears this");
  EXPECT_EQ(lastWarning, "array is empty");
}

}  // namespace

FACE_NAMESPACE_END
