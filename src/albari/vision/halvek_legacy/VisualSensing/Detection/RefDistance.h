#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_REFDISTANCE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_REFDISTANCE_H_

#include <optional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// The distance between two landmarks by which faces are measured, such as that
// between the eyes.
class vde_RefDistance : public ebs_TmplRecord<vde_RefDistance> {
 public:
  FACE_CLASS_ID(vde_RefDistance)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id1 =  ", selfA.id1);
    visitA("id2 =  ", selfA.id2);
    visitA("value = ", selfA.value);
  }

  vde_RefDistance() = default;
  vde_RefDistance(int32 id1A, int32 id2A, float valueA)
      : id1(id1A), id2(id2A), value(valueA) {}

  // In this graph: in space, and as an image shows it, which is less when the
  // head is turned. -1 if it lacks one of the nodes.
  float distance(const egp_SpatialGraph& graphA) const;
  float distanceInImage(const egp_SpatialGraph& graphA) const;
  // What to scale a reference graph by for that distance. Raises in the name of
  // a function if it lacks one of the nodes, or there is no distance.
  float factor(const egp_SpatialGraph& graphA, const char* functionA) const;

  int32 id1 = 0;
  int32 id2 = 1;
  float value = 0;  // What the distance should be.

 private:
  // From the first landmark to the second one.
  std::optional<ets_Float3DVec> span(const egp_SpatialGraph& graphA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_REFDISTANCE_H_
