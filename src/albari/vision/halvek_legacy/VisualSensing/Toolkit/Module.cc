#include "albari/vision/halvek_legacy/VisualSensing/Toolkit/Module.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

// Makes errors of the library those of a function that hosts know.
template <typename Function>
auto call(const char* signatureA, const Function& functionA) {
  try {
    return functionA();
  } catch (const ert_Error& error) {
    throw vtk_Error("%s:\n%s", signatureA, error.text());
  }
}

}  // namespace

void vtk_init() {
  epi_initLib();
  vin_initLib();
}

vtk_Error::vtk_Error(const char* formatA, ...) {
  char message[1024];
  va_list arguments;
  va_start(arguments, formatA);
  std::vsnprintf(message, sizeof(message), formatA, arguments);
  va_end(arguments);
  text = std::string("vtk_Error ") + message;
}

const void* vtk_Module::execute(const char* nameA, const void* argPtrA) {
  return call(
      "void* vtk_Module::execute( const char* nameA, const void* argPtrA )",
      [&] { return module().execute(nameA, argPtrA); });
}

bool vtk_Module::canExecute(const char* nameA) const {
  return call("bool vtk_Module::canExecute( const char* nameA ) const",
              [&] { return module().executes(nameA); });
}

vtk_GeneralModule& vtk_GeneralModule::operator=(
    const vtk_GeneralModule& moduleA) {
  if (&moduleA == this) return *this;
  moduleE =
      moduleA.moduleE ? ebs_ObjectRef(*moduleA.moduleE).ptr : ebs_ObjectPtr();
  return *this;
}

void vtk_GeneralModule::read(const void* bufferPtrA, uint32 bufferSizeA) {
  const char* const signature =
      "void vtk_GeneralModule::read( void* bufferPtrA, uint32 bufferSizeA )";
  moduleE = epi_ModulePtr();
  ebs_ObjectRef ref;
  try {
    esm_InMemStream in(bufferPtrA, bufferSizeA, esm_IO_DETECT);
    in >> ref;
  } catch (const ert_Error& error) {
    throw vtk_Error("Error in %s:\nReading memory buffer\n%s", signature,
                    error.text());
  }
  if (!ref.ptr || ebs_cast<epi_Module>(*ref.ptr) == nullptr) {
    throw vtk_Error("%s: invalid object '%s' in memory buffer", signature,
                    ref.ptr ? ref.ptr->classId().name : "");
  }
  moduleE = ref.ptr;
}

epi_Module& vtk_GeneralModule::module() {
  if (moduleE) return *moduleE;
  throw vtk_Error(
      "epi_Module& vtk_GeneralModule::module(): module is not loaded");
}

const epi_Module& vtk_GeneralModule::module() const {
  if (moduleE) return *moduleE;
  throw vtk_Error(
      "const epi_Module& vtk_GeneralModule::module() const: module is not "
      "loaded");
}

void vtk_GeneralModule::in(const vtk_DCR& dcrA) const {
  module();
  const char* const signature =
      "void vtk_GeneralModule::in( const vtk_DCR& dcrA ) const";
  try {
    moduleE->in(dcrA.carrier);
  } catch (const ert_Error& error) {
    if (std::strstr(error.text(), "Color image required") == nullptr) {
      throw vtk_Error("%s:\n%s", signature, error.text());
    }
    throw vtk_Error(
        "%s:\nThis module requires a color image.\nUse function "
        "vtk_DCR::readImage or vtk_DCR::putImage with type vtk_RGB_BYTE.\nIf "
        "your original image is monochrome, pass same values as RGB.\n\n"
        "Original Error: %s",
        signature, error.text());
  }
}

vtk_DCR vtk_GeneralModule::out() const {
  module();
  return call("vtk_DCR vtk_GeneralModule::out() const",
              [&] { return vtk_DCR(moduleE->out()); });
}

FACE_NAMESPACE_END
