#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_WORKERMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_WORKERMODULE_H_

#include <string_view>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/CommandModule.h"

FACE_NAMESPACE_BEGIN

// What modules have in common that leave their work to a detector or a tracker.
// Self is the class derived from this one. Beside its commands, it has
//
//   static constexpr auto kWorker = &vde_DetectorModule::detector;
template <typename Self, typename Worker>
class vde_TmplWorkerModule : public vde_TmplCommandModule<Self> {
 public:
  vde_TmplWorkerModule() = default;
  vde_TmplWorkerModule(const vde_TmplWorkerModule&) = delete;

  // Takes the worker, too.
  vde_TmplWorkerModule& operator=(const vde_TmplWorkerModule& moduleA);
  // Text may do without shared data and scan region.
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override {
    if (workerRef().ptr) workerRef().ptr->collectivate();
  }
  void releaseTemporaries() override {
    if (workerRef().ptr) workerRef().ptr->releaseTemporaries();
  }

  // Raises if there is none.
  Worker& worker() { return workerRef().template object<Worker>(); }

  ebs_ObjectRef sharedData;  // Handed to the worker.
  bool passColorImage = false;
  bool allowRollChange = false;
  bool allowPanChange = false;
  bool allowTiltChange = false;
  bool allowSensitivityChange = false;

 private:
  void shareData();
  ebs_ObjectRef& workerRef() { return self().*Self::kWorker; }
  Self& self() { return static_cast<Self&>(*this); }
  const Self& self() const { return static_cast<const Self&>(*this); }
};

template <typename Self, typename Worker>
vde_TmplWorkerModule<Self, Worker>&
vde_TmplWorkerModule<Self, Worker>::operator=(
    const vde_TmplWorkerModule& moduleA) {
  epi_Module::operator=(moduleA);
  // The old worker goes before the data that it may use.
  workerRef() = moduleA.self().*Self::kWorker;
  sharedData = moduleA.sharedData;
  passColorImage = moduleA.passColorImage;
  allowRollChange = moduleA.allowRollChange;
  allowPanChange = moduleA.allowPanChange;
  allowTiltChange = moduleA.allowTiltChange;
  allowSensitivityChange = moduleA.allowSensitivityChange;
  shareData();
  return *this;
}

template <typename Self, typename Worker>
esm_InStream& vde_TmplWorkerModule<Self, Worker>::read(esm_InStream& inA) {
  epi_Module::read(inA);
  const int32 version = ebs_version(inA, Self::staticClassId(), Self::kRecord);
  const ebs_FieldReader reader{inA, version};
  const auto readField = [&](const char* labelA, auto& fieldA,
                             int32 sinceA = 0) {
    for (const char* const name : {"shared data", "scan region"}) {
      if (inA.isText() && std::string_view(labelA).rfind(name, 0) == 0) {
        if (inA.lookAhead(name)) reader(labelA, fieldA);
        return;
      }
    }
    reader(labelA, fieldA, sinceA);
  };
  Self::forFields(self(), readField);
  shareData();
  return inA;
}

template <typename Self, typename Worker>
void vde_TmplWorkerModule<Self, Worker>::shareData() {
  const ebs_ObjectPtr& ptr = workerRef().ptr;
  if (!ptr || !sharedData.ptr) return;
  if (auto* const worker = ebs_cast<Worker>(*ptr)) {
    worker->setSharedData(sharedData.object());
  }
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_WORKERMODULE_H_
