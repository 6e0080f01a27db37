/*
 * Runs several clusterers on the same 48 cues, 4 pictures each of 12 persons, and expects each to
 * find exactly these persons.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Clusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/test_processor.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowClusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_model_set.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(PersonsTest, AreToldApartByAllClusterers) {
  const TestModelSet models;
  const ebs_ObjectArr cues = models.convertPersons(12, 4);
  const vqc_AdvancedRelator relator = models.relator();
  const auto expectPersons = [&](const evc_Clusterer& clustererA) {
    SCOPED_TRACE(clustererA.classId().name);
    ebs_IntArr ids;
    ids.size(cues.size(), false);
    ids.fill(-1);
    EXPECT_EQ(clustererA.createClusters(cues, relator, ids, 0.67f), 12);
    for (int32 i = 0; i < ids.size(); ++i) {
      // Pictures of a person follow each other, so i / 4 * 4 is the first one: 4 for picture 7.
      // The count then makes sure that no other person has the same id.
      EXPECT_EQ(ids[i], ids[i / 4 * 4]) << "picture " << i;
      EXPECT_EQ(ids.count(ids[i]), 4) << "picture " << i;
    }
  };
  expectPersons(vfr_SowGrowClusterer());
  expectPersons(vfr_SowGrowStampClusterer());
  expectPersons(vcr_Clusterer());
  vcr_DistributedClusterer distributed;
  // Once without a processor and once with one, as both ways have to agree.
  expectPersons(distributed);
  TestProcessor processor;
  distributed.setProcessor(&processor);
  expectPersons(distributed);
}

}  // namespace

FACE_NAMESPACE_END
