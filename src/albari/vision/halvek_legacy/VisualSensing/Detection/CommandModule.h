#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_COMMANDMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_COMMANDMODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"

FACE_NAMESPACE_BEGIN

// A module that takes commands from a table. Self is the class derived from
// this one. It has
//
//   // Null if the module does not take the command now.
//   const vde_Command<Self>* findCommand(const ebs_String& nameA) const;
//
// Most commands need an argument. All give null.
template <typename Self>
class vde_TmplCommandModule : public ebs_TmplRecord<Self, epi_Module> {
 public:
  bool executes(const ebs_String& commandA) const override {
    return static_cast<const Self&>(*this).findCommand(commandA) != nullptr;
  }
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override {
    Self& self = static_cast<Self&>(*this);
    const vde_Command<Self>* const command = self.findCommand(commandA);
    if (command == nullptr) return epi_Module::execute(commandA, argumentA);
    if (argumentA == nullptr && !command->takesNull) {
      throw ert_Error("%s:\n'%s' needs an argument",
                      vde_executeSignature<Self>().c_str(), commandA.c_str());
    }
    command->run(self, argumentA);
    return nullptr;
  }
  using epi_Module::execute;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_COMMANDMODULE_H_
