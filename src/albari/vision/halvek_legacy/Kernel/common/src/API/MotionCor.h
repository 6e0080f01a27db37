#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MOTIONCOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MOTIONCOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"

FACE_NAMESPACE_BEGIN

// What an epi_MotionCor knows of the frames before. All of them are equal.
class epi_MotionCorState : public ebs_TmplRecord<epi_MotionCorState> {
 public:
  FACE_CLASS_ID(epi_MotionCorState)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("seq count =        ", selfA.seqCount);
    visitA("time =             ", selfA.time);
    visitA("time Q =           ", selfA.timeQ);
    visitA("time R =           ", selfA.timeR);
    visitA("in spatial graph = ", selfA.graph);
    visitA("momentum arr =     ", selfA.momenta);
  }

  void free() override { *this = epi_MotionCorState(); }

  int32 seqCount = 0;  // Of frames, up to 3.
  double time = 0;     // Of the last three frames, in seconds.
  double timeQ = 0;
  double timeR = 0;
  egp_SpatialGraph graph;     // As it came in.
  ets_Float3DVecArr momenta;  // How far each node went.
};

// Helps a tracker: moves the landmarks of a face on before the tracker looks
// for them, as far as they went from the last frame to this one.
class epi_MotionCor : public epi_TmplConverter<epi_MotionCor> {
 public:
  FACE_CLASS_ID(epi_MotionCor)
  static constexpr ebs_RecordTraits kRecord{203, ebs_REC_NAME};
  static constexpr const char* kVersionLabel = " version =  ";
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("in image info id =       ", selfA.inImageInfoId);
    visitA("out image info id =      ", selfA.outImageInfoId);
    visitA("in graph id =            ", selfA.inGraphId);
    visitA("out graph id =           ", selfA.outGraphId);
    visitA("select group mask =      ", selfA.selectGroupMask);
    visitA("factor =                 ", selfA.factor);
    visitA("use time stamps = ", selfA.useTimeStamps);
    visitA("estimate collective motion = ", selfA.estimateCollectiveMotion,
           201);
    visitA("process module =         ", selfA.processModule);
  }

  epi_MotionCor() { processApprovedOnly = true; }

  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override { processModule.frPtr.collectivate(); }
  void free() override;
  void reset() override;

  epi_DCRID inImageInfoId = epi_MAIN_IMAGE_INFO;
  epi_DCRID outImageInfoId = epi_MAIN_IMAGE_INFO;  // Or epi_UNUSED.
  epi_DCRID inGraphId = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID outGraphId = epi_MAIN_SPATIAL_GRAPH;  // The same.
  ebs_BitField selectGroupMask{0xFFFFFFFF};       // Of the nodes to move on.
  float factor = 0.9f;                            // Of the last motion.
  // Frames may come at different distances.
  bool useTimeStamps = false;
  // All nodes together make one smooth motion.
  bool estimateCollectiveMotion = false;
  ebs_ObjectFRef processModule;  // The tracker.

 protected:
  void inProcess() override;

 private:
  const egp_SpatialGraph& prepare();
  void applyMomenta(egp_SpatialGraph& graphA);
  void updateMomenta(const egp_SpatialGraph& graphA);

  ebs_Temporary<epi_MotionCorState> stateE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_MOTIONCOR_H_
