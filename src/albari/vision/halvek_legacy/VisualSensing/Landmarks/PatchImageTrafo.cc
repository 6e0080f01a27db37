#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchImageTrafo.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/HistEqualization.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "void vlf_PatchImageTrafo::process( const eim_Image& inImageA, const "
    "egp_SpatialGraph& inGraphA, eim_Image& outImageA, egp_SpatialGraph* "
    "outGraphPtrA ) const";

constexpr float kScaleThreshold = 3;  // See eim_filterWarp.

// How the head is turned beside its roll, and how many pixels of the image are
// one of the reference.
struct View {
  View(const egp_SpatialGraph& referenceA, const egp_SpatialGraph& graphA,
       bool depthFitA) {
    if (!depthFitA) {
      const float det = egp_alt(referenceA, graphA, ets_RIGID_MIRROR).mat.det();
      scale = std::sqrt(std::max(det, 0.0f));
      return;
    }
    attitude = egp_rigidAlt(referenceA, graphA).mat;
    scale = static_cast<float>(attitude.row(0).norm());
    if (scale > 0) attitude *= 1 / scale;
    vde_uprightPose(attitude, vde_EULER_ZXY);
  }

  ets_Float3DMat attitude = ets_Float3DMat().setIdentity();
  float scale;
};

// The affine part of the map tells how size and roll of the head change.
void mapFace(egp_SpatialGraph& graphA, const ets_VectorMap2D& mapA,
             const ets_Float2DMat& affineA) {
  // Mirrors keep the depths.
  const float scale = affineA.det() > 0 ? std::sqrt(affineA.det()) : 1;
  const ets_Float2DMat roll = affineA * (1 / scale);
  graphA.principalMat = ets_Float3DMat(roll.m[0][0], roll.m[0][1], 0,
                                       roll.m[1][0], roll.m[1][1], 0, 0, 0, 1) *
                        graphA.principalMat;
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    ets_Float3DVec& position = graphA.position(i);
    const ets_Float2DVec mapped = mapA.map(ets_Float2DVec(position));
    position = {mapped.x, mapped.y, position.z * scale};
  }
}

ege_RBFMap2D bending(const egp_SpatialGraph& fromA,
                     const egp_SpatialGraph& toA) {
  return egp_rbfMap(fromA, toA, ets_RIGID_MIRROR, ege_RBF_LINEAR);
}

}  // namespace

esm_InStream& vlf_PatchImageTrafo::read(esm_InStream& inA) {
  vde_ImageTrafo::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  forFields(*this, [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
    const std::string_view label = labelA;
    const auto is = [label](std::string_view nameA) {
      return label.substr(0, nameA.size()) == nameA;
    };
    if (version == 100 && is("ref distance")) {
      refDistance = vde_RefDistance();
      return reader(labelA, refDistance.value);
    }
    const bool isRequired = is("ref graph") || is("full warp") ||
                            is("ref distance") || is("offset");
    if (!inA.isText() || isRequired) return reader(labelA, fieldA, sinceA);
    if (ebs_hasField(inA, labelA)) reader(labelA, fieldA);
  });
  vde_pairNames(nodeIdMap);
  return inA;
}

bool vlf_PatchImageTrafo::accepts(const ebs_ClassId& inClassA,
                                  const ebs_ClassId& outClassA) const {
  return inClassA.isDerivedFrom(eim_ByteImage::staticClassId()) &&
         outClassA.isDerivedFrom(eim_ByteImage::staticClassId());
}

void vlf_PatchImageTrafo::process(const eim_Image& inImageA,
                                  const egp_SpatialGraph& inGraphA,
                                  eim_Image& outImageA) const {
  process(inImageA, inGraphA, outImageA, nullptr);
}

void vlf_PatchImageTrafo::process(const eim_Image& inImageA,
                                  const egp_SpatialGraph& inGraphA,
                                  eim_Image& outImageA,
                                  egp_SpatialGraph& outGraphA) const {
  process(inImageA, inGraphA, outImageA, &outGraphA);
}

void vlf_PatchImageTrafo::process(const eim_Image& inImageA,
                                  const egp_SpatialGraph& inGraphA,
                                  eim_Image& outImageA,
                                  egp_SpatialGraph* outGraphPtrA) const {
  egp_SpatialGraph face = inGraphA;
  if (enforcePositivePan &&
      vde_poseVec(face.principalMat, vde_EULER_ZXY).y < 0) {
    constexpr ert_Require require{
        "void vlf_PatchImageTrafo::flipGraph( egp_SpatialGraph& graphA ) "
        "const"};
    require(bool(nodeIdMap.ptr), "nodeIdMapE not set");
    vde_mirrorFace(face, nodeIdMap, require.signature);
  }
  egp_requireCommonNode(face, refGraph.object<egp_SpatialGraph>(), kProcess);
  const int32 patchWidth = width < 0 ? outImageA.width() : width;
  const int32 patchHeight = height < 0 ? outImageA.height() : height;
  if (std::max(patchWidth, patchHeight) > 1 << 15) {
    throw ert_Error("%s:\nno image has room for the patch", kProcess);
  }
  const ets_Float2DVec center =
      ets_Float2DVec(patchWidth * 0.5f, patchHeight * 0.5f) + offset;
  egp_SpatialGraph reference = centeredReference();
  const View view(reference, face, depthFit);
  // Moves the face to where the reference is in a patch so many times as large.
  const auto place = [&](float scaleA, eim_Image& imageA) {
    egp_SpatialGraph placed = reference;
    placed.transform(view.attitude, ets_Float3DVec());
    placed.scale(scaleA, ets_Float3DVec());
    placed.translate(center * scaleA);
    // Of two eyes, this may turn mirrored faces upside down. Models know that.
    const ets_Float2DAlt alt = egp_alt(face, placed, ets_RIGID_MIRROR);
    warp(inImageA, alt, ebs_toInt32(patchWidth * scaleA),
         ebs_toInt32(patchHeight * scaleA), imageA);
    mapFace(face, alt, alt.mat);
  };

  if (!fullWarp) {
    place(1, outImageA);
  } else {
    const auto* source = ebs_cast<eim_ByteImage>(inImageA);
    auto* const patch = ebs_cast<eim_ByteImage>(outImageA);
    if (source == nullptr || patch == nullptr) {
      throw ert_Error(
          "%s:\nfullWarpE = true on combination in-image (%s) and out-image "
          "(%s) is not yet supported",
          kProcess, inImageA.classId().name, outImageA.classId().name);
    }
    // Bending skips pixels, so that large faces are made smaller first.
    eim_ByteImage smaller;
    if (view.scale > 2) {
      place(2, smaller);
      source = &smaller;
    }
    reference.translate(center);
    patch->warpInverse(*source, bending(reference, face), patchWidth,
                       patchHeight);
    if (outGraphPtrA != nullptr) {
      const ege_RBFMap2D map = bending(face, reference);
      mapFace(face, map, map.alt().mat);
    }
  }
  if (outGraphPtrA != nullptr) *outGraphPtrA = face;
  if (histEqualization) eim_HistEqualization().equalize(outImageA, outImageA);
}

// In the size that it has in the patch, about the origin.
egp_SpatialGraph vlf_PatchImageTrafo::centeredReference() const {
  egp_SpatialGraph graph = refGraph.object<egp_SpatialGraph>();
  const float distance = refDistance.distance(graph);
  if (!(distance > 0) || !(refDistance.value > 0)) {
    throw ert_Error("%s:\nno reference distance", kProcess);
  }
  graph.translate(-graph.center());
  graph.scale(refDistance.value / distance, ets_Float3DVec());
  if (poseVec.norm2() != 0) {
    graph.transform(vde_poseMat(poseVec, vde_EULER_ZXY), ets_Float3DVec());
  }
  return graph;
}

void vlf_PatchImageTrafo::warp(const eim_Image& inImageA,
                               const ets_Float2DAlt& altA, int32 widthA,
                               int32 heightA, eim_Image& outImageA) const {
  const auto tryAs = [&](auto* outPtrA) {
    using Image = std::remove_pointer_t<decltype(outPtrA)>;
    const auto* const in = ebs_cast<Image>(inImageA);
    if (in == nullptr || outPtrA == nullptr) return false;
    eim_filterWarp(*outPtrA, *in, altA, widthA, heightA, kScaleThreshold, true,
                   filterWarpCoordAdjust);
    return true;
  };
  if (tryAs(ebs_cast<eim_ByteImage>(outImageA)) ||
      tryAs(ebs_cast<eim_UVByteImage>(outImageA))) {
    return;
  }
  throw ert_Error(
      "%s:\ncombination in-image (%s) and out-image (%s) is not yet supported",
      kProcess, inImageA.classId().name, outImageA.classId().name);
}

FACE_NAMESPACE_END
