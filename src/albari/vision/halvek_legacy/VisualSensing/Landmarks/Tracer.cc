#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tracer.h"

FACE_NAMESPACE_BEGIN

namespace {

[[noreturn]] void raiseNotAvailable(const char* signatureA,
                                    const vlf_Tracer& tracerA) {
  throw ert_Error("%s:\nFunction is not available in %s\n", signatureA,
                  tracerA.classId().name);
}

}  // namespace

void vlf_Tracer::getRefGraph(egp_SpatialGraph&) const {
  raiseNotAvailable(
      "void vlf_Tracer::getRefGraph( egp_SpatialGraph& graphA ) const", *this);
}

void vlf_Tracer::refGraph(const egp_SpatialGraph&) {
  raiseNotAvailable(
      "void vlf_Tracer::refGraph( const egp_SpatialGraph& graphA )", *this);
}

void vlf_Tracer::getSpecs(vlf_Specs&) const {
  raiseNotAvailable("void vlf_Tracer::getSpecs( vlf_Specs& specsA ) const",
                    *this);
}

void vlf_Tracer::specs(const vlf_Specs&) {
  raiseNotAvailable("void vlf_Tracer::specs( const vlf_Specs& specsA )", *this);
}

vlf_PatchSize vlf_Tracer::sampleSize() const {
  raiseNotAvailable("vlf_PatchSize vlf_Tracer::sampleSize() const", *this);
}

void vlf_Tracer::initTiling(const eim_ByteImage&, int32, int32, int32, int32,
                            int32, int32, vlf_WayPoint&,
                            const ert_TmplArr<ets_IntRect>*) const {}

void vlf_Tracer::setSharedData(ebs_Object*) {}

void vlf_Tracer::releaseSharedData(ebs_Object*) {}

FACE_NAMESPACE_END
