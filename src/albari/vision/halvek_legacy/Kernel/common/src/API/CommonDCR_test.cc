#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"

#include <string>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/ObjGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(CommonDCRTest, SharesItsEntriesUntilItIsFreed) {
  epi_CommonDCR carrier;
  carrier.setTopFlag(true);
  epi_CommonDCR other = carrier;
  carrier.confidence(0.5f);
  EXPECT_EQ(other.confidence(), 0.5f);
  EXPECT_TRUE(other.topFlag());

  other.free();
  EXPECT_FALSE(other.topFlag());
  EXPECT_FALSE(other.contains(epi_CONFIDENCE));
  EXPECT_TRUE(carrier.contains(epi_CONFIDENCE));
}

TEST(CommonDCRTest, CopiesWhatIsNotTemporary) {
  epi_CommonDCR carrier;
  carrier.set<ebs_IntObj>(epi_TRACK_ID).value = 7;
  carrier.set<ebs_IntObj>(epi_TEMP_IMAGE).value = 8;
  epi_CommonDCR copy = carrier;  // Shares the entries at first.
  copy.copy(carrier);
  carrier.object<ebs_IntObj>(epi_TRACK_ID).value = 9;
  EXPECT_EQ(copy.trackIdOrMinusOne(), 7);
  EXPECT_FALSE(copy.contains(epi_TEMP_IMAGE));
  EXPECT_TRUE(carrier.contains(epi_TEMP_IMAGE));
  EXPECT_EQ(errorOf([&] { copy.copy(ebs_IntObj()); }),
            "ert_Error ebs_Object& epi_CommonDCR::copy( const ebs_Object& "
            "objectA ): cannot copy object 'ebs_IntObj'");
}

TEST(CommonDCRTest, LeavesWhatItHeldAsItWas) {
  epi_CommonDCR carrier, other;
  carrier.set<ebs_IntObj>(epi_TRACK_ID).value = 7;
  carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH).addNode();
  const ebs_ObjectPtr held(&other.set<ebs_IntObj>(epi_TRACK_ID));
  other.set<egp_ObjGraph>(epi_MAIN_SPATIAL_GRAPH);
  other.copy(carrier);
  EXPECT_EQ(other.trackIdOrMinusOne(), 7);
  EXPECT_TRUE(other.object(epi_MAIN_SPATIAL_GRAPH) ==
              carrier.object(epi_MAIN_SPATIAL_GRAPH));
  EXPECT_TRUE(*held == ebs_IntObj());
}

TEST(CommonDCRTest, MaySeparateItsEntriesFromTheirObjects) {
  epi_CommonDCR carrier;
  carrier.set<ebs_IntObj>(epi_TRACK_ID).value = 7;
  epi_CommonDCR other = carrier;
  other.unshareEntries();
  EXPECT_EQ(&other.object(epi_TRACK_ID), &carrier.object(epi_TRACK_ID));
  other.set(epi_TRACK_ID).create(ebs_IntObj::staticClassId());
  EXPECT_EQ(carrier.trackIdOrMinusOne(), 7);
}

TEST(CommonDCRTest, KeepsEntriesAndImageInfoInStep) {
  epi_CommonDCR carrier;
  EXPECT_THAT(errorOf([&] { carrier.imageID(); }),
              testing::HasSubstr("no image id information found"));
  EXPECT_EQ(carrier.trackIdOrMinusOne(), -1);
  carrier.imageID(42);
  carrier.imageTag("a face");
  carrier.confidence(0.25f);
  carrier.imageNr(3);
  auto& info = carrier.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO);
  EXPECT_EQ(info.id, 42);
  EXPECT_EQ(info.imageTag, "a face");
  EXPECT_EQ(info.confidence, 0.25);
  EXPECT_EQ(carrier.imageNr(), 3);

  // The entries count more, but the information is enough.
  info.id = 43;
  info.acquisitionTime = ebs_Time(1.5);
  EXPECT_EQ(carrier.imageID(), 42);
  carrier.remove(epi_IMAGE_ID);
  EXPECT_EQ(carrier.imageID(), 43);
  EXPECT_EQ(carrier.acquisitionTime(), 1.5);
  carrier.imageID(44);
  epi_CommonDCR other;
  other.copy(carrier);
  carrier.copy(other);
  EXPECT_EQ(&carrier.object(epi_MAIN_IMAGE_INFO), &info);
  EXPECT_EQ(info.id, 44);
}

TEST(CommonDCRTest, ChecksIdsAndClasses) {
  epi_CommonDCR carrier;
  EXPECT_THAT(errorOf([&] { carrier.set(epi_UNUSED); }),
              testing::HasSubstr("attempt to set drc id epi_UNUSED"));
  carrier.set<ebs_IntObj>(epi_CONFIDENCE);
  EXPECT_THAT(errorOf([&] { carrier.object<ebs_FloatObj>(epi_CONFIDENCE); }),
              testing::HasSubstr("object pid 'ebs_IntObj' does not match"));
  EXPECT_THAT(errorOf([&] { carrier.object<eim_Image>(epi_CONFIDENCE); }),
              testing::EndsWith("eim_Image& epi_CommonDCR::image( uint32 "
                                "dcrIDA ): inproper object pid 'ebs_IntObj' "
                                "does not match"));
  EXPECT_THAT(errorOf([&] {
                std::as_const(carrier).object<egp_SpatialGraph>(epi_CONFIDENCE);
              }),
              testing::EndsWith("const egp_SpatialGraph& epi_CommonDCR::"
                                "spatialGraph( uint32 dcrIDA ) const: inproper "
                                "object pid 'ebs_IntObj' does not match"));
  EXPECT_THAT(errorOf([&] { carrier.boundingBox(); }),
              testing::EndsWith("no bounding box available"));
  EXPECT_NE(errorOf([&] { carrier.object<ebs_FloatObj>(epi_AGE); }), "");
  // Exactly the class that is asked for, not one derived from it.
  carrier.set<ets_FloatVec>(epi_USER1);
  EXPECT_STREQ(carrier.set<ebs_FloatArr>(epi_USER1).classId().name,
               "ebs_FloatArr");
}

TEST(CommonDCRTest, IsStoredWithoutTemporaryEntries) {
  epi_CommonDCR carrier;
  carrier.setTopFlag(true);
  carrier.set<ebs_IntObj>(epi_TRACK_ID).value = 7;
  carrier.set<ebs_IntObj>(epi_TEMPORARY_TYPES).value = 8;
  carrier.set<ebs_IntObj>(epi_TOOLKIT_GRAPH).value = 9;
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    epi_CommonDCR other;
    readFrom(written(carrier, ioType), other, ioType);
    EXPECT_EQ(other.status(), ebs_BitField(0x81000000));
    EXPECT_EQ(other.entries().size(), 2);
    EXPECT_EQ(other.trackIdOrMinusOne(), 7);
  }
}

// A carrier whose status says nothing of the current ids.
template <typename Fill>
std::string oldCarrier(const Fill& fill) {
  esm_OutMemStream out(esm_IO_BINARY);
  epi_CommonDCR::staticClassId().write(out);
  ebs_ObjectSet entries;
  fill(entries);
  out << ebs_BitField() << entries;
  return std::string(static_cast<const char*>(out.data()), out.length());
}

TEST(CommonDCRTest, ReadsOldIds) {
  epi_CommonDCR carrier;
  readFrom(oldCarrier([](ebs_ObjectSet& entriesA) {
             eim_ImageInfo info;
             info.id = 5;
             info.imageTag = "old";
             entriesA.set(2816, info);
             entriesA.set(6667, ebs_makeObj<ebs_IntObj>(6));
           }),
           carrier, esm_IO_BINARY);
  EXPECT_EQ(carrier.object<ebs_IntObj>(epi_USER1).value, 6);
  EXPECT_EQ(carrier.object<ebs_IntObj>(epi_IMAGE_ID).value, 5);
  EXPECT_EQ(carrier.object<ebs_StringObj>(epi_IMAGE_TAG).value, "old");

  EXPECT_FALSE(carrier.contains(epi_TOOLKIT_GRAPH));
  EXPECT_THAT(errorOf([&] {
                readFrom(oldCarrier([](ebs_ObjectSet& entriesA) {
                           entriesA.set(6671, ebs_IntObj());
                         }),
                         carrier, esm_IO_BINARY);
              }),
              testing::HasSubstr("cannot convert old dcr id value '6671'"));
  EXPECT_EQ(carrier.imageID(), 5);
}

TEST(CommonDCRTest, GivesOldFacesWhatToolkitsRead) {
  epi_CommonDCR carrier;
  readFrom(oldCarrier([](ebs_ObjectSet& entriesA) {
             egp_SpatialGraph graph;
             graph.addNode(1, {2, 3, 4});
             graph.addNode(2, {8, 6, 4});
             entriesA.set(257, eim_ByteImage());
             entriesA.set(1024, graph);
           }),
           carrier, esm_IO_BINARY);
  EXPECT_TRUE(carrier.contains(epi_MAIN_BYTE_IMAGE));
  EXPECT_TRUE(carrier.object(epi_TOOLKIT_GRAPH) ==
              carrier.object(epi_MAIN_SPATIAL_GRAPH));
  EXPECT_EQ(carrier.boundingBox(), ets_FloatRect(2, 3, 8, 6));
}

}  // namespace

FACE_NAMESPACE_END
