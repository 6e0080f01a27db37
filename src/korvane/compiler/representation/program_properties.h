#ifndef KORVANE_COMPILER_REPRESENTATION_PROGRAM_PROPERTIES_H_
#define KORVANE_COMPILER_REPRESENTATION_PROGRAM_PROPERTIES_H_

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace korvane {

// Facts about a program that its instructions don't show: options, hints, which
// passes have run. They travel with its text, and so do the names.
inline constexpr char kOptionTraversalLoops[] = "__option_traversal_loops";
inline constexpr char kOptionConsumeAndCommit[] = "__option_consume_and_commit";
inline constexpr char kOptionUseShgIo[] = "__option_use_shg_io";
inline constexpr char kPhaseParameterBufferAllocation[] =
    "__phase_parameter_buffer_allocation";
inline constexpr char kImplicitUpdateInputBufferList[] =
    "__implicit_update_input_buffer_list";
inline constexpr char kImplicitUpdateOutputBufferList[] =
    "__implicit_update_output_buffer_list";
inline constexpr char kMappedStpId[] = "__mapped_stp_id";
inline constexpr char kPreloadBufferList[] = "__preload_buffer_list";
inline constexpr char kCustomStrideX[] = "__translator_option_custom_stride_x";
inline constexpr char kCustomStrideY[] = "__translator_option_custom_stride_y";
inline constexpr char kLbpSpanning[] = "__translator_option_lbp_spanning";
inline constexpr char kStartAddressAlignmentX[] = "__start_address_alignment_x";
inline constexpr char kStartAddressAlignmentY[] = "__start_address_alignment_y";
inline constexpr char kStartAddressAlignmentXOffset[] =
    "__start_address_alignment_x_offset";
inline constexpr char kStartAddressAlignmentYOffset[] =
    "__start_address_alignment_y_offset";

// Named integers and named lists of strings. The two don't know of each other:
// a name may stand for one of each.
class ProgramProperties {
 public:
  bool HasIntegerProperty(std::string_view name) const;
  // The property must exist.
  int32_t GetIntegerProperty(std::string_view name) const;
  void SetIntegerProperty(std::string_view name, int32_t value);
  void RemoveIntegerProperty(std::string_view name);

  bool HasStringProperty(std::string_view name) const;
  // The property must exist.
  const std::vector<std::string>& GetStringProperty(
      std::string_view name) const;
  void SetStringProperty(std::string_view name,
                         std::vector<std::string> values);

  const std::map<std::string, int32_t, std::less<>>& integers() const {
    return integers_;
  }
  const std::map<std::string, std::vector<std::string>, std::less<>>& strings()
      const {
    return strings_;
  }

  // Adds the properties of another program. Integers that both have must be
  // equal; lists are joined.
  void Merge(const ProgramProperties& other);

  // One ".property" line for each.
  std::string ToString() const;

 private:
  std::map<std::string, int32_t, std::less<>> integers_;
  std::map<std::string, std::vector<std::string>, std::less<>> strings_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROGRAM_PROPERTIES_H_
