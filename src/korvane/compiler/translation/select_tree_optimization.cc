/*
 * Merges input instructions whose results feed one tree of sel instructions: the tree is copied
 * for those inputs in which the reads differ, and a single read then takes what the copies choose.
 * Translate first collects the trees, walking backwards so that it meets a root before the choices
 * below it, then asks each tree for an obstacle and rewrites those without one. An obstacle is a
 * text for the log, and its being empty is what permits the rewrite.
 */
#include "korvane/compiler/translation/select_tree_optimization.h"

#include <algorithm>
#include <list>
#include <ostream>
#include <set>
#include <string>
#include <vector>

#include "base/vlog.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/scalarize.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/instruction_cluster.h"

namespace korvane::translation {
namespace {

// Input of a sel that decides. Inputs 1 and 2 are the values it picks from.
constexpr int kPredicate = 0;

// The inputs of reads that a tree can choose.
constexpr int kChoices[] = {GRID_INPUT_BUFFER, GRID_INPUT_X + GRID_OFFSET,
                            GRID_INPUT_Y + GRID_OFFSET};

bool IsChoice(int input) {
  return std::find(std::begin(kChoices), std::end(kChoices), input) !=
         std::end(kChoices);
}

// A choice, and those among whose results it chooses, as long as nobody else
// reads them.
class SelectTree : public InstructionCluster {
 public:
  // AddChoice starts at the root and climbs to its producers, so the members need sorting to have
  // definitions before their uses again.
  explicit SelectTree(Instruction* root)
      : InstructionCluster(root->block_head()), root_(root) {
    AddChoice(root);
    SortByProgramOrder();
  }

  Instruction* root() const { return root_; }

  // What the tree chooses from.
  std::vector<Use> Leaves() const {
    std::vector<Use> leaves;
    for (const Use& use : LiveIns()) {
      // A live-in that its reader uses as predicate is no leaf. For sel t3 <- sp1, t1, t2 and sel
      // t9 <- sp0, t0, t3, the live-ins include sp0 and sp1, but the leaves are t0, t1 and t2.
      if (use.reader->Input(kPredicate) != use.value) leaves.push_back(use);
    }
    return leaves;
  }

  // Why the tree has to stay. Empty if it need not.
  std::string FindObstacle() const;

 private:
  // Climbs through producers that are sel instructions of the same block. Whether somebody outside
  // reads an inner choice is not tested here: it shows up as a second live-out, which FindObstacle
  // refuses.
  void AddChoice(Instruction* select) {
    Add(select);
    for (const int input : {1, 2}) {
      Instruction* const producer = select->Input(input)->producer();
      if (producer != nullptr && producer->Opcode() == OPCODE_sel &&
          producer->block_head() == block()) {
        AddChoice(producer);
      }
    }
  }

  Instruction* const root_;
};

std::ostream& operator<<(std::ostream& stream, const SelectTree& tree) {
  const auto print = [&stream](const Operand& value) {
    stream << "  " << value << ": ";
    if (value.producer() == nullptr) {
      stream << "null\n";
    } else {
      stream << *value.producer() << "\n";
    }
  };
  stream << "## Select Tree: root " << *tree.root() << "\n"
         << static_cast<const InstructionCluster&>(tree)
         << "Predicate inputs: \n";
  for (const SelectTree::Use& use : tree.LiveIns()) {
    if (use.value->IsPredicate()) print(*use.value);
  }
  stream << "Non predicate inputs: \n";
  for (const SelectTree::Use& leaf : tree.Leaves()) print(*leaf.value);
  return stream;
}

// Checks one leaf by itself. FindDifference then compares it with another leaf and relies on the
// producer being an input instruction.
std::string FindObstacleOfRead(const Operand& value) {
  const Instruction* const read = value.producer();
  if (read == nullptr) return "live-in has no producer.";
  const std::string text = read->ToString();
  if (read->Opcode() != OPCODE_input) {
    return "has non 'input' instruction: " + text;
  }
  if (read->GetNumDataOutputs() != 1) {
    return "'input' instruction has multiple outputs: " + text;
  }
  // After the rewrite just the chosen pixel exists, so a second reader of this one would lose its
  // value.
  if (value.consumers().size() != 1) {
    return "'input' instruction has multiple consumers: " + text;
  }
  // Their offsets can need more than 16 bits, and have to be near each other.
  if (GetIoBufferConfiguration(read).IsFractional()) {
    return "lanes look for their pixels at a fraction: " + text;
  }
  // The copied trees calculate scalars, so what they choose from must be scalar as well.
  for (const int choice : kChoices) {
    if (!read->Input(choice)->IsScalar()) {
      return "lanes read different places: " + text;
    }
  }
  return "";
}

// Compares the inputs that a copied tree cannot choose, such as scales. The buffer and the two
// offsets may differ.
bool HaveSameOperands(const Instruction& read, const Instruction& other) {
  if (read.GetNumDataInputs() != other.GetNumDataInputs()) return false;
  for (int i = 0; i < read.GetNumDataInputs(); ++i) {
    if (!IsChoice(i) &&
        !AreOperandsEqual(read.program(), read.Input(i), other.Input(i))) {
      return false;
    }
  }
  return true;
}

std::string FindDifference(const Instruction& read, const Instruction& other) {
  const std::string both = read.ToString() + " vs " + other.ToString();
  if (!HaveSameOperands(read, other)) {
    return "'input' instructions have different operands: " + both;
  }
  // One instruction has one set of modifiers, so it cannot read 8 bits for one leaf and 16 for
  // another.
  if (read.modifiers() != other.modifiers()) {
    return "'input' instructions have different modifiers: " + both;
  }
  // Only sheets of neighbours can come from either image.
  if (!AreOperandsEqual(read.program(), read.Input(GRID_INPUT_BUFFER),
                        other.Input(GRID_INPUT_BUFFER)) &&
      !(read.IsConstantInt(GRID_INPUT_X + GRID_SCALE, 1) &&
        read.IsConstantInt(GRID_INPUT_Y + GRID_SCALE, 1))) {
    return "sheets skip pixels of different buffers: " + both;
  }
  // The merged read treats whichever buffer it gets in the same way, so equal operands are not
  // enough.
  const ProgramBuffer& buffer = GetIoBufferRecord(&read);
  const ProgramBuffer& other_buffer = GetIoBufferRecord(&other);
  return buffer.HasSameConfigurations(other_buffer)
             ? ""
             : "buffers have different access pattern: " + buffer.name +
                   " vs " + other_buffer.name;
}

// A choice can cut its pixels, or give them another sign.
bool KeepsPixels(const Instruction& choice, const Instruction& read) {
  if (choice.is_signed() == read.is_signed()) {
    return choice.width() >= read.width();
  }
  // With different signs, just a wider signed choice keeps all values: 255 from an unsigned 8-bit
  // read fits into 16 signed bits, but not into 8. An unsigned choice of a signed read fails at
  // any width, as it has no place for -1.
  return choice.is_signed() && choice.width() > read.width();
}

// The order of the checks matters: the leaves must be known to be input instructions before they
// are compared, and to be alike before one of them can stand for the rest.
std::string SelectTree::FindObstacle() const {
  for (const Instruction* member : members()) {
    if (!member->Input(kPredicate)->IsScalar()) {
      return "predicate is not scalar.";
    }
  }
  const std::vector<Use> leaves = Leaves();
  // The first leaf is the reference for the comparisons below, so there has to be one.
  if (leaves.empty()) return "nothing is read.";
  for (const Use& leaf : leaves) {
    std::string obstacle = FindObstacleOfRead(*leaf.value);
    if (obstacle.empty()) {
      obstacle = FindDifference(*leaf.value->producer(),
                                *leaves.front().value->producer());
    }
    if (!obstacle.empty()) return obstacle;
  }
  // The leaves have equal modifiers by now, so testing each choice against the first of them
  // covers the others.
  for (const Instruction* member : members()) {
    if (!KeepsPixels(*member, *leaves.front().value->producer())) {
      return "a choice changes what is read: " + member->ToString();
    }
  }
  // A second live-out means that an inner choice is read outside of the tree, where one merged
  // read could not replace it.
  if (LiveOuts().size() != 1) return "multiple live-outs for the tree.";
  return root_->Output(0)->IsScalar() ? "live-out is scalar." : "";
}

// Lets the tree choose among what its reads have in this place.
Operand* ChooseInput(const SelectTree& tree, const std::vector<Operand*>& reads,
                     int input) {
  // The map redirects the clone: the root's result becomes the new scalar, and each leaf becomes
  // the given input of its read. Predicates are not in the map and stay as they are. Reads at y
  // and y+1 chosen by sel t2 <- sp0, t0, t1 thus give sel st0 <- sp0, 0, 1 for the offset.
  Operand* const choice = CreateScalarTempOperand();
  OperandMap operands = {{tree.root()->Output(0), choice}};
  for (const Operand* read : reads) {
    operands[read] = read->producer()->Input(input);
  }
  const std::list<Instruction*> copies = tree.Clone(tree.root(), &operands);
  // The copies choose places or buffers instead of pixels, so the type of the pixels does not suit
  // them. Offsets can be negative.
  for (Instruction* copy : copies) {
    copy->set_modifiers(InstructionModifiers::Signed16());
  }
  tree.root()->program()->InsertInstructionListBefore(tree.root(), copies);
  return choice;
}

// Requires that FindObstacle returned nothing for this tree. Without that, the producers may be
// missing or differ in inputs that no tree can choose.
void ReplaceByOneRead(const SelectTree& tree) {
  VLOG(2) << "Optimizing tree: " << tree;
  std::vector<Operand*> reads;
  for (const SelectTree::Use& leaf : tree.Leaves()) {
    reads.push_back(leaf.value);
  }
  const Instruction* const first = reads.front()->producer();
  Instruction* const root = tree.root();
  std::vector<Operand*> inputs;
  // An input that is the same in all reads is passed on directly. The others get a select tree
  // each, so reads that differ in x and y lead to two copies.
  for (int i = 0; i < first->GetNumDataInputs(); ++i) {
    const bool is_same =
        std::all_of(reads.begin(), reads.end(), [&](const Operand* other) {
          return AreOperandsEqual(root->program(), first->Input(i),
                                  other->producer()->Input(i));
        });
    if (!is_same) {
      VLOG(2) << "  Creating a new select tree for input at " << i;
    }
    inputs.push_back(is_same ? first->Input(i) : ChooseInput(tree, reads, i));
  }
  // Takes the modifiers of the old reads but the kind of result that the root had. This works
  // because KeepsPixels has ruled out choices that would alter a pixel on its way.
  Instruction* const read =
      Emitter(root, first->modifiers())
          .EmitInto(CreateOperandLike(root->Output(0)), OPCODE_input, inputs);
  // What had to run before or after one of the old reads must now do so for the new one. This has
  // to happen while the old reads still exist.
  for (const Operand* other : reads) {
    MoveDependencyInputs(other->producer(), read);
    MoveDependencyOutputs(other->producer(), read);
  }
  VLOG(2) << "  New input instruction: " << *read;
  // The root can be removed once nobody uses its result. The recursive removal then reaches the
  // inner choices and old reads that served nothing else.
  ReplaceAllUses(root->Output(0), read->Output(0));
  RemoveInstruction(root, /*recursive=*/true);
}

}  // namespace

void SelectTreeOptimization::Translate() {
  std::list<SelectTree> trees;
  std::set<const Instruction*> members;
  for (Instruction* select = program_->LastInstruction(); select != nullptr;
       select = program_->PreviousInstruction(select)) {
    // A choice that already belongs to a tree found further down does not become a root of its
    // own.
    if (select->Opcode() != OPCODE_sel || members.count(select) != 0 ||
        select->Output(0)->consumers().size() != 1) {
      continue;
    }
    trees.emplace_back(select);
    members.insert(trees.back().members().begin(),
                   trees.back().members().end());
    VLOG(2) << "Creating select tree: " << trees.back();
  }
  // Rewriting waits until the walk is over, as it inserts new sel instructions before a root and
  // removes the root itself.
  for (const SelectTree& tree : trees) {
    VLOG(2) << "Can optimize select tree? " << tree;
    const std::string obstacle = tree.FindObstacle();
    if (obstacle.empty()) {
      ReplaceByOneRead(tree);
    } else {
      VLOG(2) << "  Not optimizing: " << obstacle;
    }
  }
  Scalarize(program_).Translate();
  program_->RenumberInstructions();
}

}  // namespace korvane::translation
