#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"

#include <string>
#include <string_view>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

namespace {

std::string partnerOf(const std::string& nameA) {
  static constexpr std::string_view kLeft = "Left", kRight = "Right";
  std::string partner;
  for (size_t i = 0; i < nameA.size();) {
    if (nameA.compare(i, kLeft.size(), kLeft) == 0) {
      partner += kRight;
      i += kLeft.size();
    } else if (nameA.compare(i, kRight.size(), kRight) == 0) {
      partner += kLeft;
      i += kRight.size();
    } else {
      partner += nameA[i++];
    }
  }
  return partner;
}

}  // namespace

ebs_IntArr vde_leftRightIds(const ebs_IntAssoc& assocA) {
  ebs_IntArr ids;
  for (const auto& [name, id] : assocA) {
    int32 partner;
    if (name.find("Left") == std::string::npos || ids.contains(id) ||
        !assocA.find(partnerOf(name), partner)) {
      continue;
    }
    ids.append(id);
    ids.append(partner);
  }
  return ids;
}

int32 vde_mirrorId(const ebs_IntAssoc& assocA, int32 idA) {
  ebs_String name;
  int32 partner = idA;
  if (assocA.find(idA, name)) assocA.find(partnerOf(name), partner);
  return partner;
}

void vde_pairNames(ebs_ObjectRef& idsA) {
  if (!idsA.ptr) return;
  if (const auto* const assoc = ebs_cast<ebs_IntAssoc>(*idsA.ptr)) {
    idsA.set(vde_leftRightIds(*assoc));
  }
}

void vde_mirrorFace(egp_SpatialGraph& graphA, const ebs_ObjectRef& idsA,
                    const char* signatureA) {
  const auto* const ids = ebs_cast<ebs_IntArr>(idsA.ptr);
  if (ids == nullptr || ids->size() % 2 != 0) {
    throw ert_Error("%s:\ninvalid node id map", signatureA);
  }
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const int32 index = ids->find(graphA.node(i).id);
    if (index < ids->size()) graphA.node(i).id = (*ids)[index ^ 1];
  }
  vde_mirrorPose(graphA.principalMat, vde_EULER_ZYX);
}

ets_Float2DAlt vde_uprightAlt(const egp_SpatialGraph& faceA,
                              const egp_SpatialGraph& uprightA) {
  const egp_CommonNodes common(faceA, uprightA);
  ege_Cluster2D face = faceA.cluster2D(common.indices1);
  const ege_Cluster2D upright = uprightA.cluster2D(common.indices2);
  const ets_Float3DMat& pose = faceA.principalMat;
  if (pose == ets_Float3DMat().setIdentity()) {
    return face.alt(upright, ets_RIGID_MIRROR);
  }
  // The pose tells where the chin is, and that tells which of the two it is.
  const ets_Float2DVec down(pose.m[0][1], pose.m[1][1]);
  ege_Cluster2D withChin = face, uprightWithChin = upright;
  withChin.add(face.center() + down.normalized() * face.rmsRadius());
  uprightWithChin.add(upright.center() +
                      ets_Float2DVec(0, upright.rmsRadius()));
  const bool isMirrored =
      withChin.alt(uprightWithChin, ets_RIGID_MIRROR).mat.det() < 0;
  const ets_Float2DAlt mirror({}, {isMirrored ? -1.0f : 1.0f, 0, 0, 1});
  face.map(mirror);
  return face.alt(upright, ets_RIGID) * mirror;
}

FACE_NAMESPACE_END
