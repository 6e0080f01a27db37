// Looks at the finished library from outside; links nothing of it.

#include <cstdio>
#include <sstream>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

// The type, the name and the version of each, as nm writes them.
std::vector<std::string> DefinedSymbols() {
  std::vector<std::string> symbols;
  FILE* const nm = popen(QUILL_NM " -D --defined-only " QUILL_LIBRARY, "r");
  char line[1024];
  while (fgets(line, sizeof(line), nm) != nullptr) {
    std::string address, type, name;
    std::istringstream(line) >> address >> type >> name;
    // Some nm list the name of the version, too.
    if (type != "A") symbols.push_back(type + " " + name);
  }
  EXPECT_EQ(pclose(nm), 0);
  return symbols;
}

TEST(ExportsTest, AreTheElevenFunctionsOfTheHost) {
  EXPECT_THAT(
      DefinedSymbols(),
      testing::UnorderedElementsAre(
          "T QuillNodeBindFrame@@VERS_1.0", "T QuillNodeCreate@@VERS_1.0",
          "T QuillNodeDestroy@@VERS_1.0", "T QuillNodeGetFrame@@VERS_1.0",
          "T QuillNodeGetProperty@@VERS_1.0",
          "T QuillNodeHALCallProcessFrame@@VERS_1.0",
          "T QuillNodeHALSetupFrameDimension@@VERS_1.0",
          "T QuillNodeInitStatic@@VERS_1.0", "T QuillNodeSetProperty@@VERS_1.0",
          "T ReceiveDataFromQuillNode@@VERS_1.0",
          "T SendDataToQuillNode@@VERS_1.0"));
}

}  // namespace
