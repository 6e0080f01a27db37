/*
 * Registers two initialisers at load and checks that they run on request, once and in order of
 * need, then covers late, duplicate and unknown names. The functions leave their digits in a
 * shared string, which shows both order and count.
 */
#include "base/zenvoinit.h"

#include <new>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::ElementsAre;

std::string* steps = new std::string;

void First() { *steps += "1"; }
void Second() {
  // Requiring the second alone therefore gives "12".
  REQUIRE_MODULE_INITIALIZED(first);
  *steps += "2";
}
REGISTER_MODULE_INITIALIZER(first, &First);
REGISTER_MODULE_INITIALIZER(second, &Second);

// One process serves both halves, in this order.
TEST(ZenvoInitializerTest, RunsOnceWhenRequired) {
  EXPECT_THAT(ZenvoInitializer::Names("module"),
              ElementsAre("first", "second"));
  EXPECT_FALSE(ZenvoInitializer::HasAnyRun("module"));
  EXPECT_EQ(*steps, "");

  REQUIRE_MODULE_INITIALIZED(second);
  // Has run already as part of the second, so no further digit is added.
  REQUIRE_MODULE_INITIALIZED(first);
  EXPECT_EQ(*steps, "12");
  EXPECT_TRUE(ZenvoInitializer::HasAnyRun("module"));
}

TEST(ZenvoInitializerTest, LateOnesAreReportedAndTaken) {
  // A type of its own leaves "module" unmarked. Static, as the registry keeps a pointer to the
  // object.
  static ZenvoInitializer early("late test", "early", [] {});
  ZenvoInitializer::Require("late test", "early");
  base::LogCapture log;
  static bool ran = false;
  static ZenvoInitializer late("late test", "late", [] { ran = true; });
  EXPECT_THAT(log.Errors(),
              ElementsAre("Registering initializer 'late' too late: some "
                          "initializers of type 'late test' have executed"));
  ZenvoInitializer::Require("late test", "late");
  EXPECT_TRUE(ran);
}

TEST(ZenvoInitializerDeathTest, NamesAreUnique) {
  // This style starts the test program anew for the child process, so the child registers its
  // static initialisers itself.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_DEATH(
      ZenvoInitializer("module", "first", [] {}),
      "Check failed: idata->initializer_obj == init \\(0x[0-9a-f]+ "
      "vs. 0x[0-9a-f]+\\) There is more than one initializer with name "
      "'first'\n");
  // Both constructions use one address, so the check for another object passes and the one for
  // repeated construction fails.
  alignas(ZenvoInitializer) static char place[sizeof(ZenvoInitializer)];
  const auto construct = [] {
    new (place) ZenvoInitializer("module", "third", [] {});
  };
  EXPECT_DEATH(
      {
        construct();
        construct();
      },
      "Check failed: !idata->initializer_obj_constructed : Multiple "
      "occurrences "
      "of initializer 'third'\n");
  EXPECT_DEATH(REQUIRE_MODULE_INITIALIZED(nowhere),
               "No initializer 'nowhere' of type 'module'");
}

}  // namespace
