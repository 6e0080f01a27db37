/*
 * Compares the nodes' tables with the public header that hosts compile against, so that the two
 * cannot drift apart. Tags are read from the header as text, because the type and count stand only
 * in its comments; type codes and sizes come from including it.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <fstream>
#include <iterator>
#include <regex>
#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "zenv_quillrun.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// A line of the hosts' header, such as
//   QUILL_GYRO_ROLL = 30,  // float x 20
struct HostTag {
  std::string name;
  uint32_t id;
  std::string type;
  // 1 if the line gives no count.
  uint32_t count;
};

std::vector<HostTag> ReadHostTags() {
  // If the file cannot be read, the text is empty and the comparison of sizes below fails.
  std::ifstream header(QUILL_PUBLIC_HEADER);
  const std::string text(std::istreambuf_iterator<char>(header), {});
  // The groups are name, id, type and count; the example above gives GYRO_ROLL, 30, float and 20.
  // A line in another form is skipped, which shows as a wrong number of tags.
  const std::regex line(
      R"(QUILL_(\w+) = (\d+), +// (u?int\d+|float|double)(?: x (\d+))?)");
  std::vector<HostTag> tags;
  for (std::sregex_iterator match(text.begin(), text.end(), line), end;
       match != end; ++match) {
    std::string name = (*match)[1];
    // tolower() takes an int and is undefined for negative chars, hence the unsigned letter.
    std::transform(name.begin(), name.end(), name.begin(),
                   [](unsigned char letter) { return std::tolower(letter); });
    const std::string count = (*match)[4];
    tags.push_back(
        {name, static_cast<uint32_t>(std::stoul((*match)[2])), (*match)[3],
         count.empty() ? 1 : static_cast<uint32_t>(std::stoul(count))});
  }
  return tags;
}

struct HostType {
  const char* name;
  QuillType code;
  size_t bytes;
};
// In the order of the codes, since the tests use a code as the index.
constexpr HostType kHostTypes[] = {
    {"uint8", QUILL_UINT8, 1},   {"int32", QUILL_INT32, 4},
    {"float", QUILL_FLOAT, 4},   {"int64", QUILL_INT64, 8},
    {"double", QUILL_DOUBLE, 8}, {"text", QUILL_TEXT, sizeof(QuillText)},
    {"uint32", QUILL_UINT32, 4}, {"uint64", QUILL_UINT64, 8},
    {"bool", QUILL_BOOL, 1},
};

TEST(MetadataTagsTest, AreThoseOfTheHostsHeader) {
  const std::vector<HostTag> host_tags = ReadHostTags();
  // Stops here on a mismatch, as the loop would otherwise read past the shorter list.
  ASSERT_EQ(host_tags.size(), kNumMetadataTags);
  for (uint32_t id = 0; id < kNumMetadataTags; ++id) {
    const MetadataTag& tag = kMetadataTags[id];
    EXPECT_EQ(host_tags[id].name, tag.name);
    EXPECT_EQ(host_tags[id].id, id) << tag.name;
    EXPECT_EQ(host_tags[id].type, kHostTypes[tag.type_code].name) << tag.name;
    EXPECT_EQ(host_tags[id].count, tag.count) << tag.name;
    EXPECT_EQ(TagId(tag.name), id);
  }
}

TEST(MetadataTagsTest, HaveTheTypesOfTheHostsHeader) {
  ASSERT_EQ(std::size(kHostTypes), std::size(kTypeSizes));
  for (size_t code = 0; code < std::size(kHostTypes); ++code) {
    // Each code must equal its place, or kTypeSizes would give the size of another type.
    EXPECT_EQ(kHostTypes[code].code, code);
    EXPECT_EQ(kHostTypes[code].bytes, kTypeSizes[code]);
  }
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
