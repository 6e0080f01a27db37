/*
 * Checks the association through its public methods and its stream forms. The fixture holds three
 * pairs that each test starts from, and most stream checks compare the text written after reading
 * with the text of that fixture. Broken input has to raise an ert_Error.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"

#include <gmock/gmock.h>

#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

std::vector<std::pair<std::string, int32>> entriesOf(
    const ebs_IntAssoc& assocA) {
  return {assocA.begin(), assocA.end()};
}

class IntAssocTest : public testing::Test {
 protected:
  IntAssocTest() {
    // Added neither by name nor by key, so that the tests can see the order come from the map.
    assoc.add("nose", 3);
    assoc.add("eye_left", 1);
    assoc.add("mouth", 2);
  }

  ebs_IntAssoc assoc;
};

TEST_F(IntAssocTest, FindsBothSides) {
  EXPECT_THAT(entriesOf(assoc), ElementsAre(Pair("eye_left", 1),
                                            Pair("mouth", 2), Pair("nose", 3)));
  // A value that no entry has shows that a failed search leaves the argument alone.
  int32 key = 9;
  EXPECT_FALSE(assoc.find("chin", key));
  EXPECT_EQ(key, 9);
  EXPECT_TRUE(assoc.find("nose", key));
  EXPECT_EQ(key, 3);
  ebs_String string = "none";
  EXPECT_FALSE(assoc.find(4, string));
  EXPECT_EQ(string, "none");
  EXPECT_TRUE(assoc.find(2, string));
  EXPECT_EQ(string, "mouth");
}

TEST_F(IntAssocTest, HoldsEachSideOnce) {
  EXPECT_THAT(errorOf([&] { assoc.add("", 4); }), HasSubstr("string is empty"));
  EXPECT_THAT(errorOf([&] { assoc.add("nose", 4); }),
              HasSubstr("stringA already contained"));
  EXPECT_THAT(errorOf([&] { assoc.add("chin", 3); }),
              HasSubstr("keyA already contained"));
  // The refused calls must not have left half an entry behind.
  EXPECT_EQ(assoc.size(), 3);
}

TEST_F(IntAssocTest, HasTheFormOfStoredFiles) {
  EXPECT_EQ(written(assoc),
            "ebs_IntAssoc \n1 = \"eye_left\"\n2 = \"mouth\"\n3 = \"nose\"\n"
            "end_of_list\n");
  // The length is given because the literal contains zero bytes. It is 8 + 1 + 4 for eye_left and
  // 5 + 1 + 4 for mouth, 23 in all, with the low byte of each key first.
  EXPECT_THAT(written(assoc, esm_IO_BINARY),
              HasSubstr(std::string("eye_left\n\1\0\0\0mouth\n\2\0\0\0", 23)));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Compared as text, because operator== would hold for any two associations.
    EXPECT_EQ(written(readFrom<ebs_IntAssoc>(written(assoc, ioType), ioType)),
              written(assoc));
  }
}

TEST_F(IntAssocTest, ReadsOldForms) {
  // The first text has a carriage return and a blank before a key, the second a count instead of
  // the end mark. Both list the entries in another order than they are written.
  for (const char* text :
       {"ebs_IntAssoc 3 = nose\r\n 1 = eye_left\n2 = mouth\nend_of_list",
        "ebs_IntAssoc numberOfAssocs = 3\n3 = nose\n1 = eye_left\n2 = mouth"}) {
    EXPECT_EQ(written(readFrom<ebs_IntAssoc>(text)), written(assoc));
  }
  EXPECT_THAT(entriesOf(readFrom<ebs_IntAssoc>(
                  "ebs_IntAssoc 1 = a \"b\"\nend_of_list")),
              ElementsAre(Pair("a \"b\"", 1)));
}

TEST_F(IntAssocTest, RefusesBadData) {
  // In turn: the end mark is absent, a key occurs twice, and the count promises more entries than
  // follow.
  for (const char* text : {"ebs_IntAssoc 1 = \"a\"",
                           "ebs_IntAssoc 1 = \"a\" 1 = \"b\" end_of_list",
                           "ebs_IntAssoc numberOfAssocs = 2\n1 = a\n"}) {
    EXPECT_THROW(readFrom<ebs_IntAssoc>(text), ert_Error) << text;
  }
  const std::string binary = written(assoc, esm_IO_BINARY);
  // Without the last byte the final key has three of its four bytes.
  EXPECT_THROW(readFrom<ebs_IntAssoc>(binary.substr(0, binary.size() - 1),
                                      esm_IO_BINARY),
               ert_Error);
}

}  // namespace

FACE_NAMESPACE_END
