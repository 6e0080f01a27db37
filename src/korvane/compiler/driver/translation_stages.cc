#include "korvane/compiler/driver/translation_stages.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/base/buffer_padding.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/analysis/buffer_access_order.h"
#include "korvane/compiler/analysis/traversal_info.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/atomic_translation.h"
#include "korvane/compiler/translation/dead_code_elimination.h"
#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/io_reordering.h"
#include "korvane/compiler/translation/kernel_epilogue.h"
#include "korvane/compiler/translation/known_value_rewrites.h"
#include "korvane/compiler/translation/local_memory.h"
#include "korvane/compiler/translation/mega_operations.h"
#include "korvane/compiler/translation/move_elimination.h"
#include "korvane/compiler/translation/scalarize.h"
#include "korvane/compiler/translation/select_hoisting.h"
#include "korvane/compiler/translation/select_tree_optimization.h"
#include "korvane/compiler/translation/sheet_preload.h"
#include "korvane/compiler/translation/sheet_reuse.h"
#include "korvane/compiler/translation/shift_insertion.h"
#include "korvane/compiler/translation/shift_optimization.h"
#include "korvane/compiler/translation/software_pipelining.h"
#include "korvane/compiler/translation/specialize_broadcast.h"
#include "korvane/compiler/translation/traversal_code_insertion.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"
#include "korvane/compiler/translation/util/constant_folding_pass.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/program_util.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/compiler/translation/util/value_inference.h"
#include "korvane/compiler/translation/working_set_scheduler.h"

namespace korvane::translation {
namespace {

using common::hardware::PaddingMethod;

const TranslationStage::Pass kMissing = nullptr;

// --- Passes

template <typename Pass>
void Run(Translation& translation) {
  Pass(translation.program).Translate();
}

// For passes that are functions.
template <void (*pass)(Program*)>
void Call(Translation& translation) {
  pass(translation.program);
}

// For those that also need to know the processor.
template <typename Pass>
void RunWithProcessor(Translation& translation) {
  Pass(translation.program, translation.processor).Translate();
}

TranslationStage::Pass RemoveMoves(const MoveElimination::Settings& settings) {
  return [settings](Translation& t) {
    MoveElimination(t.program, settings).Translate();
  };
}

void Schedule(Translation& t) {
  ScheduleInstructions(t.processor, t.options, t.program);
}

void ReduceLiveness(Translation& t) {
  MinimizeLiveness(t.processor, t.options, t.program);
}

void PipelineInnerLoops(Translation& t) {
  constexpr int64_t kMinRounds = 3;
  for (Instruction* loop : CollectSheetLoadLoops(*t.program)) {
    if (HasConstantLoopBounds(loop) &&
        GetConstantLoopBounds(loop).limit >= kMinRounds) {
      SoftwarePipelining(t.program, t.processor, loop).Translate();
    }
  }
}

void Verify(Translation& translation) { VerifyProgram(*translation.program); }

void DeclareBuffers(Translation& translation) {
  FindIoBuffers(translation.program, translation.processor,
                translation.options);
}

void RenumberInstructions(Translation& translation) {
  translation.program->RenumberInstructions();
}

bool IsMirrored(const Program& program, const ProgramBuffer& buffer) {
  if (buffer.type != IO_INPUT && buffer.type != IO_ACCUMULATOR) return false;
  const PaddingMethod method = GetBufferPadding(program, buffer.name).method;
  return method == PaddingMethod::MIRROR_IMAGE ||
         method == PaddingMethod::MIRROR_INTERIOR;
}

void LookForMirroredInputs(Translation& translation) {
  const Program& program = *translation.program;
  translation.is_mirror_free =
      std::none_of(program.buffers().begin(), program.buffers().end(),
                   [&program](const ProgramBuffer& buffer) {
                     return IsMirrored(program, buffer);
                   });
}

void StoreBufferAccesses(Translation& translation) {
  translation.program->set_buffer_accesses(
      FindBufferAccesses(translation.program));
}

void DropDependencies(Translation& translation) {
  for (Instruction* instruction : translation.program->instructions()) {
    instruction->FinalizeOperands();
  }
}

// --- Conditions

TranslationStage::Condition If(bool TranslatorOptions::*option) {
  return [option](const Translation& t) { return t.options.*option; };
}

TranslationStage::Condition Unless(bool TranslatorOptions::*option) {
  return [option](const Translation& t) { return !(t.options.*option); };
}

bool PipelinesLoops(const Translation& t) {
  return t.is_mirror_free && t.options.pipeline_loops;
}

// --- The table

using Options = TranslatorOptions;

std::vector<TranslationStage> MakeStages() {
  return {
      {"initial", {}},
      {"scalarize", {Call<RemoveTerminate>, Run<Scalarize>}},
      {"eliminate_alignment_checks", {Call<EliminateAlignmentChecks>}},
      {"fold_constants", {Call<FoldConstants>}, {}, "constant folding"},
      {"dead_code_elimination_1", {Run<DeadCodeElimination>}},
      {"accumulate_subsample",
       {kMissing /* AccumulateSubsample */},
       {},
       "AccumulateSubsample"},
      {"find_io_buffers",
       {Call<InferBounds>, Call<RemoveRedundantClamps>,
        Run<DeadCodeElimination>, DeclareBuffers,
        [](Translation& t) {
          AlignIoBufferStarts(t.program, t.processor, t.options);
        }}},
      {"loop_unrolling",
       {kMissing /* LoopUnrolling(max_unrolled_visa_size) */},
       If(&Options::unroll_loops)},
      {"local_memory",
       {[](Translation& t) { PrepareLocalMemory(t.program, t.options); }},
       {},
       "local memory preparation"},
      {"inner_loop_merging",
       {kMissing /* LoopMerging */},
       If(&Options::pipeline_inner_loops)},
      {"memory_dependencies",
       {kMissing /* IODependencyInsertion */},
       {},
       "memory dependency insertion"},
      {"block_merging",
       {kMissing /* LoopMerging */},
       If(&Options::merge_blocks)},
      {"optimize_bitwidths",
       {kMissing /* BitWidthOptimization */},
       {},
       "bitwidth optimization"},
      {"peephole",
       {kMissing /* PeepHoleOptimization(options) */},
       {},
       "peep hole"},
      {"eliminate_common_code",
       {kMissing /* CommonCodeElimination(32) */},
       {},
       "common code elimination"},
      {"dump_dependency", {kMissing /* DumpDependencyInsertion */}},
      {"hoist_selects",
       {Call<HoistSelects>, Schedule},
       {},
       "select hosting"},
      {"second_peephole",
       {kMissing /* PeepHoleOptimization */},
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
       {kMissing /* LoopedInputEmulation(processor, max_range, true,
                    register_map_local_memory) */},
       {},
       "shift lowering"},
      {"hoist_inputs",
       {kMissing /* LoopInvariantHoisting */},
       If(&Options::early_loop_hoisting)},
      {"constant_folding", {Call<FoldConstants>}},
      {"select_tree_optimization",
       {Run<SelectTreeOptimization>},
       If(&Options::optimize_select_tree)},
      {"translate_broadcast",
       {kMissing /* IODependencyInsertion */,
        RunWithProcessor<SpecializeBroadcast>}},
      {"sanitize_input_operands",
       {kMissing /* SanitizeInputOperands(options) */}},
      {"32bit_io_emulation",
       {kMissing /* Emulate32bitIO */, kMissing /* IODependencyInsertion */},
       If(&Options::emulate_32bit)},
      {"8bit_io_emulation",
       {kMissing /* Emulate8bitIO */},
       If(&Options::emulate_8bit)},
      {"dynamic_input_emulation",
       {kMissing /* DynamicInputEmulation(processor, options, 16) */},
       {},
       "dynamic input emulation"},
      {"fractional_input_emulation",
       {kMissing /* FractionalInputEmulation(processor, true) */},
       {},
       "fractional input emulation"},
      {"address_optimization",
       {Verify, kMissing /* AddressOptimization({vldpm: (2, 1)}) */}},
      {"reorder_io", {[](Translation& t) {
         ReorderIo(t.program, t.processor);
       }}, {}, "reordering I/O"},
      {"core_memory_mapping",
       {Verify,
        [](Translation& t) {
          if (t.options.shift_block_constants) {
            AddShiftedBlockConstantBuffers(t.program);
          }
        },
        // It leaves t.slots.
        kMissing /* CoreMemoryMapper(processor, options) */}},
      {"translate_io",
       {kMissing /* IODependencyInsertion */,
        kMissing /* TranslateInputOutputInstructions(processor, options) */,
        kMissing /* IODependencyInsertion */},
       {},
       "I/O translation"},
      {"translate_atomics", {[](Translation& t) {
         TranslateAtomics(t.program, t.processor);
       }}},
      {"lower_share_group", {kMissing /* LowerShareGroup(processor) */}},
      {"dead_code_elimination_2", {Run<DeadCodeElimination>}},
      {"second_eliminate_common_code",
       {Verify, kMissing /* CommonCodeElimination(32, true) */},
       {},
       "common code elimination"},
      {"lower_position_operands", {kMissing /* LowerPosition */}},
      {"insert_traversal_code",
       {Run<TraversalCodeInsertion>, Verify},
       If(&Options::insert_traversal_code),
       "inserting traversal code"},
      {"table_lookups",
       {kMissing /* LowerTableLookup(constant_table_page_size, processor,
                    shift_block_constants) */
        ,
        Run<DeadCodeElimination>},
       {},
       "table lookups"},
      {"vectorize_constant_loads", {kMissing /* LoadVectorization(2) */}},
      {"preload_sheets",
       {[](Translation& t) {
         SheetPreload(t.program, t.options.preload_max_loop_iterations)
             .Translate();
       }}},
      {"physical_address_optimization",
       {kMissing /* AddressOptimization({vldpm: (2, 0), ldp: (0, 0),
                    stpm: (1, 0), ldvec: (1, 0)}) */}},
      {"mega_ops_pre_sched",
       {Verify, RenumberInstructions},
       {},
       "creating mega ops"},
      {"mega_ops",
       {Schedule},
       {},
       "creating mega ops"},
      {"crack_mega_ops", {Call<CrackMegaOps>}},
      {"hoist_sheet_loads", {kMissing /* LoopInvariantHoisting */}},
      {"lower_assemble",
       {kMissing /* LowerAssemble(processor) */},
       If(&Options::lower_assemble)},
      {"emulate_repeat_image_padding",
       {kMissing /* EmulateRepeatImagePadding(processor) */}},
      {nullptr, {LookForMirroredInputs}},
      {"optimize_shifts",
       {RunWithProcessor<ShiftOptimization>},
       [](const Translation& t) {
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
         return t.options.reuse_sheets && t.options.insert_traversal_code;
       },
       "creating sheet reuse"},
      {"eliminate_dead_stores", {kMissing /* DeadStoreElimination */}},
      {"component_store_pipelining",
       {kMissing /* LoopPipelining of each of CollectSheetAccessLoops(), with a
                    StaticLatencyEstimator, all interlocks but 2, and the flags
                    (no, yes, yes) */},
       [](const Translation& t) {
         return PipelinesLoops(t) &&
                !CollectSheetAccessLoops(*t.program).empty();
       },
       "Z loop pipelining"},
      {"inner_loop_pipelining",
       {PipelineInnerLoops,
        Call<FoldConstants>, Verify},
       [](const Translation& t) {
         return PipelinesLoops(t) && t.options.pipeline_inner_loops &&
                !CollectSheetLoadLoops(*t.program).empty();
       },
       "inner loop pipelining"},
      {"loop_pipelining",
       {RenumberInstructions, Schedule,
        [](Translation& t) {
          if (!t.options.use_new_pipeliner) return;
          SoftwarePipelining(t.program, t.processor).Translate();
        },
        kMissing /* LoopPipelining unless use_new_pipeliner, with all interlocks
                    but 2, and the flags (yes, yes, yes) */
        ,
        Call<FoldConstants>},
       PipelinesLoops,
       "loop pipelining"},
      {nullptr, {Call<UpdateBufferRegions>}},
      {"memory_footprint_reduction",
       {kMissing /* MemoryFootprintReduction */, Call<UpdateBufferRegions>},
       If(&Options::memory_footprint_reduction),
       "memory footprint reduction"},
      {"memory_dependency",
       {kMissing /* MemoryDependencyInsertion */},
       {},
       "memory dependency insertion"},
      {"minimize_liveness",
       {ReduceLiveness},
       If(&Options::minimize_liveness),
       "liveness minimization"},
      {nullptr,
       {Schedule},
       Unless(&Options::minimize_liveness)},
      {"lower_multiply",
       {kMissing /* LowerMultiply */},
       If(&Options::use_specialized_multiplies)},
      {"emulate_floating_point",
       // Sets is_unchanged if nothing needs it.
       {kMissing /* EmulateFloatingPoint, then clean up and MinimizeLiveness */},
       If(&Options::emulate_floating_point),
       "floating point emulation"},
      {"complex_math",
       {kMissing /* LowerMathMacros(support_absadd, pelmar_extended_isa) */},
       {},
       "complex math emulation"},
      {"emulate_32bit",
       // Sets is_unchanged if nothing needs it.
       {kMissing /* Emulate32bitArithmetic(pelmar_extended_isa), then clean up
                    and ScheduleInstructions */},
       If(&Options::emulate_32bit),
       "32bit emulation"},
      {"emulate_8bit",
       {kMissing /* Emulate8bitArithmetic */},
       If(&Options::emulate_8bit)},
      {"emulate_popcount",
       {kMissing /* EmulatePopcount */},
       [](const Translation& t) {
         return t.processor.isa_version <= common::hardware::IsaVersion::PELMAR;
       }},
      {nullptr,
       {kMissing /* CheckSizeModifiers */},
       If(&Options::generate_final_pisa)},
      {"lower_divison",
       {kMissing /* LowerDivision(false, true, support_absadd) */},
       Unless(&Options::use_llvm_backend)},
      {"pointer_update_insertion",
       {kMissing /* PointerUpdateInsertion(processor, options, true) */},
       If(&Options::insert_pointer_updates),
       "inserting pointer updates"},
      {nullptr,
       {kMissing /* AnnotateStalls */},
       [](const Translation& t) { return !t.options.dump_path.empty(); }},
      {"replace_position_operands",
       {[](Translation& t) {
         ReplacePositionOperands(
             t.program, /*starts_with_0=*/!t.options.insert_traversal_code);
       }},
       [](const Translation& t) {
         return t.options.generate_final_pisa ||
                t.options.insert_traversal_code;
       },
       "replacing position operands"},
      {nullptr, {Verify}},
      {"eliminate_typed_moves",
       {RemoveMoves({false, false, false, true})},
       {},
       "typed move elimination"},
      {"lower_vote", {kMissing /* LowerVote(processor) */}},
      {"lower_dump",
       {kMissing /* LowerDump */},
       If(&Options::lower_dump),
       "LowerDump"},
      {"emulate_mirror_padding",
       {StoreBufferAccesses, kMissing /* EmulateMirrorPadding(processor) */}},
      {"parameter_buffer_allocation",
       {kMissing /* ParameterBufferAllocation(processor) */},
       {},
       "parameter buffer allocation"},
      {"homogenize_operand_types",
       {kMissing /* HomogenizeOperandTypes */},
       {},
       "homogenize operand types"},
      {"fuse_instructions",
       {kMissing /* InstructionFusion */},
       [](const Translation& t) {
         return t.options.fuse_instructions && !t.options.use_llvm_backend;
       },
       "instruction fusion"},
      {"schedule_interlocks",
       {Verify, kMissing /* SchedulingAllocator(processor, {Interlock, count of
                            them, 1, 3, 0, 0}) */},
       {},
       "interlock scheduling"},
      {"emulate_upsample",
       {kMissing /* EmulateUpAndDownsample(processor, options,
                    emulate_upsample) */}},
      {"lower_array_transforms",
       {kMissing /* LowerArrayTransforms(processor) */}},
      {"lower_shift", {kMissing /* LowerShift(true, processor) */}},
      {nullptr,
       {[](Translation& t) {
         CHECK(!t.options.use_llvm_backend) << "LLVM backend not supported.";
       }}},
      {"lower_memory_copy",
       {kMissing /* LowerMemoryCopy(false) */, Verify},
       If(&Options::generate_final_pisa)},
      {"lower_sheet_accesses",
       {kMissing /* LowerSheetAccesses(processor, options) */, Verify,
        kMissing /* its finishing step */},
       If(&Options::generate_final_pisa)},
      {"optimize_shg_writes",
       {kMissing /* IdempotentWriteOptimization(14) */, Verify},
       If(&Options::generate_final_pisa)},
      {"make_patchable",
       {kMissing /* LowerMemoryMove, its patchable addresses */},
       If(&Options::generate_final_pisa)},
      {"lower_immediates",
       {kMissing /* LowerImmediates(mask of a lane group's lanes) */},
       If(&Options::generate_final_pisa)},
      {"lower_loops",
       {kMissing /* LowerLoops */},
       If(&Options::generate_final_pisa)},
      {"lower_select", {kMissing /* LowerSelect */}},
      {"lower_predicates", {kMissing /* LowerPredicates */}},

      // --- Registers and words
      {"rename_registers",
       {Verify, kMissing /* RegisterAllocator(processor, register_retyping,
                            optimize_spills,
                            {Temp, count, 1, 0, Spill, 2},
                            {Shift, count, 1, 0, Sheet, 1},
                            {ScalarTemp, count, 1, 0, ScalarSpill, 0}) */},
       {},
       "register renaming"},
      {"rename_predicates",
       {[](Translation& t) {
          const auto& counts = t.processor.number_of_register;
          CHECK_LE(counts[OPERAND_REGISTER_Temp] +
                       counts[OPERAND_REGISTER_Shift],
                   counts[OPERAND_REGISTER_Predicate]);
        },
        kMissing /* RegisterAllocator(processor,
                    {Predicate, count, 1, 2, Spill, 0},
                    {ScalarPredicate, count, 1, 2, ScalarSpill, 0}) */},
       {},
       "predicate renaming"},
      {"eliminate_identical_moves",
       {RemoveMoves({true, true, true, false})}},
      {"lower_synonyms", {kMissing /* LowerSynonyms */}},
      {"renamed_spill_slots",
       // None of t.slots may be negative.
       {kMissing /* RegisterAllocator(processor, register_retyping,
                    {Sheet, slots.sheet, 0, 1, 0, 0},
                    {Spill, slots.spill, 0, 1, 0, Sheet},
                    {ScalarSpill, slots.scalar, 0, 1, 0, 0}) */},
       {},
       "spill slot renaming"},
      {"patch_startio_targets",
       {kMissing /* LowerSheetAccesses, its targets */},
       If(&Options::generate_final_pisa)},
      {"instruction_bundling",
       {kMissing /* InstructionBundling(!generate_final_pisa) */}},
      {"vliwify",
       {kMissing /* CountMnemonics */,
        kMissing /* VliwScheduler; the program becomes a PROGRAM_PISA */},
       {},
       "VLIWify"},
      {"lower_memory_move",
       {kMissing /* LowerMemoryMove */},
       If(&Options::generate_final_pisa)},
      {"lower_branches",
       {kMissing /* LowerBranch */},
       If(&Options::generate_final_pisa)},
      {nullptr, {[](Translation& t) {
         AppendKernelEpilogue(t.program, t.processor, t.options);
       }}},
      {nullptr,
       {kMissing /* ReportResources */},
       If(&Options::print_profile)},
      {"create_broadcast_lane",
       {kMissing /* CreateBroadcastLane; the program gets kOptionFinalPisa */},
       If(&Options::generate_final_pisa)},
      {nullptr,
       {kMissing /* ReportStalls */},
       [](const Translation& t) { return !t.options.dump_path.empty(); }},
      {nullptr, {DropDependencies, Verify}},
      {"final", {Call<LowerScalarPseudoOps>}},
      {nullptr, {kMissing /* CheckExtendedIsa */}},
      {nullptr,
       {kMissing /* WriteAnnotatedPisa */},
       [](const Translation& t) { return !t.options.dump_path.empty(); }},
  };
}

}  // namespace

const std::vector<TranslationStage>& GetTranslationStages() {
  static const auto* const stages =
      new std::vector<TranslationStage>(MakeStages());
  return *stages;
}

}  // namespace korvane::translation
