#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FACEQUEUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FACEQUEUE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"

FACE_NAMESPACE_BEGIN

// The faces that a finder found in an image, to be handed out one by one.
//
//   queue.frame.take(carrier);
//   queue.fill(vfr_sortedFaces(found));
//   while (const vde_DetInfo* face = queue.next()) ...
class vfr_FaceQueue {
 public:
  void clear() { fill({}); }
  // The most certain one has to be the first. If even that is no face, only
  // this best guess is handed out.
  void fill(const vde_DetInfoArr& sortedFacesA);

  // Null when all are out.
  const vde_DetInfo* next() {
    return nextE < facesE.size() ? &facesE[nextE++] : nullptr;
  }
  const vde_DetInfoArr& faces() const { return facesE; }

  // The carrier for a face. The box is the detector's pattern there.
  epi_CommonDCR result(const vde_DetInfo& faceA, const egp_SpatialGraph& graphA,
                       int32 widthA, int32 heightA) const;
  // With tilt, pan and roll, and a scale of 1.
  epi_CommonDCR resultWithPose(const vde_DetInfo& faceA,
                               const egp_SpatialGraph& graphA, int32 widthA,
                               int32 heightA) const;

  vde_Frame frame;  // What they were found in.

 private:
  vde_DetInfoArr facesE;
  int32 nextE = 0;
};

// By activity, the highest first.
vde_DetInfoArr vfr_sortedFaces(const vde_DetInfoArr& facesA);

// The graph of a detector's pattern, moved to where the face is.
egp_SpatialGraph vfr_placedGraph(const egp_SpatialGraph& refGraphA,
                                 const vde_DetInfo& faceA, int32 widthA,
                                 int32 heightA);
// How the head is turned, as graphs carry it.
ets_Float3DMat vfr_poseMat(const vde_DetInfo& faceA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FACEQUEUE_H_
