/*
 * Checks vtp_Detection, which keeps a list of sightings for each node id, and that a plain
 * vtp_Detector refuses to work. Most tests start from threeTimes(), so their expected numbers
 * follow from its three add() calls. A sighting takes five floats in detArr: x, y, and the entries
 * xx, xy and yy of a symmetric precision matrix. list() copies these raw numbers out, and
 * expectCounts() compares the two totals.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detection.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

const auto* const topologyLibrary = startBeforeTests(&vtp_initLib);

ebs_IntArr ids(std::initializer_list<int32> idsA) {
  ebs_IntArr arr;
  for (const int32 id : idsA) arr.append(id);
  return arr;
}

// Node 10 seen twice, node 11 once, node 12 never.
vtp_Detection threeTimes() {
  vtp_Detection detection(ids({10, 11, 12}));
  detection.add(0, 1, 2, 4, 1, 2);
  detection.add(0, 3, 2, 2, 0, 2);
  detection.add(1, 5, 6, 1, 0.5f, 3);
  return detection;
}

std::vector<float> list(const vtp_Detection& detectionA, int32 indexA) {
  const ets_FloatVec& vec = detectionA.detArr[indexA];
  return {vec.begin(), vec.end()};
}

void expectCounts(const vtp_Detection& detectionA, int32 detections,
                  int32 positions) {
  EXPECT_EQ(detectionA.detections, detections);
  EXPECT_EQ(detectionA.positions, positions);
}

TEST(TopologyDetectionTest, CountsWhatComesAndGoes) {
  vtp_Detection detection = threeTimes();
  expectCounts(detection, 3, 2);
  detection.merge(threeTimes());
  expectCounts(detection, 6, 2);
  // Goes by id, not by index. Node 10 takes its four sightings along; 12 has none and 99 is no
  // node here, so both change nothing.
  detection.remove(10);
  detection.remove(12);
  detection.remove(99);
  expectCounts(detection, 2, 1);
  // 4 * 1 - 2 * 2 is 0: there is no inverse, and nothing is added.
  detection.addCovariance(2, 0, 0, 4, 2, 1);  // Singular.
  expectCounts(detection, 2, 1);
  // The covariance (2, 1; 1, 1) has determinant 1, and its inverse (1, -1; -1, 2) is what gets
  // stored.
  detection.addCovariance(2, 7, 8, 2, 1, 1);
  EXPECT_THAT(list(detection, 2), testing::ElementsAre(7, 8, 1, -1, 2));
  detection.clear();
  expectCounts(detection, 0, 0);
  EXPECT_EQ(detection.idArr.size(), 3);
}

TEST(TopologyDetectionTest, TakesTheNodesOfAGraph) {
  vtp_Detection detection;
  // The graph has no node 99, so its list stays empty. A deviation of 0.5 becomes a precision of 1
  // / (0.5 * 0.5) = 4.
  detection.set(ids({99, 11}), makeFace(), 0.5f);
  expectCounts(detection, 1, 1);
  EXPECT_THAT(list(detection, 1), testing::ElementsAre(70, 40, 4, 0, 4));
  // A deviation of 0 gives precision 0, not a division by zero, and the position is still listed.
  detection.set(ids({11}), makeFace(), 0);
  EXPECT_THAT(list(detection, 0), testing::ElementsAre(70, 40, 0, 0, 0));
}

TEST(TopologyDetectionTest, MovesPositionsAndPrecisions) {
  vtp_Detection detection = threeTimes();
  // x becomes 100 - 5 = 95, and xy changes its sign with it; xx and yy do not.
  detection.mirror(100);
  EXPECT_THAT(list(detection, 1), testing::ElementsAre(95, 6, 1, -0.5f, 3));
  detection.mirror(100);
  EXPECT_EQ(list(detection, 1), list(threeTimes(), 1));
  // Twice as large, a quarter as precise.
  detection.map({{1, 0}, {2, 0, 0, 2}});
  EXPECT_THAT(list(detection, 1),
              testing::ElementsAre(11, 12, 0.25f, 0.125f, 0.75f));

  ebs_ObjectISet partners;
  partners.set(10, ebs_makeObj<ebs_IntObj>(11));
  partners.set(11, ebs_makeObj<ebs_IntObj>(10));
  detection.relabel(partners);
  EXPECT_EQ(written(detection.idArr), written(ids({11, 10, 12})));
}

TEST(TopologyDetectionTest, AddsItsShareOfLeastSquares) {
  const vtp_Detection detection = threeTimes();
  // Three rows for each node, x, y and z: row 4, column 3 is y against x of node 1. Sightings tell
  // nothing of depth, so the z rows stay 0.
  ets_FloatMat precision(9, 9), weights(3, 3);
  precision.fill(0);
  weights.fill(0);
  detection.addPrecision(precision);
  detection.addIsotropicWeights(weights);
  EXPECT_EQ(precision[0][0], 6);
  EXPECT_EQ(precision[0][1], 1);
  EXPECT_EQ(precision[4][3], 0.5f);
  EXPECT_EQ(precision[2][2] + precision[8][8], 0);
  // The mean of xx and yy, summed over the sightings: (4 + 2) / 2 + (2 + 2) / 2.
  EXPECT_EQ(weights[0][0], 5);
  EXPECT_EQ(weights[1][1], 2);

  ets_FloatVec positions, x, y;
  positions.size(9, false);
  positions.fill(0);
  detection.addWeightedPositions(positions);
  detection.isotropicPositions(x, y);
  EXPECT_EQ(positions[0], 12);  // 4 * 1 + 1 * 2, and 2 * 3.
  // 0.5 * 5 + 3 * 6.
  EXPECT_EQ(positions[4], 20.5f);
  // Isotropic weights 3 and 2: 3 * 1 + 2 * 3.
  EXPECT_EQ(x[0], 9);
  EXPECT_EQ(y[1], 12);
  EXPECT_EQ(y[2], 0);
}

TEST(TopologyDetectionTest, RefusesListsThatDoNotFit) {
  const vtp_Detection detection = threeTimes();
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy =
        readFrom<vtp_Detection>(written(detection, ioType), ioType);
    EXPECT_EQ(written(copy), written(detection));
  }
  vtp_Detection cut = detection;
  // Nine floats are no whole number of sightings.
  cut.detArr[0].size(9, true);
  vtp_Detection lacking = detection;
  // Four ids for three lists.
  lacking.idArr.append(13);
  for (const vtp_Detection& faulty : {cut, lacking}) {
    vtp_Detection read;
    EXPECT_THAT(errorOf([&] { readFrom(written(faulty), read); }),
                testing::HasSubstr("do not fit"));
    expectCounts(read, 0, 0);
  }
}

TEST(TopologyDetectorTest, SaysWhatItDoesNotImplement) {
  vtp_Detection detection;
  EXPECT_THAT(errorOf([&] {
                vtp_Detector().process(eim_ByteImage(), makeFace(), detection);
              }),
              testing::EndsWith("Function is not available in vtp_Detector"));
}

}  // namespace

FACE_NAMESPACE_END
