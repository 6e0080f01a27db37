/*
 * Makes the text of a program from random instruction words for one version of the processor. Each
 * word sets the broadcast value and then has one instruction for the scalar, the math and the
 * memory lane, in this order. The numbers that a word's instructions share are drawn before any of
 * them, and lane_ must be set before each instruction is made, since names, registers and numbers
 * depend on it. Operations are built with their operands as lists, which wide instructions and
 * fused pairs rearrange before ToText joins them. The generator has a fixed seed, so each
 * WordMaker draws the same sequence.
 */
#include "korvane/compiler/assembler/random_words.h"

#include <algorithm>
#include <iterator>
#include <random>
#include <vector>

#include "absl/strings/str_join.h"
#include "absl/strings/str_replace.h"
#include "korvane/compiler/assembler/instruction_word.h"
#include "korvane/compiler/assembler/isa_encoding.h"
#include "korvane/compiler/assembler/machine_operations.h"

namespace korvane::assembler {
namespace {

// An operation with its operands, on both sides of the arrow.
struct Operation : OperationForm {
  // Results, but a store has some of its inputs here, such as the address of "stp".
  std::vector<std::string> left;
  std::vector<std::string> right;
};

bool ReadsField(const MachineOperation& operation, uint8_t field) {
  const auto inputs = operation.places.inputs();
  return std::any_of(inputs.begin(), inputs.end(), [field](const Place& place) {
    return place.HasField() && place.field == field;
  });
}

class WordMaker {
 public:
  explicit WordMaker(common::hardware::IsaVersion version)
      : encoding_(version) {}

  std::string Make() {
    number_ = Below(65536);
    address_ = Below(1024);
    interlock_ = Below(16);
    std::string broadcast = "zero";
    if (Below(2) == 0) broadcast = "st" + std::to_string(Below(14));
    // Drawn last and overrides the choice above, so half of the words broadcast the number, a
    // quarter a register and a quarter zero.
    if (Below(2) == 0) broadcast = std::to_string(number_);
    std::string word = "set bcast0 <- " + broadcast + " | ";
    lane_ = Lane::kScalar;
    word += Below(3) == 0 ? ToText({MakeOperation(encoding_.scalar)})
                          : ArithmeticInstruction();
    lane_ = Lane::kMath;
    word += " | " + ArithmeticInstruction() + " | ";
    lane_ = Lane::kMemory;
    const Operation memory = MakeOperation(encoding_.memory);
    // A memory operation's second input needs the third input field of the math lane. The flag was
    // last set by the math instruction, since the scalar one ran earlier, so this must stay behind
    // both. If the field is taken, an operation like "stp", whose data is in field 1, gives way to
    // a nop; "ldd" reads only field 0 and stays.
    const bool can_borrow = !uses_third_input_;
    word += can_borrow || !ReadsField(*memory.machine, 1) ? ToText({memory})
                                                          : "nop";
    return word + ";\n";
  }

 private:
  int Below(int end) { return static_cast<int>(random_() % end); }

  // --- Instructions

  std::string ArithmeticInstruction() {
    uses_third_input_ = true;
    switch (Below(5)) {
      case 0: {
        Operation mad = MakeOperation(encoding_.mad);
        // Only the mads with four inputs, like "madww", read field 2. "madnw" goes from field 1 to
        // field 3 and leaves it free.
        uses_third_input_ = ReadsField(*mad.machine, 2);
        if (mad.name != "nop") {
          mad.name += "." + RandomName(encoding_.mad_shift);
        }
        return ToText({mad});
      }
      case 1:
        return WideInstruction();
      case 2:
        return ToText({MakeNarrowOperation(), MakeNarrowOperation()});
      case 3:
        return FusedPair();
      default:
        uses_third_input_ = false;
        return ToText({MakeNarrowOperation()});
    }
  }

  // Both halves of a number of 32 bits.
  std::string WideInstruction() {
    Operation both;
    do {
      both = MakeOperation(encoding_.math);
      if (both.machine->IsWide()) return ToText({both});
    } while (!both.machine->wide_versions.Has(encoding_.version));
    // Made before the name gets its "w", so that both halves have the same form. For "add.ci.co"
    // with the inputs a, b, carry and c, d, carry, the result is "addw.ci.co" with a, b, c, d and
    // the lower half's carry.
    const Operation high = MakeOperation(both.machine, both.name);
    both.name.insert(both.machine->name.size(), "w");
    // A selection has its predicate for the upper half, and a sum has its first
    // carry for the lower one.
    const auto end_of_low = both.right.end() - (both.Has(".ci") ? 1 : 0);
    const bool selects = high.machine->places.inputs()[0].SharesField();
    if (selects) both.right.front() = high.right.front();
    both.right.insert(end_of_low, high.right.begin() + (selects ? 1 : 0),
                      high.right.end() - (high.Has(".ci") ? 1 : 0));
    // Drops the carry that the lower half would write; the one of the upper half comes with
    // high.left.
    both.left.resize(1);
    both.left.insert(both.left.end(), high.left.begin(), high.left.end());
    return ToText({both});
  }

  // The second operation reads what the first one writes, if it can.
  std::string FusedPair() {
    const Operation first = MakeNarrowOperation();
    Operation second = MakeNarrowOperation();
    const bool has_data = first.machine->WritesRegister();
    // A sum or product with ".co" or ".ov" writes a predicate behind its register, and so has more
    // than one operand on the left.
    const bool has_predicate =
        first.machine->IsComparison() || first.left.size() > 1;
    const Place& place = second.machine->places.inputs()[0];
    const bool selects = place.SharesField();
    if (place.kind == Place::kPredicate) {
      if (has_predicate) second.right[0] = "pbypass0";
    } else if (selects || second.Has(".ci")) {
      // The predicate must belong to the register in field 0, so both are replaced together or not
      // at all. A selection has them at 1 and 0, a sum with ".ci" at 0 and 2. A comparison has no
      // data to pass on, so the register becomes its own first input: behind "slt", a "sel" reads
      // "pbypass0" and the first operand of "slt".
      if (has_predicate) {
        second.right[selects ? 0 : 2] = "pbypass0";
        second.right[selects ? 1 : 0] = has_data ? "bypass0" : first.right[0];
      }
    } else if (has_data && place.kind != Place::kNothing) {
      second.right[0] = "bypass0";
    }
    return ToText({first, second});
  }

  std::string ToText(const std::vector<Operation>& operations) const {
    std::vector<std::string> names, left, right;
    // The sign belongs to the whole instruction, so each "#" can be filled in only here. With
    // number_ at 40000, one operation with ".s" makes it -25536 for both of a pair, which has the
    // same 16 bits.
    bool is_signed =
        operations.size() == 1 && operations.front().machine->IsSigned();
    for (const Operation& operation : operations) {
      names.push_back(operation.name);
      left.insert(left.end(), operation.left.begin(), operation.left.end());
      right.insert(right.end(), operation.right.begin(), operation.right.end());
      is_signed |= operation.Has(".s");
    }
    const int number =
        is_signed && number_ >= 32768 ? number_ - 65536 : number_;
    return absl::StrReplaceAll(absl::StrJoin(names, "&") + " " +
                                   absl::StrJoin(left, ", ") + " <- " +
                                   absl::StrJoin(right, ", "),
                               {{"#", std::to_string(number)}});
  }

  // --- Operations

  Operation MakeNarrowOperation() {
    Operation operation;
    do {
      operation = MakeOperation(encoding_.math);
    } while (operation.machine->IsWide());
    return operation;
  }

  Operation MakeOperation(const CodeTable& table) {
    const std::string name = RandomName(table);
    // Each name in the table must be an operation of lane_, because the pointer is used without a
    // test for null.
    return MakeOperation(FindOperation(lane_, name.substr(0, name.find('.'))),
                         name);
  }

  std::string RandomName(const CodeTable& table) {
    return std::next(table.codes().begin(),
                     Below(static_cast<int>(table.codes().size())))
        ->first;
  }

  // Of 16 bits, with all operands that it has in a pair.
  Operation MakeOperation(const MachineOperation* machine,
                          const std::string& name) {
    Operation operation = {{machine, name}, {}, {}};
    const OperandPlaces& places = machine->places;
    int result = 0;
    for (const Place& place : places.outputs()) {
      result = RandomCode();
      operation.left.push_back(Text(place, result, /*has_register=*/true, ""));
    }
    // The predicate takes the code of the last register written: a math lane result in "t1", code
    // 5, goes with "p5".
    if (operation.Has(".co") || operation.Has(".ov")) {
      operation.left.push_back(Predicate(result));
    }

    // One code for each input field, which the table numbers from 0 to 3. Places with the same
    // field get the same code, and this is how a shared predicate matches its register.
    const int codes[] = {RandomCode(), RandomCode(), RandomCode(),
                         RandomCode()};
    for (size_t i = 0; i < places.inputs().size(); ++i) {
      const Place& place = places.inputs()[i];
      const std::string text =
          Text(place, codes[place.field], SharesField(operation, place.field),
               operation.left.empty() ? std::string() : operation.left.front());
      (i < places.num_inputs_on_left() ? operation.left : operation.right)
          .push_back(text);
    }
    // The carry shares field 0, so SharesField has already kept that input from becoming a number.
    if (operation.Has(".ci")) operation.right.push_back(Predicate(codes[0]));
    return operation;
  }

  // Whether a predicate needs the code of the register there.
  static bool SharesField(const Operation& operation, uint8_t field) {
    const auto inputs = operation.machine->places.inputs();
    return (operation.Has(".ci") && field == 0) ||
           std::any_of(inputs.begin(), inputs.end(), [&](const Place& place) {
             return place.SharesField() && place.field == field;
           });
  }

  // --- Operands

  std::string Text(const Place& place, int code, bool has_register,
                   const std::string& result) {
    switch (place.kind) {
      case Place::kNothing:
        return "null";
      case Place::kPredicate:
      case Place::kSharedPredicate:
      case Place::kSharedFlag:
        return Predicate(code);
      case Place::kSource:
        return "src" + std::to_string(code);
      case Place::kInterlock:
        return "interlock" + std::to_string(interlock_);
      case Place::kInterlockRegisters:
        // Follows from the interlock named in the same instruction: "interlock3" goes with
        // "shg48".
        return "shg" + std::to_string(16 * interlock_);
      case Place::kWordAddress:
        return std::to_string(address_);
      case Place::kOldResult:
        return Below(2) == 0 ? result : "zero";
      case Place::kOptionalOldResult:
        return result;
      case Place::kAddress:
        if (Below(2) == 0) return Register(code);
        return std::to_string(lane_ == Lane::kScalar ? number_ % 4096
                                                     : address_);
      case Place::kDistance:
        if (Below(2) == 0) return Register(code);
        // Reads the ten bits as a signed number from -512 to 511, so 700 becomes -324.
        return MemoryImmediate(address_ < 512 ? address_ : address_ - 1024);
      case Place::kRegister:
      case Place::kSigned:
        break;
    }
    // A place that shares its code with a predicate must be a register, as a number has no code to
    // share. Otherwise three draws of six give a register, and four in the scalar lane, which has
    // no memimm(...).
    switch (has_register ? 3 : Below(6)) {
      case 0:
        return "zero";
      case 1:  // The number is filled in when its sign is known.
        return lane_ == Lane::kScalar ? "#" : "bcast0";
      case 2:
        if (lane_ != Lane::kScalar) return MemoryImmediate(address_);
        [[fallthrough]];
      default:
        return Register(code);
    }
  }

  static std::string MemoryImmediate(int number) {
    return "memimm(" + std::to_string(number) + ")";
  }

  // A register, and the predicate that shares its code.
  int RandomCode() { return Below(lane_ == Lane::kScalar ? 14 : 10); }
  std::string Register(int code) const {
    if (lane_ == Lane::kScalar) return "st" + std::to_string(code);
    return code < 4 ? "s" + std::to_string(code)
                    : "t" + std::to_string(code - 4);
  }
  std::string Predicate(int code) const {
    return (lane_ == Lane::kScalar ? "sp" : "p") + std::to_string(code);
  }

  const IsaEncoding encoding_;
  std::minstd_rand random_{1};
  Lane lane_ = Lane::kScalar;
  bool uses_third_input_ = false;  // Of the math lane.
  // What all instructions of the word share.
  int number_ = 0;
  int address_ = 0;
  int interlock_ = 0;
};

}  // namespace

std::string MakeRandomProgram(common::hardware::IsaVersion version,
                              int num_words) {
  // One maker for all words, so that its generator runs on from word to word; a new one for each
  // would repeat the first word.
  WordMaker maker(version);
  std::string text = "[random]\n!pisa\n";
  for (int i = 0; i < num_words; ++i) text += maker.Make();
  return text;
}

}  // namespace korvane::assembler
