#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_TRANSLATOR_OPTIONS_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_TRANSLATOR_OPTIONS_H_

#include <ostream>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "korvane/interfaces/hardware/hw_config.h"
#include "util/task/status.h"

namespace korvane::translation {

// Every option: what it does, its place in stored graphs and dumps, its name,
// its value unless somebody sets it, and what programs can make of it:
//
//   .property __translator_option_unroll_loops=1
//   .property __translator_option_fb_extra_rows="__in:2","__mid:4"
//
// Processors turn many of them on, see SetTranslatorOptionsForConfig(). Flags
// are 0 or 1. A text has an example: its entries have as many fields, and
// numbers at the same places. A new option gets the next place, which is 102.
#define KORVANE_TRANSLATOR_OPTIONS(FLAG, NUMBER, TEXT)                       \
  /* 1. Options. One program's choice counts for all of its pipeline where   \
     stages are placed and connected, and else for its own code. */          \
                                                                             \
  /* --- Stages, and the processors that run them */                         \
  /* Makes one stage of several: 0 only where authors ask for it, 1 also of  \
     a writer and a reader of the same pixels, 2 wherever possible. -1 is    \
     0, but not again after automatic_super_pixel. */                        \
  NUMBER(13, stage_merge_strategy, 0, kAny)                                  \
  /* Merges stages also if the second one chooses components of the image    \
     between them at run time. A local array then holds these. */            \
  FLAG(57, local_buffer_promotion, true, kAny)                               \
  /* Each lane works on 2 x 2 pixels in stages that are known to gain by     \
     it. */                                                                  \
  FLAG(21, automatic_super_pixel, false, kAny)                               \
  /* Stages hand on images that others read far down the pipeline, so that   \
     line buffers need fewer rows. */                                        \
  FLAG(69, linearize_pipeline, false, kAny)                                  \
  /* Removes images that nobody reads, and the code for them. */             \
  FLAG(70, optimize_communication, true, kAny)                               \
  /* Removes stages whose images nobody reads. */                            \
  FLAG(89, prune_pipeline, true, kAny)                                       \
  /* Copies the pipeline as long as there are processors. Each copy works    \
     on columns of its own. */                                               \
  FLAG(29, do_spatial_load_balancing, false, kAny)                           \
  /* The same, with at most so many copies. 0 copies nothing by itself. */   \
  NUMBER(30, clone_pipeline, 0, kAny)                                        \
  /* Gives each copy transfers of its own for what it reads. */              \
  FLAG(78, clone_dma_inputs, false, kAny)                                    \
  /* Puts stages near each other that share much. Only tried with up to 16   \
     processors. */                                                          \
  FLAG(52, use_affinity_mapper, true, kAny)                                  \
  /* The affinity mapper looks at so many processors for each stage, the     \
     nearest ones. 0 is all. */                                              \
  NUMBER(87, affinity_mapper_nodes_to_try, 0, kAny)                          \
  /* If those aren't all, it searches so often, from the best places so      \
     far. */                                                                 \
  NUMBER(88, affinity_mapper_max_iterations, 1, AtMost(1000))                \
  /* Without the affinity mapper, improves the places of stages at random.   \
     Else, stages take the next free processors. */                          \
  FLAG(53, use_simulated_annealing_mapper, true, kAny)                       \
  /* The processor for the stage of this program. -1 leaves it to the        \
     affinity mapper; others don't ask. */                                   \
  NUMBER(94, force_stp_mapping, -1, kAny)                                    \
  /* The program goes on by so many columns at once. Without this property,  \
     or where positions further apart write one pixel, by as many as there   \
     are lanes. */                                                           \
  NUMBER(59, custom_stride_x, 0, Between(1, 16))                             \
  /* The same for rows. */                                                   \
  NUMBER(60, custom_stride_y, 0, Between(1, 16))                             \
                                                                             \
  /* --- Images, their line buffers and transfers */                         \
  /* Readers begin so far to the top left that line buffers need fewer       \
     rows. */                                                                \
  FLAG(18, match_boundaries, true, kAny)                                     \
  /* Transfers to the host begin further up for that, too. */                \
  FLAG(19, allow_shifted_dma_stages, true, kAny)                             \
  /* Stages go over all of their inputs, whatever is needed of their         \
     results. */                                                             \
  FLAG(63, cover_input_regions, false, kAny)                                 \
  /* Each stripe keeps the steps that suit the whole image. Else, it looks   \
     for its own. */                                                         \
  FLAG(90, fast_boundary_matcher, true, kAny)                                \
  /* Line buffers may hold a window that slides along the newest rows, in    \
     place of all their columns. */                                          \
  FLAG(39, enable_sliding_buffer, true, kAny)                                \
  /* The same for images that a stage adds up. */                            \
  FLAG(40, enable_sliding_buffer_for_accumulator, true, kAny)                \
  /* The same for images with a constant around them. */                     \
  FLAG(41, enable_sliding_buffer_for_const_padded_buffers, true, kAny)       \
  /* Line buffers hold whole blocks of rows and columns. Known processors    \
     insist on that. */                                                      \
  FLAG(48, align_linebuffer_params, true, kAny)                              \
  /* The width of the parts in which a transfer moves an image. */           \
  NUMBER(66, dma_transfer_region_width_words, 64, Between(1, kMaxSize))      \
  /* The height of what a transfer moves at once. */                         \
  NUMBER(67, dma_transfer_sheet_height_rows, 4, Between(1, kMaxSize))        \
  /* The height of the parts, a multiple of dma_transfer_sheet_height_rows.  \
     0 is what the stages around the transfer need. */                       \
  NUMBER(68, dma_transfer_region_height_rows, 0, Between(0, kMaxSize))       \
  /* The host tells programs where their images begin and end. Images that   \
     are cut into stripes turn it on. */                                     \
  FLAG(79, use_late_bound_pipeline_symbols, false, kAny)                     \
  /* Transfers fetch pixels from places that a program computes, however     \
     far away. */                                                            \
  FLAG(91, enable_dma_gather, false, kAny)                                   \
                                                                             \
  /* --- Tables and memory */                                                \
  /* Tables with fewer words are in memory before the program begins. */     \
  NUMBER(1, preload_table_threshold, 256, kAny)                              \
  /* Programs load so many neighbours at once from other tables. A power of  \
     two. */                                                                 \
  NUMBER(2, constant_table_page_size, 16, AtLeast(16))                       \
  /* Constants that belong to the places in a block of lanes stay with them  \
     where an image begins inside of a block. */                             \
  FLAG(72, shift_block_constants, true, kAny)                                \
  /* Local memory lives in registers if all places in it are known. */       \
  FLAG(4, register_map_local_memory, true, kAny)                             \
  /* Other local memory may have so many elements, or all that there are if  \
     the program belongs to a pipeline. */                                   \
  NUMBER(55, local_buffer_threshold, 64, kAny)                               \
  /* So many entries of the memory for sheets are left to registers. */      \
  NUMBER(80, reserve_sheet_as_spill, 0, kAny)                                \
  /* Programs don't store rows for themselves that they never read again. */ \
  FLAG(61, memory_footprint_reduction, false, kAny)                          \
                                                                             \
  /* --- Sheets: the pixels of all lanes */                                  \
  /* Programs may read pixels that are further apart than lanes see at       \
     once. */                                                                \
  FLAG(3, use_halo_emulation, false, kAny)                                   \
  /* All sheets begin at multiples of the two numbers below. Else, only      \
     where programs can use them again. */                                   \
  FLAG(33, force_input_alignment, false, kAny)                               \
  /* In columns. */                                                          \
  NUMBER(84, support_alignment_x, 4, Between(1, kMaxSize))                   \
  /* In rows. */                                                             \
  NUMBER(85, support_alignment_y, 4, Between(1, kMaxSize))                   \
  /* Puts sheets together from others, in place of loading them. Programs    \
     that turn it off do without forward_sheets, too. */                     \
  FLAG(17, use_sheet_repository, true, kAny)                                 \
  /* Puts sheets together from what the program has written, too. */         \
  FLAG(20, forward_sheets, false, kAny)                                      \
  /* Keeps sheets in registers that the next step along the row reads. */    \
  FLAG(15, reuse_sheets, false, kAny)                                        \
  /* Keeps sheets that the program has written, too. */                      \
  FLAG(16, reuse_forwarded_sheets, false, kAny)                              \
  /* Loads the sheets for all rounds of a loop before it, if there are no    \
     more than so many. */                                                   \
  NUMBER(37, preload_max_loop_iterations, 4, kAny)                           \
  /* Moves pixels from lane to lane by shorter ways. */                      \
  FLAG(44, optimize_shifts, true, kAny)                                      \
  /* Programs spread pixels over the lanes that share them. Else, their      \
     transfer does. */                                                       \
  FLAG(71, emulate_upsample, true, kAny)                                     \
                                                                             \
  /* --- Loops and blocks */                                                 \
  /* Loads what the next step needs while lanes work on this one. */         \
  FLAG(11, pipeline_loops, false, kAny)                                      \
  /* Lets other instructions of the next step begin early, too. */           \
  FLAG(24, use_new_pipeliner, false, kAny)                                   \
  /* Does the same for the program's own loops, after merge_blocks. */       \
  FLAG(12, pipeline_inner_loops, false, kAny)                                \
  /* Makes one loop of neighbours that count alike, and one if of those      \
     that ask for the same. */                                               \
  FLAG(47, merge_blocks, false, kAny)                                        \
  /* Reads images before a loop that makes no difference to what is read. */ \
  FLAG(14, early_loop_hoisting, false, kAny)                                 \
  /* Writes out all rounds of loops that have constant bounds. */            \
  FLAG(45, unroll_loops, false, kAny)                                        \
  /* How many instructions such a loop may become. */                        \
  NUMBER(46, max_unrolled_visa_size, 250, kAny)                              \
                                                                             \
  /* --- Arithmetic */                                                       \
  /* Programs know the bounds of what the stage before has computed. */      \
  FLAG(35, propagate_bounds, true, kAny)                                     \
  /* Reads one pixel in place of several, if all lanes choose the same. */   \
  FLAG(81, optimize_select_tree, false, kAny)                                \
  /* Multiplies, shifts and adds in one instruction. */                      \
  FLAG(25, use_specialized_multiplies, true, kAny)                           \
  /* Makes one instruction of two that the processor can do together. */     \
  FLAG(32, fuse_instructions, true, kAny)                                    \
  /* Programs may compute with 8 bits, where the processor has 16. */        \
  FLAG(26, emulate_8bit, true, kAny)                                         \
  /* Programs may compute with 32 bits, too. */                              \
  FLAG(27, emulate_32bit, true, kAny)                                        \
  /* Programs may compute with floats, where the processor cannot. */        \
  FLAG(28, emulate_floating_point, false, kAny)                              \
  /* Uses absadd, which newer processors have. */                            \
  FLAG(73, support_absadd, false, kAny)                                      \
  /* Programs may use satu, shrw, shlw and avg with a sign, which newer      \
     processors have. */                                                     \
  FLAG(82, pelmar_extended_isa, false, kAny)                                 \
                                                                             \
  /* --- The order of instructions, their registers and words */             \
  /* Orders instructions so that fewer registers are in use. */              \
  FLAG(62, minimize_liveness, true, kAny)                                    \
  /* Lets scalars, pixels and memory take turns in that order, too. */       \
  FLAG(86, use_slot_aware_scheduler, false, kAny)                            \
  /* How early programs ask for sheets: 0 when they need them, 1 as long     \
     before as a transfer takes. 2 also counts the transfers under way when  \
     it fills words, 3 whenever it orders instructions. */                   \
  NUMBER(10, hide_memory_latency, 0, kAny)                                   \
  /* The instructions that a cycle has room for, as long as there are no     \
     words. */                                                               \
  NUMBER(64, estimated_ipc, 2, kAny)                                         \
  /* Values may live in registers of another kind that does as well. */      \
  FLAG(36, register_retyping, true, kAny)                                    \
  /* Values that came from memory stay there when they go back. */           \
  FLAG(83, optimize_spills, true, kAny)                                      \
  /* Who waits for a resource may stand in the word that frees it. */        \
  FLAG(51, vliw_early_release, true, kAny)                                   \
  /* Puts instructions into one word that get in each other's way. */        \
  FLAG(50, ignore_port_constraints, false, kAny)                             \
  /* How many words later there is the result of a scalar instruction. */    \
  NUMBER(95, scalar_instruction_latency, 1, Between(1, 1000))                \
  /* The same for arithmetic. */                                             \
  NUMBER(96, math_instruction_latency, 1, Between(1, 1000))                  \
  /* The same for reading what other lanes have. */                          \
  NUMBER(97, shift_instruction_latency, 1, Between(1, 1000))                 \
  /* The same for memory. */                                                 \
  NUMBER(98, memory_instruction_latency, 1, Between(1, 1000))                \
  /* Keeps stores out of the word before a load. */                          \
  FLAG(99, enable_posedge_sram, false, kAny)                                 \
  /* Programs stop at their end. Else, they begin again. */                  \
  FLAG(42, generate_blocking_kernel, false, kAny)                            \
                                                                             \
  /* --- What developers see */                                              \
  /* The folder for files about each step. Without a name there are none. */ \
  TEXT(38, dump_path, ".", "")                                               \
  /* Adds programs as pages that show where a value is used. */              \
  FLAG(93, dump_html, false, kAny)                                           \
  /* Passes print what they do. */                                           \
  FLAG(5, show_debug_output, false, kAny)                                    \
  /* Writes what each program costs. */                                      \
  FLAG(43, print_profile, false, kAny)                                       \
  /* Assembles programs, reads their words back and compares them. */        \
  FLAG(54, validate_pisa, false, kAny)                                       \
  /* Programs send values to the host where they say dump. */                \
  FLAG(8, lower_dump, true, kAny)                                            \
                                                                             \
  /* --- What all programs for an image processor need */                    \
  /* Images lie in line buffers. */                                          \
  FLAG(0, use_line_buffer_io, true, kOn)                                     \
  /* Programs go over the whole image. */                                    \
  FLAG(6, insert_traversal_code, false, kOn)                                 \
  /* Programs tell line buffers how far they are. Without that, jobs only    \
     end if they do so themselves, or images are small. */                   \
  FLAG(7, insert_pointer_updates, false, kAny)                               \
  /* Programs put sheets together by themselves. */                          \
  FLAG(34, lower_assemble, true, kAny)                                       \
  /* Programs become words. */                                               \
  FLAG(31, generate_final_pisa, false, kOn)                                  \
  /* Fills words with more constants than they have room for. */             \
  FLAG(49, ignore_immediate_constraints, false, kOff)                        \
  /* Which part of a word reads other lanes, where there are two for         \
     memory. No known processor has them. */                                 \
  NUMBER(65, memory_slot_config, 0, Between(0, 0))                           \
  /* Asks for another back end, which does not exist. */                     \
  FLAG(100, use_llvm_backend, false, kAny)                                   \
                                                                             \
  /* 2. What only counts as a property of the program itself. Texts begin    \
     with the name of an image; but for skip_output_pixels, its beginning    \
     is enough. */                                                           \
  /* So many columns and rows of lanes share a pixel. A power of two. */     \
  NUMBER(22, subsample_rate, 0, AtMost(16))                                  \
  /* A lane works on so many columns and rows, with enable_dma_gather. */    \
  NUMBER(23, supersample_rate, 0, AtLeast(0))                                \
  /* Each lane computes a place of its own for enable_dma_gather. Else, all  \
     compute the same. */                                                    \
  FLAG(92, fast_coordinate_kernel, false, kAny)                              \
  /* The width of an image that aadd adds up in cells. Needed if these lie   \
     side by side and are higher than a sheet. */                            \
  NUMBER(101, reduction_input_width, 0, AtLeast(0))                          \
  /* So many more rows in the line buffer. */                                \
  TEXT(74, fb_extra_rows, "", "__in:2")                                      \
  /* Cuts the line buffer into slices that may lie in several pools: how     \
     many bits of a column tell the slice, and the lowest of them. */        \
  TEXT(75, lbp_spanning, "", "__in:1:9")                                     \
  /* What the program finds around the image: none, zero, repeat,            \
     repeat_image, mirror_image or mirror_interior. */                       \
  TEXT(76, enforce_padding_method, "", "__in:zero")                          \
  /* So many columns and rows are left out where the output begins. */       \
  TEXT(77, skip_output_pixels, "", "__out:1:2")                              \
                                                                             \
  /* 3. What stored graphs name and nothing reads */                         \
  /* Stages always get processors. */                                        \
  FLAG(9, do_pipeline_mapping, false, kAny)                                  \
  /* Sliding line buffers always have an offset. */                          \
  FLAG(56, use_fb_offset, true, kAny)                                        \
  /* Pipelines are always transformed. */                                    \
  FLAG(58, visa_transform_pipeline, false, kAny)

// What the compiler does with the programs of a pipeline. One record serves a
// graph; each stage gets a copy, in which the program's own properties come
// first.
struct TranslatorOptions {
#define KORVANE_FLAG(place, name, value, range) bool name = value;
#define KORVANE_NUMBER(place, name, value, range) int name = value;
#define KORVANE_TEXT(place, name, value, example) std::string name = value;
  KORVANE_TRANSLATOR_OPTIONS(KORVANE_FLAG, KORVANE_NUMBER, KORVANE_TEXT)
#undef KORVANE_FLAG
#undef KORVANE_NUMBER
#undef KORVANE_TEXT

  // Numbers are decimal; a flag is set by any but 0. Refuses unknown names and
  // texts that are no numbers, and changes nothing then.
  util::Status TrySetOption(std::string_view name, std::string_view value);
  // The same for what a program says about itself, which must be in the range
  // above. Of several texts, the first one stays here.
  util::Status Choose(std::string_view name,
                      const std::vector<std::string>& entries);
  // For names and values that the compiler itself brings: they must be right.
  void SetOption(std::string_view name, std::string_view value);
  // Refuses values that the compiler has no use for.
  util::Status Validate() const;

  // Names and values, in the order of stored graphs and dumps.
  std::vector<std::pair<std::string, std::string>> List() const;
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
