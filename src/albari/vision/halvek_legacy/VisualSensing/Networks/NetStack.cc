/*
 * Runs layers one after the other as a single network and reads, measures and converts them as a
 * whole. Reading checks the type of every layer, because layer() later casts without a check. In
 * fwdMap two borrowed maps take turns as input and output, so memory does not grow with the number
 * of layers.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetStack.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

template <typename Self, typename Net>
esm_InStream& vin_TmplNetStack<Self, Net>::read(esm_InStream& inA) {
  constexpr bool kMayLackKey = std::is_same_v<Self, vin_NetStack>;
  try {
    Net::read(inA);
    ebs_version(inA, Self::staticClassId(), kRecord);
    if (!inA.isText()) {
      inA >> layerArrE;
    } else {
      inA.expect("{");
      // Only vin_NetStack takes the old form, where the first word is neither the key nor the
      // closing brace.
      if (kMayLackKey && !inA.lookAhead("layer arr") && !inA.lookAhead("}")) {
        // Layers are appended one by one here, so those from before have to go first.
        layerArrE.free();
        while (!inA.lookAhead("}")) inA >> layerArrE.append();
      } else if (inA.accept("layer arr")) {
        inA.expect("=");
        inA >> layerArrE;
      } else if (!inA.lookAhead("}")) {
        inA.raiseParseError("'}' expected");
      }
      inA.expect("}");
    }
    // Called only for its check: it raises if an element is no Net.
    for (const ebs_ObjectRef& ref : layerArrE) ref.template object<Net>();
  } catch (...) {
    // No half-read or wrongly typed layers may stay behind for layer().
    layerArrE.free();
    throw;
  }
  return inA;
}

template <typename Self, typename Net>
const vin_ImageSize& vin_TmplNetStack<Self, Net>::fArea() const {
  if (size() > 0) return layer(0).fArea();
  throw ert_Error("const vin_ImageSize& %s::fArea() const:\nnetwork is empty",
                  Self::staticClassId().name);
}

template <typename Self, typename Net>
const vin_ImageSize& vin_TmplNetStack<Self, Net>::rArea() const {
  if (size() > 0) return layer(size() - 1).rArea();
  throw ert_Error("const vin_ImageSize& %s::rArea() const:\nnetwork is empty",
                  Self::staticClassId().name);
}

template <typename Self, typename Net>
void vin_TmplNetStack<Self, Net>::fwdMap(const vin_Offset& fOffA,
                                         const vin_Offset& rOffA,
                                         const Image& fImgA, Image& rImgA,
                                         ebs_ObjectStack& stackA) const {
  if (size() == 0) return;
  // Layers read one and write the other.
  const vin_Borrowed<Image> first(stackA), second(stackA);
  // With three layers, the first goes from fImgA to first, the second from first to second and the
  // last from second to rImgA.
  const Image* from = &fImgA;
  Image* to = &*first;
  for (int32 i = 0; i < size() - 1; ++i) {
    const vin_ImageSize& area = layer(i).rArea();
    to->init(area, 0);
    // The caller's offset counts only for the caller's map; working maps start at their corner.
    layer(i).fwdMap(i == 0 ? fOffA : vin_Offset(), {}, *from, *to, stackA);
    from = to;
    to = to == &*first ? &*second : &*first;
  }
  // The last layer writes straight into the caller's map at rOffA. If it is also the only one, it
  // reads the caller's map too and needs fOffA.
  layer(size() - 1)
      .fwdMap(size() == 1 ? fOffA : vin_Offset(), rOffA, *from, rImgA, stackA);
}

template class vin_TmplNetStack<vin_NetStack, vin_Net>;
template class vin_TmplNetStack<vin_Int8NetStack, vin_Int8Net>;

float vin_NetStack::minParam() const {
  // Starts at the largest float so that any layer can lower it. A layer that keeps vin_Net's
  // default counts as 0, so the result is then never above 0.
  float min = size() == 0 ? 0 : std::numeric_limits<float>::max();
  for (int32 i = 0; i < size(); ++i) min = std::min(min, layer(i).minParam());
  return min;
}

float vin_NetStack::maxParam() const {
  float max = size() == 0 ? 0 : std::numeric_limits<float>::lowest();
  for (int32 i = 0; i < size(); ++i) max = std::max(max, layer(i).maxParam());
  return max;
}

bool vin_NetStack::hasNaN() const {
  for (int32 i = 0; i < size(); ++i) {
    if (layer(i).hasNaN()) return true;
  }
  return false;
}

ebs_ObjectRef vin_NetStack::convertToInt8() const {
  vin_Int8NetStack stack;
  for (int32 i = 0; i < size(); ++i) {
    // Raises if a layer has no twin, so there is no stack that is converted in part.
    const ebs_ObjectRef twin = layer(i).convertToInt8();
    stack.append(twin.object<vin_Int8Net>());
  }
  return ebs_ObjectRef(stack);
}

FACE_NAMESPACE_END
