/*
 * Turns an image into a pyramid once, in init(), and afterwards computes jets from it for single
 * places, which extractCues() stores in any collection that takes jets.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"

FACE_NAMESPACE_BEGIN

namespace {

// Four levels halve each side three times: 64 gives 32, 16 and 8, but 60 stops at 15.
constexpr int32 kLevels = 4;

}  // namespace

void egc_APhSpcCueImg::init(const eim_Image& imageA,
                            const egc_GaborParam& gaborParamA) {
  pyramidE.depth(kLevels);
  pyramidE = imageA;
  // After the assignment, because width() asks the pyramid.
  trafoE.init(gaborParamA, width(), kLevels - 1);
}

bool egc_APhSpcCueImg::isCueClass(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(egc_APhCue::staticClassId());
}

const ebs_ClassId& egc_APhSpcCueImg::collectionClassId() const {
  return egc_APhHomCueArr::staticClassId();
}

evc_CueCollection& egc_APhSpcCueImg::extractCues(
    const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const {
  // Null for other collections, so that they get an error before anything is stored.
  auto* const jets = dynamic_cast<egc_JetCollection*>(&outCueCollectionA);
  if (jets == nullptr) {
    throw ert_Error(
        "evc_CueCollection& extractCues( const ege_Cluster2D& clusterA, "
        "evc_CueCollection& outCueCollectionA ) const: cannot store cues in "
        "'%s'",
        outCueCollectionA.classId().name);
  }
  jets->init(clusterA.size(), trafoE.gaborParam());
  for (int32 i = 0; i < clusterA.size(); ++i) {
    jets->setCue(i, cue(clusterA[i].x, clusterA[i].y));
  }
  return outCueCollectionA;
}

FACE_NAMESPACE_END
