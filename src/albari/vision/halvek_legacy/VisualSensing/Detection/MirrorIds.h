#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_MIRRORIDS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_MIRRORIDS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Landmarks whose names differ in the words "Left" and "Right" are each other's
// partners: where one is, the other one is in a mirrored image.

// The ids of all partners: left, right, left, right, ...
ebs_IntArr vde_leftRightIds(const ebs_IntAssoc& assocA);

// The id itself if it has no partner.
int32 vde_mirrorId(const ebs_IntAssoc& assocA, int32 idA);

// For files, which may hold the names in place of the pairs.
void vde_pairNames(ebs_ObjectRef& idsA);
// Makes a face that of its mirror image, but leaves its nodes where they are:
// partners exchange their ids, and the head turns to the other side. Raises, in
// the name of a function, if the object holds no pairs.
void vde_mirrorFace(egp_SpatialGraph& graphA, const ebs_ObjectRef& idsA,
                    const char* signatureA =
                        "void vde_LocalPoseDetector::mirrorNodeIds( "
                        "egp_SpatialGraph& graphA ) const");

// What takes a face, perhaps such a mirror image, closest to an upright one.
// Eyes alone fit upside down as well, so the pose of the face counts, too, if
// it has any.
ets_Float2DAlt vde_uprightAlt(const egp_SpatialGraph& faceA,
                              const egp_SpatialGraph& uprightA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_MIRRORIDS_H_
