/*
 * Checks how the inputs listed for an output change when a buffer is renamed, removed or bypassed,
 * and that telling the same dependency twice ends the process. The expected lists also fix the
 * order of the inputs.
 */
#include "korvane/compiler/representation/buffer_dependencies.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;
using ::testing::Pair;

TEST(BufferDependenciesTest, BypassedBuffersHandOnTheirInputs) {
  BufferDependencies dependencies({{"b", {"x", "y"}}, {"c", {"b", "x"}}});
  dependencies.BypassBuffer("b");
  EXPECT_THAT(dependencies.map(),
              ElementsAre(Pair("c", ElementsAre("x", "y"))));
  // x has no entry of its own, so nothing takes its place in c.
  dependencies.BypassBuffer("x");
  EXPECT_THAT(dependencies.map(), ElementsAre(Pair("c", ElementsAre("y"))));
}

TEST(BufferDependenciesTest, OutputsMayOutliveTheirReadersInTheStage) {
  BufferDependencies dependencies({{"b", {"x"}}, {"c", {"b"}}});
  // Unlike a bypass, this keeps the entry of b as an output.
  dependencies.RemoveInput("b");
  EXPECT_THAT(dependencies.map(), ElementsAre(Pair("b", ElementsAre("x")),
                                              Pair("c", ElementsAre("x"))));
}

TEST(BufferDependenciesTest, InputsChangeTheirNames) {
  BufferDependencies dependencies({{"a", {"x", "y"}}, {"b", {"y"}}});
  dependencies.RenameInput("x", "z");
  EXPECT_THAT(dependencies.map(), ElementsAre(Pair("a", ElementsAre("y", "z")),
                                              Pair("b", ElementsAre("y"))));
}

TEST(BufferDependenciesTest, NothingIsToldTwice) {
  BufferDependencies dependencies;
  dependencies.AddDependency("x", "a");
  EXPECT_TRUE(dependencies.HasDependencies("a"));
  EXPECT_DEATH(dependencies.AddDependency("x", "a"), "a depends on x");
  // Added to itself, the map meets an output that it already has.
  EXPECT_DEATH(dependencies.AddDependencies(dependencies),
               "Second dependencies of a");
}

}  // namespace
}  // namespace korvane
