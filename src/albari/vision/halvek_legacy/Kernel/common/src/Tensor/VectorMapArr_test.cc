/*
 * Tests chains of maps, and the normalizer as one of their links. The chains are built from text,
 * from arrays and from lists, and use maps whose order changes the result, so that a wrong order
 * shows. Further cases cover stream round trips, use by several threads and elements that can't
 * map.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMapArr.h"

#include <string>
#include <thread>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Normalizer.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Scales by 3 and 4, then normalizes: (1, 1) becomes (3, 4) and then (0.6, 0.8). Normalizing first
// would end with a vector longer than 1.
constexpr char kChain[] =
    "ets_VectorMapArr 1.00\n"
    "map arr ref = ebs_ObjectArr {\n"
    "  ets_FloatMat ets_FloatVecArr version = 1.00\n"
    "  size = 2 ( ets_FloatVec ( 3 0 ), ets_FloatVec ( 0 4 ) )\n"
    "  ets_Normalizer 1.00\n"
    "}\n";

// Offset first, then the matrix: this one doubles a point, and the next adds 1 to x.
const ets_Float2DAlt kDouble({}, {2, 0, 0, 2});
const ets_Float2DAlt kRight({1, 0}, {1, 0, 0, 1});

TEST(VectorMapArrTest, AppliesTheMapsOfATextInOrder) {
  ebs_ObjectRef ref;
  readFrom(kChain, ref);
  const ets_VectorMap& chain = ref.object<ets_VectorMap>();
  EXPECT_EQ(chain.map(floatVec({1, 1})), floatVec({0.6f, 0.8f}));

  ebs_ObjectRef read;
  readFrom(written(chain, esm_IO_BINARY), read, esm_IO_BINARY);
  EXPECT_EQ(read.object<ets_VectorMap>().map(floatVec({1, 1})),
            floatVec({0.6f, 0.8f}));
}

TEST(VectorMapArrTest, MapsPointsInOrder) {
  ebs_ObjectArr maps;
  maps.append().set(kDouble);
  maps.append().set(kRight);
  ets_VectorMap2DArr chain;
  EXPECT_EQ(chain.mapVec({1, 1}), ets_Float2DVec(1, 1));
  // The cast selects the assignment from any object, which accepts a collection. (1, 1) is doubled
  // to (2, 2) and then moved to (3, 2).
  static_cast<ebs_Object&>(chain) = maps;
  EXPECT_EQ(chain.mapVec({1, 1}), ets_Float2DVec(3, 2));
  std::swap(maps[0], maps[1]);
  chain.copy(maps);
  // Now moved first: (1, 1) to (2, 1), then doubled to (4, 2).
  EXPECT_EQ(chain.mapVec({1, 1}), ets_Float2DVec(4, 2));

  ets_VectorMap2DArr read;
  readFrom(written(chain), read);
  EXPECT_EQ(read.mapVec({1, 1}), ets_Float2DVec(4, 2));
  chain.free();
  // Without its collection the chain is empty and returns the point unchanged.
  EXPECT_EQ(chain.mapVec({1, 1}), ets_Float2DVec(1, 1));
}

TEST(VectorMapArrTest, ThreadsMayShareAModel) {
  ebs_ObjectList maps;
  maps.append(kDouble);
  maps.append(kRight);
  ets_VectorMap2DArr chain;
  chain.copy(maps);
  // A const reference keeps the threads to const methods, which must not change anything they
  // share.
  const ets_VectorMap2DArr& model = chain;
  std::vector<std::thread> threads;
  for (int32 i = 0; i < 4; ++i) {
    threads.emplace_back([&model] {
      for (int32 j = 0; j < 20000; ++j) {
        // A failing ASSERT_EQ leaves only this lambda; the other threads go on.
        ASSERT_EQ(model.mapVec({1, 1}), ets_Float2DVec(3, 2));
      }
      EXPECT_EQ(written(*model.clone()), written(model));
    });
  }
  // The threads refer to the local chain, so they must end before it does.
  for (std::thread& thread : threads) thread.join();
}

TEST(VectorMapArrTest, RefusesElementsThatAreNoSuchMaps) {
  for (const char* element :
       {"ebs_IntObj 3 ", "ets_Float2DMat ( ( 1, 0 ), ( 0, 1 ) )", "NULL "}) {
    ets_VectorMapArr chain;
    // Reading is outside errorOf(), since a chain accepts such elements. Only map() raises, when
    // it reaches one.
    readFrom("ets_VectorMapArr 1.00\nmap arr ref = ebs_ObjectArr { " +
                 std::string(element) + "}",
             chain);
    EXPECT_NE(errorOf([&] { chain.map(floatVec({1})); }), "") << element;
  }
  ets_VectorMapArr chain;
  // A single map is neither a collection nor a chain of this class.
  EXPECT_THAT(
      errorOf([&] { chain.copy(kRight); }),
      testing::HasSubstr(
          "cannot convert class 'ets_Float2DAlt&' into 'ets_VectorMapArr&'"));
}

TEST(NormalizerTest, GivesLengthOne) {
  const ets_Normalizer normalizer;
  EXPECT_EQ(normalizer.map(floatVec({3, 4})), floatVec({0.6f, 0.8f}));
  // A zero vector has no direction and comes back as it is.
  EXPECT_EQ(normalizer.map(floatVec({0, 0})), floatVec({0, 0}));
  ets_Normalizer read;
  // 1.01 counts as 101, above the 100 that the class knows.
  EXPECT_THAT(errorOf([&] { readFrom("ets_Normalizer 1.01\n", read); }),
              testing::HasSubstr("newer than version number '100'"));
}

}  // namespace

FACE_NAMESPACE_END
