#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_ALIGNMENT_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_ALIGNMENT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Bring a face, which a graph locates in an image, together with a reference
// graph, so that faces can be compared place by place. Both graphs need two
// nodes with the same ids, and both images need pixels; else all of them raise
// but vfs_bendGraph.

// Becomes the face turned, scaled, moved and maybe mirrored, so that its nodes
// come closest to those of the reference. Returns the map from the image there.
ets_Float2DAlt vfs_alignFace(const eim_ByteImage& imageA,
                             const egp_SpatialGraph& graphA,
                             const egp_SpatialGraph& referenceA, int32 widthA,
                             int32 heightA, eim_ByteImage& faceA);

// The same, and moves the nodes of the reference to where the face has them.
// Nodes that the face lacks go with the others.
void vfs_alignFaceAndReference(const eim_ByteImage& imageA,
                               const egp_SpatialGraph& graphA, int32 widthA,
                               int32 heightA, eim_ByteImage& faceA,
                               egp_SpatialGraph& referenceA);

// Moves the nodes of a graph to where the face has them, and the others along.
// Their depth becomes 0, and the pose stays. A face without any of the nodes
// leaves them in place.
void vfs_bendGraph(const egp_SpatialGraph& faceA, egp_SpatialGraph& graphA);

// Becomes the face bent, so that all nodes lie where the reference has them.
void vfs_bendFace(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
                  const egp_SpatialGraph& referenceA, int32 widthA,
                  int32 heightA, eim_ByteImage& faceA);

// Evens out the light of an aligned face, as it is in the box of the nodes.
// Nodes on a level or upright line, such as two eyes, have none and change
// nothing.
void vfs_equalizeFace(const egp_SpatialGraph& nodesA, eim_ByteImage& faceA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_ALIGNMENT_H_
