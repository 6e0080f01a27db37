#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Classifiers exist only in the build without a namespace. Elsewhere their
// classes have names, but no library.
TEST(AbsentLibraryTest, RefusesItsObjects) {
  ebs_ObjectRef ref(ets_FloatVec::staticClassId());
  EXPECT_THAT(errorOf([&] { readFrom("est_SVM 1.00\nvec arr = ", ref); }),
              testing::HasSubstr("Could not detect class ID."));
  EXPECT_NE(ref.object(), nullptr);
}

}  // namespace

FACE_NAMESPACE_END
