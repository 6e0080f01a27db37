/*
 * Runs the landmark network from a JSON description and shader programs, and keeps the compiled
 * programs for later detectors. InitializeModel takes the binaries from the store if there are any
 * and builds a Network, whose crop step draws into the texture "input" and whose programs fill the
 * buffer "output". StoreProgramBinaries goes the other way: it collects the binaries of a working
 * detector and puts them into the store. The store is filled at most once, which lets detectors on
 * other threads read it without holding its lock.
 */
#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu_opt.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "base/log.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/lib_face/sub_texture_to_tensor.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

constexpr char kDescriptionName[] = "contours.tfl.json";
constexpr int32_t kNumLandmarks = 133;

}  // namespace

ProgramBinaryStore* ProgramBinaryStore::OfProcess() {
  // Never deleted, so detectors that are still around while the process exits can use it.
  static ProgramBinaryStore* const store = new ProgramBinaryStore;
  return store;
}

const ProgramBinaryStore::Binaries* ProgramBinaryStore::Get() const {
  absl::MutexLock lock(&mutex_);
  // The pointer is used after the lock is released. That works because Set fills an empty store
  // and changes nothing afterwards.
  return binaries_.has_value() ? &*binaries_ : nullptr;
}

void ProgramBinaryStore::Set(Binaries binaries) {
  absl::MutexLock lock(&mutex_);
  if (!binaries_.has_value()) binaries_ = std::move(binaries);
}

class OmbrinLandmarkDetectorGPUOptimized::Network : public LandmarkNetwork {
 public:
  explicit Network(const common::EmbeddedFile* files)
      : crop_(files, SubTextureToTensor::Output::kTexture), network_(files) {}

  bool Initialize(const common::EmbeddedFile& description,
                  const ProgramBinaryStore::Binaries& binaries);
  void GetBinaries(ProgramBinaryStore::Binaries* binaries) const {
    binaries->crop = crop_.GetBinary();
    binaries->network = network_.GetBinaries();
  }

  common::Vector2_32i InputSize() const override {
    // The texture is known once Initialize has succeeded, so this must not be called before.
    return {input_->width(), input_->height()};
  }
  int32_t NumLandmarks() const override { return kNumLandmarks; }
  bool Run(const common::gl::Texture2D& image,
           const common::RotatedRectangle& region) override {
    crop_.Run(image, region, *input_);
    network_.Run();
    // GL keeps its errors until somebody asks for them, so this says that the work was issued, not
    // that it was done.
    return true;
  }
  const common::gl::ShaderStorageBuffer& Output() const override {
    return *output_;
  }

 private:
  SubTextureToTensor crop_;
  DescribedNetwork network_;
  const common::gl::Texture2D* input_ = nullptr;
  const common::gl::ShaderStorageBuffer* output_ = nullptr;
};

bool OmbrinLandmarkDetectorGPUOptimized::Network::Initialize(
    const common::EmbeddedFile& description,
    const ProgramBinaryStore::Binaries& binaries) {
  if (!crop_.Create(binaries.crop) ||
      !network_.Create(description, binaries.network)) {
    return false;
  }
  // Both objects belong to network_, which lives as long as these pointers do.
  input_ = network_.FindTexture("input");
  output_ = network_.FindBuffer("output");
  if (input_ == nullptr) {
    LOG(ERROR) << "Can't find input buffer!";
    return false;
  }
  // 2 * 133 * 4 = 1064 bytes. The buffer may be larger, as padding at its end does no harm.
  constexpr int32_t kOutputBytes = 2 * kNumLandmarks * sizeof(float);
  if (output_ == nullptr || output_->size() < kOutputBytes) {
    LOG(ERROR) << "Can't find output buffer!";
    return false;
  }
  return true;
}

OmbrinLandmarkDetectorGPUOptimized::OmbrinLandmarkDetectorGPUOptimized(
    const common::EmbeddedFile* files, ProgramBinaryStore* store)
    : store_(store) {
  if (!InitializeModel(files)) {
    LOG(WARNING) << "Contour model cannot be initialized!";
  }
}

bool OmbrinLandmarkDetectorGPUOptimized::InitializeModel(
    const common::EmbeddedFile* files) {
  const common::EmbeddedFile* const description =
      common::FindEmbeddedFile(files, kDescriptionName);
  if (description == nullptr) {
    LOG(ERROR) << kDescriptionName << " is not part of this library.";
    return false;
  }
  const ProgramBinaryStore::Binaries* const stored = store_->Get();
  const common::ScopedTimer timer(stored != nullptr
                                      ? "InitializeModel (Precompiled)"
                                      : "InitializeModel (With Compile)");
  const ProgramBinaryStore::Binaries none;
  // Refers to the store's own binaries or to the empty local ones, in which case the programs are
  // compiled from source. The function below holds this reference and others to locals, so it must
  // run before this method returns.
  const ProgramBinaryStore::Binaries& binaries =
      stored != nullptr ? *stored : none;
  return Initialize(files, binaries.reader,
                    [&]() -> std::unique_ptr<LandmarkNetwork> {
                      auto network = std::make_unique<Network>(files);
                      if (!network->Initialize(*description, binaries)) {
                        return nullptr;
                      }
                      // The base class owns the network; this pointer only gives
                      // StoreProgramBinaries access to it. It is set after success, so an
                      // initialized detector has one.
                      network_ = network.get();
                      return network;
                    });
}

bool OmbrinLandmarkDetectorGPUOptimized::StoreProgramBinaries() {
  if (!initialized()) {
    LOG(INFO) << "Failed to initialize model for precompiled binaries.";
    return false;
  }
  // With a filled store there is nothing to collect, and the call succeeds without touching GL.
  if (store_->Get() == nullptr) {
    const common::EglContextScope scope(&egl_context(), /*timed=*/false);
    ProgramBinaryStore::Binaries binaries;
    network_->GetBinaries(&binaries);
    binaries.reader = reader().GetBinary();
    // A driver may offer no binary for a program. As the store keeps the first set it gets, an
    // incomplete one would stay for good, so it is all or nothing.
    const bool complete =
        !binaries.crop.empty() && !binaries.reader.empty() &&
        std::none_of(
            binaries.network.begin(), binaries.network.end(),
            [](const auto& program) { return program.second.empty(); });
    if (!complete) {
      LOG(INFO) << "Failed to store binaries.";
      return false;
    }
    store_->Set(std::move(binaries));
  }
  LOG(INFO) << "Getting precompiled binaries done.";
  return true;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
