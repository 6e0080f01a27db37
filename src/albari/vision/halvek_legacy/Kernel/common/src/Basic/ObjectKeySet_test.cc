/*
 * Checks sets that map integers or strings to objects: their stored form, lookup, order,
 * conversions and errors. Many expectations follow from the two sorted blocks of a set: new keys
 * gather in the second, which joins the first once it is full, so iteration is in order only
 * within a block. The fixture gives each test a fresh set that holds "a" with an array and "b"
 * without an object. Some tests hide it behind a local set of the same name.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "base/comma_locale.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The fixture's set as text. Its block size is 0 because both keys still lie in the second block.
// They are sorted there, too: "b" was set first but stands last.
constexpr char kText[] =
    "ebs_ObjectSSet 1.00\n"
    "fill merge size = 1024\n"
    "block size =    0\n"
    "size =          2\n"
    "\"a\" = ebs_FloatArr size = 2 ( 1.5, 2 )\n"
    "\"b\" = NULL\n";

// The length is given because the data begins with a zero byte, at which a string made from the
// bare literal would end.
const std::string kBinary(
    "\x00\x03\x27\x00\x00\x00\x64\x00\x00\x00\x00\x04\x00\x00\x00\x00"
    "\x00\x00\x02\x00\x00\x00\x61\x00\x00\x03\x17\x00\x00\x00\x01\x00"
    "\x03\x07\x00\x00\x00\x02\x00\x00\x00\x00\x00\xC0\x3F\x00\x00\x00"
    "\x40\x62\x00\x00\x03\x17\x00\x00\x00\x00",
    58);

// Copies the keys in the order of iteration, first block before second, so that tests can see
// where the blocks meet. The decay drops const and reference from the type of key(), since a
// vector cannot hold those.
template <typename Set>
auto keysOf(const Set& setA) {
  std::vector<std::decay_t<decltype(setA.key(0))>> keys;
  for (const auto& entry : setA) keys.push_back(entry.key);
  return keys;
}

class ObjectKeySetTest : public testing::Test {
 protected:
  ObjectKeySetTest() {
    ebs_FloatArr arr;
    arr.append(1.5f);
    arr.append(2);
    set.set("b");
    set.set("a", arr);
  }

  ebs_ObjectSSet set;
};

TEST_F(ObjectKeySetTest, HasTheFormOfStoredFiles) {
  EXPECT_EQ(written(set), kText);
  EXPECT_EQ(written(set, esm_IO_BINARY), kBinary);
  for (const auto& [data, ioType] : {std::pair(std::string(kText), esm_IO_TEXT),
                                     std::pair(kBinary, esm_IO_BINARY)}) {
    // Reading merges the blocks, so this set has block size 2 where the original has 0. They are
    // equal all the same: the comparison does not depend on how the elements are split.
    const auto read = readFrom<ebs_ObjectSSet>(data, ioType);
    EXPECT_TRUE(read == set);
    EXPECT_THAT(written(read), HasSubstr("block size =    2\n"));
  }
}

// Data cut off anywhere, and with any byte changed, give some set or an error.
TEST_F(ObjectKeySetTest, SurvivesDamagedData) {
  // Reads an ebs_ObjectRef rather than a set, so that damage to the class ID is covered, too.
  // Writing the result walks through whatever was read. An exception that is no ert_Error escapes
  // and fails the test.
  const auto read = [](const std::string& dataA, esm_IOType ioTypeA) {
    try {
      written(readFrom<ebs_ObjectRef>(dataA, ioTypeA));
    } catch (const ert_Error&) {
    }
  };
  for (const auto& [data, ioType] : {std::pair(std::string(kText), esm_IO_TEXT),
                                     std::pair(kBinary, esm_IO_BINARY)}) {
    // At i = 0 the data is empty. changed is made anew for each i, so at most one byte differs
    // from the original.
    for (size_t i = 0; i < data.size(); ++i) {
      read(data.substr(0, i), ioType);
      std::string changed = data;
      for (int32 byte = 0; byte < 256; ++byte) {
        changed[i] = static_cast<char>(byte);
        read(changed, ioType);
      }
    }
  }
}

TEST_F(ObjectKeySetTest, FindsWhatWasSet) {
  // Setting an existing key without an object returns its reference and keeps the object it has:
  // "a" is still contained below.
  EXPECT_EQ(&set.set("a"), &set.objectRef("a"));
  // find looks for the key alone and gives its position, 0 for "a" and 1 for "b", or -1. contains
  // also asks for an object.
  EXPECT_EQ(set.find("b"), 1);
  EXPECT_EQ(set.find("c"), -1);
  EXPECT_TRUE(set.contains("a"));
  EXPECT_FALSE(set.contains("b"));  // Has no object.
  EXPECT_THROW(set.object("b"), ert_Error);
  EXPECT_EQ(errorOf([&] { set.object("c"); }),
            "ert_Error ebs_ObjectRef& ebs_ObjectSSet::objectRef( const "
            "ebs_String& stringA ):\n'c' is not contained");
  // The const overload names its own signature in the message, hence as_const.
  EXPECT_EQ(errorOf([&] { std::as_const(set).object("c"); }),
            "ert_Error const ebs_ObjectRef& ebs_ObjectSSet::objectRef( const "
            "ebs_String& stringA ) const:\n'c' is not contained");
  // Keys are stored between quotes, so one that contains a quote is refused. This happens before
  // anything is inserted: the size stays 2.
  EXPECT_THROW(set.set("say \"a\""), ert_Error);
  EXPECT_EQ(set.size(), 2);
}

TEST_F(ObjectKeySetTest, KeepsObjectsOfTheSameClass) {
  const ebs_Object* const arr = &set.object("a");
  // An object of the same class is assigned to in place, so its address stays the same. The size
  // of 0 below shows that the value did change.
  EXPECT_EQ(&set.set("a", ebs_FloatArr()), arr);
  EXPECT_EQ(&set.set("a", ebs_FloatArr::staticClassId()), arr);
  EXPECT_EQ(set.objectRef("a").object<ebs_FloatArr>().size(), 0);
  // This is another class, so the old object is replaced, and arr must not be used from here on.
  set.set("a", ebs_makeObj<ebs_IntObj>(7));
  EXPECT_EQ(set.toDouble("a"), 7);
}

TEST_F(ObjectKeySetTest, OrdersKeysByBytes) {
  // Bytes compare as unsigned values: "\xE4" is 228 and comes last, where a signed char would make
  // it -28 and put it first. "M" is 77 and precedes "a", which is 97. "k" precedes "ka", which it
  // begins.
  for (const char* key : {"m", "ka", "k", "M", "\xE4"}) set.set(key);
  EXPECT_THAT(keysOf(set), ElementsAre("M", "a", "b", "k", "ka", "m", "\xE4"));
}

// The second block joins the first when it has as many elements as the file
// says.
TEST_F(ObjectKeySetTest, MergesItsBlocks) {
  // With block size 1, the first block is { 8 } and the second { 2 }. Each is in order by itself,
  // so the data is valid, and reading merges them into 2, 8.
  auto set = readFrom<ebs_ObjectISet>(
      "ebs_ObjectISet 1.00 fill merge size = 2 block size = 1 size = 2 8 = "
      "NULL "
      "2 = NULL");
  EXPECT_THAT(keysOf(set), ElementsAre(2, 8));
  // The second block now has one element, fewer than the fill merge size of 2, so 5 stays behind
  // 8.
  set.set(5);
  EXPECT_THAT(keysOf(set), ElementsAre(2, 8, 5));
  EXPECT_THAT(written(set), HasSubstr("block size =    2\n"));
  // Positions run on through the second block: 5 is its first element, after the two of the first
  // block.
  EXPECT_EQ(set.find(5), 2);
  // With 7 the second block { 5, 7 } is full, and both blocks merge into one of 4.
  set.set(7);
  EXPECT_THAT(keysOf(set), ElementsAre(2, 5, 7, 8));
  EXPECT_THAT(written(set), HasSubstr("block size =    4\n"));
  // Removing 5 shrinks the first block from 4 to 3. Removing 6, which is not there, changes
  // nothing.
  set.remove(5);
  set.remove(6);
  EXPECT_THAT(keysOf(set), ElementsAre(2, 7, 8));
  EXPECT_THAT(written(set), HasSubstr("block size =    3\n"));
}

TEST_F(ObjectKeySetTest, KeepsManyElementsInOrder) {
  ebs_ObjectISet set;
  constexpr int64 kCount = 5000;
  for (int64 i = 0; i < kCount; ++i) {
    // 1777 and 5000 have no common divisor, so the remainders take each value from 0 to 4999 once.
    // For example, i = 3 gives 5331 % 5000 - 100 = 231.
    const int64 key = i * 1777 % kCount - 100;  // Each once, in disorder.
    set.set(key, ebs_makeObj<ebs_Int64Obj>(key));
  }
  ASSERT_EQ(set.size(), kCount);
  for (int64 key = -100; key < kCount - 100; ++key) {
    ASSERT_EQ(set.toInt32(key), key);
  }
  // Elements left in the second block would follow larger keys of the first. Only when merged does
  // position i hold the key i - 100.
  set.mergeBlocks();
  for (int32 i = 0; i < kCount; ++i) ASSERT_EQ(set.indexedToInt32(i), i - 100);
}

TEST_F(ObjectKeySetTest, InterpretsWhatPeopleWrite) {
  // In this form the class of a value follows from how it is written: numbers, quoted strings,
  // true and false, lists in brackets, or a named class. Single quotes name an earlier key, blanks
  // around it do not count, and commas in lists may be left out.
  const auto set = readFrom<ebs_ObjectSSet>(R"(ebs_ObjectSSet 1.00
      interpret {
        "scale" = 1.5     # A comment.
        "name" = "left eye"
        "on" = true
        "off" = false
        "same" = ' scale '
        "list" = { ebs_IntObj 1, NULL ebs_IntObj 3 }
        "object" = ebs_IntObj 7
        "none" = \NULL
        "on" = -.5e1
      })");
  EXPECT_EQ(set.toDouble("scale"), 1.5);
  EXPECT_EQ(set.toString("name"), "left eye");
  // "on" is given twice, and the later value wins: -.5e1 is -5.
  EXPECT_EQ(set.toDouble("on"), -5);
  EXPECT_FALSE(set.toBool("off"));
  EXPECT_TRUE(set.object("same") == set.object("scale"));
  // 'scale' yields a copy: equal to the original, but an object of its own.
  EXPECT_NE(&set.object("same"), &set.object("scale"));
  EXPECT_EQ(set.objectRef("list").object<ebs_ObjectList>().size(), 3);
  EXPECT_EQ(set.toFloat("object"), 7);
  // There are nine entries but eight keys, because "on" counts once. "none" counts although it has
  // no object.
  EXPECT_EQ(set.size(), 8);
  EXPECT_FALSE(set.contains("none"));
  // With integer keys, '3' means the key 3. Position 1 is the key 4, which got a copy of 1.5.
  EXPECT_EQ(readFrom<ebs_ObjectISet>(
                "ebs_ObjectISet 1.00 interpret { 3 = 1.5 4 = '3' }")
                .indexedToDouble(1),
            1.5);
}

TEST_F(ObjectKeySetTest, ReadsPlainLists) {
  // Without a size, the list ends at its bracket or at end_of_list. The keys may stand in any
  // order: 3 before 1 is read as 1, 3.
  for (const char* text : {"ebs_ObjectISet 1.00 { 3 = ebs_IntObj 7 1 = NULL }",
                           "ebs_ObjectISet 1.00 3 = ebs_IntObj 7 1 = NULL "
                           "end_of_list"}) {
    const auto set = readFrom<ebs_ObjectISet>(text);
    EXPECT_THAT(keysOf(set), ElementsAre(1, 3));
    EXPECT_EQ(set.toInt32(3), 7);
  }
}

// text follows the class name, which the test puts in front. error is only a part of the expected
// message, and name becomes part of the test's name, so it must be letters and digits.
struct BadSetCase {
  const char* name;
  const char* text;
  const char* error;
};

class BadSetTest : public testing::TestWithParam<BadSetCase> {};

TEST_P(BadSetTest, Raises) {
  const std::string text = std::string("ebs_ObjectSSet ") + GetParam().text;
  EXPECT_THAT(errorOf([&] { readFrom<ebs_ObjectSSet>(text); }),
              HasSubstr(GetParam().error));
}

// Block sizes decide which check is hit. In Disorder both keys lie in the first block, where "b"
// before "a" is wrong. In KeyInBothBlocks each block of one is in order, and the double "a" shows
// only after they are joined. BlockSize claims 1 element in the first block of an empty set. Size
// must raise an error instead of trying to reserve the room. LaterKey shows that 'b' can only
// refer to a key defined before it.
INSTANTIATE_TEST_SUITE_P(
    ObjectKeySet, BadSetTest,
    testing::Values(
        BadSetCase{"Newer", "1.01 { }", "is newer than version"},
        BadSetCase{
            "Disorder",
            "1.00 block size = 2 size = 2 \"b\" = NULL \"a\" = NULL",
            "void ebs_ObjectSSet::checkConsistency() const:\norder error: "
            "*stringPtrArrE[ 1 ] = a, *stringPtrArrE[ 0 ] = b"},
        BadSetCase{"KeyInBothBlocks",
                   "1.00 block size = 1 size = 2 \"a\" = NULL \"a\" = NULL",
                   "*stringPtrArrE[ 1 ] = a, *stringPtrArrE[ 0 ] = a"},
        BadSetCase{"BlockSize", "1.00 block size = 1 size = 0",
                   "void ebs_ObjectSSet::mergeBlocks():\ninternal error "
                   "blockSizeE > size()"},
        BadSetCase{"Size", "1.00 block size = 0 size = 2000000000 \"a\" = NULL",
                   "no room for 2000000000 elements"},
        BadSetCase{"Unclosed", "1.00 { \"a\" = NULL", "expected '\"'"},
        BadSetCase{"NoBrackets", "1.00 interpret \"a\" = 1 end_of_list",
                   "must be enclosed in brackets"},
        BadSetCase{"LaterKey", "1.00 interpret { \"a\" = 'b' \"b\" = 1 }",
                   "Identifier 'b' was not defined."}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(ObjectKeySetTest, ConvertsValues) {
  ebs_ObjectISet set;
  set.set(0, ebs_makeObj<ebs_FloatObj>(-2.7f));
  set.set(1, ebs_makeObj<ebs_StringObj>("12"));
  set.set(2, ebs_makeObj<ebs_DoubleObj>(3.9e10));
  set.set(3, ebs_makeObj<ebs_Int64Obj>((int64{1} << 32) + 5));
  set.set(4, ebs_makeObj<ebs_BoolObj>(true));
  set.set(5);
  // Fractions are cut off towards zero, so -2.7 gives -2, not -3.
  EXPECT_EQ(set.toInt32(0), -2);
  EXPECT_EQ(set.toInt32(1), 12);
  // 3.9e10 is too large for an int32 and gives the greatest one.
  EXPECT_EQ(set.toInt32(2), 2147483647);
  // Int64 values are not limited like doubles but keep their low 32 bits: 2^32 + 5 gives 5. As a
  // double the same value is whole.
  EXPECT_EQ(set.toInt32(3), 5);
  EXPECT_EQ(set.indexedToDouble(3), 4294967301.0);
  EXPECT_THAT(errorOf([&] { set.toInt32(4); }),
              HasSubstr("int32 ebs_ObjectISet::toInt32( int64 idA ) const:\n"
                        "cannot convert 'ebs_BoolObj' to int32"));
  // The key 5 exists, but without an object there is nothing to convert.
  EXPECT_THROW(set.toInt32(5), ert_Error);

  ebs_ObjectSSet named;
  named.set("x", ebs_makeObj<ebs_DoubleObj>(1));
  EXPECT_THAT(errorOf([&] { named.toBool("x"); }),
              HasSubstr("cannot convert 'ebs_DoubleObj' to bool"));
  // An integer converts to bool, a double does not, even if both are 1.
  named.set("x", ebs_makeObj<ebs_IntObj>(1));
  EXPECT_TRUE(named.toBool("x"));
  EXPECT_THROW(named.toString("x"), ert_Error);
}

TEST_F(ObjectKeySetTest, ConvertsTheSameTextInAnyLanguage) {
  // Must live until the end of the test, as it stands for the locale under which both conversions
  // run. One that used a decimal comma would write "2,5", or stop reading "2.5" at the point and
  // give 2.
  const base::CommaLocale language;
  const ebs_String text = ebs_format("%.1f", 2.5);
  EXPECT_EQ(text, "2.5");
  ebs_ObjectISet set;
  set.set(0, ebs_makeObj<ebs_StringObj>(text));
  EXPECT_EQ(set.indexedToDouble(0), 2.5);
}

TEST_F(ObjectKeySetTest, TakesOtherSets) {
  ebs_ObjectSet ids;
  ids.set(3, ebs_makeObj<ebs_IntObj>(30));
  ids.set(-1, ebs_makeObj<ebs_IntObj>(10));
  ebs_ObjectISet wide;
  wide.set(7);
  // The cast selects the assignment from any object. It adds to what is there, so the key 7 stays.
  // A set with string keys is refused below.
  wide = static_cast<const ebs_Object&>(ids);
  EXPECT_THAT(keysOf(wide), ElementsAre(-1, 3, 7));
  EXPECT_EQ(wide.toInt32(3), 30);
  EXPECT_THROW(wide = static_cast<const ebs_Object&>(set), ert_Error);

  ebs_ObjectSSet other;
  other.set("b", ebs_makeObj<ebs_IntObj>(1));
  other.set("c");
  other.insert(set);
  // "b" and "c" stand in the first block and the new "a" in the second, hence this order.
  EXPECT_THAT(keysOf(other), ElementsAre("b", "c", "a"));
  // insert takes over empty references, too: the number that other had under "b" is gone. set("b")
  // without an object would have kept it.
  EXPECT_FALSE(other.contains("b"));
  EXPECT_TRUE(other.object("a") == set.object("a"));
  EXPECT_FALSE(other == set);
  const ebs_ObjectPtr clone = set.clone();
  EXPECT_TRUE(*clone == set);
}

}  // namespace

FACE_NAMESPACE_END
