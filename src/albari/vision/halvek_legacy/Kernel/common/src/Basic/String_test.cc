/*
 * Checks conversion, comparison, editing, searching and the stream forms of ebs_String, above all
 * at the edges: positions at and past the end, empty texts and strings that end with the data.
 * Edits are made on temporary copies, so text stays the same for each line.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

#include <gtest/gtest.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(StringTest, ConvertsAndCompares) {
  const char* const nothing = nullptr;
  EXPECT_EQ(ebs_String(nothing).length(), 0);
  const ebs_String key = std::string("key");
  EXPECT_TRUE(key == "key" && key != "keys" && key < "keys");
  EXPECT_TRUE(ert_strEqual("key", key.c_str()) && !ert_strEqual("ke", "key"));
  // As a signed char, 0xE9 would be -23 and come before z, which is 122.
  EXPECT_TRUE(ebs_String("\xE9") > "z");  // Bytes are unsigned.
  EXPECT_EQ(key + "s", "keys");
  EXPECT_EQ(ebs_format("%s %i", key.c_str(), 3), "key 3");
}

TEST(StringTest, EditsItself) {
  const ebs_String text = "abcdef";
  EXPECT_EQ(text.substring(2, 10), "cdef");
  // Position 6 is the end and 7 lies past it, yet the result is empty and nothing is raised;
  // insert() below does raise at 7.
  EXPECT_EQ(text.substring(7, 1), "");
  EXPECT_EQ(ebs_String(text).remove(2, 2), "abef");
  EXPECT_EQ(ebs_String(text).remove(4, 9), "abcd");
  EXPECT_EQ(ebs_String(text).remove(9, 1), text);
  EXPECT_EQ(ebs_String(text).insert(6, "x"), "abcdefx");
  EXPECT_THROW(ebs_String(text).insert(7, "x"), ert_RangeError);
  // The first match at 0 goes on at 4 and finds the second at 5, so the inserted text is not
  // searched.
  EXPECT_EQ(ebs_String("ab ab").replace("ab", "abab"), "abab abab");
  EXPECT_EQ(ebs_String("ab").replace("", "x"), "ab");
  EXPECT_EQ(ebs_String("AbC").toLower(), "abc");
}

TEST(StringTest, FindsTexts) {
  int32 position = -1;
  EXPECT_TRUE(ebs_String("aaab").find("aab", position, 0));
  EXPECT_EQ(position, 1);
  // The only "cd" is at 2, before the start.
  EXPECT_FALSE(ebs_String("abcdef").find("cd", position, 3));
  EXPECT_TRUE(ebs_String("abcdef").find("", position, 3));
  EXPECT_EQ(position, 3);
}

TEST(StringTest, ReadsWhatItWrote) {
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    esm_OutMemStream out(ioType);
    out << ebs_String("say # this") << ebs_String();
    // The first text has 10 characters. Two pairs of quotes make 14, two closing zeros make 12.
    EXPECT_EQ(out.length(), ioType == esm_IO_TEXT ? 14 : 12);
    esm_InMemStream in(out.data(), out.length(), ioType);
    // The old value shows that reading an empty string clears what was there.
    ebs_String first, second = "old";
    in >> first >> second;
    EXPECT_EQ(first, "say # this");
    EXPECT_EQ(second, "");
  }
}

TEST(StringTest, ReadsWordsAndLines) {
  const char text[] = " one two\r\nthree\nx = 1; rest";
  // Leaves out the closing zero of the literal, which would otherwise end up in the last line.
  esm_InMemStream in(text, sizeof(text) - 1, esm_IO_TEXT);
  ebs_String string;
  // The readers return the stream, so the comma expression gives the string after the call.
  EXPECT_EQ((string.readToken(in), string), "one");
  EXPECT_EQ((string.readLine(in), string), " two");
  EXPECT_EQ((string.readLine(in), string), "three");
  // The delimiter stays in the stream and starts the next line read.
  EXPECT_EQ((string.readUntil(in, ';'), string), "x = 1");
  EXPECT_EQ((string.readLine(in), string), "; rest");
}

}  // namespace

FACE_NAMESPACE_END
