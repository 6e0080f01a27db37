#include "wireless/android/camera/quillrun/lib_llv_node/llv_metadata.h"

#include <cstddef>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "absl/strings/str_join.h"
#include "absl/types/span.h"
#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

template <typename T>
std::string ToText(absl::Span<const T> values) {
  if (values.empty()) return "disabled.";
  return absl::StrJoin(values, " ", [](std::string* text, T value) {
    if constexpr (std::is_floating_point_v<T>) {
      absl::StrAppendFormat(text, "%f", value);
    } else {
      absl::StrAppend(text, value);
    }
  });
}

// The values of a frame, or none.
template <typename T, size_t N>
absl::Span<const T> Read(const common::DataSeries<T[N]>& series,
                         int64_t frame_id) {
  const T(*const values)[N] = series.Read(frame_id);
  return values == nullptr ? absl::Span<const T>() : absl::MakeSpan(*values);
}

// Of long lists, each value is followed by a blank.
template <typename T>
std::string LongLine(const char* name, absl::Span<const T> values) {
  return absl::StrCat(name, ": ", ToText(values), values.empty() ? "" : " ",
                      "\n");
}

template <typename... Series>
bool HasAny(int64_t frame_id, const Series&... series) {
  return ((series.Read(frame_id) != nullptr) || ...);
}

}  // namespace

std::optional<int64_t> LlvMetadata::LastDescribedFrame(int64_t frame_id) const {
  for (int64_t id = frame_id; id > frame_id - kNumFrames; --id) {
    if (HasAny(id, noise_param, lux_index, total_gain, digital_gain,
               white_balance_gains, color_correction_matrix, gtm_lut_845,
               gamma_lut_845, lens_shading_map, ltm_curve_lut_845,
               ltm_scale_lut_845)) {
      return id;
    }
  }
  return std::nullopt;
}

void LlvMetadata::KeepForFrame(int64_t frame_id) {
  const std::optional<int64_t> described_id = LastDescribedFrame(frame_id);
  const auto keep = [&](auto*... series) {
    if (described_id) {
      (Repeat(series->Read(*described_id), frame_id, series), ...);
    }
  };
  keep(&white_balance_gains, &color_correction_matrix, &gtm_lut_845,
       &gamma_lut_845, &lens_shading_map, &ltm_curve_lut_845,
       &ltm_scale_lut_845);
  RepeatLatest(frame_id, &camera_id);
  RepeatLatest(frame_id, &noise_param);
  RepeatLatest(frame_id, &active_sensor_array_size);
  RepeatLatest(frame_id, &sensor_crop_info);
  RepeatLatest(frame_id, &lux_index);
  RepeatLatest(frame_id, &total_gain);
  RepeatLatest(frame_id, &digital_gain);
}

std::string MetadataRecord(const LlvMetadata& metadata, int64_t frame_id) {
  const auto& noise = ReadOrZero(metadata.noise_param, frame_id);
  const auto& array = ReadOrZero(metadata.active_sensor_array_size, frame_id);
  const auto& crop = ReadOrZero(metadata.sensor_crop_info, frame_id);
  const float* const margin = metadata.eis_crop_margin.Read(frame_id);
  const std::vector<float>* const transform =
      metadata.eis_compensation_transform.Read(frame_id);
  return absl::StrCat(
      absl::StrFormat("g_frame_id: %4d\n", frame_id),
      absl::StrFormat("noise gs os go oo: %.30f %.30f %.30f %.30f\n", noise[0],
                      noise[1], noise[2], noise[3]),
      absl::StrFormat("dimension: %4d %4d %4d %4d\n", array[0], array[1],
                      crop[2], crop[3]),
      absl::StrFormat("lux/exp/total_gain/isp_digital_gain: %f %f %f %f\n",
                      ReadOrZero(metadata.lux_index, frame_id),
                      ReadOrZero(metadata.exposure_time, frame_id) * 1e-9,
                      ReadOrZero(metadata.total_gain, frame_id),
                      ReadOrZero(metadata.digital_gain, frame_id)),
      "wb_gains: ", ToText(Read(metadata.white_balance_gains, frame_id)),
      "\nccm: ", ToText(Read(metadata.color_correction_matrix, frame_id)), "\n",
      LongLine("gtm", Read(metadata.gtm_lut_845, frame_id)),
      LongLine("gamma", Read(metadata.gamma_lut_845, frame_id)),
      LongLine("ltm curve", Read(metadata.ltm_curve_lut_845, frame_id)),
      LongLine("ltm scale", Read(metadata.ltm_scale_lut_845, frame_id)),
      LongLine("lsc", Read(metadata.lens_shading_map, frame_id)),
      "cropping_ratio: ",
      ToText(absl::MakeSpan(margin, margin == nullptr ? 0 : 1)), "\n",
      LongLine("compensation_transform", transform == nullptr
                                             ? absl::Span<const float>()
                                             : absl::MakeSpan(*transform)),
      "\n");
}

}  // namespace quillrun
}  // namespace wireless_android_camera
