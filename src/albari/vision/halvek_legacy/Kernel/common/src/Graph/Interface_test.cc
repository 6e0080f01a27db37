// What compares, maps and changes faces.
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphMerger.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphMetric.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphOperator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/RigidFit.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(StdGraphMetricTest, ComparesSpatialGraphs) {
  const egp_StdGraphMetric metric;
  // Two separate objects, so equal contents have to give 1.
  EXPECT_EQ(metric(makeFace(), makeFace()), 1);
  // One graph of another class is enough to raise, here the second.
  EXPECT_THAT(errorOf([&] { metric(makeFace(), egp_RawGraph()); }),
              HasSubstr("both graphs must be egp_SpatialGraph"));
}

TEST(StdRigidFitTest, LeavesDepthsOut) {
  // A turn about z keeps depth out of x and y, so that a fit without depths can be exact too.
  const ets_Float3DMat turn = ets_Float3DMat().rotationZ(0.5f) * 2;
  egp_SpatialGraph turned = makeFace();
  turned.map(ets_Float3DAlt({1, 2, 3}, turn));
  egp_StdRigidFit fit;
  // The turn is about the origin, so the translation comes back unchanged.
  EXPECT_EQ(fit.alt(makeFace(), turned).vec, ets_Float3DVec(1, 2, 3));
  fit.limitSrcToXY = true;
  // Leaving out the depths of the source alone is refused; with those of the target left out as
  // well, the fit works.
  EXPECT_THAT(errorOf([&] { fit.alt(makeFace(), turned); }),
              HasSubstr("is not implemented"));
  fit.limitDstToXY = true;
  const ets_Float3DAlt alt = fit.alt(makeFace(), turned);
  EXPECT_NEAR(alt.mat.m[1][0], turn.m[1][0], 1e-5);
  // The scale of 2 holds for z as well, although no depths were used.
  EXPECT_NEAR(alt.mat.m[2][2], 2, 1e-5);
  // Without depths, the shift of 3 along z cannot be found.
  EXPECT_EQ(alt.vec.z, 0);
}

TEST(StdRigidFitTest, IsStored) {
  egp_StdRigidFit fit;
  // Differs from the default, so that a value lost in storage shows.
  fit.limitDstToXY = true;
  EXPECT_EQ(written(fit),
            "egp_StdRigidFit 1.00\nlimit src to xy = false\n"
            "limit dst to xy = true\n");
  // The fields may be missing from the text; this one is then false.
  EXPECT_FALSE(readFrom<egp_StdRigidFit>("egp_StdRigidFit 1.00").limitDstToXY);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_TRUE(
        readFrom<egp_StdRigidFit>(written(fit, ioType), ioType).limitDstToXY);
  }
}

// Moves faces; each provides one of both forms.
class InPlace : public egp_GraphOperator {
 public:
  using egp_GraphOperator::process;
  // For the other form, the base class copies the input to the output and calls this on the copy.
  void process(egp_SpatialGraph& graphA) const override {
    graphA.translate(ets_Float2DVec(1, 0));
  }
};

class OnTheWay : public egp_GraphOperator {
 public:
  using egp_GraphOperator::process;
  // For the form in place, the base class passes a local graph as outA and assigns it back to the
  // graph.
  void process(const egp_SpatialGraph& inA,
               egp_SpatialGraph& outA) const override {
    outA = inA;
    outA.translate(ets_Float2DVec(1, 0));
  }
};

TEST(GraphOperatorTest, WorksInBothForms) {
  const InPlace inPlace;
  const OnTheWay onTheWay;
  // Called through the base class, so that both the provided and the inherited form are reached.
  for (const egp_GraphOperator* const op :
       {static_cast<const egp_GraphOperator*>(&inPlace),
        static_cast<const egp_GraphOperator*>(&onTheWay)}) {
    egp_SpatialGraph changed = makeFace();
    op->process(changed);
    // The first node of makeFace() is at x = 30, so 31 means that it was moved exactly once.
    EXPECT_EQ(changed.position(0).x, 31);
    egp_SpatialGraph out;
    op->process(makeFace(), out);
    EXPECT_EQ(out, changed);
  }
}

TEST(SpatialMapTest, SaysWhatItCannotMap) {
  egp_SpatialGraph out;
  // The base class maps nothing itself. A spatial graph and a raw one take different overloads,
  // and each has its own message.
  EXPECT_THAT(errorOf([&] { egp_SpatialMap().map(makeFace(), out); }),
              HasSubstr("Function is not implemented in egp_SpatialMap"));
  EXPECT_THAT(errorOf([&] { egp_SpatialMap().map(egp_RawGraph(), out); }),
              HasSubstr("map( const egp_Graph& inGraphA, egp_SpatialGraph& "
                        "outGraphA ) const:\nMapping egp_RawGraph -> "
                        "egp_SpatialGraph not implemented in egp_SpatialMap"));
}

// The least that a merger has to provide: the form with an output graph. It ignores the second
// graph, so the expected result is simply the first.
class First : public egp_GraphMerger {
 public:
  using egp_GraphMerger::merge;
  void merge(const egp_SpatialGraph& graph1A, const egp_SpatialGraph&,
             egp_SpatialGraph& outA) const override {
    outA = graph1A;
  }
};

TEST(GraphMergerTest, ReturnsTheMergedGraph) {
  // Calls the form with two arguments, which First would hide without its using declaration.
  EXPECT_EQ(First().merge(makeFace(), egp_SpatialGraph()), makeFace());
}

}  // namespace

FACE_NAMESPACE_END
