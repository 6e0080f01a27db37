/*
 * Holds the table of stages that turn a program into its final form, and runs one of them at a
 * time. The passes share one Translation: they rewrite its program in place, read its processor,
 * options and thrift, and leave results such as the memory mapper, is_mirror_free and the status
 * for later stages. The order of the table therefore matters, as many entries rely on what an
 * earlier one has stored or lowered. A stage that fails says so in the status, and RunStage stops
 * there.
 */
#include "korvane/compiler/driver/translation_stages.h"

#include <algorithm>
#include <cstdint>

#include "base/check.h"
#include "korvane/base/buffer_padding.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/analysis/buffer_access_order.h"
#include "korvane/compiler/analysis/traversal_info.h"
#include "korvane/compiler/assembler/machine_operations.h"
#include "korvane/compiler/driver/program_checks.h"
#include "korvane/compiler/driver/translation_reports.h"
#include "korvane/compiler/machine_specific/create_broadcast_lane.h"
#include "korvane/compiler/machine_specific/emulate_32bit_arithmetic.h"
#include "korvane/compiler/machine_specific/emulate_32bit_io.h"
#include "korvane/compiler/machine_specific/emulate_8bit_arithmetic.h"
#include "korvane/compiler/machine_specific/emulate_floating_point.h"
#include "korvane/compiler/machine_specific/emulate_image_padding.h"
#include "korvane/compiler/machine_specific/emulate_popcount.h"
#include "korvane/compiler/machine_specific/emulate_up_and_downsample.h"
#include "korvane/compiler/machine_specific/emulate_wide_borders.h"
#include "korvane/compiler/machine_specific/homogenize_operand_types.h"
#include "korvane/compiler/machine_specific/lower_array_transforms.h"
#include "korvane/compiler/machine_specific/lower_assemble.h"
#include "korvane/compiler/machine_specific/lower_branch.h"
#include "korvane/compiler/machine_specific/lower_division.h"
#include "korvane/compiler/machine_specific/lower_dump.h"
#include "korvane/compiler/machine_specific/lower_immediates.h"
#include "korvane/compiler/machine_specific/lower_math_macros.h"
#include "korvane/compiler/machine_specific/lower_memory_copy.h"
#include "korvane/compiler/machine_specific/lower_memory_move.h"
#include "korvane/compiler/machine_specific/lower_multiply.h"
#include "korvane/compiler/machine_specific/lower_position.h"
#include "korvane/compiler/machine_specific/lower_predicates.h"
#include "korvane/compiler/machine_specific/lower_select.h"
#include "korvane/compiler/machine_specific/lower_share_group.h"
#include "korvane/compiler/machine_specific/lower_sheet_accesses.h"
#include "korvane/compiler/machine_specific/lower_shift.h"
#include "korvane/compiler/machine_specific/lower_synonyms.h"
#include "korvane/compiler/machine_specific/lower_vote.h"
#include "korvane/compiler/machine_specific/make_patchable.h"
#include "korvane/compiler/machine_specific/sanitize_input_operands.h"
#include "korvane/compiler/machine_specific/spill_predicates.h"
#include "korvane/compiler/machine_specific/vliw_scheduler.h"
#include "korvane/compiler/memory_translation/io_translation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/accumulate_subsample.h"
#include "korvane/compiler/translation/address_optimization.h"
#include "korvane/compiler/translation/atomic_translation.h"
#include "korvane/compiler/translation/bit_width_optimization.h"
#include "korvane/compiler/translation/common_code_elimination.h"
#include "korvane/compiler/translation/core_memory_mapper.h"
#include "korvane/compiler/translation/dead_code_elimination.h"
#include "korvane/compiler/translation/dead_store_elimination.h"
#include "korvane/compiler/translation/dump_dependency_insertion.h"
#include "korvane/compiler/translation/dynamic_input_emulation.h"
#include "korvane/compiler/translation/fractional_input_emulation.h"
#include "korvane/compiler/translation/idempotent_write_optimization.h"
#include "korvane/compiler/translation/instruction_bundling.h"
#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/io_dependency_insertion.h"
#include "korvane/compiler/translation/io_reordering.h"
#include "korvane/compiler/translation/kernel_epilogue.h"
#include "korvane/compiler/translation/known_value_rewrites.h"
#include "korvane/compiler/translation/latency_estimator.h"
#include "korvane/compiler/translation/load_vectorization.h"
#include "korvane/compiler/translation/local_memory.h"
#include "korvane/compiler/translation/loop_invariant_hoisting.h"
#include "korvane/compiler/translation/loop_merging.h"
#include "korvane/compiler/translation/loop_pipelining.h"
#include "korvane/compiler/translation/loop_unrolling.h"
#include "korvane/compiler/translation/looped_input_emulation.h"
#include "korvane/compiler/translation/lower_loops.h"
#include "korvane/compiler/translation/mega_operations.h"
#include "korvane/compiler/translation/memory_dependency_insertion.h"
#include "korvane/compiler/translation/memory_footprint_reduction.h"
#include "korvane/compiler/translation/mirrored_blocks.h"
#include "korvane/compiler/translation/move_elimination.h"
#include "korvane/compiler/translation/output_joining.h"
#include "korvane/compiler/translation/parameter_buffer_allocation.h"
#include "korvane/compiler/translation/peephole_optimization.h"
#include "korvane/compiler/translation/pointer_update_insertion.h"
#include "korvane/compiler/translation/register_allocator.h"
#include "korvane/compiler/translation/register_file.h"
#include "korvane/compiler/translation/scalarize.h"
#include "korvane/compiler/translation/scheduling_allocator.h"
#include "korvane/compiler/translation/select_hoisting.h"
#include "korvane/compiler/translation/select_tree_optimization.h"
#include "korvane/compiler/translation/sheet_preload.h"
#include "korvane/compiler/translation/sheet_reuse.h"
#include "korvane/compiler/translation/shift_insertion.h"
#include "korvane/compiler/translation/shift_optimization.h"
#include "korvane/compiler/translation/software_pipelining.h"
#include "korvane/compiler/translation/specialize_broadcast.h"
#include "korvane/compiler/translation/table_lookup_lowering.h"
#include "korvane/compiler/translation/traversal_code_insertion.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"
#include "korvane/compiler/translation/util/constant_folding_pass.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/program_util.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/compiler/translation/util/sheet_entries.h"
#include "korvane/compiler/translation/working_set_scheduler.h"

namespace korvane::translation {
namespace {

using common::hardware::PaddingMethod;

// --- Passes

template <typename Pass>
void Run(Translation& translation) {
  // The pass object lives for this one call and its result is not looked at. A pass that can fail
  // has to be written as a lambda that stores TryTranslate() in the status, or the failure would
  // go unseen.
  Pass(translation.program).Translate();
}

// For passes that are functions.
template <void (*pass)(Program*)>
void Call(Translation& translation) {
  // The function is a template argument, so each instance is a plain function with the signature
  // that the table needs. Passes that return a value or take more arguments need a wrapper of
  // their own.
  pass(translation.program);
}

// For those that also need to know the processor.
template <typename Pass>
void RunWithProcessor(Translation& translation) {
  Pass(translation.program, translation.processor).Translate();
}

template <typename Pass>
void RunWithOptions(Translation& translation) {
  Pass(translation.program, translation.processor, translation.options)
      .Translate();
}

// The list of targets is made when the stage runs, not when the table is built. Two stages share
// this pass: one takes SelectionAddresses before the core memory is mapped, the other
// MemoryAddresses once I/O is translated.
template <std::vector<AddressOptimization::Target> (*addresses)()>
void OptimizeAddresses(Translation& t) {
  AddressOptimization(t.program, addresses()).Translate();
}

TranslationStage::Pass RemoveMoves(const MoveElimination::Settings& settings) {
  // The settings are captured by copy. The reference points to a temporary in the table's
  // initializer, which is gone long before the stage runs.
  return [settings](Translation& t) {
    MoveElimination(t.program, settings).Translate();
  };
}

// Has the same signature as ReduceLiveness, so that either can be handed to EmulateIfNeeded. It
// appears several times in the table, because passes that add or move instructions leave an order
// that has to be worked out again.
void Schedule(Translation& t) {
  ScheduleInstructions(t.processor, t.options, t.program);
}

void ReduceLiveness(Translation& t) {
  MinimizeLiveness(t.processor, t.options, t.program);
}

// Cleans up behind an emulation, which leaves many instructions.
template <typename Emulation>
void EmulateIfNeeded(Emulation emulation, void (*schedule)(Translation&),
                     Translation* t) {
  // Tells RunStage that the stage did nothing, so that it returns false although the condition
  // held. The program, the status and the schedule are then left alone.
  t->is_unchanged = !emulation.NeedsEmulation();
  if (t->is_unchanged) return;
  t->status = emulation.TryTranslate();
  // After a failure the cleanup is skipped, and RunStage sees the status and gives up the stage.
  if (!t->status.ok()) return;
  // Folding comes first, as it can leave instructions without a reader for the dead code pass to
  // remove. The new schedule comes last, so that it orders just the instructions that remain,
  // after they have been verified.
  FoldConstants(t->program);
  DeadCodeElimination(t->program).Translate();
  MoveElimination(t->program, {false, false, true, true}).Translate();
  VerifyProgram(*t->program);
  schedule(*t);
}

void PipelineInnerLoops(Translation& t) {
  constexpr int64_t kMinRounds = 3;
  // The loops are collected once, before the first of them is rewritten, so loops that pipelining
  // itself creates are not visited.
  for (Instruction* loop : CollectSheetLoadLoops(*t.program)) {
    // The limit is compared, not a computed number of rounds: a loop with limit 3 is pipelined,
    // one with limit 2 is not. Loops without constant bounds stay as they are, and the bounds are
    // read only after that has been checked.
    if (HasConstantLoopBounds(loop) &&
        GetConstantLoopBounds(loop).limit >= kMinRounds) {
      SoftwarePipelining(t.program, t.processor, loop).Translate();
    }
  }
}

int32_t CountOf(const Translation& t, RegisterType type) {
  return t.processor.number_of_register.at(type);
}

// Leaves two interlocks for the other transfers.
void PipelineTransfers(const Translation& t, Instruction* loop,
                       bool pipelines_loads) {
  // The pipelining gets a pointer to the estimator, which therefore has to outlive the call to
  // Translate() below.
  StaticLatencyEstimator estimator(t.processor);
  LoopPipelining::Options options;
  // With 6 interlocks, for example, at most 4 transfers are pipelined. Raising the limit would
  // take interlocks from the transfers outside the pipeline.
  options.max_pipelined = CountOf(t, OPERAND_REGISTER_Interlock) - 2;
  options.pipelines_loads = pipelines_loads;
  LoopPipelining(t.program, &estimator, loop, options).Translate();
}

// Placed between passes, so that a malformed program is noticed close to the pass that caused it
// and not many stages later.
void Verify(Translation& translation) { VerifyProgram(*translation.program); }

void DeclareBuffers(Translation& translation) {
  FindIoBuffers(translation.program, translation.processor,
                translation.options);
}

void RenumberInstructions(Translation& translation) {
  translation.program->RenumberInstructions();
}

bool IsMirrored(const Program& program, const ProgramBuffer& buffer) {
  // Buffers of other types count as not mirrored, and their padding is not even looked up. For
  // inputs and accumulators both kinds of mirroring count, and all other padding methods do not.
  if (buffer.type != IO_INPUT && buffer.type != IO_ACCUMULATOR) return false;
  const PaddingMethod method = GetBufferPadding(program, buffer.name).method;
  return method == PaddingMethod::MIRROR_IMAGE ||
         method == PaddingMethod::MIRROR_INTERIOR;
}

// Stores the answer for the conditions of later stages: optimize_shifts, sheet_reuse and those
// that pipeline loops. It has to run before them, and it is not repeated afterwards. A program
// without buffers counts as free of mirroring.
void LookForMirroredInputs(Translation& translation) {
  const Program& program = *translation.program;
  translation.is_mirror_free =
      std::none_of(program.buffers().begin(), program.buffers().end(),
                   [&program](const ProgramBuffer& buffer) {
                     return IsMirrored(program, buffer);
                   });
}

// EmulateMirrorPadding follows in the same stage, so the accesses it finds in the program are
// those from just before it. Passes put between the two could make them out of date.
void StoreBufferAccesses(Translation& translation) {
  translation.program->set_buffer_accesses(
      FindBufferAccesses(translation.program));
}

// --- Registers

int32_t SheetEntries(const Translation& t) {
  // Computed from the program as it is at the time of the call and not kept. The two stages that
  // need it ask separately, since the program changes between them.
  return GetAvailableSheetEntries(t.processor, *t.program, t.options);
}

void Allocate(const std::vector<RegisterClass>& classes,
              RegisterAllocator::Options options, Translation* t) {
  // These two fields depend on the thrift and overwrite whatever the caller passed. With kNone
  // both are false, with kPredicates both are true, and any other level fills from both ends
  // without printing. A failure reaches the status in all cases, printed or not.
  options.prints_failure = t->thrift == Thrift::kPredicates;
  options.fills_from_both_ends = t->thrift != Thrift::kNone;
  t->status = RegisterAllocator(t->processor, t->program, classes, options)
                  .TryTranslate();
}

void RenameRegisters(Translation& t) {
  Allocate(DataRegisters(t.processor),
           {t.options.register_retyping, t.options.optimize_spills}, &t);
}

void RenamePredicates(Translation& t) {
  // The empty braces leave the allocator's options at their defaults, apart from the two fields
  // that Allocate sets itself.
  Allocate(PredicateRegisters(t.processor), {}, &t);
}

void RenameSpillSlots(Translation& t) {
  // The counts come from the mapper that core_memory_mapping made, so this cannot run before that
  // stage has stored it. Spills are not optimized here, unlike in RenameRegisters, while the
  // retyping follows the same option.
  Allocate(MemorySlots(t.memory->CountSheetSlots(), t.memory->CountSpillSlots(),
                       t.memory->CountScalarSpillSlots()),
           {t.options.register_retyping, /*optimizes_spills=*/false}, &t);
}

void DropDependencies(Translation& translation) {
  for (Instruction* instruction : translation.program->instructions()) {
    instruction->FinalizeOperands();
  }
}

// --- Conditions

TranslationStage::Condition If(bool TranslatorOptions::*option) {
  // Keeps the pointer to the member and not its value. The option is read from the translation at
  // hand each time, so one table serves translations with different options.
  return [option](const Translation& t) { return t.options.*option; };
}

// The exact opposite of If. Giving minimize_liveness to one entry and its opposite to the next
// makes sure that exactly one of the two orders the instructions.
TranslationStage::Condition Unless(bool TranslatorOptions::*option) {
  return [option](const Translation& t) { return !(t.options.*option); };
}

bool PipelinesLoops(const Translation& t) {
  // Means something only after LookForMirroredInputs has run, so stages with this condition must
  // stay below it in the table.
  return t.is_mirror_free && t.options.pipeline_loops;
}

// --- The table

using Options = TranslatorOptions;

// The stages in the order in which they are meant to run. An entry without a name is run like the
// others. The first has a name but no passes: RunStage still returns true for it, so it marks the
// program before anything is changed. An entry that moves must stay behind those whose results it
// reads, such as the memory mapper or is_mirror_free.
std::vector<TranslationStage> MakeStages() {
  return {
      {"initial", {}},
      {nullptr, {Call<JoinOutputs>}},
      {"wide_border_emulation",
       {Run<EmulateWideBorders>},
       If(&Options::emulate_32bit)},
      {"scalarize", {Call<RemoveTerminate>, Run<Scalarize>}},
      {"eliminate_alignment_checks", {Call<EliminateAlignmentChecks>}},
      {"fold_constants", {Call<FoldConstants>}, {}, "constant folding"},
      {"dead_code_elimination_1", {Run<DeadCodeElimination>}},
      {"accumulate_subsample",
       {[](Translation& t) {
         // The failure has to be stored here, because RunStage looks at nothing but the status
         // between passes.
         t.status = AccumulateSubsample(t.program, t.processor).TryTranslate();
       }},
       {},
       "AccumulateSubsample"},
      {"find_io_buffers",
       {Call<RemoveRedundantClamps>, Call<InferBounds>,
        Run<DeadCodeElimination>, DeclareBuffers,
        [](Translation& t) {
          // Comes last in the stage, once DeclareBuffers has found the I/O buffers whose starts
          // are to be aligned.
          AlignIoBufferStarts(t.program, t.processor, t.options);
        }}},
      {"loop_unrolling",
       {[](Translation& t) {
         LoopUnrolling(t.program, t.options.max_unrolled_visa_size).Translate();
       }},
       If(&Options::unroll_loops)},
      {"local_memory",
       {[](Translation& t) { PrepareLocalMemory(t.program, t.options); }},
       {},
       "local memory preparation"},
      {"inner_loop_merging",
       {Run<LoopMerging>},
       If(&Options::pipeline_inner_loops)},
      {"memory_dependencies",
       {Run<IODependencyInsertion>},
       {},
       "memory dependency insertion"},
      {"block_merging", {Run<LoopMerging>}, If(&Options::merge_blocks)},
      {"optimize_bitwidths",
       {Run<BitWidthOptimization>},
       {},
       "bitwidth optimization"},
      {"peephole", {Run<PeepHoleOptimization>}, {}, "peep hole"},
      {"eliminate_common_code",
       {Run<CommonCodeElimination>},
       {},
       "common code elimination"},
      {"dump_dependency", {Run<DumpDependencyInsertion>}},
      {"hoist_selects", {Call<HoistSelects>, Schedule}, {}, "select hosting"},
      {"second_peephole",
       {Run<PeepHoleOptimization>},
       {},
       "instruction second peep hole"},
      {"eliminate_moves",
       {RemoveMoves({false, false, true, true})},
       {},
       "move elimination"},
      {"insert_shifts",
       {RunWithProcessor<ShiftInsertion>},
       {},
       "shift insertion"},
      {"lower_looped_shifts",
       {[](Translation& t) {
         LoopedInputEmulation(t.program, t.processor,
                              {t.options.register_map_local_memory})
             .Translate();
       }},
       {},
       "shift lowering"},
      {"hoist_inputs",
       {Run<LoopInvariantHoisting>},
       If(&Options::early_loop_hoisting)},
      {"constant_folding", {Call<FoldConstants>}},
      {"select_tree_optimization",
       {Run<SelectTreeOptimization>},
       If(&Options::optimize_select_tree)},
      {"translate_broadcast",
       {Run<IODependencyInsertion>, RunWithProcessor<SpecializeBroadcast>}},
      {"sanitize_input_operands", {[](Translation& t) {
         // The option is tested inside the pass and not as the condition of the stage. The stage
         // therefore counts as run, and RunStage returns true, even when nothing is sanitized.
         if (t.options.emulate_32bit) {
           SanitizeInputOperands(t.program).Translate();
         }
       }}},
      {"32bit_io_emulation",
       {Run<Emulate32bitIO>, Run<IODependencyInsertion>},
       If(&Options::emulate_32bit)},
      {"8bit_io_emulation", {Run<Emulate8bitIO>}, If(&Options::emulate_8bit)},
      {"dynamic_input_emulation",
       {[](Translation& t) {
         t.status =
             DynamicInputEmulation(t.program, t.processor).TryTranslate();
       }},
       {},
       "dynamic input emulation"},
      {"fractional_input_emulation",
       {[](Translation& t) {
         // Sheets are shared only at the lowest level of thrift. The stages here read the level
         // and never change it, so it must be set before the first of them runs.
         FractionalInputEmulation(t.program, t.processor,
                                  /*shares_sheets=*/t.thrift == Thrift::kNone)
             .Translate();
       }},
       {},
       "fractional input emulation"},
      {"address_optimization",
       {Verify, OptimizeAddresses<AddressOptimization::SelectionAddresses>}},
      {"reorder_io",
       {[](Translation& t) { ReorderIo(t.program, t.processor); }},
       {},
       "reordering I/O"},
      {"core_memory_mapping",
       {Verify,
        [](Translation& t) {
          // Has to come before the mapper is made, so that the added buffers are already in the
          // program when it is mapped.
          if (t.options.shift_block_constants) {
            AddShiftedBlockConstantBuffers(t.program);
          }
        },
        [](Translation& t) {
          // The mapper is kept in the translation and not on the stack, because RenameSpillSlots
          // asks it for the numbers of slots many stages later.
          t.memory = std::make_shared<CoreMemoryMapper>(t.program, t.processor,
                                                        t.options);
          t.status = t.memory->TryTranslate();
        }}},
      {"translate_io",
       {Run<IODependencyInsertion>, RunWithOptions<InputOutputTranslation>,
        Run<IODependencyInsertion>},
       {},
       "I/O translation"},
      {"translate_atomics",
       {[](Translation& t) { TranslateAtomics(t.program, t.processor); }}},
      {"lower_share_group", {RunWithProcessor<LowerShareGroup>}},
      {"dead_code_elimination_2", {Run<DeadCodeElimination>}},
      {"second_eliminate_common_code",
       {Verify,
        [](Translation& t) {
          CommonCodeOptions options;
          // The earlier run of this pass used the defaults. By now the core memory is mapped and
          // I/O is translated, and instructions with memory outputs are to be left out of the
          // elimination.
          options.skips_memory_outputs = true;
          CommonCodeElimination(t.program, options).Translate();
        }},
       {},
       "common code elimination"},
      {"lower_position_operands", {Run<LowerPosition>}},
      {"insert_traversal_code",
       {Run<TraversalCodeInsertion>, Verify},
       If(&Options::insert_traversal_code),
       "inserting traversal code"},
      {"table_lookups",
       {RunWithOptions<TableLookupLowering>, Run<DeadCodeElimination>},
       {},
       "table lookups"},
      {"vectorize_constant_loads", {Run<LoadVectorization>}},
      {"preload_sheets", {[](Translation& t) {
         SheetPreload(t.program, t.options.preload_max_loop_iterations)
             .Translate();
       }}},
      {"physical_address_optimization",
       {OptimizeAddresses<AddressOptimization::MemoryAddresses>}},
      {"mega_ops_pre_sched",
       {Verify, RenumberInstructions},
       {},
       "creating mega ops"},
      {"mega_ops", {Schedule}, {}, "creating mega ops"},
      {"crack_mega_ops", {Call<CrackMegaOps>}},
      {"hoist_sheet_loads", {Run<LoopInvariantHoisting>}},
      {"lower_assemble",
       {RunWithProcessor<LowerAssemble>},
       If(&Options::lower_assemble)},
      {"emulate_repeat_image_padding", {Run<EmulateRepeatImagePadding>}},
      {nullptr, {LookForMirroredInputs}},
      {"optimize_shifts",
       {RunWithProcessor<ShiftOptimization>},
       [](const Translation& t) {
         // Repeated as the first setting of SheetReuse in the next stage, which thereby learns
         // whether shifts were optimized. A change to one of the two conditions has to be made in
         // both.
         return t.is_mirror_free && t.options.optimize_shifts;
       }},
      {"sheet_reuse",
       {[](Translation& t) {
         SheetReuse(t.program, t.processor,
                    {t.is_mirror_free && t.options.optimize_shifts,
                     t.options.reuse_forwarded_sheets})
             .Translate();
       }},
       [](const Translation& t) {
         // Both options are needed: without traversal code there is no sheet reuse. Mirrored
         // inputs do not prevent the stage, they only change the setting passed above.
         return t.options.reuse_sheets && t.options.insert_traversal_code;
       },
       "creating sheet reuse"},
      {"eliminate_dead_stores",
       {Run<DeadStoreElimination>},
       {},
       "dead store elimination"},
      {"component_store_pipelining",
       {[](Translation& t) {
         // Loads are left out here, and each loop is named, so other loops are not touched. The
         // two pipelining stages that follow deal with loads.
         for (Instruction* loop : CollectSheetAccessLoops(*t.program)) {
           PipelineTransfers(t, loop, /*pipelines_loads=*/false);
         }
       }},
       [](const Translation& t) {
         // The options are tested first, so the search for loops is saved when pipelining is off.
         // Without such loops the stage counts as not run.
         return PipelinesLoops(t) &&
                !CollectSheetAccessLoops(*t.program).empty();
       },
       "Z loop pipelining"},
      {"inner_loop_pipelining",
       {PipelineInnerLoops, Call<FoldConstants>, Verify},
       [](const Translation& t) {
         // Holds as soon as there is one loop that loads sheets. PipelineInnerLoops may still
         // leave it alone for its bounds, and the stage counts as run all the same.
         return PipelinesLoops(t) && t.options.pipeline_inner_loops &&
                !CollectSheetLoadLoops(*t.program).empty();
       },
       "inner loop pipelining"},
      {"loop_pipelining",
       {RenumberInstructions, Schedule,
        [](Translation& t) {
          // The option decides only about this stage. Inner loops go through SoftwarePipelining
          // whatever it says, and the loops of component_store_pipelining through LoopPipelining.
          if (t.options.use_new_pipeliner) {
            SoftwarePipelining(t.program, t.processor).Translate();
          } else {
            // Null stands for no particular loop, in contrast to the call above that names each
            // one. The reserve of two interlocks holds here too.
            PipelineTransfers(t, /*loop=*/nullptr, /*pipelines_loads=*/true);
          }
        },
        Call<FoldConstants>, Call<MoveKnownChoices>},
       PipelinesLoops,
       "loop pipelining"},
      {nullptr, {Call<UpdateBufferRegions>}},
      {"memory_footprint_reduction",
       {Run<MemoryFootprintReduction>, Call<UpdateBufferRegions>},
       If(&Options::memory_footprint_reduction),
       "memory footprint reduction"},
      {"memory_dependency",
       {Run<MemoryDependencyInsertion>},
       {},
       "memory dependency insertion"},
      {"minimize_liveness",
       {ReduceLiveness},
       If(&Options::minimize_liveness),
       "liveness minimization"},
      {nullptr, {Schedule}, Unless(&Options::minimize_liveness)},
      {"lower_multiply",
       {Run<LowerMultiply>},
       If(&Options::use_specialized_multiplies)},
      {"emulate_floating_point",
       {[](Translation& t) {
         // Makes the same choice as the two stages that ordered the instructions before. A plain
         // schedule would otherwise replace the order that was found for low liveness.
         EmulateIfNeeded(
             EmulateFloatingPoint(t.program),
             t.options.minimize_liveness ? ReduceLiveness : Schedule, &t);
       }},
       If(&Options::emulate_floating_point),
       "floating point emulation"},
      {"complex_math",
       {[](Translation& t) {
         t.status = LowerMathMacros(t.program, {t.options.support_absadd,
                                                t.options.pelmar_extended_isa})
                        .TryTranslate();
       }},
       {},
       "complex math emulation"},
      {"emulate_32bit",
       {[](Translation& t) {
         WideArithmeticOptions wide;
         wide.has_wide_shifts = t.options.pelmar_extended_isa;
         // Schedules plainly even with minimize_liveness, unlike the floating point emulation
         // above. If the program needs no emulation, its order stays as it was.
         EmulateIfNeeded(Emulate32bitArithmetic(t.program, wide), Schedule, &t);
       }},
       If(&Options::emulate_32bit),
       "32bit emulation"},
      {"emulate_8bit",
       {[](Translation& t) {
         t.status = Emulate8bitArithmetic(t.program).TryTranslate();
       }},
       If(&Options::emulate_8bit)},
      {"emulate_popcount",
       {Run<EmulatePopcount>},
       [](const Translation& t) {
         // Asks the assembler's own table whether this version of the instruction set has the
         // operation, and emulates it if not. The result is used without a test for null, so the
         // operation must be listed for the math lane, if only for other versions.
         return !assembler::FindOperation(assembler::Lane::kMath, "popc")
                     ->versions.Has(t.processor.isa_version);
       }},
      {nullptr,
       {[](Translation& t) {
         // Stands behind all the emulation stages above, since it judges what they have left. The
         // second check has no status to return and runs only if the first one passed.
         t.status = CheckEmulation(*t.program, t.options);
         if (t.status.ok()) CheckSizeModifiers(*t.program);
       }},
       If(&Options::generate_final_pisa)},
      {"lower_divison",
       {[](Translation& t) {
          LowerDivision(t.program, t.options.support_absadd).Translate();
        },
        Run<DeadCodeElimination>},
       Unless(&Options::use_llvm_backend)},
      {"pointer_update_insertion",
       {Run<PointerUpdateInsertion>},
       If(&Options::insert_pointer_updates),
       "inserting pointer updates"},
      {nullptr,
       {Call<AnnotateStalls>},
       [](const Translation& t) { return !t.options.dump_path.empty(); }},
      {"replace_position_operands",
       {[](Translation& t) {
         // Positions start with 0 exactly when no traversal code was inserted. AnnotateStalls
         // comes earlier, so its notes are made while the position operands are still in the
         // program.
         ReplacePositionOperands(
             t.program, /*starts_with_0=*/!t.options.insert_traversal_code);
       }},
       [](const Translation& t) {
         // With neither option the position operands stay in the program.
         return t.options.generate_final_pisa ||
                t.options.insert_traversal_code;
       },
       "replacing position operands"},
      {nullptr, {Verify}},
      {"eliminate_typed_moves",
       {RemoveMoves({false, false, false, true})},
       {},
       "typed move elimination"},
      {"lower_vote", {RunWithProcessor<LowerVote>}},
      {"lower_dump", {Run<LowerDump>}, If(&Options::lower_dump), "LowerDump"},
      {nullptr,
       {[](Translation& t) { CoverMirroredBlocks(t.processor, t.program); }}},
      {"emulate_mirror_padding",
       {StoreBufferAccesses, Run<EmulateMirrorPadding>}},
      {"parameter_buffer_allocation",
       {RunWithProcessor<ParameterBufferAllocation>},
       {},
       "parameter buffer allocation"},
      {"homogenize_operand_types",
       {Run<HomogenizeOperandTypes>},
       {},
       "homogenize operand types"},
      {"fuse_instructions",
       {Run<InstructionFusion>},
       [](const Translation& t) {
         return t.options.fuse_instructions && !t.options.use_llvm_backend;
       },
       "instruction fusion"},
      {"schedule_interlocks",
       {Verify,
        [](Translation& t) {
          t.status = SchedulingAllocator(t.processor, t.program).TryTranslate();
        }},
       {},
       "interlock scheduling"},
      {"emulate_upsample", {RunWithOptions<EmulateUpAndDownsample>}},
      {"lower_array_transforms", {RunWithProcessor<LowerArrayTransforms>}},
      {"lower_shift", {RunWithProcessor<LowerShift>}},
      {nullptr, {[](Translation& t) {
         // Ends the process, where other stages would set the status. The conditions above that
         // ask for this option matter only up to here, and the stages below need not consider it.
         CHECK(!t.options.use_llvm_backend) << "LLVM backend not supported.";
       }}},
      {"lower_memory_copy",
       {Run<LowerMemoryCopy>, Verify},
       If(&Options::generate_final_pisa)},
      {"lower_sheet_accesses",
       {RunWithProcessor<LowerSheetAccesses>, Verify},
       If(&Options::generate_final_pisa)},
      {"optimize_shg_writes",
       {Run<IdempotentWriteOptimization>, Verify},
       If(&Options::generate_final_pisa)},
      {"make_patchable",
       {Run<MakePatchable>},
       If(&Options::generate_final_pisa)},
      {"lower_immediates",
       {[](Translation& t) {
         LowerImmediates(t.program, t.processor.lane_group_size()).Translate();
       }},
       If(&Options::generate_final_pisa)},
      {"lower_loops", {Run<LowerLoops>}, If(&Options::generate_final_pisa)},
      {"lower_select", {Run<LowerSelect>}},
      {"lower_predicates",
       {[](Translation& t) {
          // Leaves just this lambda: LowerPredicates still runs. The spilling has to come before
          // rename_predicates, which then has fewer values to find predicates for.
          if (t.thrift != Thrift::kPredicates) return;
          SpillPredicates(t.program, t.processor).Translate();
        },
        Run<LowerPredicates>}},

      // --- Registers and words
      {"rename_registers", {Verify, RenameRegisters}, {}, "register renaming"},
      {"rename_predicates",
       {Call<FollowMovedValues>, RenamePredicates},
       {},
       "predicate renaming"},
      {"eliminate_identical_moves", {RemoveMoves({true, true, true, false})}},
      {"lower_synonyms", {Run<LowerSynonyms>}},
      {"renamed_spill_slots", {RenameSpillSlots}, {}, "spill slot renaming"},
      {"patch_startio_targets",
       {[](Translation& t) {
         // Runs after the registers and spill slots have been renamed, so the number of entries is
         // taken from the program with its final registers.
         PatchStartioTargets(t.program, t.processor, SheetEntries(t))
             .Translate();
       }},
       If(&Options::generate_final_pisa)},
      {"instruction_bundling", {[](Translation& t) {
         InstructionBundling(t.program, !t.options.generate_final_pisa)
             .Translate();
       }}},
      {"vliwify",
       {Call<AddPerfCounts>,
        [](Translation& t) {
          // AddPerfCounts comes before this, while the program is still a list of single
          // instructions. AddCycleCount needs words and has its place further down. The type is
          // set right after the words exist, so that later passes find both in agreement.
          ScheduleWords(t.processor, t.options, t.program);
          t.program->set_type(PROGRAM_PISA);
        }},
       {},
       "VLIWify"},
      {"lower_memory_move",
       {[](Translation& t) {
         // Works on words already, so it has to keep to their form. The entries are counted again
         // and not taken over from patch_startio_targets.
         LowerMemoryMove(t.program, t.processor, SheetEntries(t)).Translate();
       }},
       If(&Options::generate_final_pisa)},
      {"lower_branches", {Run<LowerBranch>}, If(&Options::generate_final_pisa)},
      {nullptr, {[](Translation& t) {
         // Added before the resource report and the cycle count, so that both include the
         // epilogue.
         AppendKernelEpilogue(t.program, t.processor, t.options);
       }}},
      {nullptr,
       {[](Translation& t) { WriteResourceReport(t.options, t.program); }},
       If(&Options::print_profile)},
      {"create_broadcast_lane",
       {Run<CreateBroadcastLane>,
        [](Translation& t) { t.program->SetOption(kOptionFinalPisa); }},
       If(&Options::generate_final_pisa)},
      {nullptr,
       {Call<AddCycleCount>,
        [](Translation& t) { WriteStallMap(t.options, *t.program); }},
       [](const Translation& t) { return !t.options.dump_path.empty(); }},
      {nullptr, {DropDependencies, Verify}},
      {"final", {Call<LowerScalarPseudoOps>}},
      {nullptr, {[](Translation& t) {
         // Checked after the last lowering, so that it sees the instructions as they will be. The
         // annotated text is written one entry later, which a caller that stops at a failure does
         // not reach.
         t.status = CheckExtendedIsa(*t.program, t.options);
       }}},
      {nullptr,
       {[](Translation& t) { WriteAnnotatedPisa(t.options, *t.program); }},
       [](const Translation& t) { return !t.options.dump_path.empty(); }},
  };
}

}  // namespace

const std::vector<TranslationStage>& GetTranslationStages() {
  // Built at the first call, which the language makes safe for several threads. It is never
  // deleted, so the reference stays valid even while the process shuts down.
  static const auto* const stages =
      new std::vector<TranslationStage>(MakeStages());
  return *stages;
}

// Returns true only if the stage ran to its end and did not report itself unchanged. False can
// mean three things: the condition did not hold, a pass failed, or there was nothing to emulate.
// The status tells the failure from the others. It is not reset here, so it has to be ok on entry,
// or the stage would stop after its first pass.
bool RunStage(const TranslationStage& stage, Translation* translation) {
  // Evaluated when the stage is reached and not in advance, so a condition can depend on what
  // earlier stages stored or on the loops that the program has by then.
  if (stage.condition && !stage.condition(*translation)) return false;
  // Clears what an earlier stage may have left. EmulateIfNeeded is the one place that sets it to
  // true.
  translation->is_unchanged = false;
  for (const TranslationStage::Pass& pass : stage.passes) {
    pass(*translation);
    // The remaining passes are skipped, as they count on the work of the one that failed. Changes
    // made so far are not undone.
    if (!translation->status.ok()) return false;
  }
  return !translation->is_unchanged;
}

}  // namespace korvane::translation
