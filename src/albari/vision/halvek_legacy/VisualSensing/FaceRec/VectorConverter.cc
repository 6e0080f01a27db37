#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VectorConverter.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CompactCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kGetTemplateId = "get template id";

float floatOf(const ebs_ObjectSet& mapperA, int32 idA, float defaultA) {
  if (!mapperA.contains(idA)) return defaultA;
  return mapperA.objectRef(idA).object<ebs_FloatObj>().value;
}

}  // namespace

bool vfr_VectorConverter::executes(const ebs_String& commandA) const {
  return commandA == kGetTemplateId;
}

ebs_ObjectPtr vfr_VectorConverter::execute(const ebs_String& commandA,
                                           const ebs_ObjectList& argumentsA) {
  if (!executes(commandA)) return epi_Module::execute(commandA, argumentsA);
  return ebs_makeObj<ebs_IntObj>(static_cast<int32>(templateId())).clone();
}

const void* vfr_VectorConverter::execute(const ebs_String& commandA,
                                         const void* argumentA) {
  if (!executes(commandA)) return epi_Module::execute(commandA, argumentA);
  templateIdE.value = templateId();
  return &templateIdE.value;
}

void vfr_VectorConverter::placeLandmarks() {
  vcv_placeLandmarks(landmarker, commonDCR());
}

const ebs_ObjectSet* vfr_VectorConverter::mapper(const char* signatureA) const {
  if (!cueMapper.ptr) return nullptr;
  const auto* const mapper = ebs_cast<ebs_ObjectSet>(*cueMapper.object());
  if (mapper == nullptr) throw ert_Error("%s:\nWrong cue mapper", signatureA);
  return mapper;
}

void vfr_VectorConverter::map(const ebs_ObjectSet& mapperA,
                              evc_FloatCue& cueA) {
  if (mapperA.contains(kMaps)) {
    const auto& maps = mapperA.objectRef(kMaps).object<ebs_ObjectCollection>();
    for (int32 i = 0; i < maps.size(); ++i) {
      cueA.features = maps.elementAs<ets_VectorMap>(i).map(cueA.features);
    }
  }
  cueA.fermiCenter = floatOf(mapperA, kFermiCenter, cueA.fermiCenter);
  cueA.fermiFactor = floatOf(mapperA, kFermiFactor, cueA.fermiFactor);
}

void vfr_VectorConverter::cut(ets_FloatVec& vecA, int32 sizeA) {
  if (sizeA != -1) vecA.size(std::min(vecA.size(), sizeA), true);
}

void vfr_VectorConverter::storeFloatCue(const evc_FloatCue& cueA) {
  if (cueBits == 32) {
    storeCue(cueA);
  } else {
    evc_CompactCue compactCue;
    compactCue.create(cueA, cueBits);
    storeCue(compactCue);
  }
}

void vfr_VectorConverter::storeCue(const ebs_Object& cueA) {
  vcv_storeCue(cueA, commonDCR());
}

FACE_NAMESPACE_END
