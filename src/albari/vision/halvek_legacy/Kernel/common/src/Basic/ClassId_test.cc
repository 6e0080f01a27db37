#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Catalogue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

ebs_Object* createNothing(uint32 classIdA) {
  ebs_raiseNotCreated("test_create", classIdA);
}

// Each library after those that hold the bases of its classes.
constexpr const char* kLibraries[] = {
    "ebs", "ets", "egr", "ege", "eim", "egp", "epi", "enn", "evc",
    "egc", "vbs", "vde", "vcl", "vtr", "vlf", "vop", "vtp", "vin",
#ifndef FACE_NAMESPACE
    "est", "erf", "vcv", "vfr", "vfs", "vfh", "vbf", "vpf", "vqc",
    "vgc", "vcs", "vcf", "vfv", "vpt", "vpi", "vmm", "vcr",
#endif
};

void registerAll() {
  for (const char* const lib : kLibraries) {
    ebs_registerCatalogued(lib, &createNothing);
  }
}

class ClassIdTest : public testing::Test {
 protected:
  ClassIdTest() {
    static ebs_Once once;
    once.run(&registerAll);
  }
};

TEST_F(ClassIdTest, FindsClassesByNameAndNumber) {
  EXPECT_EQ(ebs_classId("ets_VectorMap").number, 0x1023);
  EXPECT_STREQ(ebs_classId(0xB002).name, "epi_CommonDCR");
  EXPECT_EQ(ebs_classId("vin_HmsTileMergeScanInt8Tracer").number, 0x432026);
  uint32 number = 0;
  EXPECT_TRUE(ebs_findClassId("ebs_FloatArr", &number));
  EXPECT_EQ(number, 7);
}

TEST_F(ClassIdTest, RecognitionExistsWithoutNamespaceOnly) {
#ifdef FACE_NAMESPACE
  constexpr bool kExists = false;
#else
  constexpr bool kExists = true;
#endif
  EXPECT_EQ(ebs_findClassId("est_Kalman", nullptr), kExists);
  EXPECT_EQ(ebs_findClassId("vfr_Identifier", nullptr), kExists);
  EXPECT_EQ(ebs_isClassId(0x429010), kExists);  // vtr_FastTracker
  EXPECT_TRUE(ebs_isClassId(0x42900F));
}

TEST_F(ClassIdTest, EmptyRecordsAreNoClasses) {
  EXPECT_FALSE(ebs_isClassId(0));
  EXPECT_FALSE(ebs_isClassId(0x432000));
  EXPECT_FALSE(ebs_findClassId("ebs_NoClass", nullptr));
  EXPECT_FALSE(ebs_isClassId(ebs_classTable("ebs").size));
  EXPECT_FALSE(ebs_isClassId(0xFFFFFFFF));
}

TEST_F(ClassIdTest, SaysWhatIsUnknown) {
  EXPECT_THAT(errorOf([] { ebs_classId("qbs_Object"); }),
              HasSubstr("could not find branch"));
  EXPECT_THAT(
      errorOf([] { ebs_classId("eqq_Object"); }),
      HasSubstr("could not find libary with tag 'qq' in branch 'Kernel'"));
  EXPECT_THAT(errorOf([] { ebs_classId("ebs_Obj"); }),
              HasSubstr("could not find class 'ebs_Obj' in library 'Basic'"));
  EXPECT_THAT(errorOf([] { ebs_classId(""); }),
              HasSubstr("could not find branch"));
}

TEST_F(ClassIdTest, FollowsRegisteredBases) {
  const auto isDerived = [](const char* classA, const char* baseA) {
    return ebs_classId(classA).isDerivedFrom(ebs_classId(baseA));
  };
  EXPECT_TRUE(isDerived("ebs_ObjectSSet", "ebs_ObjectCollection"));
  EXPECT_TRUE(isDerived("vin_Image", "eim_Image"));
  EXPECT_TRUE(isDerived("ebs_IntArr", "ebs_IntArr"));
  EXPECT_FALSE(isDerived("ebs_Object", "ebs_IntArr"));
  EXPECT_FALSE(isDerived("egp_Edge", "ebs_Object"));
#ifndef FACE_NAMESPACE
  EXPECT_FALSE(
      isDerived("vfv_Gabor", "ebs_Object"));  // Names itself as its base.
#endif
}

TEST_F(ClassIdTest, StandsInStreamsByNameOrNumber) {
  esm_OutMemStream text(esm_IO_TEXT);
  esm_OutMemStream binary(esm_IO_BINARY);
  text << ebs_classId("ets_FloatVec");
  binary << ebs_classId("ets_FloatVec");
  EXPECT_EQ(std::string(static_cast<const char*>(text.data()), text.length()),
            "ets_FloatVec ");
  EXPECT_EQ(
      std::string(static_cast<const char*>(binary.data()), binary.length()),
      std::string("\0\3\x14\x10\0\0", 6));

  for (const esm_OutMemStream* out : {&text, &binary}) {
    esm_InMemStream in(out->data(), out->length(), out->ioType());
    ebs_ClassId classId;
    classId.peek(in);
    EXPECT_STREQ(classId.name, "ets_FloatVec");
    EXPECT_EQ(in.tellg(), 0);
    classId = ebs_ClassId();
    classId.read(in);
    EXPECT_STREQ(classId.name, "ets_FloatVec");
  }
}

TEST_F(ClassIdTest, ReadsOldHeaders) {
  const std::string data("\1\0\0\x9\0\0\0\7\0", 9);
  esm_InMemStream in(data.data(), data.size(), esm_IO_DETECT);
  ebs_ClassId classId;
  classId.peek(in);
  EXPECT_STREQ(classId.name, "ebs_FloatArr");
  classId = ebs_ClassId();
  classId.read(in);
  EXPECT_STREQ(classId.name, "ebs_FloatArr");
}

struct HeaderCase {
  const char* name;
  std::string data;
  esm_IOType ioType;
};

class BadHeaderTest : public ClassIdTest,
                      public testing::WithParamInterface<HeaderCase> {};

TEST_P(BadHeaderTest, PeeksAsNoClassAndRaisesWhenRead) {
  const HeaderCase& c = GetParam();
  esm_InMemStream in(c.data.data(), c.data.size(), c.ioType);
  ebs_ClassId classId;
  classId.peek(in);
  EXPECT_EQ(classId.number, 0);
  EXPECT_EQ(in.tellg(), 0);
  EXPECT_THROW(classId.read(in), ert_Error);
}

INSTANTIATE_TEST_SUITE_P(
    ClassId, BadHeaderTest,
    testing::Values(
        HeaderCase{"Empty", "", esm_IO_TEXT},
        HeaderCase{"UnknownName", "ebs_Unknown 1", esm_IO_TEXT},
        HeaderCase{"Cut", std::string("\0\3\7\0\0", 5), esm_IO_BINARY},
        HeaderCase{"NoClass", std::string("\0\3\0\0\0\0", 6), esm_IO_BINARY},
        HeaderCase{"Outside", std::string("\0\3\xFF\xF\0\0", 6), esm_IO_BINARY},
        HeaderCase{"UnknownForm", std::string("\5\0\0\0\0\0\0\0\0", 9),
                   esm_IO_BINARY},
        HeaderCase{"OldOutside", std::string("\1\xFF\xFF\0\0\0\0\7\0", 9),
                   esm_IO_BINARY}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(ClassIdTest, FactoriesNameWhatTheyDoNotCreate) {
  EXPECT_THAT(errorOf([] { ebs_classId("ebs_DataCarrier").create(); }),
              HasSubstr("creation of class 'ebs_DataCarrier' is disabled"));
  EXPECT_THAT(errorOf([] { createNothing(0xFFF); }),
              HasSubstr("class of type number '4095' class is not registred"));
}

TEST_F(ClassIdTest, RefusesWrongTables) {
  EXPECT_THAT(errorOf([] { ebs_registerCatalogued("ebs", &createNothing); }),
              HasSubstr("library 'Basic' in branch 'Kernel' twice"));
  static ebs_ClassId classes[] = {{0x5000, "eap_NoClass", "eap_NoClass"},
                                  {0x5002, "eap_Some", "ebs_Object"}};
  EXPECT_THAT(errorOf([] { ebs_registerLib(5, classes, 2, &createNothing); }),
              HasSubstr("masked class id number '2' of class 'eap_Some'"));
  EXPECT_THAT(errorOf([] { ebs_registerLib(32, classes, 1, &createNothing); }),
              HasSubstr("lib index number '32' is out of range [0, 31]"));
  EXPECT_THAT(errorOf([] { vbs_registerLib(51, classes, 1, &createNothing); }),
              HasSubstr("lib index number '51' is out of range [0, 50]"));
  EXPECT_THAT(errorOf([] { ebs_registerBranch(15, nullptr, 0); }),
              HasSubstr("branch type number '15' is out of range [0, 14]"));
  static ebs_ClassId orphans[] = {{0x6000, "eit_NoClass", "eit_NoClass"},
                                  {0x6001, "eit_Orphan", "eit_Parent"}};
  EXPECT_THAT(errorOf([] { ebs_registerLib(6, orphans, 2, &createNothing); }),
              HasSubstr("could not find base class 'eit_Parent'"));
}

ebs_Once once;
int32 runs = 0;

TEST(OnceTest, RunsOnceEvenIfInitialisersMeetAgain) {
  EXPECT_THROW(once.run([] { throw ert_Error("first try"); }), ert_Error);
  for (int32 i = 0; i < 2; ++i) {
    once.run([] {
      ++runs;
      once.run([] { ++runs; });
    });
  }
  EXPECT_EQ(runs, 1);
}

}  // namespace

FACE_NAMESPACE_END
