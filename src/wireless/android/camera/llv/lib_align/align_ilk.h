#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_ILK_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_ILK_H_

#include <cstdint>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/llv/lib_align/align.h"
#include "wireless/android/camera/llv/lib_align/align_param.h"
#include "wireless/android/camera/llv/lib_align/motion_search.h"
#include "wireless/android/camera/llv/lib_align/tile_flow_field.h"

namespace wireless_android_camera {
namespace llv {

// Follows tiles of 16 x 16 pixels by iterative Lucas-Kanade search: from the
// coarsest level of the pyramids, where it starts with the motion of the whole
// frame, down to the finest level that the parameters name.
//
//   auto search = std::make_unique<CpuMotionSearch>(param, width, height);
//   const auto align = AlignILK::Create(param, std::move(search), "");
//   if (align == nullptr) return false;  // The log says why.
class AlignILK : public Align {
 public:
  // Null, with the reason in the log, for a search in frames of a size that it
  // cannot align. A debug path names a file to create for whoever debugs the
  // aligner.
  static std::unique_ptr<AlignILK> Create(const AlignParam& param,
                                          std::unique_ptr<MotionSearch> search,
                                          const std::string& debug_path);

  static bool CheckInputSize(const AlignParam& param, int32_t width,
                             int32_t height);

  AlignmentMap CreateAlignmentMap(int32_t width, int32_t height) const override;
  bool CalcAlignmentMap(const Luma& current, const Luma& previous,
                        AlignmentMap* map) override;
  bool CalcAlignmentMap(const Luma& current, AlignmentMap* map) override;
  void ReportTimers() const override;
  void Reset() override { starts_video_ = true; }

 protected:
  bool QueryDisplacementMapInfoImpl(int32_t width, int32_t height,
                                    DisplacementMapInfo* info) const override;

 private:
  AlignILK(const AlignParam& param, std::unique_ptr<MotionSearch> search,
           const std::string& debug_path);

  common::Vector2_32i GlobalMotion(int32_t level, int32_t radius) const;
  void MoveWholeFrame();
  bool SearchTiles();
  void InitFlow(int32_t level);
  float MotionPenalty() const;
  void FillAlignmentMap(AlignmentMap* map) const;

  const AlignParam param_;
  const std::unique_ptr<MotionSearch> search_;
  std::vector<TileFlowField> flow_;  // For each level.
  bool starts_video_ = true;
  std::ofstream debug_stream_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_ILK_H_
