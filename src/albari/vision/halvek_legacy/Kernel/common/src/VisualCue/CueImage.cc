#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// Calls functionA( i, point, cue ) for all points.
template <typename Function>
void forPoints(const ege_Cluster2D& clusterA, const evc_CueCollection& collA,
               ebs_FloatArr& simArrA, const Function& functionA) {
  collA.requireSize(clusterA.size());
  simArrA.size(clusterA.size(), false);
  for (int32 i = 0; i < clusterA.size(); ++i) {
    simArrA[i] = functionA(i, clusterA[i], collA.cue(i));
  }
}

}  // namespace

bool evc_CueImage::isCueClass(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(evc_Cue::staticClassId());
}

const ebs_ClassId& evc_CueImage::collectionClassId() const {
  return evc_CueArr::staticClassId();
}

evc_CueCollection& evc_CueImage::extractCues(
    const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const {
  auto* const arr = ebs_cast<evc_CueArr>(outCueCollectionA);
  if (arr == nullptr) {
    throw ert_Error(
        "virtual evc_CueCollection& extractCues( const ege_Cluster2D& "
        "clusterA, evc_CueCollection& outCueCollectionA ) const: cannot store "
        "extracted cues into '%s'",
        outCueCollectionA.classId().name);
  }
  arr->free();
  for (const ets_Float2DVec& point : clusterA)
    arr->cues.append().set(cue(point));
  return outCueCollectionA;
}

ebs_FloatArr& evc_CueImage::simArr(const ege_Cluster2D& clusterA,
                                   const evc_CueCollection& collA,
                                   ebs_FloatArr& simArrA) const {
  forPoints(clusterA, collA, simArrA,
            [&](int32, const ets_Float2DVec& pointA, const evc_Cue& cueA) {
              return cue(pointA).sim(cueA);
            });
  return simArrA;
}

ebs_FloatArr& evc_CueImage::simArr(const evc_CueCollection& collA,
                                   const ege_Cluster2D& clusterA,
                                   ebs_FloatArr& simArrA) const {
  forPoints(clusterA, collA, simArrA,
            [&](int32, const ets_Float2DVec& pointA, const evc_Cue& cueA) {
              return cueA.sim(cue(pointA));
            });
  return simArrA;
}

ets_Float2DVecArr& evc_CueImage::dispArr(const ege_Cluster2D& clusterA,
                                         const evc_CueCollection& collA,
                                         ebs_FloatArr& simArrA,
                                         ets_Float2DVecArr& vecArrA) const {
  vecArrA.size(clusterA.size(), false);
  forPoints(clusterA, collA, simArrA,
            [&](int32 i, const ets_Float2DVec& pointA, const evc_Cue& cueA) {
              return cue(pointA).disp(cueA, vecArrA[i]);
            });
  return vecArrA;
}

ets_Float2DVecArr& evc_CueImage::dispArr(const evc_CueCollection& collA,
                                         const ege_Cluster2D& clusterA,
                                         ebs_FloatArr& simArrA,
                                         ets_Float2DVecArr& vecArrA) const {
  vecArrA.size(clusterA.size(), false);
  forPoints(clusterA, collA, simArrA,
            [&](int32 i, const ets_Float2DVec& pointA, const evc_Cue& cueA) {
              return cueA.disp(cue(pointA), vecArrA[i]);
            });
  return vecArrA;
}

evc_CueImagePtr& evc_CueImagePtr::create(const ebs_ClassId& classIdA) {
  if (!classIdA.isDerivedFrom(evc_CueImage::staticClassId())) {
    throw ert_Error(
        "evc_CueImagePtr& evc_CueImagePtr::create( const ebs_ClassId& classIdA "
        "): classIdA '%s' is not a cue image",
        classIdA.name);
  }
  ebs_ObjectPtr object;
  object.create(classIdA);
  *this = &dynamic_cast<evc_CueImage&>(*object);
  return *this;
}

FACE_NAMESPACE_END
