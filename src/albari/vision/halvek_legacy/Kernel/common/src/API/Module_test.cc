/*
 * Checks what a module does with the carrier it gets, the commands sent to it and the files it is
 * stored in, then a pointer to a module, epi_GeneralModule and creation by number. The confidence
 * in a result shows both that esa_TestModule ran and with which gain. Errors are caught as text by
 * errorOf, while written and readFrom carry objects through the file formats. The tests share no
 * objects, so they can run in any order.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

// The top flag alone decides whether a module with processApprovedOnly set works on a carrier.
epi_CommonDCR approvedCarrier() {
  epi_CommonDCR carrier;
  carrier.setTopFlag(true);
  return carrier;
}

TEST(ModuleTest, WorksOnlyOnApprovedCarriers) {
  esa_TestModule module;
  EXPECT_FALSE(module.process(epi_CommonDCR()).contains(epi_CONFIDENCE));
  const epi_CommonDCR result = module.process(approvedCarrier());
  EXPECT_EQ(result.confidence(), 1);
  EXPECT_TRUE(result.topFlag());
  EXPECT_FALSE(module.approved());  // Ready for the next one.
  // Without this condition even a carrier with no top flag is worked on.
  module.processApprovedOnly = false;
  EXPECT_TRUE(module.process(epi_CommonDCR()).contains(epi_CONFIDENCE));
}

TEST(ModuleTest, NamesItselfInErrors) {
  // Has no class id of its own, so the error below names esa_TestModule, the nearest class that
  // has one.
  class Broken : public esa_TestModule {
    void inProcess() override { throw ert_Error("no luck"); }
  };
  Broken module;
  EXPECT_THAT(errorOf([&] { module.in(approvedCarrier()); }),
              testing::EndsWith("In module 'esa_TestModule':\n-> ert_Error no "
                                "luck"));
  EXPECT_FALSE(module.out().topFlag());
}

// Else the next to let go of it destroys it.
TEST(ModuleTest, CountsWhoMadeACopy) {
  class Plain : public epi_Module {};
  const Plain module;
  ebs_ObjectPtr copy;
  // The copy is made on the heap, as the pointer destroys what it holds once the count runs out.
  copy.adopt(new Plain(module));
  EXPECT_EQ(copy->refCount, 1);
}

TEST(ModuleTest, TakesOnlyItsOwnCommands) {
  esa_TestModule module;
  // A power of two is exact as a float, so the confidence can be compared without a tolerance.
  const float gain = 0.25f;
  EXPECT_TRUE(module.executes("set gain"));
  module.execute("set gain", &gain);
  EXPECT_EQ(module.process(approvedCarrier()).confidence(), gain);
  EXPECT_FALSE(module.executes("set roll"));
  EXPECT_THAT(errorOf([&] { module.execute("set roll", &gain); }),
              testing::EndsWith("no function matches command 'set roll'"));
  EXPECT_THAT(errorOf([&] { module.setParameter("size", ebs_IntObj()); }),
              testing::EndsWith("'size' is not handled"));
}

TEST(ModuleTest, IsStoredWithItsIdAndWhatItTakes) {
  esa_TestModule module;
  module.moduleId = 7;
  EXPECT_EQ(written(module),
            "esa_TestModule \n"
            "epi_Module version =    2.01 \n"
            "module id =             7\n"
            "process approved only = true\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Starts with the opposite setting, so that true can only have come from the stream.
    esa_TestModule other;
    other.processApprovedOnly = false;
    readFrom(written(module, ioType), other, ioType);
    EXPECT_EQ(other.moduleId, 7u);
    EXPECT_TRUE(other.processApprovedOnly);
  }
}

TEST(ModuleTest, ReadsOldFiles) {
  esa_TestModule module;
  // The name alone is a valid old file. It turns the setting off, which a new module has on.
  readFrom("esa_TestModule", module);
  EXPECT_FALSE(module.processApprovedOnly);
  const std::string start =
      "esa_TestModule epi_Module version = 2.00 module id = 3 ";
  // Version 2.00 has two masks where 2.01 has the setting. This input mask turns it on again after
  // the read above turned it off. Bits that the setting cannot express are refused, as the next
  // two reads show.
  readFrom(start + "input process mask = 0X80000001 output process mask = 0",
           module);
  EXPECT_TRUE(module.processApprovedOnly);
  EXPECT_THAT(errorOf([&] {
                readFrom(
                    start + "input process mask = 2 output process mask = 0",
                    module);
              }),
              testing::EndsWith("incompatible bits in inprocess mask '2'"));
  EXPECT_THAT(errorOf([&] {
                readFrom(
                    start + "input process mask = 0 output process mask = 1",
                    module);
              }),
              testing::EndsWith("incompatible bits in outprocess mask '1'"));
}

TEST(ModulePtrTest, HoldsOnlyModules) {
  epi_ModulePtr ptr;
  EXPECT_THAT(errorOf([&] { ptr = ebs_IntObj().clone(); }),
              testing::HasSubstr("'ebs_IntObj' is not an 'epi_Module'"));
  EXPECT_THAT(
      errorOf([&] { ptr.create(ebs_IntObj::staticClassId()); }),
      testing::HasSubstr("'ebs_IntObj' is not derived from epi_Module"));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    ptr.create(esa_TestModule::staticClassId());
    epi_ModulePtr other;
    readFrom(written(ptr, ioType), other, ioType);
    EXPECT_TRUE(*other == *ptr);
    ptr.release();
    // The null pointer is stored as well: reading it empties other, which still holds the module
    // of the read before.
    readFrom(written(ptr, ioType), other, ioType);
    EXPECT_FALSE(other);
  }
}

TEST(GeneralModuleTest, IsWhateverAFileHolds) {
  epi_GeneralModule module;
  const float gain = 0.5f;
  EXPECT_FALSE(module.executes("set gain"));
  EXPECT_NE(errorOf([&] { module.execute("set gain", &gain); }), "");
  EXPECT_FALSE(module.process(approvedCarrier()).contains(epi_CONFIDENCE));

  // From here on commands and carriers go to the esa_TestModule that came out of the stream.
  readFrom(written(esa_TestModule()), module);
  module.execute("set gain", &gain);
  EXPECT_EQ(module.process(approvedCarrier()).confidence(), gain);
  // What it holds still decides what to take.
  EXPECT_FALSE(module.process(epi_CommonDCR()).contains(epi_CONFIDENCE));

  const ebs_ObjectPtr copy = module.clone();
  module.free();
  // The clone outlives what its source has let go of. It equals a new module in spite of the gain
  // of 0.5, because the gain is not written.
  EXPECT_EQ(written(*copy), written(esa_TestModule()));
  EXPECT_EQ(written(module), "");
  EXPECT_NE(errorOf([&] { module.copy(ebs_IntObj()); }), "");
}

TEST(ModuleLibraryTest, SaysWhatItCannotCreate) {
  EXPECT_THAT(errorOf([] { epi_create(0xB00E); }),
              testing::HasSubstr("creation of class 'epi_Landmarker' is "
                                 "disabled or not implemented"));
  // 0xBFFF is 49151, the number in the message. Unlike 0xB00E above, it has no class name to
  // report.
  EXPECT_THAT(errorOf([] { epi_create(0xBFFF); }),
              testing::HasSubstr("type number '49151' class is not registred"));
}

TEST(ModuleLibraryTest, CreatesTheClassesOfFiles) {
#ifdef FACE_NAMESPACE
  constexpr char kClasses[] = "epi_CommonDCR epi_GeneralModule ";
#else
  constexpr char kClasses[] =
      "epi_BckSupCnv epi_CommonDCR epi_CopyCnv epi_CrpRszCnv epi_DataChannel "
      "epi_GeneralModule epi_VisualCueCnv epi_HstEquCnv epi_ModuleList "
      "epi_MotionCor epi_PosCorCnv epi_PoseEst epi_SpcGrpCnv epi_StatusCnv "
      "epi_AltCnv epi_MotionCorState epi_SharedItem epi_SharedItemManager "
      "epi_DetectorTest ";
#endif
  std::string created;
  for (uint32 number = 0xB000; number <= 0xB025; ++number) {
    // A number that cannot be created throws inside errorOf before its name is appended, and the
    // loop goes on. So the names come out in the order of their numbers, and a new class must be
    // put in that place in the list.
    errorOf([&] {
      ebs_ObjectPtr ptr;
      ptr.adopt(epi_create(number));
      EXPECT_EQ(ptr->classId().number, number);
      created += ptr->classId().name + std::string(" ");
    });
  }
  EXPECT_EQ(created, kClasses);
}

}  // namespace

FACE_NAMESPACE_END
