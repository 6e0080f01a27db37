/*
 * Checks the factory of the tensor library against a table of stored objects. One test reads each
 * entry, clones it and sends it through text and binary streams. Another walks over the whole
 * number range of the ets classes and expects exactly the classes of the table to be created. A
 * class added to ets_create() therefore needs an entry here, too.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Catalogue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// One of each class that files can hold, by its number, with something in it.
struct Stored {
  // What classId() must report for the object read from the text.
  uint32 number;
  std::string text;
};

// Ends with a blank, so that further fields can follow when the text is put inside another one.
const std::string kFloatMat =
    "ets_FloatMat ets_FloatVecArr version = 1.00 size = 2"
    " ( ets_FloatVec ( 1 2 ), ets_FloatVec ( 3 4 ) ) ";
// The row holds two elements and has the offset 1, so in a width of 3 it fills the columns 1 and
// 2.
const std::string kSparseMat =
    "ets_SparseMat 1.00 width = 3 height = 1 vec arr = ets_FloatVecArr"
    " ets_FloatVecArr version = 1.00 size = 1 ( ets_FloatVec ( 1 2 ) )"
    " offs arr = ebs_IntArr ( 1 ) ";
const std::string kCompactVec =
    "ets_CompactVec 1.00 size = 2 bits = 8 bwd factor = 0.5"
    " data arr = ebs_ShortArr size = 2 ( -32385, 0 ) ";
// Contains kCompactVec and so must be defined after it, as the strings of one source file are
// initialized in order.
const std::string kCompactMat =
    "ets_CompactMat 1.00 width = 3 height = 1 vec arr = ebs_ObjectArr { " +
    kCompactVec + "} offs arr = ebs_IntArr ( 1 ) ";

// Must stay sorted by number, because the creation test moves through it with a single iterator.
// The entries use the strings above, so it also has to come after them.
const std::vector<Stored> kStored = {
    {4097, "ets_AbsPhaseVec size = 1 ( 2 exp( 0.5PI i ) )"},
    {4100, "ets_ComplexVec size = 1 ( ( 3 + i4 ) )"},
    {4105, "ets_DoubleVec size = 2 ( 1.5, 2 )"},
    {4106, "ets_Float2DMat ( ( 1, 2 ), ( 3, 4 ) )"},
    {4108, "ets_Float2DVecArr size = 1 ( ( 1, 2 ) )"},
    {4109, "ets_Float3DMat ( ( 1, 2, 3 ), ( 4, 5, 6 ), ( 7, 8, 9 ) )"},
    {4110, "ets_Float3DMatArr size = 1 ((1,2,3),(4,5,6),(7,8,9))"},
    {4112, "ets_Float3DVecArr size = 1 ( ( 1, 2, 3 ) )"},
    {4113, kFloatMat},
    {4115, "ets_FloatRect vecMin = ( 1, 2 ) vecMax = ( 3, 4.5 )"},
    {4116, "ets_FloatVec ( 1.5 2 )"},
    {4118, "ets_Int2DVecArr size = 1 ( ( 1, -2 ) )"},
    {4120, "ets_Int3DVecArr size = 1 ( ( 1, -2, 3 ) )"},
    {4122, "ets_IntRect vecMin = ( 1, 2 ) vecMax = ( 3, 4 )"},
    {4123,
     "ets_FloatAlt 1.00 mat = " + kFloatMat + "vec = ets_FloatVec ( 5 6 )"},
    {4125,
     "ets_FloatVecArr ets_FloatVecArr version = 1.00 size = 2"
     " ( ets_FloatVec ( 1 2 ), ets_FloatVec ( 3 ) )"},
    {4126,
     "ets_FloatRectObj ets_FloatRect vecMin = ( 1, 2 ) vecMax = ( 3, 4 )"},
    {4127, "ets_Float2DAlt mat = ets_Float2DMat ((1,2),(3,4)) vec = ( 5, 6 )"},
    {4128, "ets_Float3DAlt center = ( 1, 2, 3 ) scale = 2"},
    {4132, kSparseMat},
    {4133,
     "ets_SparseAlt 1.00 mat = " + kSparseMat + "vec = ets_FloatVec ( 5 )"},
    {4134, kCompactVec},
    {4135, kCompactMat},
    {4136,
     "ets_CompactAlt 1.00 mat = " + kCompactMat + "vec = ets_FloatVec ( 5 )"},
    {4138, "ets_Normalizer 1.00"},
    {4139,
     "ets_VectorMapArr 1.00 map arr ref = ebs_ObjectArr { ets_Normalizer 1.00 "
     "}"},
    {4140,
     "ets_VectorMap2DArr 1.00 map arr ref = ebs_ObjectArr { ets_Float2DMat "
     "((1,2),(3,4)) }"},
    {4143,
     "ets_DoubleVecArr ets_DoubleVecArr version = 1.00 size = 1"
     " ( ets_DoubleVec size = 1 ( 1.5 ) )"},
    {4144,
     "ets_DoubleMat ets_DoubleVecArr version = 1.00 size = 1"
     " ( ets_DoubleVec size = 1 ( 1.5 ) )"},
    {4147, "ets_Triangle3D 1.00 { p2 = ( 1, 2, 3 ) }"}};

TEST(TensorLibraryTest, ClonesAndStoresEveryClass) {
  for (const Stored& stored : kStored) {
    SCOPED_TRACE(stored.text);
    // References find the class in the data.
    ebs_ObjectRef ref;
    readFrom(stored.text, ref);
    const ebs_Object& object = *ref.object();
    EXPECT_EQ(object.classId().number, stored.number);
    // The written form is the measure, not stored.text, since the table may use shorter forms that
    // reading accepts but writing does not produce.
    const std::string text = written(object);
    // The clone is compared by what it writes, which works for every class without an equality of
    // its own.
    EXPECT_EQ(written(*object.clone()), text);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      // A new reference for each stream type, so that nothing of the former object remains.
      ebs_ObjectRef reread;
      readFrom(written(object, ioType), reread, ioType);
      EXPECT_EQ(written(*reread.object()), text);
    }
  }
}

TEST(TensorLibraryTest, CreatesTheseClassesOnly) {
  auto next = kStored.begin();
  for (int32 i = 0; i < ebs_classTable("ets").size; ++i) {
    // The numbers start at 0x1000 = 4096, so i = 1 gives 4097, the first entry of the table.
    const uint32 number = 0x1000 + i;
    ebs_ObjectPtr ptr;
    const std::string error = errorOf([&] { ptr.adopt(ets_create(number)); });
    // Numbers in the gaps of the table, and those after its last entry, must be refused.
    if (next == kStored.end() || next->number != number) {
      EXPECT_THAT(error, testing::HasSubstr("is disabled or not implemented"));
      continue;
    }
    // Moves on only after a match. An entry out of order would never be reached, and the later
    // ones would fail as well.
    ++next;
    ASSERT_EQ(error, "");
    // The new object belongs to this pointer alone.
    EXPECT_EQ(ptr->refCount, 1);
    // What is new and empty can be stored, too.
    ebs_ObjectRef ref;
    readFrom(written(*ptr), ref);
    EXPECT_EQ(written(*ref.object()), written(*ptr));
  }
}

TEST(TensorLibraryTest, SaysWhatItCannotCreate) {
  // 4107 has a name in the catalogue but no line in the factory, while 0x1FFF = 8191 below is not
  // even registered. The two cases have different messages.
  EXPECT_EQ(
      errorOf([] { ets_create(4107); }),
      "ert_Error ebs_Object* ets_create( uint32 classIdA ): creation of class "
      "'ets_Float2DVec' is disabled or not implemented");
  EXPECT_EQ(errorOf([] { ets_create(0x1FFF); }),
            "ert_Error ebs_Object* ets_create( uint32 classIdA ): cannot "
            "create class of type "
            "number '8191' class is not registred");
}

}  // namespace

FACE_NAMESPACE_END
