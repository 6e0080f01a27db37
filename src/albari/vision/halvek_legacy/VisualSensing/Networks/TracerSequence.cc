/*
 * Runs several tracers as one. Beside the array of tracers there is a list with a compiled stage
 * or null for each, and evaluate() goes through both in step until a way point is rejected. As the
 * stages are made from the tracers, changes of these or of their shared data end in compile(), by
 * way of link(), setSharedData() or releaseSharedData().
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TracerSequence.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"

FACE_NAMESPACE_BEGIN

vin_TracerSequence::vin_TracerSequence(const vin_TracerSequence& sequenceA)
    : vin_TracerSequence() {
  *this = sequenceA;
}

vin_TracerSequence& vin_TracerSequence::operator=(
    const vin_TracerSequence& sequenceA) {
  if (&sequenceA == this) return *this;
  tracerArrE = sequenceA.tracerArrE;
  refGraphRef = sequenceA.refGraphRef;
  specsRef = sequenceA.specsRef;
  size = sequenceA.size;
  sharedDataE = sequenceA.sharedDataE;
  // compiledE is not assigned above, but made anew from this object's own tracers.
  link();
  return *this;
}

esm_InStream& vin_TracerSequence::read(esm_InStream& inA) {
  unlink();
  try {
    vin_TmplModelTracer::read(inA);
    // tracer() raises for an object of another class, so that it happens here and not in
    // evaluate().
    for (int32 i = 0; i < tracerArrE.size(); ++i) tracer(i);
  } catch (...) {
    free();
    throw;
  }
  link();
  return inA;
}

void vin_TracerSequence::free() {
  compiledE.clear();
  tracerArrE.free();
  refGraphRef = ebs_ObjectRef();
  specsRef = ebs_ObjectRef();
}

void vin_TracerSequence::append(const vlf_Tracer& tracerA) {
  tracerArrE.append().set(tracerA);
  link();
}

void vin_TracerSequence::shareData(const ebs_Object& dataA) {
  unlink();
  sharedDataE.set(dataA);
  link();
}

void vin_TracerSequence::link() {
  if (sharedDataE.ptr) {
    setSharedData(sharedDataE.object());
  } else {
    compile();
  }
}

void vin_TracerSequence::unlink() {
  if (sharedDataE.ptr) releaseSharedData(sharedDataE.object());
}

void vin_TracerSequence::setSharedData(ebs_Object* dataA) {
  for (ebs_ObjectRef& ref : tracerArrE) {
    ref.object<vlf_Tracer>().setSharedData(dataA);
  }
  compile();
}

void vin_TracerSequence::releaseSharedData(ebs_Object* dataA) {
  for (ebs_ObjectRef& ref : tracerArrE) {
    ref.object<vlf_Tracer>().releaseSharedData(dataA);
  }
  compile();
}

void vin_TracerSequence::compile() {
  // Comes before the return below, as evaluate() needs an entry for each tracer.
  compiledE.assign(tracerArrE.size(), nullptr);
  if constexpr (vde_isForTracking) {
    const int32 count = tracerArrE.size();
    if (count != 2 && count != 3 && count != 5) return;
    // Stage 0 is for tiles, and three tracers have nothing to do with them.
    const int32 firstStage = count == 3 ? 2 : 0;
    // Two tracers are stages 0 and 1, three are 2 to 4, five are 0 to 4. Stage 0 stays null here.
    for (int32 i = firstStage == 0 ? 1 : 0; i < count; ++i) {
      compiledE[i] = vin_compileStage(firstStage + i, tracer(i));
    }
  }
}

int32 vin_TracerSequence::evaluate(const eim_ByteImage& imageA,
                                   vlf_WayPoint& wayPointA) const {
  for (int32 i = 0; i < tracerArrE.size(); ++i) {
    if constexpr (vde_isForTracking) {
      // If the compiled stage returns false, the tracer itself does the work.
      if (compiledE[i] && vin_runStage(*compiledE[i], imageA, wayPointA)) {
        if (wayPointA.status != 0) break;
        continue;
      }
    }
    if (tracer(i).evaluate(imageA, wayPointA) != 0) break;
  }
  // Without tracers this is the status that the way point came with.
  return wayPointA.status;
}

void vin_TracerSequence::initTiling(
    const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA, int32 yStepA,
    int32 xStepsA, int32 yStepsA, vlf_WayPoint& wayPointA,
    const ert_TmplArr<ets_IntRect>* regionsA) const {
  for (int32 i = 0; i < tracerArrE.size(); ++i) {
    tracer(i).initTiling(srcA, x0A, y0A, xStepA, yStepA, xStepsA, yStepsA,
                         wayPointA, regionsA);
  }
}

FACE_NAMESPACE_END
