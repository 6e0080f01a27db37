/*
 * Compares one result of each naming function with its full text. Because the names are stored in
 * applications, a difference here means that existing names changed, not just that the text looks
 * different.
 */
#include "korvane/interfaces/software/symbol_name.h"

#include "gtest/gtest.h"

namespace common::software {
namespace {

TEST(SymbolNameTest, JoinsPartsWithDots) {
  EXPECT_EQ(MakeLoopBoundSymbolName("k", LoopBound::kEnd, 0), "__k.end.0");
  EXPECT_EQ(MakeInputSymbolName("k", "a", "left"), "__k.a.input.left");
  EXPECT_EQ(MakeOutputSymbolName("k", "a", "top"), "__k.a.output.top");
  EXPECT_EQ(MakePaddingSymbolName("k", "a", "top"), "__k.a.padding.top");
  EXPECT_EQ(MakeLineBufferSymbolName("k", "a", "lb_span"), "__k.a.lb_span");
  EXPECT_EQ(MakeUpdateBoundSymbolName("k", "a", "top"),
            "__k.a.update_bound.top");
}

}  // namespace
}  // namespace common::software
