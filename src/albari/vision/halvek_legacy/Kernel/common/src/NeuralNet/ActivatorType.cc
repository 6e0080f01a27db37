/*
 * Reads past a field of old files, checking its value against the known names and then dropping
 * it.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/ActivatorType.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"

FACE_NAMESPACE_BEGIN

namespace {

// What neurons once could choose as their activation.
enum ActivatorType : int32 { kS = 1, kZ = 2 };

constexpr ebs_EnumNames<ActivatorType> kNames = {
    {{kS, "enn_S_ACTIVATOR"}, {kZ, "enn_Z_ACTIVATOR"}},
    nullptr,
    "enn_activatorType( ebs_String stringA ): invalid string '%s'"};

}  // namespace

void enn_skipActivatorType(esm_InStream& inA) {
  // Only text streams are asked for the label.
  if (inA.isText()) inA.expect("activator type =");
  // Read only to move the stream on and to raise for unknown names.
  ActivatorType type;
  kNames.read(inA, type);
}

FACE_NAMESPACE_END
