#include "albari/vision/halvek_legacy/VisualSensing/Converter/PluginModule.h"

#include <cstring>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kInProcess =
    "void vcv_ConverterPluginModule::inProcess() const";

// The image and the landmarks of a carrier replaced by what becomes of them.
void transform(const vde_ImageTrafo& trafoA, epi_CommonDCR& carrierA) {
  const auto image = carrierA.share<eim_Image>(epi_MAIN_BYTE_IMAGE);
  const auto graph = carrierA.share<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  ebs_ObjectRef newImage(eim_ByteImage::staticClassId());
  egp_SpatialGraph newGraph;
  trafoA.process(*image, *graph, newImage.object<eim_ByteImage>(), newGraph);
  carrierA.set(epi_MAIN_BYTE_IMAGE).ptr = newImage.ptr;
  carrierA.set(epi_MAIN_SPATIAL_GRAPH).set(newGraph);
  carrierA.set(epi_TOOLKIT_GRAPH).set(newGraph);
  if (!carrierA.contains(epi_MAIN_UV_IMAGE)) return;
  const ebs_ClassId& colorClass = eim_UVByteImage::staticClassId();
  if (!trafoA.accepts(colorClass, colorClass)) {
    carrierA.remove(epi_MAIN_UV_IMAGE);
    return;
  }
  ebs_ObjectRef newColor(colorClass);
  trafoA.process(carrierA.object<eim_Image>(epi_MAIN_UV_IMAGE), *graph,
                 newColor.object<eim_UVByteImage>());
  carrierA.set(epi_MAIN_UV_IMAGE).ptr = newColor.ptr;
}

}  // namespace

vcv_SdkCue vcv_ConverterPluginModule::createCue(
    int32 idA, const ebs_ByteArr& dataA) const {
  if (compactHeader && dataA.size() % 4 != 0) {
    throw ert_Error(
        "%s:\nFor a compact header, the template body size (currently %i "
        "bytes) must be a multiple of 4 bytes.",
        "vcv_SdkCue vcv_ConverterPluginModule::createCue( int32 idA, const "
        "ebs_ByteArr& dataA ) const",
        dataA.size());
  }
  const int32 header = vcv_headerWords(compactHeader);
  const int32 bodyWords = dataA.size() / 4 + (dataA.size() % 4 != 0 ? 1 : 0);
  std::vector<uint32> words(header + bodyWords);
  const auto size = static_cast<int32>(words.size());
  words[0] = static_cast<uint32>(size) * 4;
  if (compactHeader) {
    words[1] = static_cast<uint32>(idA);
  } else {
    words[1] = vcv_SdkCue::staticClassId().number;
    words[2] = static_cast<uint32>(idA);
    words[3] = static_cast<uint32>(dataA.size());
  }
  if (dataA.size() > 0) {
    std::memcpy(words.data() + header, dataA.data,
                static_cast<size_t>(dataA.size()));
  }
  words[header - 1] = ~evc_wordSum(words.data(), size);
  vcv_SdkCue sdkCue;
  sdkCue.importArr(words.data(), size);
  return sdkCue;
}

void vcv_ConverterPluginModule::inProcess() {
  if (parent == nullptr || process == nullptr) {
    throw ert_Error(
        "%s:\nThis plugin has no connection to a parent implementation.",
        kInProcess);
  }
  process(parent, prepared());
  outputE.last = workingCarrier();
  outputE.last.unshareEntries();  // Who gave it may go on with it.
  ++outputE.pending;
}

epi_CommonDCR vcv_ConverterPluginModule::prepared() {
  epi_CommonDCR carrier = workingCarrier();
  carrier.unshareEntries();
  const ebs_Object* const object = imageTrafo.object();
  if (object == nullptr) return carrier;
  const auto* const trafo = ebs_cast<vde_ImageTrafo>(*object);
  if (trafo == nullptr) {
    throw ert_Error("%s:\nwrong image trafo object attached (%s)", kInProcess,
                    object->classId().name);
  }
  if (!carrier.contains(epi_MAIN_SPATIAL_GRAPH)) {
    throw ert_Error("%s:\ndata carrier has no graph", kInProcess);
  }
  if (!carrier.contains(epi_MAIN_BYTE_IMAGE)) {
    throw ert_Error("%s:\ndata carrier has no image", kInProcess);
  }
  transform(*trafo, carrier);
  return carrier;
}

void vcv_ConverterPluginModule::outProcess() {
  if (cue == nullptr) {
    throw ert_Error("%s:\ncue callback not set",
                    "void vcv_ConverterPluginModule::outProcess() const");
  }
  epi_CommonDCR& result = outputE.carrier;
  result.free();
  if (outputE.pending < 1) return;
  --outputE.pending;  // Even if the engine has no template, or a wrong one.
  // Only then is it sure which face the template will belong to.
  if (outputE.pending == 0) {
    result = outputE.last;
    result.setTopFlag(false);
  }
  int32 templateId = 0;
  ebs_ByteArr body;
  const float score = cue(parent, templateId, body);
  result.remove(epi_PRE_CUE);
  result.set(epi_MAIN_VISUAL_CUE).set(createCue(templateId, body));
  result.set(epi_CONFIDENCE).set(ebs_makeObj<ebs_FloatObj>(score));
  result.setTopFlag(true);
}

FACE_NAMESPACE_END
