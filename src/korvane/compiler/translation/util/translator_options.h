#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_TRANSLATOR_OPTIONS_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_TRANSLATOR_OPTIONS_H_

#include <ostream>
#include <string>
#include <string_view>

#include "korvane/interfaces/hardware/hw_config.h"
#include "util/task/status.h"

namespace korvane::translation {

// Every option, with its value unless somebody sets it. Stored graphs, dumps
// and the properties of programs know them by these names and in this order.
#define KORVANE_TRANSLATOR_OPTIONS(FLAG, NUMBER, TEXT)       \
  FLAG(use_line_buffer_io, true)                             \
  NUMBER(preload_table_threshold, 256)                       \
  NUMBER(constant_table_page_size, 16)                       \
  FLAG(use_halo_emulation, false)                            \
  FLAG(register_map_local_memory, true)                      \
  FLAG(show_debug_output, false)                             \
  FLAG(insert_traversal_code, false)                         \
  FLAG(insert_pointer_updates, false)                        \
  FLAG(lower_dump, true)                                     \
  FLAG(do_pipeline_mapping, false)                           \
  NUMBER(hide_memory_latency, 0)                             \
  FLAG(pipeline_loops, false)                                \
  FLAG(pipeline_inner_loops, false)                          \
  NUMBER(stage_merge_strategy, 0)                            \
  FLAG(early_loop_hoisting, false)                           \
  FLAG(reuse_sheets, false)                                  \
  FLAG(reuse_forwarded_sheets, false)                        \
  FLAG(use_sheet_repository, true)                           \
  FLAG(match_boundaries, true)                               \
  FLAG(allow_shifted_dma_stages, true)                       \
  FLAG(forward_sheets, false)                                \
  FLAG(automatic_super_pixel, false)                         \
  NUMBER(subsample_rate, 0)                                  \
  NUMBER(supersample_rate, 0)                                \
  FLAG(use_new_pipeliner, false)                             \
  FLAG(use_specialized_multiplies, true)                     \
  FLAG(emulate_8bit, true)                                   \
  FLAG(emulate_32bit, true)                                  \
  FLAG(emulate_floating_point, false)                        \
  FLAG(do_spatial_load_balancing, false)                     \
  NUMBER(clone_pipeline, 0)                                  \
  FLAG(generate_final_pisa, false)                           \
  FLAG(fuse_instructions, true)                              \
  FLAG(force_input_alignment, false)                         \
  FLAG(lower_assemble, true)                                 \
  FLAG(propagate_bounds, true)                               \
  FLAG(register_retyping, true)                              \
  NUMBER(preload_max_loop_iterations, 4)                     \
  TEXT(dump_path, ".")                                       \
  FLAG(enable_sliding_buffer, true)                          \
  FLAG(enable_sliding_buffer_for_accumulator, true)          \
  FLAG(enable_sliding_buffer_for_const_padded_buffers, true) \
  FLAG(generate_blocking_kernel, false)                      \
  FLAG(print_profile, false)                                 \
  FLAG(optimize_shifts, true)                                \
  FLAG(unroll_loops, false)                                  \
  NUMBER(max_unrolled_visa_size, 250)                        \
  FLAG(merge_blocks, false)                                  \
  FLAG(align_linebuffer_params, true)                        \
  FLAG(ignore_immediate_constraints, false)                  \
  FLAG(ignore_port_constraints, false)                       \
  FLAG(vliw_early_release, true)                             \
  FLAG(use_affinity_mapper, true)                            \
  FLAG(use_simulated_annealing_mapper, true)                 \
  FLAG(validate_pisa, false)                                 \
  NUMBER(local_buffer_threshold, 64)                         \
  FLAG(use_fb_offset, true)                                  \
  FLAG(local_buffer_promotion, true)                         \
  FLAG(visa_transform_pipeline, false)                       \
  NUMBER(custom_stride_x, 0)                                 \
  NUMBER(custom_stride_y, 0)                                 \
  FLAG(memory_footprint_reduction, false)                    \
  FLAG(minimize_liveness, true)                              \
  FLAG(cover_input_regions, false)                           \
  NUMBER(estimated_ipc, 2)                                   \
  NUMBER(memory_slot_config, 0)                              \
  NUMBER(dma_transfer_region_width_words, 64)                \
  NUMBER(dma_transfer_sheet_height_rows, 4)                  \
  NUMBER(dma_transfer_region_height_rows, 0)                 \
  FLAG(linearize_pipeline, false)                            \
  FLAG(optimize_communication, true)                         \
  FLAG(emulate_upsample, true)                               \
  FLAG(shift_block_constants, true)                          \
  FLAG(support_absadd, false)                                \
  TEXT(fb_extra_rows, "")                                    \
  TEXT(lbp_spanning, "")                                     \
  TEXT(enforce_padding_method, "")                           \
  TEXT(skip_output_pixels, "")                               \
  FLAG(clone_dma_inputs, false)                              \
  FLAG(use_late_bound_pipeline_symbols, false)               \
  NUMBER(reserve_sheet_as_spill, 0)                          \
  FLAG(optimize_select_tree, false)                          \
  FLAG(pelmar_extended_isa, false)                           \
  FLAG(optimize_spills, true)                                \
  NUMBER(support_alignment_x, 4)                             \
  NUMBER(support_alignment_y, 4)                             \
  FLAG(use_slot_aware_scheduler, false)                      \
  NUMBER(affinity_mapper_nodes_to_try, 0)                    \
  NUMBER(affinity_mapper_max_iterations, 1)                  \
  FLAG(prune_pipeline, true)                                 \
  FLAG(fast_boundary_matcher, true)                          \
  FLAG(enable_dma_gather, false)                             \
  FLAG(fast_coordinate_kernel, false)                        \
  FLAG(dump_html, false)                                     \
  NUMBER(force_stp_mapping, -1)                              \
  NUMBER(scalar_instruction_latency, 1)                      \
  NUMBER(math_instruction_latency, 1)                        \
  NUMBER(shift_instruction_latency, 1)                       \
  NUMBER(memory_instruction_latency, 1)                      \
  FLAG(enable_posedge_sram, false)                           \
  FLAG(use_llvm_backend, false)                              \
  NUMBER(reduction_input_width, 0)

// What the compiler does with the programs of a pipeline. One record serves a
// graph; each stage gets a copy, in which the program's own properties come
// first.
struct TranslatorOptions {
#define KORVANE_FLAG(name, value) bool name = value;
#define KORVANE_NUMBER(name, value) int name = value;
#define KORVANE_TEXT(name, value) std::string name = value;
  KORVANE_TRANSLATOR_OPTIONS(KORVANE_FLAG, KORVANE_NUMBER, KORVANE_TEXT)
#undef KORVANE_FLAG
#undef KORVANE_NUMBER
#undef KORVANE_TEXT

  // Numbers are decimal; a flag is set by any but 0. Refuses unknown names and
  // texts that are no numbers, and changes nothing then.
  util::Status TrySetOption(std::string_view name, std::string_view value);
  // The same for names and values that the compiler itself brings: they must be
  // right.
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
