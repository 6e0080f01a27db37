#include "korvane/compiler/analysis/resource_report.h"

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

TEST(ResourceReportTest, WritesPropertiesInOrderAndWhole) {
  PropertyList list;
  EXPECT_EQ(PropertiesToCsv(list), "\n\n");
  EXPECT_EQ(PropertiesToString(list), "");
  AddProperty(&list, "cycles", 120);
  AddProperty(&list, "a", -1234567890123456789);
  EXPECT_EQ(PropertiesToCsv(list), "cycles,a\n120,-1234567890123456789\n");
  EXPECT_EQ(PropertiesToString(list), "cycles:120, a:-1234567890123456789");
}

TEST(ResourceReportTest, IndentsInstructionsByTheirLevel) {
  const auto program = ReadCode("add t0 <- t1, 1;");
  const Instruction* const add = program->FirstInstruction();
  EXPECT_EQ(ProfileListingToString({{0, 12, add}, {2, 7, add}}),
            "  12" + add->ToString() + "\n   7    " + add->ToString() + "\n");
}

}  // namespace
}  // namespace korvane::translation
