#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

// The base of modules that change what a carrier holds. They are records whose
// fields are their settings, and whose text ends with a comment. Unless their
// constructor says otherwise, they take every carrier.
template <typename Self>
class epi_TmplConverter : public ebs_TmplRecord<Self, epi_Module> {
 public:
  // Between the name of the class and its version in text.
  static constexpr const char* kVersionLabel = " version = ";

  epi_TmplConverter() { this->processApprovedOnly = false; }

  esm_OutStream& write(esm_OutStream& outA) const override {
    if (!outA.isText()) return ebs_TmplRecord<Self, epi_Module>::write(outA);
    epi_Module::write(outA);
    outA << Self::staticClassId().name << Self::kVersionLabel
         << ebs_Version(Self::kRecord.version).string().c_str() << "\n";
    Self::forFields(static_cast<const Self&>(*this), ebs_FieldWriter{outA});
    return outA << "#### END OF " << Self::staticClassId().name << " ####\n";
  }
};

// Reads the fields of converters that name other files, which old versions do
// in another way.
struct epi_FileFieldReader : ebs_FieldReader {
  template <typename T>
  void operator()(const char* labelA, T& fieldA, int32 sinceA = 0) const {
    if constexpr (std::is_same_v<T, ebs_ObjectFRef>) {
      if (version <= lastOldVersion) {
        expectLabel(labelA);
        ebs_readDataOrFile(in, fieldA.frPtr);
        return;
      }
    }
    ebs_FieldReader::operator()(labelA, fieldA, sinceA);
  }

  int32 lastOldVersion;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CONVERTER_H_
