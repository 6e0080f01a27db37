/*
 * Holds the faces found in one image, hands them out in order, and turns a face into a carrier, a
 * placed graph or a pose matrix. Faces pass through vfr_sortedFaces into fill, which also restarts
 * the reading position that next moves on. The two result methods read the queue's frame, so it
 * has to be taken from the same image before they are called.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FaceQueue.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr double kDegree = 3.14159265358979323846 / 180;

}  // namespace

void vfr_FaceQueue::fill(const vde_DetInfoArr& sortedFacesA) {
  facesE = sortedFacesA;
  // Only the first entry is tested, which is enough for sorted input: activities 0.3 and -0.5 both
  // stay, while -0.2 and -0.5 leave just -0.2.
  if (facesE.size() > 0 && facesE[0].act < 0) facesE.size(1, true);
  nextE = 0;
}

epi_CommonDCR vfr_FaceQueue::result(const vde_DetInfo& faceA,
                                    const egp_SpatialGraph& graphA,
                                    int32 widthA, int32 heightA) const {
  const ets_Float3DVec& uls = faceA.uls;
  // uls holds the upper left corner in x and y and the scale in z: a pattern 20 wide at scale 1.5
  // covers 30 pixels.
  const ets_FloatRect box(uls.x, uls.y,
                          uls.x + uls.z * static_cast<float>(widthA),
                          uls.y + uls.z * static_cast<float>(heightA));
  // Maps activity from -1..1 to 0..1, so 0.5 becomes 0.75. An activity of exactly 0 gives 0.5 but
  // does not count as a face here.
  return frame.result(graphA, box, (faceA.act + 1) * 0.5f, faceA.act > 0);
}

epi_CommonDCR vfr_FaceQueue::resultWithPose(const vde_DetInfo& faceA,
                                            const egp_SpatialGraph& graphA,
                                            int32 widthA, int32 heightA) const {
  epi_CommonDCR carrier = result(faceA, graphA, widthA, heightA);
  ebs_FloatArr pose;
  for (const float value : {faceA.tilt, faceA.pan, faceA.roll, 1.0f}) {
    pose.append(value);
  }
  carrier.set(epi_POSE_INFO).set(pose);
  return carrier;
}

vde_DetInfoArr vfr_sortedFaces(const vde_DetInfoArr& facesA) {
  vde_DetInfoArr sorted;
  for (const int32 i : facesA.sortIndexes(1)) sorted.append(facesA[i]);
  return sorted;
}

egp_SpatialGraph vfr_placedGraph(const egp_SpatialGraph& refGraphA,
                                 const vde_DetInfo& faceA, int32 widthA,
                                 int32 heightA) {
  egp_SpatialGraph graph = refGraphA;
  graph.scale(faceA.uls.z, {});
  graph.translate(ets_Float2DVec(faceA.uls.x, faceA.uls.y));
  // The turn comes last because its centre is that of the pattern already scaled and moved into
  // the image. Roll is in degrees, rotate gets radians.
  if (faceA.roll != 0) {
    graph.rotate(faceA.roll * kDegree,
                 vde_ulsToCenter(faceA.uls, widthA, heightA), graph);
  }
  return graph;
}

ets_Float3DMat vfr_poseMat(const vde_DetInfo& faceA) {
  return vde_poseMat({faceA.tilt, faceA.pan, faceA.roll}, vde_EULER_ZYX);
}

FACE_NAMESPACE_END
