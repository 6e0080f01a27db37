#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_NODE_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_NODE_H_

#include <cstdint>
#include <memory>
#include <string>

#include "wireless/android/camera/common/data_series.h"
#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/llv/lib_llv/llv_engine.h"
#include "wireless/android/camera/quillrun/lib_llv_node/frame_selector.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_debug_output.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_need.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_event_manager.h"
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

namespace wireless_android_camera {
namespace quillrun {

// Takes the noise out of low-light video. Each YUV 4:2:0 frame of port
// "frame_in" leaves through port "frame_out", as it was where denoising is
// impossible or not worth its time (see FrameSelector).
//
// The host sets properties first, then the frame size, which stays the same.
class LlvNode : public Node {
 public:
  LlvNode();
  ~LlvNode() override;

  void HALSetupFrameDimension(const FrameDimension* dims,
                              uint32_t count) override;
  // Also catches up on earlier frames that it was not called for.
  void HALCallProcessFrame(int64_t frame_id) override;

 private:
  // What belongs to no frame is frame 0 of its series.
  template <typename T>
  using Property = common::DataSeries<T>;

  void CreateEngine(int32_t width, int32_t height);
  std::string ReadTuning() const;

  void Process(int64_t frame_id);
  bool FitsEngine(int64_t frame_id, const common::Vector2_32i& frame_size);
  bool IsWorthDenoising(int64_t frame_id);
  void DescribeFrame(int64_t frame_id);
  bool Denoise(int64_t frame_id, const common::Frame420& input,
               common::Frame420* output);

  const bool has_ion_memory_;

  FrameSeries frame_in_{1};
  FrameSeries frame_out_{1};
  // Where each tile of a frame lay in the previous one, see llv::LlvEngine. All
  // frames share the memory.
  common::DataSeries<short*> displacement_map_{1};
  LlvMetadata metadata_;

  Property<bool> enable_{1};
  Property<int32_t> mode_{1};   // LlvDebugOutput::View.
  Property<int32_t> debug_{1};  // LlvDebugOutput::File.
  Property<int32_t> fuse_{1};   // FrameSelector::Fuse.
  // Tuning is for the engine, either from a file or from the host.
  Property<bool> load_tuning_{1};
  Property<common::StringView> tuning_data_{1};
  Property<bool> output_displacement_map_{1};
  // Have no effect.
  Property<float> thermal_fuse_threshold_{1};
  Property<bool> offline_process_{1};

  MetadataNeed noise_need_{
      {"camera_id", "noise_param", "active_sensor_array_size",
       "sensor_crop_info", "lux_index", "total_gain", "digital_gain"},
      "Its noise is only guessed."};
  MetadataNeed tone_need_{{"white_balance_gains", "color_correction_matrix",
                           "gtm_lut_845", "gamma_lut_845", "lens_shading_map",
                           "ltm_curve_lut_845", "ltm_scale_lut_845"},
                          "Nothing is known to have changed its noise."};
  MetadataNeed stabilization_need_{
      {"eis_crop_margin", "eis_compensation_transform"},
      "All of it counts as visible.",
      MetadataNeed::kAllOrNone};
  OncePerVideo is_unbound_;
  OncePerVideo is_odd_;
  OncePerVideo has_other_size_;

  bool first_frame_ = true;
  bool tried_engine_ = false;
  std::unique_ptr<llv::LlvEngine> engine_;  // Null if there can be none.
  common::Plane<int16_t, 3> displacements_;
  FrameSelector selector_;
  LlvDebugOutput debug_output_;
  NodeEventManager events_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_NODE_H_
