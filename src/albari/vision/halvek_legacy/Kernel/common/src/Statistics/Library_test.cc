/*
 * Walks through the class numbers of the library and checks that what est_create() makes can be
 * cloned, written and read back. Classes that it refuses are skipped, and the names of the others
 * are collected and compared at the end. A second test checks the two errors.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Library.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Catalogue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(StatisticsLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  std::string created;
  for (int32 i = 0; i < ebs_classTable("est").size; ++i) {
    // Numbers of this library start at 0xC000, in the order of its class table.
    const uint32 number = 0xC000 + i;
    ebs_ObjectPtr ptr;
    const std::string error = errorOf([&] { ptr.adopt(est_create(number)); });
    if (!error.empty()) {
      EXPECT_THAT(error, testing::HasSubstr("is disabled or not implemented"));
      continue;
    }
    created += std::string(ptr->classId().name) + " ";
    EXPECT_EQ(ptr->classId().number, number);
    EXPECT_TRUE(*ptr->clone() == *ptr);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      // Through a reference, which finds the class in the data.
      ebs_ObjectRef ref;
      readFrom(written(*ptr, ioType), ref, ioType);
      EXPECT_EQ(written(*ref.object(), ioType), written(*ptr, ioType));
    }
  }
  // The list catches a class that est_create() no longer makes, which the loop alone would skip.
  EXPECT_EQ(created,
            "est_FloatLinEstResult est_LinearEstimator est_KalmanReg "
            "est_KalmanSeq est_KalmanSRIF est_LDA est_ICA est_SVM "
            "est_SVMTrainParam est_IdentityKernel est_GaussianKernel "
            "est_SVMTrainData est_FermiKernel ");
}

TEST(StatisticsLibraryTest, SaysWhatItCannotCreate) {
  EXPECT_EQ(errorOf([] { est_create(0xC008); }),
            "ert_Error ebs_Object* est_create( uint32 classIdA ): creation of "
            "class 'est_Kalman' is disabled or not implemented");
  // 0xCFFF, or 53247, lies behind the classes of the table.
  EXPECT_EQ(errorOf([] { est_create(0xCFFF); }),
            "ert_Error ebs_Object* est_create( uint32 classIdA ): cannot "
            "create class of type number '53247' class is not registred");
}

}  // namespace

FACE_NAMESPACE_END
