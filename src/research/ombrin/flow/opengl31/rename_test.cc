/*
 * Renames with a running number, which shows both the order in which names are visited and which
 * parts of a reference change. The second test uses one code object for three kinds of failure and
 * clears the cause of each before it sets up the next.
 */
#include "research/ombrin/flow/opengl31/rename.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;
using testing::Field;
using testing::Pair;

// Appends 5, 6, 7 ...
util::Status RenameFrom5(GeneratedCode* code) {
  // Captured by reference, so the count goes on from parameters to objects.
  int number = 5;
  return Rename(
      [&number](const std::string& name) {
        return name + std::to_string(number++);
      },
      code);
}

TEST(RenameTest, ParametersComeBeforeObjects) {
  GeneratedCode code;
  code.parameters = {{"clip", 1.0f}, {"offsets", std::vector<int2>{{1, 2}}}};
  code.objects = {{"weights", Object()}};
  // The name "clip" also stands inside two indices, where it must stay as it is; only "$clip$"
  // refers to the parameter.
  code.source_code = "a[$clip$] = $weights[i, clip]$ * $offsets[clip].x$;";
  ASSERT_TRUE(RenameFrom5(&code).ok());
  EXPECT_THAT(code.parameters, ElementsAre(Field(&Variable::name, "clip5"),
                                           Field(&Variable::name, "offsets6")));
  EXPECT_THAT(code.objects, ElementsAre(Pair("weights7", testing::_)));
  EXPECT_EQ(code.source_code,
            "a[$clip5$] = $weights7[i, clip]$ * $offsets6[clip].x$;");
}

TEST(RenameTest, RefusesNamesThatAreNotClear) {
  GeneratedCode code;
  code.parameters = {{"clip", 1.0f}, {"clip", 2.0f}};
  EXPECT_EQ(RenameFrom5(&code).message(), "Parameter name already exists");
  code.parameters.clear();
  code.objects = {{"alpha", Object()}, {"alpha", Object()}};
  EXPECT_EQ(RenameFrom5(&code).message(), "Object name already exists");
  code.objects.clear();
  // No parameter or object is left, so the name is missing from the table and the rewriting itself
  // fails.
  code.source_code = "$other$";
  EXPECT_EQ(RenameFrom5(&code).message(),
            "Didn't find inline rewrite for '$other$'");
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
