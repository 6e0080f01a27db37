#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tracer.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Status.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

TEST(SpecsTest, ReadsDataWithoutReferenceDistance) {
  EXPECT_EQ(written(vlf_Specs()),
            "vlf_Specs 1.01\ntilt =      0\npan =       0\nroll =      0\n"
            "tilt dev =  0\npan dev =   0\nroll dev =  0\ntrans dev = 0\n"
            "scale dev = -1\nref distance = vde_RefDistance 1.00\nid1 =  0\n"
            "id2 =  1\nvalue = 0\n\n");
  vlf_Specs specs;
  specs.refDistance = {3, 4, 10};
  readFrom(
      "vlf_Specs 1.00 tilt = 1 pan = 2 roll = 3 tilt dev = 4 pan dev = 5 "
      "roll dev = 6 trans dev = 7 scale dev = 8",
      specs);
  EXPECT_EQ(specs.roll, 3);
  EXPECT_EQ(specs.scaleDev, 8);
  EXPECT_EQ(specs.refDistance.value, 10);
  const auto copy =
      readFrom<vlf_Specs>(written(specs, esm_IO_BINARY), esm_IO_BINARY);
  EXPECT_EQ(written(copy), written(specs));
}

TEST(PatchSizeTest, ReadsItsShortForm) {
  const auto size = readFrom<vlf_PatchSize>("( 24, 32 )");
  EXPECT_EQ(written(size),
            "vlf_PatchSize 1.00\nwidth =           24\nheight =          32\n");
  const std::string binary = written(size, esm_IO_BINARY);
  EXPECT_EQ(written(readFrom<vlf_PatchSize>(binary, esm_IO_BINARY)),
            written(size));
}

TEST(WayPointTest, KeepsScaleAndAnglesWhenReset) {
  auto wayPoint = readFrom<vlf_WayPoint>(
      "vlf_WayPoint 1.00 { roll = 5 l scale = 0.5 stage = 3 status = -1 pos = "
      "( 1, 2 ) }");
  wayPoint.reset({7, 8});
  EXPECT_EQ(written(wayPoint),
            "vlf_WayPoint 1.00\n{\n\tpos =        ( 7, 8 )\n\tactivity =   0\n"
            "\tstage =      0\n\tstatus =     0\n\tconfidence = 0\n"
            "\tl scale =    0.5\n\troll =       5\n\ttilt =       0\n"
            "\tpan =        0\n}\n");
}

TEST(WayPointTest, KeepsItsStackToItself) {
  vlf_WayPoint wayPoint;
  wayPoint.objectStack.push(ebs_IntObj::staticClassId());
  EXPECT_THAT(errorOf([&] {
                wayPoint.reset({1, 1});
              }),
              EndsWith("attempting to reset while objects are on stack"));
  EXPECT_EQ(wayPoint.pos.x, 0);
  vlf_WayPoint copy = wayPoint;
  copy.reset({1, 1});
  copy = wayPoint;
  EXPECT_EQ(copy.objectStack.size(), 0);
  wayPoint.objectStack.pop();
}

class PlainTracer : public vlf_Tracer {
 public:
  int32 evaluate(const eim_ByteImage&, vlf_WayPoint&) const override {
    return vbs_PASSED;
  }
};

TEST(TracerTest, SaysWhatItDoesNotImplement) {
  PlainTracer tracer;
  vlf_Specs specs;
  egp_SpatialGraph graph;
  for (const std::string& error : {errorOf([&] { tracer.getSpecs(specs); }),
                                   errorOf([&] { tracer.specs(specs); }),
                                   errorOf([&] { tracer.getRefGraph(graph); }),
                                   errorOf([&] { tracer.refGraph(graph); }),
                                   errorOf([&] { tracer.sampleSize(); })}) {
    EXPECT_THAT(error, HasSubstr("Function is not available in vlf_Tracer"));
  }
  vlf_WayPoint wayPoint;
  tracer.initTiling(eim_ByteImage(), 0, 0, 1, 1, 1, 1, wayPoint);
}

}  // namespace

FACE_NAMESPACE_END
