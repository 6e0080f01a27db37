/*
 * Tests arrays, lists and file lists side by side through their common interface, and keyed sets
 * where they convert. The fixture fills one collection of each kind with the same three elements
 * and writes small object files into a folder of its own, which TQL_PATH names, so that tests can
 * refer to files by bare name. Most tests then change, convert or store these collections and
 * compare the result with the untouched ones.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

const ebs_IntObj kSeven = ebs_makeObj<ebs_IntObj>(7);
const ebs_IntObj kEight = ebs_makeObj<ebs_IntObj>(8);

// Each collection holds 7, nothing and 8.
class ObjectCollectionTest : public testing::Test {
 protected:
  // The process id keeps test processes that run at the same time out of each other's folders.
  ObjectCollectionTest()
      : folder(testing::TempDir() + "object_collection_" +
               std::to_string(getpid())) {
    std::filesystem::create_directories(folder);
    setenv("TQL_PATH", folder.c_str(), 1);
    makeFile("7.txt", "ebs_IntObj 7");
    makeFile("8.txt", "ebs_IntObj 8");
    makeFile("empty.txt", "");

    arr.append().set(kSeven);
    arr.append();
    arr.append().set(kEight);
    list = arr;
    // Goes through the list because a file list does not take an array, as ConvertIntoEachOther
    // checks.
    fList = list;
  }
  ~ObjectCollectionTest() override {
    unsetenv("TQL_PATH");
    std::filesystem::remove_all(folder);
  }

  void makeFile(const std::string& nameA, const std::string& contentA) {
    std::ofstream(folder + "/" + nameA) << contentA;
  }

  const std::string folder;
  ebs_ObjectArr arr;
  ebs_ObjectList list;
  ebs_ObjectFList fList;
};

TEST_F(ObjectCollectionTest, AllGiveAccessInTheSameWay) {
  for (ebs_ObjectCollection* const collection :
       {static_cast<ebs_ObjectCollection*>(&arr),
        static_cast<ebs_ObjectCollection*>(&list),
        static_cast<ebs_ObjectCollection*>(&fList)}) {
    SCOPED_TRACE(collection->classId().name);
    ASSERT_EQ(collection->size(), 3);
    EXPECT_TRUE(collection->object(2) == kEight);
    // An empty element is a null pointer for objectPtr() but an error for object(). A position
    // outside raises in both.
    EXPECT_FALSE(collection->objectPtr(1));
    EXPECT_THROW(collection->object(1), ert_Error);
    EXPECT_THROW(collection->object(-1), ert_RangeError);
    EXPECT_THROW(collection->objectPtr(3), ert_RangeError);

    EXPECT_EQ(collection->count(ebs_IntObj::staticClassId()), 2);
    // Number 1 is the second object. The empty element between them does not count, so it is found
    // at position 2.
    EXPECT_EQ(collection->index(ebs_Object::staticClassId(), 1), 2);
    EXPECT_EQ(collection->index(ebs_IntObj::staticClassId(), 2), 3);
    EXPECT_EQ(collection->index(ebs_FloatObj::staticClassId(), 0), 3);

    const ebs_Object* const held = &collection->object(0);
    // Both are ebs_IntObj, so the object is assigned in place and its address stays the same.
    EXPECT_EQ(&collection->set(0, kEight), held);
    EXPECT_TRUE(*held == kEight);
    EXPECT_TRUE(collection->set(1, kSeven) == kSeven);
  }
  // The array replaces an object by one of another class, while the list refuses.
  EXPECT_TRUE(arr.set(0, ebs_FloatObj()) == ebs_FloatObj());
  EXPECT_THROW(list.set(0, ebs_FloatObj()), ert_Error);
  EXPECT_EQ(list.index(list.object(1)), 1);
  // Searches by identity: element 1 now equals kSeven, but kSeven itself is not in the list, so
  // the result is the size.
  EXPECT_EQ(list.index(kSeven), 3);
  EXPECT_THROW(arr.index(kSeven), ert_NotImplementedError);
}

TEST_F(ObjectCollectionTest, ConvertIntoEachOther) {
  ebs_ObjectArr fromList;
  fromList = list;
  EXPECT_TRUE(fromList == arr);
  // Equal content but different objects: assignment clones.
  EXPECT_NE(fromList[0].object(), list[0].object());
  ebs_ObjectList fromFiles;
  fromFiles = fList;
  EXPECT_TRUE(fromFiles == list);
  ebs_ObjectSSet set;
  set.set("a", kSeven);
  // Sets convert into lists as well; the key "a" is not among what the list takes over, only the
  // one object.
  fromFiles = set;
  EXPECT_EQ(fromFiles.size(), 1);
  for (const bool copies : {false, true}) {
    ebs_ObjectArr fromSet;
    copies ? fromSet.copy(set) : fromSet = set;
    ASSERT_EQ(fromSet.size(), 1);
    EXPECT_TRUE(fromSet[0] == kSeven);
  }

  // The elements are equal, but a list is not registered as an array.
  EXPECT_FALSE(arr == list);
  EXPECT_THROW(arr = static_cast<const ebs_Object&>(fList), ert_Error);
  EXPECT_THROW(list = kSeven, ert_Error);
  EXPECT_THROW(fList = arr, ert_Error);
  EXPECT_THROW(arr.copy(list), ert_Error);
  // Three elements each: no refused conversion has emptied or shortened its target.
  EXPECT_EQ(arr.size() + list.size() + fList.size(), 9);
}

// Here the source of an assignment belongs to the target and would vanish if the target let go of
// its old elements first.
TEST_F(ObjectCollectionTest, BecomeTheirElements) {
  ebs_ObjectList lists;
  lists.append(list);
  lists = lists[0].object<ebs_ObjectList>();
  EXPECT_TRUE(lists == list);
  ebs_ObjectArr arrs;
  arrs.setSize(arr.size());
  arrs[0].set(arr);
  arrs = arrs[0].object<ebs_ObjectArr>();
  EXPECT_TRUE(arrs == arr);
  ebs_ObjectSSet sets, set;
  set.set("a", kSeven);
  set.set("b", kEight);
  sets.set("c", set);
  sets = sets.objectRef("c").object<ebs_ObjectSSet>();
  EXPECT_TRUE(sets == set);
}

TEST_F(ObjectCollectionTest, EqualsOnlyTheSameElements) {
  ebs_ObjectArr other;
  other.copy(arr);
  EXPECT_TRUE(other == arr);
  other.append();
  // Compared both ways, four elements against three and three against four, because the loop over
  // the elements must not run past the shorter one.
  EXPECT_FALSE(other == arr);
  EXPECT_FALSE(arr == other);
  other.setSize(3);
  // The sizes agree again, but the middle element now holds 7 where arr has nothing.
  other[1].set(kSeven);
  EXPECT_FALSE(other == arr);
}

TEST_F(ObjectCollectionTest, ArraysShareOrCloneOthers) {
  ebs_IntArr positions;
  positions.append(2);
  positions.append(2);
  ebs_ObjectArr shared;
  shared.select(list, positions, ebs_SHARE);
  EXPECT_EQ(shared[0].object(), list[2].object());
  // The array is source and target at once, and no positions are selected, so it ends up empty.
  shared.select(shared, positions.subArr(positions, 0, 0), ebs_CLONE);
  EXPECT_EQ(shared.size(), 0);

  // Shrinking drops the last two elements. Growing again does not bring the second one back: it is
  // new and empty.
  arr.setSize(1);
  arr.setSize(2);
  EXPECT_TRUE(arr[0] == kSeven);
  EXPECT_FALSE(arr[1].ptr);
  arr.createAll(ebs_FloatObj::staticClassId());
  EXPECT_EQ(arr.count(ebs_FloatObj::staticClassId()), 2);
}

TEST_F(ObjectCollectionTest, HaveTheFormOfStoredFiles) {
  // Stored files depend on this exact text, blanks included. The array begins with its size, the
  // list ends with a marker instead.
  EXPECT_EQ(written(arr),
            "ebs_ObjectArr size = 3\nebs_ObjectRef to ebs_IntObj 7 \n"
            "ebs_ObjectRef to NULL \nebs_ObjectRef to ebs_IntObj 8 \n");
  EXPECT_EQ(written(list),
            "ebs_ObjectList \nebs_ObjectRef to ebs_IntObj 7 \n"
            "ebs_ObjectRef to NULL \nebs_ObjectRef to ebs_IntObj 8 \n"
            "end_of_list\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_TRUE(readFrom<ebs_ObjectArr>(written(arr, ioType), ioType) == arr);
    EXPECT_TRUE(readFrom<ebs_ObjectList>(written(list, ioType), ioType) ==
                list);
    EXPECT_TRUE(readFrom<ebs_ObjectFList>(written(fList, ioType), ioType) ==
                fList);
    // What converts can also be read.
    EXPECT_TRUE(readFrom<ebs_ObjectList>(written(arr, ioType), ioType) == list);
    EXPECT_TRUE(readFrom<ebs_ObjectFList>(written(list, ioType), ioType) ==
                fList);
  }
  // Three more ways to write the elements: in braces, with an end marker, or up to the end of the
  // data. Names in quotes stand for the objects in those files.
  for (const char* text : {"{ ebs_IntObj 7 NULL ebs_IntObj 8 }",
                           "ebs_IntObj 7 NULL ebs_IntObj 8 end_of_list",
                           "\"7.txt\" NULL \"8.txt\" # The end of the data."}) {
    EXPECT_TRUE(readFrom<ebs_ObjectArr>("ebs_ObjectArr " + std::string(text)) ==
                arr);
    EXPECT_TRUE(readFrom<ebs_ObjectList>("ebs_ObjectList " +
                                         std::string(text)) == list);
  }
}

TEST_F(ObjectCollectionTest, RefuseBadData) {
  // In turn: fewer elements than announced, a negative size, a size far beyond the data, and text
  // that is no object.
  for (const char* text :
       {"ebs_ObjectArr size = 2 NULL", "ebs_ObjectArr size = -1",
        "ebs_ObjectArr size = 2000000000 NULL", "ebs_ObjectArr { nonsense }"}) {
    EXPECT_THROW(readFrom<ebs_ObjectArr>(text), ert_Error) << text;
  }
  std::string binary = written(list, esm_IO_BINARY);
  binary[9] = 0x7f;  // Of the size.
  EXPECT_THROW(readFrom<ebs_ObjectList>(binary, esm_IO_BINARY), ert_Error);
  binary[2] = 99;  // Of the class.
  // The damaged size from above is still there, so from here on both values are wrong.
  EXPECT_THROW(readFrom<ebs_ObjectList>(binary, esm_IO_BINARY), ert_Error);
  EXPECT_THROW(readFrom<ebs_ObjectFList>(binary, esm_IO_BINARY), ert_Error);
  // The header names a valid object class, but a list cannot take a number.
  EXPECT_THROW(readFrom<ebs_ObjectList>("ebs_IntObj 7"), ert_Error);
}

TEST_F(ObjectCollectionTest, FileListsLoadLate) {
  // Reading the names opens no file yet, so the missing none.txt does no harm. The blank line
  // gives an empty element, and the carriage return is not part of the last name.
  auto files = readFrom<ebs_ObjectFList>("7.txt\nnone.txt\n\n8.txt\r\n");
  ASSERT_EQ(files.size(), 4);
  EXPECT_TRUE(files.object(0) == kSeven);
  EXPECT_THROW(files.objectPtr(1), esm_NotFoundError);
  EXPECT_FALSE(files.objectPtr(2));
  const ebs_Object* const eight = &files.object(3);
  // The second access returns the object that the first one loaded.
  EXPECT_EQ(&files.object(3), eight);
  // Elements that stand in files are written as names, even those already loaded.
  EXPECT_EQ(written(files),
            "ebs_ObjectFList \nebs_ObjectFRef to \"7.txt\"\n"
            "ebs_ObjectFRef to \"none.txt\"\nebs_ObjectFRef to NULL \n"
            "ebs_ObjectFRef to \"8.txt\"\nend_of_list\n");

  makeFile("7.txt", "ebs_IntObj 8");
  // The file has changed, but the loaded object stays until unload() drops it.
  EXPECT_TRUE(files.object(0) == kSeven);
  files.unload(0, false);
  EXPECT_TRUE(files.object(0) == kEight);
  // Has to go before collectivate(), which loads what stands in files and would not find this one.
  files.remove(1);
  files.collectivate();
  // After collectivate() the objects no longer belong to files, so there is nothing to forget and
  // they are written in place.
  files.unload(0, true);
  EXPECT_EQ(written(files),
            "ebs_ObjectFList \nebs_ObjectFRef to ebs_IntObj 8 \n"
            "ebs_ObjectFRef to NULL \nebs_ObjectFRef to ebs_IntObj 8 \n"
            "end_of_list\n");
}

TEST_F(ObjectCollectionTest, UnloadsCollectionsInside) {
  ebs_ObjectArr outer;
  outer.append().set(readFrom<ebs_ObjectFList>("7.txt"));
  // The reference stays valid throughout, since outer keeps the file list itself and only the
  // list's element is forgotten.
  const auto& files = outer[0].object<ebs_ObjectFList>();
  EXPECT_TRUE(files.object(0) == kSeven);
  makeFile("7.txt", "ebs_IntObj 8");
  // The file list is held directly by the array, not in a file, so without recursion nothing
  // happens and 7 remains. The recursive call reaches the list's own element, which is then loaded
  // again as 8.
  outer.unload(0, false);
  EXPECT_TRUE(files.object(0) == kSeven);
  outer.unload(0, true);
  EXPECT_TRUE(files.object(0) == kEight);
}

TEST_F(ObjectCollectionTest, ListsStandInFiles) {
  // The file empty.txt has no content and gives the empty element in the middle.
  makeFile("names.lst", "7.txt\nempty.txt\n8.txt");
  EXPECT_TRUE(readFrom<ebs_ObjectList>("7.txt\nempty.txt\n8.txt") == list);
  EXPECT_TRUE(readFrom<ebs_ObjectList>("ebs_ObjectList load \"names.lst\"") ==
              list);
  EXPECT_TRUE(readFrom<ebs_ObjectFList>("ebs_ObjectFList load \"names.lst\"") ==
              fList);
  // A file that holds only names can itself be an element: it loads as a collection equal to
  // fList.
  EXPECT_TRUE(readFrom<ebs_ObjectFList>("names.lst").object(0) == fList);
  EXPECT_THROW(readFrom<ebs_ObjectList>("ebs_ObjectList load \"none.lst\""),
               esm_NotFoundError);

  // Loading this file would lead back to itself without end. The reader has to stop with an error
  // that hints at the cause.
  makeFile("self.lst", "ebs_ObjectList load \"self.lst\"");
  EXPECT_THAT(errorOf([] {
                readFrom<ebs_ObjectList>("ebs_ObjectList load \"self.lst\"");
              }),
              HasSubstr("Does it contain itself?"));
}

TEST_F(ObjectCollectionTest, FileListsCopyIntoTheirObjects) {
  auto files = readFrom<ebs_ObjectFList>("7.txt\n8.txt");
  files.copy(fList);
  EXPECT_TRUE(files == fList);
  // The content went into the objects, but the element still knows its file.
  EXPECT_EQ(files[0].frPtr.fileName(), "7.txt");
}

}  // namespace

FACE_NAMESPACE_END
