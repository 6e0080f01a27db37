#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TOOLKITGRAPHCREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TOOLKITGRAPHCREATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Gives users the few landmarks of a face that they ask for, and its box: those
// with certain ids, or a graph of their own, bent onto the face.
class vfr_ToolkitGraphCreator
    : public ebs_TmplRecord<vfr_ToolkitGraphCreator, epi_Module> {
 public:
  FACE_CLASS_ID(vfr_ToolkitGraphCreator)
  static constexpr ebs_RecordTraits kRecord{102, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id arr = ", selfA.idArr);
    visitA("group bf mask = ", selfA.groupMask);
    visitA("max nodes = ", selfA.maxNodes, 101);
    visitA("out graph ref = ", selfA.outGraph, 102);
  }

  ebs_IntArr idArr;        // In this order.
  ebs_BitField groupMask;  // A node has to be in all of these groups.
  // How many nodes to give. Others of the face follow those asked for.
  int32 maxNodes = 3;
  ebs_ObjectRef outGraph;  // An egp_SpatialGraph in place of all that, or none.

 protected:
  void inProcess() override;

 private:
  // The nodes of the face, by index, with those asked for in front.
  ebs_IntArr arrange(const egp_SpatialGraph& faceA) const;
  int32 find(const egp_SpatialGraph& faceA, int32 idA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TOOLKITGRAPHCREATOR_H_
