// docs/camera_host.md names what the nodes of the finished library take, with
// the right types.

#include <algorithm>
#include <cstdint>
#include <fstream>
#include <iterator>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "zenv_quillrun.h"

namespace {

// Null drops what is logged. A test that wants the log points this at a string of its own and has
// to reset it before that string goes away.
std::string* last_log_line = nullptr;

}  // namespace

// Stands in for the phone's log.
extern "C" int __android_log_write(int /*priority*/, const char* /*tag*/,
                                   const char* text) {
  if (last_log_line != nullptr) *last_log_line = text;
  return 1;
}

namespace {

using ::testing::IsEmpty;
using ::wireless_android_camera::quillrun::kMetadataTags;
using ::wireless_android_camera::quillrun::kNumMetadataTags;
using ::wireless_android_camera::quillrun::MetadataTag;

// The position of a name is its type code in the library's interface: "float" is 2 and "text" is
// 5. Both tests rely on that, one to turn codes into names and the other to turn names into codes.
constexpr const char* kTypes[] = {"uint8",  "int32",  "float",
                                  "int64",  "double", "text",
                                  "uint32", "uint64", "bool"};

// A file that can't be opened gives an empty string, which the expectations on its contents then
// report.
std::string ReadFile(const char* path) {
  std::ifstream file(path, std::ios::binary);
  std::ostringstream text;
  text << file.rdbuf();
  return text.str();
}

// What a row of a node's tables begins with: a name and its type.
using Names = std::map<std::string, std::string>;
struct NodeTables {
  Names metadata, properties;
};

bool IsTag(const std::string& name) {
  return std::any_of(
      std::begin(kMetadataTags), std::end(kMetadataTags),
      [&name](const MetadataTag& tag) { return tag.name == name; });
}

NodeTables ReadTables(const std::string& node) {
  const std::string page = ReadFile(QUILL_PAGE);
  const size_t begin = page.find(": `" + node + "`\n");
  EXPECT_NE(begin, page.npos) << node;
  // The section reaches to the next heading of the second level. For the last one, find returns
  // npos, and substr stops at the end of the page.
  const std::string section =
      page.substr(begin, page.find("\n## ", begin) - begin);
  // A row "| `a.b` | float x 2 |" gives the name "a.b" and the type "float x 2". The match ends at
  // the bar after the type, which leaves the next line break for the row that follows.
  const std::regex row(R"(\n\| `([\w.]+)` \| ([\w ]+) \|)");
  NodeTables tables;
  for (std::sregex_iterator match(section.begin(), section.end(), row), end;
       match != end; ++match) {
    const std::string name = (*match)[1];
    (IsTag(name) ? tables.metadata : tables.properties)[name] = (*match)[2];
  }
  return tables;
}

struct NodeCase {
  const char* name;
  QuillNodeType type;
};

class HostGuideTest : public testing::TestWithParam<NodeCase> {};

// Offers the node each kind of metadata and takes those it accepts for the truth. Comparing whole
// maps finds rows that are missing, superfluous or of the wrong type.
TEST_P(HostGuideTest, KnowsAllMetadataOfTheNode) {
  QuillNode* const node = QuillNodeCreate(GetParam().type);
  Names taken;
  for (uint32_t id = 0; id < kNumMetadataTags; ++id) {
    const MetadataTag& tag = kMetadataTags[id];
    // Doubles serve for their size: numbers of the other types take no more than 8 bytes, and zero
    // bits mean 0 in all of them.
    const std::vector<double> zeros(tag.count);
    if (!SendDataToQuillNode(node, id, tag.type_code, tag.count, 0, 0,
                             zeros.data())) {
      continue;
    }
    // A reference into the map, so that the next line extends the stored type: a count of 9 gives
    // "float x 9".
    std::string& type = taken[std::string(tag.name)] = kTypes[tag.type_code];
    if (tag.count > 1) type += " x " + std::to_string(tag.count);
  }
  QuillNodeDestroy(node);
  EXPECT_EQ(ReadTables(GetParam().name).metadata, taken);
}

TEST_P(HostGuideTest, KnowsTheTypesOfProperties) {
  QuillNode* const node = QuillNodeCreate(GetParam().type);
  std::string log;
  // Set after the node was made, so what its creation logs doesn't count.
  last_log_line = &log;
  for (const auto& [name, type] : ReadTables(GetParam().name).properties) {
    // A type that isn't in the list gets the code 9, one past the last.
    const int code = std::find(std::begin(kTypes), std::end(kTypes), type) -
                     std::begin(kTypes);
    const QuillText zero = {};
    EXPECT_TRUE(QuillNodeSetProperty(node, name.c_str(), code, 1, 0, &zero))
        << name;
    // Nor does it say that it converts the type.
    EXPECT_THAT(log, IsEmpty());
  }
  last_log_line = nullptr;
  QuillNodeDestroy(node);
}

INSTANTIATE_TEST_SUITE_P(
    Node, HostGuideTest,
    testing::Values(NodeCase{"QUILL_COPY_NODE", QUILL_COPY_NODE},
                    NodeCase{"QUILL_LOW_LIGHT_NODE", QUILL_LOW_LIGHT_NODE},
                    NodeCase{"QUILL_WARPING_NODE", QUILL_WARPING_NODE},
                    NodeCase{"QUILL_STABILIZER_NODE", QUILL_STABILIZER_NODE}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(HostGuidePropertiesTest, AreAllInThePage) {
  const std::string library = ReadFile(QUILL_LIBRARY),
                    page = ReadFile(QUILL_PAGE);
  const std::string prefix = "persist.camera.";
  std::set<std::string> names;
  // Looks for names in the bytes of the finished library, where they stand as plain strings. A
  // name ends at the first character that can't be part of one, such as the zero after it.
  for (size_t begin = library.find(prefix); begin != library.npos;
       begin = library.find(prefix, begin + 1)) {
    const size_t end = library.find_first_not_of(
        "abcdefghijklmnopqrstuvwxyz0123456789.", begin);
    // Skips the bare prefix, which has no name of its own after it.
    if (end - begin > prefix.size()) {
      names.insert(library.substr(begin, end - begin));
    }
  }
  // Without this, a search that finds nothing would let the test pass.
  EXPECT_GE(names.size(), 20u);
  for (const std::string& name : names) {
    // The backquotes keep a name from being found inside a longer one that begins with it.
    EXPECT_NE(page.find("`" + name + "`"), page.npos) << name;
  }
}

}  // namespace
