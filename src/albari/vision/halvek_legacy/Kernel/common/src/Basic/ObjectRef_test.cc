/*
 * Checks references that own an object and file references that load theirs on demand: copying,
 * class checks, both stored forms, errors and the search for files. The fixture makes a folder,
 * points the search path at it and removes it afterwards. Thus a plain name such as "a.txt" is
 * found through the path, while "./" names are first sought beside the file that contains them.
 * Whether and when a file is loaded matters in many tests, as they change files or folders in
 * between.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

const ebs_IntObj kSeven = ebs_makeObj<ebs_IntObj>(7);

class ObjectRefTest : public testing::Test {
 protected:
  // The process ID keeps test processes that run at the same time out of each other's folder. The
  // files go to this folder or to its subfolder sub.
  ObjectRefTest()
      : folder(testing::TempDir() + "object_ref_" + std::to_string(getpid())) {
    std::filesystem::create_directories(folder + "/sub");
    setenv("TQL_PATH", folder.c_str(), 1);
  }
  ~ObjectRefTest() override {
    unsetenv("TQL_PATH");
    std::filesystem::remove_all(folder);
  }

  // Replaces a file that exists. The stream is a temporary, so the file is closed and complete
  // when this returns. Binary mode keeps the bytes as given.
  void makeFile(const std::string& nameA, const std::string& contentA) {
    std::ofstream(folder + "/" + nameA, std::ios::binary) << contentA;
  }

  const std::string folder;
};

TEST_F(ObjectRefTest, CopiesTheObject) {
  ebs_ObjectRef ref(kSeven);
  ebs_ObjectRef copy = ref;
  EXPECT_TRUE(copy == ref);
  // The copy has an object of its own, with itself as the only owner. So changing it to 8 leaves 7
  // in ref.
  EXPECT_EQ(copy.ptr->refCount, 1);
  copy.object<ebs_IntObj>().value = 8;
  EXPECT_EQ(ref.object<ebs_IntObj>().value, 7);
  EXPECT_FALSE(copy == ref);
  EXPECT_FALSE(ref == ebs_ObjectRef());
  EXPECT_TRUE(ebs_ObjectRef() == ebs_ObjectRef());

  copy.ptr = ref.ptr;  // Shares it.
  copy.object<ebs_IntObj>().value = 9;
  EXPECT_EQ(ref.object<ebs_IntObj>().value, 9);
}

TEST_F(ObjectRefTest, ChecksTheClass) {
  const ebs_ObjectRef ref(kSeven);
  // An object also passes as its base class, and both calls give the same address.
  EXPECT_EQ(&ref.object(ebs_Object::staticClassId()), ref.object());
  EXPECT_THAT(errorOf([&] { ref.object<ebs_FloatObj>(); }),
              HasSubstr("cannot cast 'ebs_IntObj&' to 'ebs_FloatObj&'"));
  EXPECT_THAT(errorOf([] { ebs_ObjectRef().object<ebs_FloatObj>(); }),
              HasSubstr("cidA = ebs_FloatObj no object is referenced"));
  // The class ID of references marks their header in streams. It is known by name, but no object
  // can be created from it.
  EXPECT_THAT(errorOf([] { ebs_ObjectRef(ebs_classId("ebs_ObjectRef")); }),
              HasSubstr("'ebs_ObjectRef' is not derived from ebs_Object"));
}

TEST_F(ObjectRefTest, StandsInStreamsWithOrWithoutObject) {
  EXPECT_EQ(written(ebs_ObjectRef()), "ebs_ObjectRef to NULL ");
  EXPECT_EQ(written(ebs_ObjectRef(kSeven)), "ebs_ObjectRef to ebs_IntObj 7 ");
  // The length is needed because the data begins with a zero byte.
  EXPECT_EQ(written(ebs_ObjectRef(), esm_IO_BINARY),
            std::string("\0\3\x17\0\0\0\0", 7));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_TRUE(readFrom<ebs_ObjectRef>(written(ebs_ObjectRef(kSeven), ioType),
                                        ioType) == kSeven);
    // An object without the header of a reference is read just as well.
    EXPECT_TRUE(readFrom<ebs_ObjectRef>(written(kSeven, ioType), ioType) ==
                kSeven);
    // Reading an empty reference is no error and drops the old object.
    ebs_ObjectRef ref(kSeven);
    readFrom(written(ebs_ObjectRef(), ioType), ref, ioType);
    EXPECT_FALSE(ref.ptr);
  }
}

TEST_F(ObjectRefTest, KeepsItsObjectWhenDataIsBad) {
  ebs_ObjectRef ref(kSeven);
  // The texts fail at different stages: no data, no class, "to" missing, no class after "to", an
  // array that ends after 1 of 5 elements, and a file that does not exist.
  for (const char* text :
       {"", "nonsense 7", "ebs_ObjectRef 7", "ebs_ObjectRef to nonsense",
        "ebs_IntArr size = 5 ( 1 )", "\"none\""}) {
    EXPECT_THROW(readFrom(text, ref), ert_Error) << text;
    EXPECT_TRUE(ref == kSeven) << text;
  }
  EXPECT_THAT(errorOf([&] { readFrom("\n\nnonsense 7\nmore", ref); }),
              testing::AllOf(HasSubstr("in line 3"),
                             HasSubstr("...reading:\nnonsense 7\n")));
}

TEST_F(ObjectRefTest, FollowsNamesOfFiles) {
  // The search path leads to a.txt and from there to sub/b.txt. "./c.bin" then means the folder of
  // b.txt, so sub/c.bin is read, in binary form although a text names it.
  makeFile("a.txt", "\"sub/b.txt\"");
  makeFile("sub/b.txt", "# beside this file\n\"./c.bin\"");
  makeFile("sub/c.bin", written(kSeven, esm_IO_BINARY));
  EXPECT_TRUE(readFrom<ebs_ObjectRef>("\"a.txt\"") == kSeven);
  EXPECT_THROW(readFrom<ebs_ObjectRef>("\"none.txt\""), esm_NotFoundError);
}

TEST_F(ObjectRefTest, RefusesDataThatContainsItself) {
  makeFile("self.txt", "\"self.txt\"");
  EXPECT_THAT(errorOf([] { readFrom<ebs_ObjectRef>("\"self.txt\""); }),
              HasSubstr("Does it contain itself?"));
  // The same circle through a file reference, which has to be loaded to give an object.
  makeFile("selfref.txt", "ebs_ObjectFRef to \"selfref.txt\"");
  EXPECT_THAT(errorOf([] { readFrom<ebs_ObjectRef>("\"selfref.txt\""); }),
              HasSubstr("Does it contain itself?"));

  // No file is involved here. The depth of nested references must be limited, too, or 100,000 of
  // them could exhaust the stack.
  std::string nested;
  for (int32 i = 0; i < 100000; ++i) nested += "ebs_ObjectFRef to ";
  EXPECT_THAT(errorOf([&] { readFrom<ebs_ObjectRef>(nested + "NULL"); }),
              HasSubstr("Does it contain itself?"));
}

TEST_F(ObjectRefTest, FileReferencesLoadLate) {
  makeFile("d.txt", "ebs_IntObj 7");
  auto fRef = readFrom<ebs_ObjectFRef>("\"d.txt\"");
  // The comparison loads the file. From then on the object is kept, so the new content 8 is seen
  // only after unload().
  EXPECT_TRUE(fRef == kSeven);
  EXPECT_EQ(written(fRef), "ebs_ObjectFRef to \"d.txt\"");
  makeFile("d.txt", "ebs_IntObj 8");
  EXPECT_TRUE(fRef == kSeven);
  fRef.frPtr.unload();
  EXPECT_TRUE(fRef == ebs_makeObj<ebs_IntObj>(8));
  // From here on the reference is written with its object in place of the file name.
  fRef.frPtr.collectivate();
  EXPECT_EQ(written(fRef), "ebs_ObjectFRef to ebs_IntObj 8 ");

  // Accessible means that there is an object or a readable file: the first has its object in
  // place, the second has neither, the third has a file not loaded yet.
  EXPECT_TRUE(fRef.frPtr.isAccessible(R_OK));
  EXPECT_FALSE(ebs_ObjectFRPtr().isAccessible(R_OK));
  EXPECT_TRUE(readFrom<ebs_ObjectFRef>("\"d.txt\"").frPtr.isAccessible(R_OK));

  // Reading the name of a missing file succeeds. Only asking for the object raises an error. An
  // empty file, however, gives no object and no error.
  const auto missing = readFrom<ebs_ObjectFRef>("\"none.txt\"");
  EXPECT_FALSE(missing.frPtr.isAccessible(R_OK));
  EXPECT_THROW(missing.object(), esm_NotFoundError);
  makeFile("empty.txt", "");
  EXPECT_EQ(readFrom<ebs_ObjectFRef>("\"empty.txt\"").object(), nullptr);
}

TEST_F(ObjectRefTest, AnyThreadMayLoadAFile) {
  makeFile("h.txt", "ebs_IntObj 7");
  // Threads clash only now and then, so the first load is tried a hundred times, each with a new
  // reference.
  for (int32 i = 0; i < 100; ++i) {
    const auto fRef = readFrom<ebs_ObjectFRef>("\"h.txt\"");
    const ebs_Object* loaded[4];
    std::vector<std::thread> threads;
    // object refers to one element of loaded, so each thread writes to its own.
    for (const ebs_Object*& object : loaded) {
      threads.emplace_back([&] {
        object = fRef.object();
        EXPECT_TRUE(ebs_ObjectFRef(fRef) == kSeven);
      });
    }
    for (std::thread& thread : threads) thread.join();
    // All threads must get the same object, so none may have replaced what another had loaded. The
    // copies made in the threads are gone after the join, which leaves one owner.
    EXPECT_THAT(loaded, testing::Each(fRef.object()));
    EXPECT_EQ(fRef.object()->refCount, 1);
  }
}

// Binary data once named files that way which lie in the search path.
TEST_F(ObjectRefTest, FileReferencesRememberTheirFolder) {
  makeFile("sub/e.txt", "ebs_IntObj 7");
  makeFile("e.txt", "ebs_IntObj 8");
  // Those in binary files are searched like all others.
  for (const auto& [ioType, value] :
       {std::pair(esm_IO_TEXT, 7), std::pair(esm_IO_BINARY, 8)}) {
    // In text, the name means the file beside sub/list, which holds 7. In binary data it leads to
    // the one in the search path, which holds 8.
    ebs_ObjectFRef named;
    named.frPtr.setFile(".\\e.txt", nullptr);
    makeFile("sub/list", written(named, ioType));
    esm_InFStream in(folder + "/sub/list", esm_IO_DETECT);
    ebs_ObjectFRef fRef;
    in >> fRef;
    // The file is loaded only by the comparison below. By then the stream is closed, so fRef must
    // know the folder itself.
    in.close();
    EXPECT_TRUE(fRef == ebs_makeObj<ebs_IntObj>(value)) << value;
  }
}

TEST_F(ObjectRefTest, FilesOfTheCurrentFolderFindThoseBesideThem) {
  makeFile("sub/e.txt", "ebs_IntObj 7");
  makeFile("e.txt", "ebs_IntObj 8");  // The search path has one, too.
  makeFile("f.txt", "ebs_IntObj 7");  // Only the search path has it.
  const std::filesystem::path before = std::filesystem::current_path();
  // "./e.txt" exists in both places, and the 7 shows that the one beside the list wins over the 8.
  // "./f.txt" is not beside it and is found through the search path.
  for (const char* const part : {"\"./e.txt\"", "\"./f.txt\""}) {
    makeFile("sub/list", part);
    std::filesystem::current_path(folder + "/sub");
    ebs_ObjectRef ref;
    ebs_ObjectFRef fRef;
    esm_InFStream("list", esm_IO_DETECT) >> ref;
    esm_InFStream("list", esm_IO_DETECT) >> fRef;
    // ref has its object by now, but fRef loads only below, when the current folder is another
    // one. So it must not depend on the folder that was current when it was read.
    std::filesystem::current_path(before);
    EXPECT_TRUE(ref == kSeven) << part;
    EXPECT_TRUE(fRef == kSeven) << part;
  }
}

TEST_F(ObjectRefTest, KnowsImageFilesByTheirExtension) {
  // Capital letters are recognised, too. An extension without a class gives a name, not null.
  EXPECT_STREQ(ebs_classNameOfExtension("PGM"), "eim_ByteImage");
  EXPECT_STREQ(ebs_classNameOfExtension("txt"), "ebs_NoClass");
}

TEST_F(ObjectRefTest, FileReferencesReadWhatTheyWrote) {
  // The three states of a file reference: nothing, a file name, and an object in place. f.txt is
  // not created here, because reading and writing the name does not load it.
  ebs_ObjectFRef empty, named, inPlace;
  named.frPtr.setFile("f.txt", nullptr);
  inPlace = kSeven;
  EXPECT_EQ(written(empty), "ebs_ObjectFRef to NULL ");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    for (const ebs_ObjectFRef* fRef : {&empty, &named, &inPlace}) {
      // Both sides are written as text, so the states can be compared whichever form was read.
      EXPECT_EQ(
          written(readFrom<ebs_ObjectFRef>(written(*fRef, ioType), ioType)),
          written(*fRef));
    }
    // A file reference also accepts the header of an ebs_ObjectRef.
    EXPECT_EQ(written(readFrom<ebs_ObjectFRef>(
                  written(ebs_ObjectRef(kSeven), ioType), ioType)),
              written(inPlace));
  }
  EXPECT_THROW(readFrom<ebs_ObjectFRef>("nonsense"), ert_Error);
}

TEST_F(ObjectRefTest, ObjectsReadAndWriteStringsAndFiles) {
  // The size may be left out in a file, and commas too, but toString() writes both.
  makeFile("g.txt", "ebs_FloatArr ( 1 2 )");
  ebs_FloatArr arr;
  arr.readFile(folder + "/g.txt");
  EXPECT_EQ(arr.toString(), "ebs_FloatArr size = 2 ( 1, 2 )");
  arr.fromString("ebs_FloatArr size = 1 ( 3 )");
  EXPECT_EQ(arr[0], 3);
  // ebs_String is a known class but no object, so its error differs from that of an unknown name
  // below.
  EXPECT_THAT(
      errorOf([&] { arr.fromString("ebs_String \"x\""); }),
      HasSubstr("reading file of class 'ebs_String' which is not an object"));
  EXPECT_THAT(errorOf([&] { arr.fromString("ebs_Unknown"); }),
              HasSubstr("Error reading class id from file"));
}

// An empty fileName means that the object came from the data itself. data is a std::string because
// the binary cases contain zero bytes.
struct DataOrFileCase {
  const char* name;
  esm_IOType ioType;
  std::string data;
  const char* fileName;
};

class DataOrFileTest : public ObjectRefTest,
                       public testing::WithParamInterface<DataOrFileCase> {};

TEST_P(DataOrFileTest, ReadsBoth) {
  // The blank in the name shows that a file name runs to the end of its line.
  makeFile("a b.txt", "ebs_IntObj 7");
  const DataOrFileCase& c = GetParam();
  esm_InMemStream in(c.data.data(), static_cast<int64>(c.data.size()),
                     c.ioType);
  ebs_ObjectFRPtr frPtr;
  // An old name must not survive: after reading plain data, fileName() has to be empty. other.txt
  // does not exist, so using it would fail.
  frPtr.setFile("other.txt", nullptr);
  ebs_readDataOrFile(in, frPtr);
  EXPECT_EQ(frPtr.fileName(), c.fileName);
  EXPECT_TRUE(*frPtr.object() == kSeven);
}

// The binary strings give their lengths, 11 and 9, since zero bytes would otherwise cut them off.
INSTANTIATE_TEST_SUITE_P(
    ObjectRef, DataOrFileTest,
    testing::Values(
        DataOrFileCase{"Data", esm_IO_TEXT, "data: ebs_IntObj 7", ""},
        DataOrFileCase{"OnlyData", esm_IO_TEXT, "ebs_IntObj 7", ""},
        DataOrFileCase{"File", esm_IO_TEXT, "file = a b.txt\n", "a b.txt"},
        DataOrFileCase{"BinaryData", esm_IO_BINARY,
                       std::string("\1\0\3\x1A\0\0\0\7\0\0\0", 11), ""},
        DataOrFileCase{"BinaryFile", esm_IO_BINARY,
                       std::string("\0a b.txt\n", 9), "a b.txt"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace

FACE_NAMESPACE_END
