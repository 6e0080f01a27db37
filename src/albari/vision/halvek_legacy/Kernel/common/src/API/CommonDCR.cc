#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"

FACE_NAMESPACE_BEGIN

namespace {

// Of carriers that use the ids of epi_DCRID, in their status.
constexpr uint32 kCurrentIds = 1u << 24;

constexpr epi_DCRID kDetections[] = {
    epi_MAIN_SPATIAL_GRAPH, epi_TOOLKIT_GRAPH, epi_POSE_INFO,
    epi_CLASS_INFO,         epi_PRE_CUE,       epi_MAIN_VISUAL_CUE,
    epi_CLASS_TYPE,         epi_CLASS_VALUE,   epi_AGE,
    epi_LIGHT_INFO,         epi_LM_ID,         epi_ATTRIBUTES,
    epi_SURFACE_GRAPH};

// What errors call the function that gives an object of a class.
const char* accessorName(const ebs_ClassId& cidA) {
  if (cidA.number == eim_Image::staticClassId().number) return "image";
  if (cidA.number == eim_ImageInfo::staticClassId().number) return "imageInfo";
  if (cidA.number == egp_Graph::staticClassId().number) return "graph";
  if (cidA.number == egp_SpatialGraph::staticClassId().number) {
    return "spatialGraph";
  }
  return "object";
}

}  // namespace

epi_CommonDCR::epi_CommonDCR() {
  statusE.set(kCurrentIds, true);
  entriesE.create();
}

ebs_Object& epi_CommonDCR::operator=(const ebs_Object& objectA) {
  return copy(ebs_convert<epi_CommonDCR>(objectA));
}

ebs_Object& epi_CommonDCR::copy(const ebs_Object& objectA) {
  const auto* const other = ebs_cast<epi_CommonDCR>(objectA);
  if (other == nullptr) {
    throw ert_Error(
        "ebs_Object& epi_CommonDCR::copy( const ebs_Object& objectA ): cannot "
        "copy object '%s'",
        objectA.classId().name);
  }
  const epi_CommonDCR source = *other;  // Keeps its entries if they are ours.
  statusE = source.statusE;
  if (entriesE.objectPtr == source.entriesE.objectPtr) entriesE.create();
  for (const auto& [id, ref] : source.entries()) {
    if (epi_isTemporary(id)) continue;
    ebs_ObjectPtr& ptr = entriesE->set(id).ptr;
    if (ref.ptr && ptr && ptr->refCount == 1 &&  // Others may share it.
        ptr->classId().number == ref.ptr->classId().number) {
      ptr->copy(*ref.ptr);
    } else {
      ptr = ebs_take(ref.ptr, ebs_COPY);
    }
  }
  return *this;
}

esm_OutStream& epi_CommonDCR::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_BitField status = statusE;
  status.set(kCurrentIds, true);  // Modules may have cleared it.
  if (outA.isText()) {
    outA << "status = " << status << "\n";
  } else {
    outA << status;
  }
  ebs_ObjectSet stored;
  for (const auto& [id, ref] : entries()) {
    if (!epi_isTemporary(id)) stored.set(id).ptr = ref.ptr;
  }
  return outA << stored;
}

esm_InStream& epi_CommonDCR::read(esm_InStream& inA) {
  epi_CommonDCR carrier;
  carrier.ebs_DataCarrier::read(inA);
  inA >> *carrier.entriesE;
  if ((carrier.statusE & ebs_BitField(kCurrentIds)).bits == 0) {
    // Text files had the names' numbers of today before they said so.
    if (!inA.isText()) carrier.convertOldIds();
    carrier.statusE.set(kCurrentIds, true);
    if (carrier.find<eim_ImageInfo>(epi_MAIN_IMAGE_INFO) != nullptr) {
      carrier.imageID(carrier.imageID());
      carrier.imageTag(carrier.imageTag());
    }
    if (const auto* const graph =
            carrier.find<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH)) {
      carrier.set(epi_TOOLKIT_GRAPH).set(*graph);
      carrier.set(epi_TOOLKIT_BOUNDING_BOX).set(graph->boundingBox());
    }
  }
  *this = carrier;
  return inA;
}

void epi_CommonDCR::convertOldIds() {
  ert_TmplPtr<ebs_ObjectSet> converted;
  converted.create();
  for (const auto& [id, ref] : entries()) {
    converted->set(epi_dcrIdOfOld(id)).ptr = ref.ptr;
  }
  entriesE = converted;
}

void epi_CommonDCR::free() {
  entriesE.create();
  setTopFlag(false);
}

void epi_CommonDCR::unshareEntries() {
  const ert_TmplPtr<ebs_ObjectSet> shared = entriesE;
  entriesE.create();
  entriesE->assignShared(*shared);
}

void epi_CommonDCR::raiseWrongClass(int32 dcrIdA, const ebs_ClassId& cidA,
                                    bool isConstA) const {
  throw ert_Error(
      "%s%s& epi_CommonDCR::%s( uint32 dcrIDA )%s: inproper object pid '%s' "
      "does not match",
      isConstA ? "const " : "", cidA.name, accessorName(cidA),
      isConstA ? " const" : "", object(dcrIdA).classId().name);
}

ebs_ObjectRef& epi_CommonDCR::set(int32 dcrIdA) {
  if (dcrIdA == epi_UNUSED) {
    throw ert_Error(
        "ebs_ObjectRef& epi_CommonDCR::set( uint32 dcrIdA ): attempt to set "
        "drc id epi_UNUSED");
  }
  return entriesE->set(dcrIdA);
}

ebs_Object& epi_CommonDCR::set(int32 dcrIdA, const ebs_ClassId& cidA) {
  if (dcrIdA == epi_UNUSED) {
    throw ert_Error(
        "ebs_Object& epi_CommonDCR::set( uint32 dcrIDA, ebs_ClassId pidA ): "
        "attempt to set drc id epi_UNUSED");
  }
  ebs_ObjectRef& ref = set(dcrIdA);
  const bool isSame = ref.ptr && ref.ptr->classId().number == cidA.number;
  return isSame ? *ref.ptr : ref.create(cidA);
}

ebs_Object& epi_CommonDCR::set(int32 dcrIdA, const ebs_Object& objectA) {
  return set(dcrIdA, objectA.classId()) = objectA;
}

void epi_CommonDCR::clearDetections() {
  for (const epi_DCRID id : kDetections) remove(id);
}

int32 epi_CommonDCR::imageID() const {
  if (const auto* const id = find<ebs_IntObj>(epi_IMAGE_ID)) return id->value;
  if (const auto* const info = find<eim_ImageInfo>(epi_MAIN_IMAGE_INFO)) {
    return info->id;
  }
  throw ert_Error(
      "int32 epi_CommonDCR::imageID() const: no image id information found");
}

void epi_CommonDCR::imageID(int32 imageIdA) {
  own<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).id = imageIdA;
  own<ebs_IntObj>(epi_IMAGE_ID).value = imageIdA;
  if (find<evc_IdCue>(epi_MAIN_VISUAL_CUE) != nullptr) {
    own<evc_IdCue>(epi_MAIN_VISUAL_CUE).id = imageIdA;
  }
}

int32 epi_CommonDCR::imageNr() const {
  if (const auto* const info = find<eim_ImageInfo>(epi_MAIN_IMAGE_INFO)) {
    return info->imageNumber;
  }
  throw ert_Error(
      "int32 epi_CommonDCR::imageNr() const: no image info available");
}

void epi_CommonDCR::imageNr(int32 imageNrA) {
  own<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).imageNumber = imageNrA;
}

const ebs_String& epi_CommonDCR::imageTag() const {
  if (const auto* const tag = find<ebs_StringObj>(epi_IMAGE_TAG)) {
    return tag->value;
  }
  if (const auto* const info = find<eim_ImageInfo>(epi_MAIN_IMAGE_INFO)) {
    return info->imageTag;
  }
  throw ert_Error(
      "const ebs_String& epi_CommonDCR::imageTag() const: no image tag "
      "information availabe");
}

void epi_CommonDCR::imageTag(const ebs_String& imageTagA) {
  const ebs_String tag = imageTagA;  // It may be one of those that change.
  own<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).imageTag = tag;
  own<ebs_StringObj>(epi_IMAGE_TAG).value = tag;
}

float epi_CommonDCR::confidence() const {
  if (const auto* const confidence = find<ebs_FloatObj>(epi_CONFIDENCE)) {
    return confidence->value;
  }
  if (const auto* const info = find<eim_ImageInfo>(epi_MAIN_IMAGE_INFO)) {
    return static_cast<float>(info->confidence);
  }
  throw ert_Error(
      "float epi_CommonDCR::confidence() const: no image info or confidence "
      "object available");
}

void epi_CommonDCR::confidence(float confidenceA) {
  own<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).confidence = confidenceA;
  own<ebs_FloatObj>(epi_CONFIDENCE).value = confidenceA;
}

double epi_CommonDCR::acquisitionTime() const {
  if (const auto* const time = find<ebs_DoubleObj>(epi_ACQUISITION_TIME)) {
    return time->value;
  }
  if (const auto* const info = find<eim_ImageInfo>(epi_MAIN_IMAGE_INFO)) {
    return info->acquisitionTime.seconds;
  }
  throw ert_Error(
      "double epi_CommonDCR::acquisitionTime() const: no image info or "
      "acquisition time object available");
}

const ets_FloatRect& epi_CommonDCR::boundingBox() const {
  if (const auto* const box = find<ets_FloatRect>(epi_TOOLKIT_BOUNDING_BOX)) {
    return *box;
  }
  throw ert_Error(
      "const ets_FloatRect& epi_CommonDCR::boundingBox() const: no bounding "
      "box available");
}

int32 epi_CommonDCR::trackIdOrMinusOne() const {
  const auto* const trackId = find<ebs_IntObj>(epi_TRACK_ID);
  return trackId != nullptr ? trackId->value : -1;
}

void epi_CommonDCR::changeStatus(ebs_BitField andA, ebs_BitField xorA) {
  statusE = (statusE & andA) ^ xorA;
}

FACE_NAMESPACE_END
