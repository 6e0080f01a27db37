/*
 * Adapts the kernel's carriers, modules and streams to the SDK's interfaces. Loading this code
 * constructs a KernelFaceLibrary, which registers itself and from then on hands out KernelCarriers
 * and reads KernelModules from memory or files. A module takes a carrier through In and overwrites
 * one with a result through Out; the carrier's getters then look up entries by id and type.
 * KernelModule casts carriers without a check, so they must come from this library's NewCarrier.
 */
#include "albari/vision/face/sdk/internal/kernel_face_library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PutImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Libraries.h"

namespace albari_vision_face_sdk {
namespace {

class KernelCarrier : public DataCarrier {
 public:
  std::optional<Size> GetImageSize() const override {
    // The image comes first. The template still knows the size when a module has removed the
    // image.
    if (const auto* const image =
            carrier.find<eim_ByteImage>(epi_MAIN_BYTE_IMAGE)) {
      return Size{image->width(), image->height()};
    }
    if (const auto* const pre_cue = carrier.find<eim_PreImage>(epi_PRE_CUE)) {
      return Size{pre_cue->width(), pre_cue->height()};
    }
    return std::nullopt;
  }

  std::optional<Box> GetBoundingBox() const override {
    const auto* const box =
        carrier.find<ets_FloatRect>(epi_TOOLKIT_BOUNDING_BOX);
    if (box == nullptr) return std::nullopt;
    return Box{box->vecMin.x, box->vecMax.x, box->vecMin.y, box->vecMax.y};
  }

  float GetConfidence() const override {
    // Without a float under the confidence id and without image info, the answer is 0, whatever
    // confidence() would say. An object of another type under that id does not count.
    const bool is_known =
        carrier.find<ebs_FloatObj>(epi_CONFIDENCE) != nullptr ||
        carrier.find<eim_ImageInfo>(epi_MAIN_IMAGE_INFO) != nullptr;
    return is_known ? carrier.confidence() : 0;
  }

  std::optional<Vector3> GetLandmark(int32_t id) const override {
    const auto* const graph = carrier.find<egp_SpatialGraph>(epi_TOOLKIT_GRAPH);
    // Ids are not positions in the graph: nodeIndex translates them, and is negative for an id
    // that the graph lacks.
    const int32_t index = graph != nullptr ? graph->nodeIndex(id) : -1;
    if (index < 0) return std::nullopt;
    const ets_Float3DVec& position = graph->position(index);
    return Vector3{position.x, position.y, position.z};
  }

  void SetLandmark(int32_t id, const Vector3& position, bool clear) override {
    if (clear) carrier.clearDetections();
    // After the last result it is not, and landmarkers may look at nothing
    // else.
    carrier.setTopFlag(true);
    // Works on a copy of the old graph, so that other landmarks stay. After a clear there is no
    // old graph, and the new point is alone.
    egp_SpatialGraph graph;
    if (const auto* const old =
            carrier.find<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH)) {
      graph = *old;
    }
    const ets_Float3DVec point(position[0], position[1], position[2]);
    const int32_t index = graph.nodeIndex(id);
    // A known id is moved, not added a second time.
    if (index < 0) {
      graph.addNode(id, point);
    } else {
      graph.position(index) = point;
    }
    // Both entries have to agree: GetLandmark reads the second, while GetPose and the next
    // SetLandmark read the first.
    carrier.set(epi_MAIN_SPATIAL_GRAPH).set(graph);
    carrier.set(epi_TOOLKIT_GRAPH).set(graph);
  }

  std::optional<Vector3> GetPose() const override {
    // A pose entry decides even if it is unusable: with the wrong type or fewer than 3 values
    // there is no pose, and the graph is not asked.
    if (carrier.contains(epi_POSE_INFO)) {
      const auto* const pose = carrier.find<ebs_FloatArr>(epi_POSE_INFO);
      if (pose == nullptr || pose->size() < 3) return std::nullopt;
      return Vector3{(*pose)[0], (*pose)[1], (*pose)[2]};
    }
    // Otherwise the pose comes from the graph's matrix. A graph that only SetLandmark has filled
    // gives 0, 0, 0.
    const auto* const graph =
        carrier.find<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
    if (graph == nullptr) return std::nullopt;
    const ets_Float3DVec pose = vde_poseVec(graph->principalMat, vde_EULER_ZXY);
    return Vector3{pose.x, pose.y, pose.z};
  }

  int32_t GetTrackId() const override { return carrier.trackIdOrMinusOne(); }

  // Public, because KernelModule hands it to the kernel and assigns results to it as a whole.
  epi_CommonDCR carrier;

 private:
  // New images, because modules may still hold the old ones.
  Pixels NewImage(const Size& size, bool has_chroma) override {
    eim_ImagePtr image;
    image.create(has_chroma ? eim_SEGM_LC_BYTE_IMAGE : eim_BYTE_IMAGE);
    image->size(size.width, size.height);
    epi_putImage(image, carrier);
    Pixels pixels = {};
    // Taken from the carrier's entries after epi_putImage, as that is where modules look for the
    // planes. PutImage writes the pixels through these pointers later.
    pixels.luma = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).begin();
    if (has_chroma) {
      pixels.chroma = reinterpret_cast<uint8_t*>(
          carrier.object<eim_UVByteImage>(epi_MAIN_UV_IMAGE).begin());
    }
    carrier.clearDetections();
    // Those who look for landmarks keep these two.
    carrier.remove(epi_TOOLKIT_BOUNDING_BOX);
    // From here on GetTrackId gives -1 until a module sets another id.
    carrier.remove(epi_TRACK_ID);
    carrier.confidence(1);
    return pixels;
  }
};

class KernelModule : public LibraryModule {
 public:
  explicit KernelModule(esm_InStream& in) {
    // Reads whatever object the stream holds and checks its class afterwards. Because the
    // constructor throws, there is no KernelModule without a usable module_.
    ebs_ObjectRef object;
    in >> object;
    if (!object.ptr || ebs_cast<epi_Module>(*object.ptr) == nullptr) {
      throw ert_Error("Incorrect object loaded: %s",
                      object.ptr ? object.ptr->classId().name : "NULL");
    }
    module_ = object.ptr;
  }

  void In(const DataCarrier& carrier) override {
    module_->in(static_cast<const KernelCarrier&>(carrier).carrier);
  }
  bool Out(DataCarrier* carrier) override {
    epi_CommonDCR& result = static_cast<KernelCarrier*>(carrier)->carrier;
    // The carrier is overwritten even when there is no further object. Its top flag is then off,
    // which is how callers learn that they are done.
    result = module_->out();
    // Else it would change along with the carrier that the module got.
    result.unshareEntries();
    return result.topFlag();
  }
  bool CanExecute(const std::string& command) const override {
    return module_->executes(command);
  }
  void Execute(const std::string& command, const void* argument) override {
    module_->execute(command, argument);
  }

 private:
  epi_ModulePtr module_;
};

class KernelFaceLibrary : public FaceLibrary {
 public:
  // Runs during static initialisation, so loading the library is enough to offer it.
  KernelFaceLibrary() { RegisterFaceLibrary(this); }

  void Initialize() override { vbs_initAllLibs(); }

  std::unique_ptr<DataCarrier> NewCarrier() const override {
    return std::make_unique<KernelCarrier>();
  }

  std::unique_ptr<LibraryModule> ReadModule(const void* data,
                                            size_t size) const override {
    // The format is detected, so the data may also be plain text, down to a bare class name.
    esm_InMemStream in(data, static_cast<int64>(size), esm_IO_DETECT);
    return std::make_unique<KernelModule>(in);
  }

  std::unique_ptr<LibraryModule> ReadModuleFile(
      const std::string& path) const override {
    const std::string found = esm_findDataFile(path, nullptr);
    // A missing file gives null here, while one that holds something else throws in KernelModule.
    if (!esm_isAccessible(found, /*modeA=*/4)) return nullptr;
    // The stream lives until the end of this statement. That suffices, as KernelModule reads only
    // in its constructor.
    return std::make_unique<KernelModule>(
        *esm_openInStream(found, esm_IO_DETECT));
  }
};

// Never destroyed: other threads may use it until the end.
FaceLibrary* const kernel_library = new KernelFaceLibrary;

}  // namespace

FaceLibrary* GetKernelFaceLibrary() { return kernel_library; }

}  // namespace albari_vision_face_sdk
