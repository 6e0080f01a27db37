#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_IDXSIMARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_IDXSIMARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

// How similar something is to the record with that index.
struct vcr_IdxSim {
  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  int32 index;
  float sim;
};

// The records that one is similar to. Or the best of many:
//
//   vcr_IdxSimArr best;
//   for (const vcr_IdxSim& pair : all) best.insertTopN(pair, 10);
//   while (best.size() > 0) use(best.popLast());  // The best one first.
class vcr_IdxSimArr : public ebs_TmplArrObj<vcr_IdxSimArr, vcr_IdxSim> {
 public:
  FACE_CLASS_ID(vcr_IdxSimArr)
  using ebs_TmplArrObj::operator=;

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  // These keep the nA best pairs, the best one last. The second one is for
  // indices that may be there already, with a lower similarity, and for lists
  // whose other candidates are worse than all in the list.
  void insertTopN(const vcr_IdxSim& pairA, int32 nA);
  void updateTopN(const vcr_IdxSim& pairA, int32 nA);
  vcr_IdxSim popLast();

 private:
  void moveUp(int32 positionA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_IDXSIMARR_H_
