/*
 * Fixes the stored forms of string arrays and lists byte by byte, since existing data must stay
 * readable, and checks that each form reads back as an equal object. Further tests cover text
 * forms that are read but not written, splitting into lines, and data that must be refused.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(StringListTest, ArraysHaveTheFormOfStoredFiles) {
  ebs_StringArr arr;
  arr.append("a b");
  arr.append("");
  EXPECT_EQ(written(arr), "ebs_StringArr 1.00\nsize = 2\n\"a b\"\n\"\"\n");
  // After the object header come the version 100 and the count 2, four bytes each with the low
  // byte first. Then follow "a b" with its zero and a lone zero for the empty string.
  EXPECT_EQ(written(arr, esm_IO_BINARY),
            std::string("\0\3\x24\0\0\0\x64\0\0\0\2\0\0\0a b\0\0", 19));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_TRUE(readFrom<ebs_StringArr>(written(arr, ioType), ioType) == arr);
  }
  EXPECT_THAT(readFrom<ebs_StringArr>("ebs_StringArr 1.00 { \"a\" \"b\" }"),
              ElementsAre("a", "b"));
  EXPECT_FALSE(arr == ebs_StringArr());
  EXPECT_EQ(arr.find(""), 1);
  // Whole strings are compared, so "a" does not match "a b", and the size 2 says that there is
  // none.
  EXPECT_EQ(arr.find("a"), 2);
}

TEST(StringListTest, ListsHaveTheFormOfStoredFiles) {
  ebs_StringListObj object;
  EXPECT_EQ(written(object), "ebs_StringListObj \nend_of_list\n");
  object.list.append("a b");
  // Appending the list to itself must double it to two strings and then stop.
  object.list.append(object.list);
  EXPECT_EQ(written(object),
            "ebs_StringListObj \n\"a b\"\n\"a b\"\nend_of_list\n");
  // Six bytes of header, four for the mark, four for the count and twice four for "a b" with its
  // zero make 22.
  EXPECT_EQ(written(object, esm_IO_BINARY),
            std::string("\0\3\x1C\0\0\0\0\0\0\0\2\0\0\0a b\0a b\0", 22));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_TRUE(readFrom<ebs_StringListObj>(written(object, ioType), ioType) ==
                object);
  }
  // The last form has neither a count nor a closing word; there the end of the data closes the
  // list.
  for (const char* text : {"size = 2 \"a\" \"b\"", "{ \"a\" \"b\" }",
                           "\"a\" \"b\" end_of_list", "\"a\" \"b\" "}) {
    const auto read =
        readFrom<ebs_StringListObj>("ebs_StringListObj " + std::string(text));
    EXPECT_THAT(read.list, ElementsAre("a", "b")) << text;
  }
}

TEST(StringListTest, ReadsLines) {
  const auto linesOf = [](const std::string& textA) {
    esm_InMemStream in(textA.data(), textA.size(), esm_IO_TEXT);
    ebs_StringList list;
    list.readLines(in);
    return list;
  };
  // The empty line in the middle is kept because b follows it.
  EXPECT_THAT(linesOf("a\r\n\nb"), ElementsAre("a", "", "b"));
  EXPECT_THAT(linesOf("a\n"), ElementsAre("a"));
  EXPECT_THAT(linesOf(""), ElementsAre());
}

TEST(StringListTest, RefusesBadData) {
  EXPECT_THAT(
      errorOf([] { readFrom<ebs_StringArr>("ebs_StringArr 1.01\nsize = 0"); }),
      HasSubstr("is newer than version"));
  // The closing brace is missing, so a third string is looked for where the data ends.
  EXPECT_THROW(readFrom<ebs_StringArr>("ebs_StringArr 1.00 { \"a\""),
               ert_Error);
  const std::string header("\0\3\x1C\0\0\0", 6);
  // The mark is 1 here and must be 0.
  EXPECT_THAT(errorOf([&] {
                readFrom<ebs_StringListObj>(
                    header + std::string("\1\0\0\0\0\0\0\0", 8), esm_IO_BINARY);
              }),
              HasSubstr("binary detection failed"));
  // The count 3 passes the first check because three bytes follow, but the first string uses them
  // up.
  EXPECT_THAT(errorOf([&] {
                readFrom<ebs_StringListObj>(
                    header + std::string("\0\0\0\0\3\0\0\0a b", 11),
                    esm_IO_BINARY);
              }),
              HasSubstr("2 of 3 strings are missing"));
}

}  // namespace

FACE_NAMESPACE_END
