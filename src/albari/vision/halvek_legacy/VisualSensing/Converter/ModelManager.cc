#include "albari/vision/halvek_legacy/VisualSensing/Converter/ModelManager.h"

#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"

FACE_NAMESPACE_BEGIN

namespace {

[[noreturn]] void raiseNotAvailable(const char* signatureA,
                                    const vcv_ModelManager& managerA) {
  throw ert_Error("%s:\nFunction is not available in %s.\n", signatureA,
                  managerA.classId().name);
}

bool areAlike(const evc_Cue& aA, const evc_Cue& bA) {
  esm_OutMemStream a(esm_IO_BINARY), b(esm_IO_BINARY);
  a << aA;
  b << bA;
  return a.length() == b.length() &&
         std::memcmp(a.data(), b.data(), static_cast<size_t>(a.length())) == 0;
}

}  // namespace

void vcv_ModelManager::setRelator(const evc_Relator&) {
  raiseNotAvailable(
      "void vcv_ModelManager::setRelator( const evc_Relator& relatorA )",
      *this);
}

void vcv_ModelManager::setMaxModelSize(int32) {
  raiseNotAvailable("void vcv_ModelManager::setMaxModelSize( int32 sizeA )",
                    *this);
}

int32 vcv_ModelManager::getMaxModelSize() const {
  raiseNotAvailable("int32 vcv_ModelManager::getMaxModelSize() const", *this);
}

float vcv_ModelManager::compare(const evc_Cue&, const vcv_Model&) const {
  raiseNotAvailable(
      "float vcv_ModelManager::compare( const evc_Cue& cueA, const vcv_Model& "
      "modelA ) const",
      *this);
}

float vcv_ModelManager::compare(const vcv_Model&, const vcv_Model&) const {
  raiseNotAvailable(
      "float vcv_ModelManager::compare( const vcv_Model& model1A, const "
      "vcv_Model& model2A ) const",
      *this);
}

bool vcv_ModelManager::accept(const ebs_String&, const evc_Cue&,
                              vcv_Model&) const {
  raiseNotAvailable(
      "bool vcv_ModelManager::accept( const ebs_String& keyA, const evc_Cue& "
      "cueA, vcv_Model& modelA ) const",
      *this);
}

ebs_String vcv_ModelManager::accept(const evc_Cue& cueA,
                                    vcv_Model& modelA) const {
  const ebs_String key = modelA.newKey();
  return accept(key, cueA, modelA) ? key : ebs_String();
}

bool vcv_ModelManager::accept(const vcv_Model& sourceA,
                              vcv_Model& modelA) const {
  bool anyJoined = false;
  for (int32 i = 0; i < sourceA.size(); ++i) {
    // Models that grew apart have the same new keys for other cues.
    ebs_String key = sourceA.key(i);
    if (modelA.contains(key) && !areAlike(modelA.cue(key), sourceA.cue(i))) {
      key = modelA.newKey();
    }
    anyJoined |= accept(key, sourceA.cue(i), modelA);
  }
  return anyJoined;
}

bool vcv_ModelManager::reject(const evc_Cue&, vcv_Model&) const {
  raiseNotAvailable(
      "bool vcv_ModelManager::reject( const evc_Cue& cueA, vcv_Model& modelA ) "
      "const",
      *this);
}

bool vcv_ModelManager::reject(const vcv_Model& sourceA,
                              vcv_Model& modelA) const {
  bool hasChanged = false;
  for (int32 i = 0; i < sourceA.size(); ++i) {
    hasChanged |= reject(sourceA.cue(i), modelA);
  }
  return hasChanged;
}

bool vcv_ModelManager::shrink(int32, vcv_Model&) const {
  raiseNotAvailable(
      "bool vcv_ModelManager::shrink( int32 sizeA, vcv_Model& modelA ) const",
      *this);
}

FACE_NAMESPACE_END
