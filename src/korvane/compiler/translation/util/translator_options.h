#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_TRANSLATOR_OPTIONS_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_TRANSLATOR_OPTIONS_H_

#include <ostream>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/interfaces/hardware/hw_config.h"
#include "util/task/status.h"

namespace korvane::translation {

// Every option: its value unless somebody sets it, and what else programs can
// make of it. Some flags must be on or off in programs that are to run on an
// image processor. A text has an example: its entries have as many fields, and
// numbers at the same places. Stored graphs, dumps and the properties of
// programs know the options by these names and in this order.
#define KORVANE_TRANSLATOR_OPTIONS(FLAG, NUMBER, TEXT)              \
  FLAG(use_line_buffer_io, true, kOn)                               \
  NUMBER(preload_table_threshold, 256, kAny)                        \
  NUMBER(constant_table_page_size, 16, Between(16, 1024))           \
  FLAG(use_halo_emulation, false, kAny)                             \
  FLAG(register_map_local_memory, true, kAny)                       \
  FLAG(show_debug_output, false, kAny)                              \
  FLAG(insert_traversal_code, false, kOn)                           \
  FLAG(insert_pointer_updates, false, kAny)                         \
  FLAG(lower_dump, true, kAny)                                      \
  FLAG(do_pipeline_mapping, false, kAny)                            \
  NUMBER(hide_memory_latency, 0, kAny)                              \
  FLAG(pipeline_loops, false, kAny)                                 \
  FLAG(pipeline_inner_loops, false, kAny)                           \
  NUMBER(stage_merge_strategy, 0, Between(-1, 2))                   \
  FLAG(early_loop_hoisting, false, kAny)                            \
  FLAG(reuse_sheets, false, kAny)                                   \
  FLAG(reuse_forwarded_sheets, false, kAny)                         \
  FLAG(use_sheet_repository, true, kAny)                            \
  FLAG(match_boundaries, true, kAny)                                \
  FLAG(allow_shifted_dma_stages, true, kAny)                        \
  FLAG(forward_sheets, false, kAny)                                 \
  FLAG(automatic_super_pixel, false, kAny)                          \
  NUMBER(subsample_rate, 0, AtMost(16))                             \
  NUMBER(supersample_rate, 0, kAny)                                 \
  FLAG(use_new_pipeliner, false, kAny)                              \
  FLAG(use_specialized_multiplies, true, kAny)                      \
  FLAG(emulate_8bit, true, kAny)                                    \
  FLAG(emulate_32bit, true, kAny)                                   \
  FLAG(emulate_floating_point, false, kAny)                         \
  FLAG(do_spatial_load_balancing, false, kAny)                      \
  NUMBER(clone_pipeline, 0, Between(0, 1000))                       \
  FLAG(generate_final_pisa, false, kOn)                             \
  FLAG(fuse_instructions, true, kAny)                               \
  FLAG(force_input_alignment, false, kAny)                          \
  FLAG(lower_assemble, true, kOn)                                   \
  FLAG(propagate_bounds, true, kAny)                                \
  FLAG(register_retyping, true, kAny)                               \
  NUMBER(preload_max_loop_iterations, 4, kAny)                      \
  TEXT(dump_path, ".", "")                                          \
  FLAG(enable_sliding_buffer, true, kAny)                           \
  FLAG(enable_sliding_buffer_for_accumulator, true, kAny)           \
  FLAG(enable_sliding_buffer_for_const_padded_buffers, true, kAny)  \
  FLAG(generate_blocking_kernel, false, kAny)                       \
  FLAG(print_profile, false, kAny)                                  \
  FLAG(optimize_shifts, true, kAny)                                 \
  FLAG(unroll_loops, false, kAny)                                   \
  NUMBER(max_unrolled_visa_size, 250, kAny)                         \
  FLAG(merge_blocks, false, kAny)                                   \
  FLAG(align_linebuffer_params, true, kAny)                         \
  FLAG(ignore_immediate_constraints, false, kOff)                   \
  FLAG(ignore_port_constraints, false, kAny)                        \
  FLAG(vliw_early_release, true, kAny)                              \
  FLAG(use_affinity_mapper, true, kAny)                             \
  FLAG(use_simulated_annealing_mapper, true, kAny)                  \
  FLAG(validate_pisa, false, kAny)                                  \
  NUMBER(local_buffer_threshold, 64, kAny)                          \
  FLAG(use_fb_offset, true, kAny)                                   \
  FLAG(local_buffer_promotion, true, kAny)                          \
  FLAG(visa_transform_pipeline, false, kAny)                        \
  NUMBER(custom_stride_x, 0, Between(1, 16))                        \
  NUMBER(custom_stride_y, 0, Between(1, 16))                        \
  FLAG(memory_footprint_reduction, false, kAny)                     \
  FLAG(minimize_liveness, true, kAny)                               \
  FLAG(cover_input_regions, false, kAny)                            \
  NUMBER(estimated_ipc, 2, kAny)                                    \
  NUMBER(memory_slot_config, 0, Between(0, 0))                      \
  NUMBER(dma_transfer_region_width_words, 64, Between(1, kMaxSize)) \
  NUMBER(dma_transfer_sheet_height_rows, 4, Between(1, kMaxSize))   \
  NUMBER(dma_transfer_region_height_rows, 0, Between(0, kMaxSize))  \
  FLAG(linearize_pipeline, false, kAny)                             \
  FLAG(optimize_communication, true, kAny)                          \
  FLAG(emulate_upsample, true, kAny)                                \
  FLAG(shift_block_constants, true, kAny)                           \
  FLAG(support_absadd, false, kAny)                                 \
  TEXT(fb_extra_rows, "", "__in:2")                                 \
  TEXT(lbp_spanning, "", "__in:1:9")                                \
  TEXT(enforce_padding_method, "", "__in:zero")                     \
  TEXT(skip_output_pixels, "", "__out:1:2")                         \
  FLAG(clone_dma_inputs, false, kAny)                               \
  FLAG(use_late_bound_pipeline_symbols, false, kAny)                \
  NUMBER(reserve_sheet_as_spill, 0, kAny)                           \
  FLAG(optimize_select_tree, false, kAny)                           \
  FLAG(pelmar_extended_isa, false, kAny)                            \
  FLAG(optimize_spills, true, kAny)                                 \
  NUMBER(support_alignment_x, 4, Between(1, kMaxSize))              \
  NUMBER(support_alignment_y, 4, Between(1, kMaxSize))              \
  FLAG(use_slot_aware_scheduler, false, kAny)                       \
  NUMBER(affinity_mapper_nodes_to_try, 0, kAny)                     \
  NUMBER(affinity_mapper_max_iterations, 1, Between(0, 1000))       \
  FLAG(prune_pipeline, true, kAny)                                  \
  FLAG(fast_boundary_matcher, true, kAny)                           \
  FLAG(enable_dma_gather, false, kAny)                              \
  FLAG(fast_coordinate_kernel, false, kAny)                         \
  FLAG(dump_html, false, kAny)                                      \
  NUMBER(force_stp_mapping, -1, kAny)                               \
  NUMBER(scalar_instruction_latency, 1, Between(1, 1000))           \
  NUMBER(math_instruction_latency, 1, Between(1, 1000))             \
  NUMBER(shift_instruction_latency, 1, Between(1, 1000))            \
  NUMBER(memory_instruction_latency, 1, Between(1, 1000))           \
  FLAG(enable_posedge_sram, false, kAny)                            \
  FLAG(use_llvm_backend, false, kAny)                               \
  NUMBER(reduction_input_width, 0, kAny)

// What the compiler does with the programs of a pipeline. One record serves a
// graph; each stage gets a copy, in which the program's own properties come
// first.
struct TranslatorOptions {
#define KORVANE_FLAG(name, value, range) bool name = value;
#define KORVANE_NUMBER(name, value, range) int name = value;
#define KORVANE_TEXT(name, value, example) std::string name = value;
  KORVANE_TRANSLATOR_OPTIONS(KORVANE_FLAG, KORVANE_NUMBER, KORVANE_TEXT)
#undef KORVANE_FLAG
#undef KORVANE_NUMBER
#undef KORVANE_TEXT

  // Numbers are decimal; a flag is set by any but 0. Refuses unknown names and
  // texts that are no numbers, and changes nothing then.
  util::Status TrySetOption(std::string_view name, std::string_view value);
  // The same for what a program says about itself, which must be in the range
  // above. Of several entries, the first one stays here.
  util::Status Choose(std::string_view name,
                      const std::vector<std::string>& entries);
  // For names and values that the compiler itself brings: they must be right.
  void SetOption(std::string_view name, std::string_view value);
  // Refuses values that the compiler has no use for.
  util::Status Validate() const;

  // One line for each option: its name, a blank and its value.
  std::ostream& Print(std::ostream& stream) const;

  // Whether programs keep pieces of images from one step to the next.
  bool UseSheetRepository() const;
};

// Replaces every option, texts too. There are none for HYBRID.
void SetTranslatorOptionsForConfig(TranslatorOptions* options,
                                   common::hardware::TranslatorConfig config);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_TRANSLATOR_OPTIONS_H_
