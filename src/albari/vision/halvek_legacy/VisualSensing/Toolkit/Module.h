#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOOLKIT_MODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOOLKIT_MODULE_H_

#include <exception>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"

FACE_NAMESPACE_BEGIN

// The face library as a host sees it, who loads a module and lets it work:
//
//   vtk_init();
//   vtk_GeneralModule detector;
//   detector.read(file.data(), file.size());
//   const float roll = 30;
//   if (detector.canExecute("set roll")) detector.execute("set roll", &roll);
//   detector.in(carrier);
//   const vtk_DCR faces = detector.out();
//
// All errors of the library become vtk_Error, which also says where. A module
// serves one thread at a time.

// Has to come before any module is read. Further calls do nothing.
void vtk_init();

class vtk_Error : public std::exception {
 public:
  // Messages end after 1024 characters.
  [[gnu::format(printf, 2, 3)]] explicit vtk_Error(const char* formatA, ...);

  const char* name() const { return "vtk_Error"; }
  const char* what() const noexcept override { return text.c_str(); }

  std::string text;
};

// What goes through a module. Copies share what they hold.
class vtk_DCR {
 public:
  explicit vtk_DCR(const epi_CommonDCR& carrierA) : carrier(carrierA) {}

  epi_CommonDCR carrier;
};

class vtk_Module {
 public:
  virtual ~vtk_Module() = default;

  // These raise if there is none.
  virtual epi_Module& module() = 0;
  virtual const epi_Module& module() const = 0;
  // Works on the carrier.
  virtual void in(const vtk_DCR& dcrA) const = 0;
  virtual vtk_DCR out() const = 0;

  // The module says what the argument points to, and the result.
  const void* execute(const char* nameA, const void* argPtrA);
  bool canExecute(const char* nameA) const;
};

// A module of any class, as a file says.
class vtk_GeneralModule : public vtk_Module {
 public:
  vtk_GeneralModule() = default;
  // Hold a copy of the other one's module.
  vtk_GeneralModule(const vtk_GeneralModule& moduleA) { *this = moduleA; }
  vtk_GeneralModule& operator=(const vtk_GeneralModule& moduleA);

  // From a file's contents. After an error there is no module.
  void read(const void* bufferPtrA, uint32 bufferSizeA);

  epi_Module& module() override;
  const epi_Module& module() const override;
  void in(const vtk_DCR& dcrA) const override;
  vtk_DCR out() const override;

 private:
  epi_ModulePtr moduleE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOOLKIT_MODULE_H_
