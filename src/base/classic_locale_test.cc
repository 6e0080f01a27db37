/*
 * Checks that ClassicLocale wins over a comma language and that the comma returns after its scope.
 */
#include "base/classic_locale.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include "base/comma_locale.h"
#include "gtest/gtest.h"

namespace base {
namespace {

std::string Half() {
  char text[8];
  snprintf(text, sizeof(text), "%g", 0.5);
  return text;
}

TEST(ClassicLocaleTest, HasADecimalPointInAnyLanguage) {
  const CommaLocale language;
  // Without a working comma language the checks below would prove nothing.
  ASSERT_EQ(Half(), "0,5");
  {
    const ClassicLocale classic;
    EXPECT_EQ(Half(), "0.5");
    EXPECT_EQ(atof("0.5"), 0.5);
  }
  EXPECT_EQ(Half(), "0,5");
}

}  // namespace
}  // namespace base
