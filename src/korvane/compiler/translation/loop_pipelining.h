#ifndef KORVANE_COMPILER_TRANSLATION_LOOP_PIPELINING_H_
#define KORVANE_COMPILER_TRANSLATION_LOOP_PIPELINING_H_

#include <cstdint>
#include <vector>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/latency_estimator.h"

namespace korvane::translation {

// Whether one round may load what another one has stored, with this transfer on
// one side. The rounds must wait for each other then.
bool LinksRounds(const Instruction* loop, const Instruction* transfer);

// Lets a loop compute while sheets travel: each round loads what the next one
// reads, and waits for what the last one has stored.
//
//   loop                               load (first round)
//     load; stall;                     loop
//     ...                        →       stall (load); stall (last store)
//     store; stall;                      ...
//   endloop                              store; load (next round)
//                                      endloop
//                                      stall; stall
class LoopPipelining final : public BaseTranslation {
 public:
  struct Options {
    // Transfers, the most profitable first. Each takes an interlock register
    // for the time of the loop. One is always possible.
    int32_t max_pipelined = 1;
    bool pipelines_loads = true;
    bool pipelines_stores = true;
    // Whether the last round may not load what lies behind the image.
    bool predicates_prefetch = true;
  };

  // Without a loop, for the one that walks along the rows of the image.
  LoopPipelining(Program* program, LatencyEstimator* estimator,
                 Instruction* loop, const Options& options)
      : BaseTranslation(program),
        estimator_(estimator),
        loop_(loop),
        options_(options) {}
  void Translate() override;

 private:
  struct Candidate {
    int32_t benefit;  // How much longer the transfer takes than it has now.
    Instruction* transfer;
  };

  std::vector<Candidate> FindCandidates();
  bool DependsOnCounterOnly(const Instruction* load) const;
  void PipelineLoad(Instruction* load, Instruction* stall);
  void PipelineStore(Instruction* store, Instruction* stall);
  void LeadThroughLoop(const Instruction* transfer, const Instruction* first,
                       const Instruction* next, Instruction* stall);
  void EnableIfNotLast(Instruction* prefetch, Operand* next_counter);
  void OrderStalls(const std::vector<Instruction*>& pipelined);
  void OrderLaterLoops();

  LatencyEstimator* const estimator_;
  Instruction* loop_;
  const Options options_;
  Instruction* end_ = nullptr;
  Operand* is_not_last_ = nullptr;
  std::vector<Instruction*> last_stalls_;  // Behind the loop.
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOOP_PIPELINING_H_
