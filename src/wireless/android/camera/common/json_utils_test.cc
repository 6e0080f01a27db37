/*
 * Checks what the JSON helpers parse, convert, compare and log. The conversion tests send tables
 * of values through ExpectReads, which wraps each value in an object under "key" and reads it
 * back. Fields start with a known value, so that a failed read that wrote to them would show.
 * Where messages matter, a log capture is set up before the calls, and the errors must come in the
 * order of the calls.
 */
#include "wireless/android/camera/common/json_utils.h"

#include <json/reader.h>

#include <cstdint>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using testing::ElementsAre;

// Uses JsonCpp's reader directly, because some tests need a top level that ParseJsonObject turns
// into null, such as "[1]".
Json::Value Parse(const char* text) {
  Json::Value value;
  EXPECT_TRUE(Json::Reader().parse(text, value)) << text;
  return value;
}

TEST(JsonUtilsTest, ParsesObjectsOnly) {
  EXPECT_EQ(ParseJsonObject("{\"key\": 1}")["key"], 1);
  EXPECT_FALSE(ParseJsonObject("{}").isNull());
  // The last text opens 100000 arrays, far beyond the reader's depth limit. JsonCpp throws there,
  // and a null result shows that the exception was caught.
  for (const std::string& text :
       {std::string(), std::string("[1]"), std::string("{\"key\": "),
        std::string(100000, '[')}) {
    EXPECT_TRUE(ParseJsonObject(text).isNull()) << text.substr(0, 10);
  }
  std::string error;
  ParseJsonObject("{", &error);
  EXPECT_NE(error, "");
}

// One row of a table. Where `readable` is false, `result` repeats the value that the field started
// with.
template <typename T>
struct ReadCase {
  const char* value;
  bool readable;
  T result;
};

// Every field starts as `before`, which unreadable members leave alone.
template <typename T>
void ExpectReads(const T& before, const std::vector<ReadCase<T>>& cases) {
  for (const ReadCase<T>& c : cases) {
    SCOPED_TRACE(c.value);
    const Json::Value object =
        Parse((std::string("{\"key\": ") + c.value + "}").c_str());
    T field = before;
    EXPECT_EQ(ReadJsonMember(object, "key", &field), c.readable);
    EXPECT_EQ(field, c.result);
  }
}

TEST(ReadJsonMemberTest, ConvertsWhatCanBeConverted) {
  // 3000000000 is above the int32_t maximum of 2147483647 and must be refused, not wrapped around.
  ExpectReads<int32_t>(7, {{"2.9", true, 2},
                           {"-3", true, -3},
                           {"true", true, 1},
                           {"null", true, 0},
                           {"3000000000", false, 7},
                           {"1e300", false, 7},
                           {"\"5\"", false, 7},
                           {"[5]", false, 7}});
  ExpectReads<float>(7, {{"0.1", true, 0.1f},
                         {"true", true, 1},
                         {"1e300", false, 7},
                         {"{}", false, 7}});
  ExpectReads<bool>(
      true, {{"0.0", true, false}, {"0.5", true, true}, {"\"\"", false, true}});
  // An empty array is readable and empties the field, while null is no array and leaves {7}. In
  // the last row 1 converts before "2" fails, and still nothing reaches the field.
  ExpectReads<std::vector<float>>({7}, {{"[1, 2.5, true]", true, {1, 2.5, 1}},
                                        {"[]", true, {}},
                                        {"null", false, {7}},
                                        {"[1, \"2\"]", false, {7}}});
  ExpectReads<std::vector<int32_t>>({7}, {{"[2.9, null]", true, {2, 0}},
                                          {"2", false, {7}},
                                          {"[3000000000]", false, {7}}});
}

TEST(ReadJsonMemberTest, NeedsAnObjectWithTheMember) {
  for (const char* object : {"{\"other\": 1}", "null", "[1]", "\"key\""}) {
    int32_t field = 7;
    const Json::Value value = Parse(object);
    EXPECT_FALSE(ReadJsonMember(value, "key", &field)) << object;
    EXPECT_EQ(field, 7);
  }
}

TEST(LoadOrCompareJsonMemberTest, ComparesWithoutChangingTheField) {
  const Json::Value object =
      Parse(R"({"count": 3, "on": true, "list": [1, 2, 4]})");
  int32_t count = 3;
  bool off = false;
  float absent = 1;
  // `longer` holds four zeros against three entries, so the sizes settle it before any element is
  // compared.
  std::vector<int32_t> same = {1, 2, 4}, different = {1, 2, 3}, longer(4);

  base::LogCapture log;
  EXPECT_TRUE(LoadOrCompareJsonMember(object, false, "count", &count));
  EXPECT_TRUE(LoadOrCompareJsonMember(object, false, "list", &same));
  EXPECT_FALSE(LoadOrCompareJsonMember(object, false, "on", &off));
  EXPECT_FALSE(LoadOrCompareJsonMember(object, false, "absent", &absent));
  EXPECT_FALSE(LoadOrCompareJsonMember(object, false, "list", &different));
  EXPECT_FALSE(LoadOrCompareJsonMember(object, false, "list", &longer));
  // The two members that match log nothing. The list agrees with {1, 2, 3} at 0 and 1, so the
  // message names index 2.
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("[on]: 1 does not match 0", "Cannot load [absent] to compare",
                  "[list][2]: 4 does not match 3",
                  "Vectors for [list] are of different sizes."));
  EXPECT_FALSE(off);
  EXPECT_THAT(different, ElementsAre(1, 2, 3));
}

TEST(JsonSectionTest, GoesOnAfterAMemberThatFails) {
  const Json::Value object = Parse(R"({"first": "x", "second": 2})");
  int32_t first = 7, second = 7;
  base::LogCapture log;
  JsonSection section(object, /*load=*/true);
  EXPECT_FALSE(section.Member("first", &first));
  EXPECT_TRUE(section.Member("second", &second));
  // The success of "second" does not make up for the failure before it.
  EXPECT_FALSE(section.complete());
  EXPECT_EQ(first, 7);
  EXPECT_EQ(second, 2);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Cannot parse first, using default value."));
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
