/*
 * Connects graphs with the wavelets that their cues were made from. Each createTrafo() asks its
 * graph for the parameters and passes them on with the class of cue to be computed. The parameters
 * come from the cue array, which must have the type that belongs to the graph. The integrator at
 * the end also accepts a bare net.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Graph.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CreateTrafo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Jet.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename CueArr>
const egc_GaborParam& gaborParamOf(const evc_CueGraph& graphA,
                                   const ebs_ClassId& classIdA) {
  // classIdA serves only the message, which names the graph class and the type of cues found.
  const auto* const cues = ebs_cast<CueArr>(graphA.cues());
  if (cues != nullptr) return cues->gaborParam();
  throw ert_Error(
      "const egc_GaborParam& %s::gaborParam() const: cannot extract gabor "
      "parameter form cue data collection '%s'",
      classIdA.name, graphA.cues().classId().name);
}

}  // namespace

ebs_ObjectPtr egc_APhBunchGraph::createTrafo(int32 precisionA) const {
  // gaborParam() raises for cues of another type, so no trafo is made then.
  return egc_createTrafo(egc_APhCue::staticClassId(), gaborParam(), precisionA);
}

const egc_GaborParam& egc_APhBunchGraph::gaborParam() const {
  return gaborParamOf<egc_APhBunchCueArr>(*this, staticClassId());
}

ebs_ObjectPtr egc_AbsNetGraph::createTrafo(int32 precisionA) const {
  // Asks for egc_AbsCue where the bunch graph asks for egc_APhCue.
  return egc_createTrafo(egc_AbsCue::staticClassId(), gaborParam(), precisionA);
}

const egc_GaborParam& egc_AbsNetGraph::gaborParam() const {
  return gaborParamOf<egc_AbsNetCueArr>(*this, staticClassId());
}

ebs_Object& egc_NetIntegrator::operator=(const ebs_Object& objectA) {
  // A net replaces only netRef and leaves the other fields alone; anything else goes to the
  // assignment of the record.
  if (ebs_cast<enn_Net>(objectA) == nullptr) {
    return ebs_TmplRecord::operator=(objectA);
  }
  netRef.set(objectA);
  return *this;
}

FACE_NAMESPACE_END
