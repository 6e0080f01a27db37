#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_POSEEST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_POSEEST_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Tells from the landmarks of a face how the head is turned: the principal
// matrix of the graph becomes the rotation times the size of the face.
//
// A reference graph says where the landmarks are in space. Each triangle of it
// that is found in the image gives two possible poses. What counts is the one
// that fits all other landmarks best, or the mean of those that fit well
// enough.
class epi_PoseEst : public epi_TmplConverter<epi_PoseEst> {
 public:
  FACE_CLASS_ID(epi_PoseEst)
  static constexpr ebs_RecordTraits kRecord{202, ebs_REC_NAME};
  static constexpr const char* kVersionLabel = " version =            ";
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("in graph id =                    ", selfA.inGraphId);
    visitA("out graph id =                   ", selfA.outGraphId);
    visitA("select group mask =              ", selfA.selectGroupMask);
    visitA("evaluation group mask =          ", selfA.evaluationGroupMask);
    visitA("pose estimation mode =           ", selfA.poseEstMode);
    visitA("reference graph ", selfA.referenceGraph);
    visitA("triangle arr =                   ", selfA.triangles);
    visitA("maximal average node deviation = ", selfA.maxDeviation);
  }

  epi_PoseEst() { processApprovedOnly = true; }

  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override;
  void free() override;

  epi_DCRID inGraphId = epi_MAIN_SPATIAL_GRAPH;
  // The same, or epi_MAIN_SPATIAL_GRAPH.
  epi_DCRID outGraphId = epi_MAIN_SPATIAL_GRAPH;
  ebs_BitField selectGroupMask{0xFFFFFFFF};
  ebs_BitField evaluationGroupMask{0xFFFFFFFF};  // Of the nodes that must fit.
  epi_PoseEstMode poseEstMode = epi_LINEAR_RANSAC;
  ebs_ObjectFRef referenceGraph;  // An egp_SpatialGraph.
  ets_Int3DVecArr triangles;      // Places of nodes in it.
  // In pixels. With 0 or less only the best pose counts.
  float maxDeviation = 0;

 protected:
  void inProcess() override;

 private:
  const egp_SpatialGraph& reference() const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_POSEEST_H_
