#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/ActivatorType.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

enn_ActivatorType enn_activatorType(const ebs_String& stringA) {
  if (stringA == "enn_S_ACTIVATOR") return enn_S_ACTIVATOR;
  if (stringA == "enn_Z_ACTIVATOR") return enn_Z_ACTIVATOR;
  throw ert_Error(
      "enn_activatorType( ebs_String stringA ): invalid string '%s'",
      stringA.c_str());
}

void enn_skipActivatorType(esm_InStream& inA) {
  if (!inA.isText()) {
    int32 number;
    inA >> number;
    return;
  }
  inA.expect("activator type =");
  ebs_String name;
  name.readToken(inA);
  enn_activatorType(name);
}

FACE_NAMESPACE_END
