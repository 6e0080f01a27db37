#include "korvane/compiler/representation/program_properties.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;

TEST(ProgramPropertiesTest, IntegersAndStringsOfOneNameAreApart) {
  ProgramProperties properties;
  properties.SetIntegerProperty("__a", -3);
  properties.SetStringProperty("__a", {"x\"y", ""});
  properties.SetStringProperty("__b", {});
  EXPECT_EQ(properties.ToString(),
            ".property __a=-3\n"
            ".property __a=\"x\\\"y\",\"\"\n"
            ".property __b=\"\"\n");
  properties.RemoveIntegerProperty("__a");
  EXPECT_FALSE(properties.HasIntegerProperty("__a"));
  EXPECT_TRUE(properties.HasStringProperty("__a"));
}

TEST(ProgramPropertiesTest, MergingJoinsListsAndComparesIntegers) {
  ProgramProperties into, from;
  into.SetStringProperty("__list", {"a"});
  into.SetIntegerProperty("__same", 1);
  from.SetStringProperty("__list", {"a", "b"});
  from.SetIntegerProperty("__same", 1);
  from.SetIntegerProperty("__new", 2);
  into.Merge(from);
  EXPECT_THAT(into.GetStringProperty("__list"), ElementsAre("a", "a", "b"));
  EXPECT_EQ(into.GetIntegerProperty("__new"), 2);

  from.SetIntegerProperty("__same", 5);
  EXPECT_DEATH(into.Merge(from), "__same");
}

}  // namespace
}  // namespace korvane
