#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

const ebs_IntObj kSeven = ebs_makeObj<ebs_IntObj>(7);

class ObjectSetTest : public testing::Test {
 protected:
  ObjectSetTest() {
    set.set(9);
    set.set(2, kSeven);
  }

  ebs_ObjectSet set;
};

TEST_F(ObjectSetTest, HasTheFormOfStoredFiles) {
  EXPECT_EQ(written(set),
            "ebs_ObjectSet id = 2\nebs_ObjectRef to ebs_IntObj 7 \n"
            "id = 9\nebs_ObjectRef to NULL \nend_of_list\n");
  for (const esm_IOType ioType :
       {esm_IO_TEXT, esm_IO_BINARY, esm_IO_BINARY4, esm_IO_BINARY5}) {
    EXPECT_TRUE(readFrom<ebs_ObjectSet>(written(set, ioType), ioType) == set);
  }
  // Only one of the binary forms repeats the count.
  EXPECT_EQ(written(set, esm_IO_BINARY).size(),
            written(set, esm_IO_BINARY4).size() + 4);
  EXPECT_TRUE(readFrom<ebs_ObjectSet>(
                  "ebs_ObjectSet { id = 9 NULL id = 2 ebs_IntObj 7 }") == set);
  EXPECT_THAT(
      errorOf([] {
        readFrom<ebs_ObjectSet>("ebs_ObjectSet id = 9 NULL id = 9 NULL");
      }),
      HasSubstr("id = 9 is already in use"));
}

TEST_F(ObjectSetTest, TakesIds) {
  const ebs_ObjectCollection& collection = set;
  EXPECT_TRUE(collection.object(2) == kSeven);
  EXPECT_FALSE(collection.objectPtr(9));
  EXPECT_EQ(collection.index(ebs_IntObj::staticClassId(), 0), 0);
  EXPECT_EQ(collection.count(ebs_IntObj::staticClassId()), 1);
  EXPECT_EQ(errorOf([&] { collection.objectPtr(0); }),
            "ert_Error const ebs_ObjectRef& ebs_ObjectSet::objectRef( int32 "
            "idA ) const: id '0' is not contained");
  EXPECT_EQ(errorOf([&] { set.objectRef(0); }),
            "ert_Error ebs_ObjectRef& ebs_ObjectSet::objectRef( int32 idA ): "
            "id '0' is not contained");
  EXPECT_TRUE(set.contains(9));
  set.remove(9);
  set.remove(9);
  EXPECT_FALSE(set.contains(9));
}

TEST_F(ObjectSetTest, KeepsObjectsThatFit) {
  ebs_Object& object = set.object(2);
  EXPECT_EQ(&set.set(2, ebs_makeObj<ebs_IntObj>(8)), &object);
  EXPECT_EQ(&set.set(2, ebs_Object::staticClassId()), &object);
  EXPECT_TRUE(set.set(2, ebs_FloatObj::staticClassId()) == ebs_FloatObj());
  EXPECT_TRUE(set.set(3, kSeven) == kSeven);
}

TEST_F(ObjectSetTest, CopiesOrSharesObjects) {
  ebs_ObjectSet copy, shared;
  copy.copy(set);
  shared.assignShared(set);
  EXPECT_TRUE(copy == set);
  set.set(2, ebs_makeObj<ebs_IntObj>(8));
  EXPECT_TRUE(copy.object(2) == kSeven);
  EXPECT_TRUE(shared == set);
  ebs_ObjectCollection& collection = set;
  collection.set(2, kSeven);
  EXPECT_TRUE(shared.object(2) == ebs_makeObj<ebs_IntObj>(8));
  set.remove(2);
  EXPECT_THAT(errorOf([&] { collection.set(2, kSeven); }),
              HasSubstr("id '2' is not contained"));
  set.assignShared(shared);
  shared.remove(9);
  shared.set(8);
  EXPECT_FALSE(shared == set);
}

}  // namespace

FACE_NAMESPACE_END
