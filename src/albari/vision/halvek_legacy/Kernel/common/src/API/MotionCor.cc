/*
 * Moves the nodes of a graph ahead by their last motion, lets the tracker in processModule correct
 * them, and learns the next motion from the result. For each frame inProcess runs prepare,
 * applyMomenta, the tracker, prepare again and updateMomenta, in this order. stateE carries the
 * incoming graph, the momenta and the times from one step and one frame to the next. The first two
 * frames only fill it, so nodes are first moved on in the third.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/MotionCor.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Input.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"

FACE_NAMESPACE_BEGIN

namespace {

// Puts the linear motion that comes closest in place of each node's own.
void makeCollective(const egp_SpatialGraph& graphA,
                    ets_Float3DVecArr& momentaA) {
  // An empty graph has no mean, and the division below would be by zero.
  const int32 count = momentaA.size();
  if (count == 0) return;
  const ets_Float3DVec center = graphA.center();
  ets_Float3DVec mean;
  for (const ets_Float3DVec& momentum : momentaA) mean += momentum;
  mean *= 1 / static_cast<float>(count);

  float xx = 0, yy = 0, xy = 0;          // Of the positions.
  float xu = 0, yu = 0, xv = 0, yv = 0;  // Of positions and momenta.
  for (int32 i = 0; i < count; ++i) {
    const ets_Float3DVec p = graphA.position(i) - center;
    const ets_Float3DVec m = momentaA[i] - mean;
    xx += p.x * p.x;
    yy += p.y * p.y;
    xy += p.x * p.y;
    xu += p.x * m.x;
    yu += p.y * m.x;
    xv += p.x * m.y;
    yv += p.y * m.y;
  }
  ets_Float3DMat linear;
  // Nodes on one line tell nothing about a turn: all move alike.
  if (!ege_isFlat({xx, xy, xy, yy})) {
    // Solves the least squares equations for a 2x2 matrix by Cramer's rule. Four nodes at distance
    // 1 from the center on both axes, each moving out by 0.1, give xx = yy = 2, xu = yv = 0.2 and
    // det = 4, so the diagonal is 2 * 0.2 / 4 = 0.1. Depth has no part in it and gets the mean
    // alone.
    const float det = xx * yy - xy * xy;
    linear = ets_Float3DMat(yy * xu - xy * yu, xx * yu - xy * xu, 0,  //
                            yy * xv - xy * yv, xx * yv - xy * xv, 0,  //
                            0, 0, 0) *
             (1 / det);
  }
  for (int32 i = 0; i < count; ++i) {
    momentaA[i] = linear.mapVec(graphA.position(i) - center) + mean;
  }
}

}  // namespace

esm_InStream& epi_MotionCor::read(esm_InStream& inA) {
  epi_Module::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  // Such files do not hold the field, and a reused object would keep its old value.
  if (version < 201) estimateCollectiveMotion = false;
  const epi_FileFieldReader reader{{inA, version}, 201};
  forFields(*this, [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
    const void* const field = &fieldA;
    // Up to version 2.01, no "=" stands between label and file.
    const bool isOldFile = field == &processModule && version <= 201;
    reader(isOldFile ? "process module" : labelA, fieldA, sinceA);
    // Older text files have one more entry after the mask. It is read only to get past it.
    if (field == &selectGroupMask && version <= 202 && inA.isText()) {
      epi_MotionCorMode unused;
      inA.expect("motion correction mode =");
      inA >> unused;
    }
  });
  return inA;
}

void epi_MotionCor::free() {
  processModule = ebs_ObjectFRef();
  stateE.free();
}

void epi_MotionCor::reset() {
  // The graph and the momenta may stay: with a count of 0 they are written again before they are
  // next read.
  stateE.seqCount = 0;
  stateE.time = stateE.timeQ = stateE.timeR = 0;
}

void epi_MotionCor::inProcess() {
  prepare();
  applyMomenta(commonDCR().own<egp_SpatialGraph>(inGraphId));
  ebs_Object* const object = epi_accessibleObject(processModule);
  auto* const tracker =
      object != nullptr ? ebs_cast<epi_Module>(*object) : nullptr;
  if (tracker == nullptr) {
    throw ert_Error(
        "void epi_MotionCor::inProcess() const: cannot do motion correction, "
        "no tracking module accessible ");
  }
  commonDCR() = tracker->process(commonDCR());
  // The tracker's result has replaced the carrier, so input is checked and the graph fetched anew.
  const egp_SpatialGraph& graph = prepare();
  updateMomenta(graph);
  if (outImageInfoId != epi_UNUSED) {
    auto& info = commonDCR().own<eim_ImageInfo>(outImageInfoId);
    info.boundingBox = graph.boundingBox();
    info.boundingPolygon = graph.convexHull();
  }
}

const egp_SpatialGraph& epi_MotionCor::prepare() {
  constexpr char kFunction[] = "void epi_MotionCor::initDCR() const";
  epi_CommonDCR& carrier = commonDCR();
  epi_requireInput(carrier, inImageInfoId, "image info", kFunction);
  if (outImageInfoId != epi_UNUSED && outImageInfoId != inImageInfoId) {
    const eim_ImageInfo info = carrier.object<eim_ImageInfo>(inImageInfoId);
    carrier.set(outImageInfoId).set(info);
  }
  const egp_SpatialGraph& graph = epi_inputGraph(carrier, inGraphId, kFunction);
  if (outGraphId != inGraphId) {
    throw ert_Error("%s: cannot write result to graph object of type '%s'",
                    kFunction, epi_name(outGraphId));
  }
  return graph;
}

void epi_MotionCor::applyMomenta(egp_SpatialGraph& graphA) {
  epi_MotionCorState& state = stateE;
  // Kept before the nodes move, so that updateMomenta measures the whole way from here to the
  // tracked place, not just the tracker's correction.
  state.graph = graphA;
  if (useTimeStamps) {
    state.time = commonDCR()
                     .object<eim_ImageInfo>(inImageInfoId)
                     .acquisitionTime.seconds;
  }
  // Momenta exist only once two frames have been tracked.
  if (state.seqCount < 2) return;
  if (graphA.nodeCount() != state.momenta.size()) {
    throw ert_Error(
        "epi_MotionCor::applyMomenta(): incoming graph has %d nodes, but size "
        "of stored momentum array is %d ",
        graphA.nodeCount(), state.momenta.size());
  }
  float scale = 1;
  if (useTimeStamps && state.time > state.timeQ && state.timeQ > state.timeR) {
    // Stretches the motion to the new time gap. Frames at 0, 0.04 and 0.12 seconds give 0.08 /
    // 0.04 = 2. If either gap is not positive, the scale stays 1.
    scale = static_cast<float>((state.time - state.timeQ) /
                               (state.timeQ - state.timeR));
  }
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    if ((graphA.node(i).groups & selectGroupMask).bits == 0) continue;
    graphA.position(i) += state.momenta[i] * scale;
  }
}

void epi_MotionCor::updateMomenta(const egp_SpatialGraph& graphA) {
  epi_MotionCorState& state = stateE;
  if (state.seqCount >= 1) {
    // Momenta belong to nodes by index, so the tracker must keep the nodes as they were.
    if (!state.graph.hasTopologyOf(graphA)) {
      throw ert_Error(
          "epi_MotionCor::updateMomenta(): graph in DCR has new topology ");
    }
    state.momenta.size(graphA.nodeCount(), false);
    for (int32 i = 0; i < graphA.nodeCount(); ++i) {
      state.momenta[i] =
          (graphA.position(i) - state.graph.position(i)) * factor;
    }
    if (estimateCollectiveMotion) makeCollective(state.graph, state.momenta);
  }
  // Q has to move to R before it is overwritten.
  state.timeR = state.timeQ;
  state.timeQ = state.time;
  // Stops at 3, as only the steps to 1 and 2 make a difference.
  state.seqCount = std::min(state.seqCount + 1, 3);
}

FACE_NAMESPACE_END
