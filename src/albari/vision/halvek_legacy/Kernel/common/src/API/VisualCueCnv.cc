/*
 * Takes the cues of a face from the image and the graph in the carrier. The transformation tells
 * which class of cue image it needs; that image is filled, and then gives the cues at the places
 * of the graph's nodes. They go back into the carrier under epi_MAIN_VISUAL_CUE, with the id of
 * the image.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/VisualCueCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Trafo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"

FACE_NAMESPACE_BEGIN

namespace {

void require(const epi_CommonDCR& carrierA, epi_DCRID dcrIdA,
             const char* whatA) {
  if (carrierA.contains(dcrIdA)) return;
  throw ert_Error(
      "void epi_VisualCueCnv::init() const:main %s missing in data carrier",
      whatA);
}

}  // namespace

esm_InStream& epi_VisualCueCnv::read(esm_InStream& inA) {
  epi_Module::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader field{inA, version};
  forFields(*this, field);
  // Here the file gives a class name instead of a cue, and a new object of that class takes its
  // place.
  if (version == 101) {
    ebs_String className;
    field("out cue name = ", className);
    outCueRef.create(ebs_classId(className.c_str()));
  }
  return inA;
}

void epi_VisualCueCnv::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  const auto& trafo = trafoRef.object<evc_Trafo>();
  const ebs_ClassId& imageClass = trafo.cueImageClassId();
  // Kept from call to call, and made anew only when the transformation asks for another class.
  if (!cueImageE || cueImageE->classId().number != imageClass.number) {
    cueImageE.create(imageClass);
  }
  // Both are checked before the transformation, so that its work is not done for a carrier without
  // a graph.
  require(carrier, epi_MAIN_BYTE_IMAGE, "byte image");
  require(carrier, epi_MAIN_SPATIAL_GRAPH, "spatial graph");
  trafo.transform(carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE),
                  *cueImageE);

  ebs_ObjectRef cues(cueImageE->collectionClassId());
  cueImageE->extractCues(
      carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH).cluster2D(),
      cues.object<evc_CueCollection>());
  evc_IdCue cue;
  cue.id = carrier.imageID();
  // outCueRef sets the class of the result, and copy() brings the cues into it.
  if (outCueRef.ptr) {
    cue.cueRef = outCueRef;
    cue.cueRef.object()->copy(*cues.object());
  } else {
    cue.cueRef.ptr = cues.ptr;
  }
  carrier.set(epi_MAIN_VISUAL_CUE).set(cue);
}

FACE_NAMESPACE_END
