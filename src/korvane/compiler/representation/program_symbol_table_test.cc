#include "korvane/compiler/representation/program_symbol_table.h"

#include "gtest/gtest.h"

namespace korvane {
namespace {

SymbolInfo ExternalSymbol(const char* name, int64_t value,
                          bool store_in_buffer = false) {
  SymbolInfo symbol;
  symbol.name = name;
  symbol.value = value;
  symbol.store_in_buffer = store_in_buffer;
  return symbol;
}

TEST(ProgramSymbolTableTest, RepeatedDefinitionsMustAgree) {
  ProgramSymbolTable table;
  table.AddSymbol(ExternalSymbol("__a", 7, true));
  table.SetSymbolBuffer("__a", "__parameters", 3);
  table.AddSymbol(ExternalSymbol("__a", 7, true));
  EXPECT_EQ(table.GetSymbol("__a").buffer_index, 3);
  EXPECT_DEATH(table.AddSymbol(ExternalSymbol("__a", 8, true)),
               "Conflicting symbol value for __a");
  EXPECT_DEATH(table.AddLabel("__a", 7), "Conflicting symbol kind for __a");
}

TEST(ProgramSymbolTableTest, LateBoundSymbolsHaveNoValueYet) {
  ProgramSymbolTable table;
  table.AddSymbol(ExternalSymbol("__late", 7, true));
  EXPECT_TRUE(table.IsLateBoundSymbol("__late"));
  EXPECT_DEATH(table.GetSymbolValue("__late"),
               "Cannot look up late bound symbol: __late");
  EXPECT_DEATH(table.GetSymbolValue("__other"), "Unknown symbol: __other");
}

TEST(ProgramSymbolTableTest, PartitionsMatchByTheLongestPrefix) {
  ProgramSymbolTable table;
  table.SetPartition("buf", {2, 1});
  table.SetPartition("buf_", {4, 1});
  table.SetPartition("bux", {8, 1});
  EXPECT_EQ(table.GetPartition("buf_a").parameters.partitions(), 4);
  EXPECT_EQ(table.GetPartition("buffer").parameters.partitions(), 2);
  EXPECT_EQ(table.GetPartition("bu").parameters.partitions(), 1);
}

TEST(ProgramSymbolTableTest, PrintsWhatTheReaderNeeds) {
  ProgramSymbolTable table;
  table.AddLabel("again", 2);
  table.AddBufferSymbol("__in", 0);
  table.AddSymbol(ExternalSymbol("__limit", -4));
  table.AddSymbol(ExternalSymbol("__late", 0, true));
  table.SetExternalType("__in", common::software::DATA_TYPE_FLOAT16);
  table.SetPartition("__in", {4, 2});
  table.SetPartitionMinimumSize("__in", 64);
  EXPECT_EQ(table.ToString(),
            ".set __late=0 null[-1]\n"
            ".set __limit=-4\n"
            ".external_type __in FLOAT 16\n"
            ".partition __in /4,2\n"
            ".partition_minimum_size __in 64\n");
}

TEST(ProgramSymbolTableTest, MergingTakesExternalSymbolsOnly) {
  ProgramSymbolTable into, from;
  from.AddLabel("again", 2);
  from.AddSymbol(ExternalSymbol("__limit", 4));
  from.SetExternalType("__limit", common::software::DATA_TYPE_INT32);
  into.Merge(from);
  EXPECT_FALSE(into.HasSymbol("again"));
  EXPECT_EQ(into.GetSymbolValue("__limit"), 4);
  EXPECT_EQ(into.GetExternalType("__limit"), common::software::DATA_TYPE_INT32);
}

}  // namespace
}  // namespace korvane
