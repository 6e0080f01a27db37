/*
 * Checks that text with markup in it cannot end the pre element early.
 */
#include "korvane/compiler/representation/hover_highlight_page.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane {
namespace {

using ::testing::HasSubstr;

TEST(HoverHighlightPageTest, ShowsTheTextAsItIs) {
  const std::string page =
      MakeHoverHighlightPage("add&not&shl t1 <- t0;\n</pre><script>");
  // Of the two ampersands only the one before "not" is escaped, and the arrow stays.
  EXPECT_THAT(page, HasSubstr("<pre id=\"hover_highlight\">\n"
                              "add&amp;not&shl t1 <- t0;\n"
                              "&lt;/pre>&lt;script>\n</pre>"));
}

}  // namespace
}  // namespace korvane
