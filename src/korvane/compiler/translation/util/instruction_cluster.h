#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_INSTRUCTION_CLUSTER_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_INSTRUCTION_CLUSTER_H_

#include <list>
#include <ostream>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

namespace korvane::translation {

// What stands for an operand elsewhere.
using OperandMap = std::unordered_map<const Operand*, Operand*>;

// Some instructions of one block that a pass treats as one: it asks what goes
// in and out, and copies them together.
class InstructionCluster {
 public:
  // Null stands for the program's top level.
  explicit InstructionCluster(Instruction* block) : block_(block) {}

  Instruction* block() const { return block_; }
  const std::vector<Instruction*>& members() const { return members_; }
  bool Contains(Instruction* instruction) const {
    return index_.count(instruction) != 0;
  }

  // Adds an instruction once.
  void Add(Instruction* instruction);
  // Adds first what it depends on in the same block. It must lie directly in
  // there, and so must they.
  void AddWithProducers(Instruction* instruction);
  // Numbers the program for it.
  void SortByProgramOrder();

  // A value and who reads it.
  struct Use {
    Operand* value;
    Instruction* reader;
  };
  // What members read and others write, and the other way round. One that is
  // read twice is listed twice.
  std::vector<Use> LiveIns() const;
  std::vector<Use> LiveOuts() const;

  // New instructions that do the same in the place of the reference, which the
  // caller links. They read what the map says, and write it where it names a
  // register without producer; other results get new registers. The map tells
  // them all afterwards. Dependencies are left out.
  std::list<Instruction*> Clone(const Instruction* reference,
                                OperandMap* operands) const;

 protected:
  // Keeps the first ones only.
  void Truncate(size_t size);

 private:
  Instruction* const block_;
  std::vector<Instruction*> members_;
  std::unordered_set<Instruction*> index_;
};

// One line for the block and for each member.
std::ostream& operator<<(std::ostream& stream,
                         const InstructionCluster& cluster);

// Instructions that change from one round of a loop to another, so that
// transfers go on while the loop computes:
//
//   HoistCluster loads(loop);
//   if (loads.TryAdd(stall)) loads.Move();
class LoopCluster : public InstructionCluster {
 public:
  explicit LoopCluster(Instruction* loop);
  virtual ~LoopCluster() = default;

  // Also takes what has to go with the instruction. False, changing nothing, if
  // that is not possible. The instruction must lie directly in the loop.
  bool TryAdd(Instruction* instruction);
  // Once, with at least one member.
  virtual void Move() = 0;

 protected:
  // May leave the cluster half filled if it refuses.
  virtual bool Accept(Instruction* instruction) = 0;

  Instruction* loop() const { return block(); }
  Instruction* end() const { return end_; }
  // Which of the loop's outputs the operand is, or -1.
  int FindLoopOutput(const Operand* operand) const;
  bool IsCounter(const Operand* operand) const;
  // Whether nothing forbids to run it in another round.
  bool IsMovable(const Instruction* instruction) const;

 private:
  Instruction* const end_;
};

// Runs its members one round earlier: for the first round before the loop, and
// at the end of each round for the next one. The last round transfers nothing.
class HoistCluster final : public LoopCluster {
 public:
  using LoopCluster::LoopCluster;
  void Move() override;

 private:
  bool Accept(Instruction* instruction) override;
  void CopySharedAddresses();
  void CarryResults(const OperandMap& first_results);
  void ReadNextValues(Operand* next_counter);
};

// Runs its members one round later: at the beginning of each round for the one
// before, and behind the loop for the last one. The first round transfers
// nothing, nor does a loop without rounds.
class SinkCluster final : public LoopCluster {
 public:
  using LoopCluster::LoopCluster;
  void Move() override;

 private:
  bool Accept(Instruction* instruction) override;
  bool CanLeaveLoop(const Operand* value) const;
  void ReplaceCarriedResults();
  OperandMap ReadPreviousValues(Instruction* first, Instruction* behind);
  void AppendLastRound(Instruction* behind, OperandMap* last_values);
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_INSTRUCTION_CLUSTER_H_
