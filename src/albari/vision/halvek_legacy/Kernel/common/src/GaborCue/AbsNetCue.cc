/*
 * Rates how well jets fit a place by running their magnitudes through a network, either the one
 * that a cue holds or one from an array with a network for each node.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/AbsNetCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CreateTrafo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Jet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Net.h"

FACE_NAMESPACE_BEGIN

float egc_AbsNetCue::sim(const evc_Cue& cueA) const {
  const uint32 number = cueA.classId().number;
  if (number != egc_APhCue::staticClassId().number &&
      number != egc_AbsCue::staticClassId().number) {
    throw ert_Error(
        "float egc_AbsCue::sim( const evc_Cue& cueA ) const: cannot compare %s "
        "to %s",
        classId().name, cueA.classId().name);
  }
  // Both kinds of jets become magnitudes here, so the network gets the same sort of input from
  // either.
  egc_AbsCue jet;
  jet.copy(cueA);
  return netRef.object<enn_Net>().activity(jet.components);
}

ebs_ObjectPtr egc_AbsNetCue::createTrafo(int32 precisionA) const {
  return egc_createTrafo(egc_AbsCue::staticClassId(), gaborParam, precisionA);
}

const egc_AbsNetCue& egc_AbsNetCueArr::cue(int32 indexA) const {
  // Fills the one shared cue, so the next call changes what an earlier reference shows.
  cueE.gaborParam = gaborParamE;
  cueE.netRef.ptr = netArr.element(indexA);
  return cueE;
}

void egc_AbsNetCueArr::init(int32 nodesA, const egc_GaborParam& gaborParamA) {
  // Drops the old networks first, also where the number of nodes stays the same.
  netArr.free();
  netArr.setSize(nodesA);
  gaborParamE = gaborParamA;
}

ebs_ObjectPtr egc_AbsNetCueArr::createTrafo(int32 precisionA) const {
  return egc_createTrafo(egc_AbsCue::staticClassId(), gaborParamE, precisionA);
}

FACE_NAMESPACE_END
