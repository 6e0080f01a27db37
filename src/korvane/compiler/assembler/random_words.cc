#include "korvane/compiler/assembler/random_words.h"

#include <random>
#include <string_view>
#include <utility>
#include <vector>

#include "absl/strings/str_join.h"
#include "absl/strings/str_replace.h"
#include "korvane/compiler/assembler/isa_encoding.h"
#include "korvane/compiler/assembler/lane_operation.h"

namespace korvane::assembler {
namespace {

using common::hardware::IsaVersion;

struct Operation {
  std::string mnemonic;
  std::vector<std::string> outputs;
  std::vector<std::string> inputs;
};

class WordMaker {
 public:
  explicit WordMaker(IsaVersion version) : encoding_(version) {}

  std::string Make() {
    number_ = Below(65536);
    address_ = Below(1024);
    scalar_address_ = Below(4096);
    std::string broadcast = "zero";
    if (Below(2) == 0) broadcast = "st" + std::to_string(Below(14));
    if (Below(2) == 0) broadcast = std::to_string(number_);
    std::string word = "set bcast0 <- " + broadcast + " | ";
    lane_ = Lane::kScalar;
    word += Below(3) == 0 ? ScalarInstruction() : ArithmeticInstruction();
    lane_ = Lane::kMath;
    word += " | " + ArithmeticInstruction();
    const bool uses_last_sources = uses_last_sources_;
    lane_ = Lane::kMemory;
    return word + " | " + MemoryInstruction(!uses_last_sources) + ";\n";
  }

 private:
  int Below(int end) { return static_cast<int>(random_() % end); }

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
  std::string Register() { return Register(RandomCode()); }
  std::string Predicate() { return Predicate(RandomCode()); }
  std::string Source() {
    switch (Below(6)) {
      case 0:
        return "zero";
      case 1:  // The number is filled in when its sign is known.
        return lane_ == Lane::kScalar ? "#" : "bcast0";
      case 2:
        if (lane_ != Lane::kScalar) return Address();
        [[fallthrough]];
      default:
        return Register();
    }
  }
  std::string Address() const {
    return "memimm(" + std::to_string(address_) + ")";
  }

  template <typename Table>
  std::string RandomName(const Table& table) {
    auto entry = table.codes().begin();
    std::advance(entry, Below(static_cast<int>(table.codes().size())));
    return entry->first;
  }

  std::string ArithmeticInstruction() {
    uses_last_sources_ = true;
    switch (Below(5)) {
      case 0:
        return MadInstruction();
      case 1:
        return WideInstruction();
      case 2:
        return Pair(/*is_fused=*/false);
      case 3:
        return Pair(/*is_fused=*/true);
      default:
        uses_last_sources_ = false;
        return ToText({MakeOperation(RandomNarrowName())});
    }
  }

  std::string RandomNarrowName() {
    std::string name;
    do {
      name = RandomName(encoding_.math);
    } while (name == "divit");
    return name;
  }

  std::string MadInstruction() {
    const std::string name = RandomName(encoding_.mad);
    if (name == "nop") return "nop";
    Operation mad = {name + "." + RandomName(encoding_.mad_shift), {}, {}};
    const int result = RandomCode();
    if (HasWideResult(WithoutFlags(name))) mad.outputs.push_back(Register());
    mad.outputs.push_back(Register(result));
    if (name.find(".ov") != std::string::npos) {
      mad.outputs.push_back(Predicate(result));
    }
    uses_last_sources_ = !IsNarrowMad(name);
    for (int i = uses_last_sources_ ? 4 : 3; i > 0; --i) {
      mad.inputs.push_back(Source());
    }
    return ToText({mad});
  }

  // Both halves of a number of 32 bits.
  std::string WideInstruction() {
    std::string name;
    do {
      name = RandomName(encoding_.math);
    } while (IsOneOf(WithoutFlags(name),
                     {"sel", "popc", "pand", "por", "pnot", "and", "or", "xor",
                      "not", "mov", "nop"}) ||
             (encoding_.version == IsaVersion::TAVIK &&
              IsOneOf(WithoutFlags(name), {"shl", "shr"})));
    const std::string mnemonic(WithoutFlags(name));
    Operation low = MakeOperation(name), high = MakeOperation(name);
    Operation both = {
        mnemonic + (name == "divit" ? "" : "w") + name.substr(mnemonic.size()),
        {low.outputs[0]},
        {}};
    for (const std::string& output : high.outputs) {
      both.outputs.push_back(output);
    }
    const auto add = [&both](const std::vector<std::string>& inputs, size_t i) {
      both.inputs.push_back(inputs[i]);
      both.inputs.push_back(inputs[i + 1]);
    };
    if (mnemonic == "satu") {
      both.inputs.push_back(high.inputs[0]);
      add(low.inputs, 1);
      add(high.inputs, 1);
    } else {
      // A carry shares the field of the first source.
      const bool has_carry = low.inputs.size() > 2;
      add(low.inputs, 0);
      add(high.inputs, 0);
      if (has_carry) both.inputs.push_back(low.inputs[2]);
    }
    return ToText({both});
  }

  std::string Pair(bool is_fused) {
    const Operation first = MakeOperation(RandomNarrowName());
    Operation second = MakeOperation(RandomNarrowName());
    if (is_fused) Fuse(first, &second);
    return ToText({first, second});
  }

  // Lets the second operation read what the first one writes, if it can.
  void Fuse(const Operation& first, Operation* second) {
    const std::string_view first_name = WithoutFlags(first.mnemonic);
    const std::string_view name = WithoutFlags(second->mnemonic);
    const bool is_comparison =
        IsOneOf(first_name, {"seq", "sne", "slt", "sle"});
    const bool has_data = HasDataResult(first_name);
    const bool has_carry = has_data && first.outputs.size() > 1;
    std::vector<std::string>& inputs = second->inputs;
    if (IsOneOf(name, {"pand", "por", "pnot"})) {
      if (is_comparison || has_carry) inputs[0] = "pbypass0";
      return;
    }
    // The predicate's place, where there is one, and that of the data.
    const bool selects = IsOneOf(name, {"sel", "satu"});
    if (selects || inputs.size() > 2) {
      if (!is_comparison &&
          (!has_carry || encoding_.version == IsaVersion::TAVIK)) {
        return;
      }
      inputs[selects ? 0 : 2] = "pbypass0";
      inputs[selects ? 1 : 0] = has_data ? "bypass0" : first.inputs[0];
    } else if (has_data && name != "nop") {
      inputs[0] = "bypass0";
    }
  }

  // Of 16 bits, with all operands that it has in a pair.
  Operation MakeOperation(const std::string& name) {
    const std::string_view base = WithoutFlags(name);
    const int result = RandomCode(), source = RandomCode();
    if (base == "nop") return {name, {"null"}, {"zero", "zero"}};
    if (IsOneOf(base, {"pand", "por"})) {
      return {name, {Predicate()}, {Predicate(), Predicate()}};
    }
    if (base == "pnot") return {name, {Predicate()}, {Predicate(), "pnull"}};
    if (IsOneOf(base, {"seq", "sne", "slt", "sle"})) {
      return {name, {Predicate()}, {Source(), Source()}};
    }
    if (base == "sel") {
      return {
          name, {Register()}, {Predicate(source), Register(source), Source()}};
    }
    if (base == "satu") {
      return {
          name, {Register()}, {Predicate(source), Register(source), "zero"}};
    }
    Operation operation = {name, {Register(result)}, {Source(), Source()}};
    if (IsOneOf(base, {"abs", "clz", "mov", "not", "popc"})) {
      operation.inputs[1] = "zero";
    }
    if (name.find(".co") != std::string::npos ||
        name.find(".ov") != std::string::npos) {
      operation.outputs.push_back(Predicate(result));
    }
    if (name.find(".ci") != std::string::npos) {
      operation.inputs[0] = Register(source);
      operation.inputs.push_back(Predicate(source));
    }
    return operation;
  }

  std::string ToText(const std::vector<Operation>& operations) {
    std::vector<std::string> names, outputs, inputs;
    for (const Operation& operation : operations) {
      names.push_back(operation.mnemonic);
      outputs.insert(outputs.end(), operation.outputs.begin(),
                     operation.outputs.end());
      inputs.insert(inputs.end(), operation.inputs.begin(),
                    operation.inputs.end());
    }
    const std::string mnemonic = absl::StrJoin(names, "&");
    const bool is_signed =
        mnemonic.find(".s") != std::string::npos ||
        (names.size() == 1 && mnemonic.compare(0, 3, "abs") == 0);
    const int number =
        is_signed && number_ >= 32768 ? number_ - 65536 : number_;
    return absl::StrReplaceAll(mnemonic + " " + absl::StrJoin(outputs, ", ") +
                                   " <- " + absl::StrJoin(inputs, ", "),
                               {{"#", std::to_string(number)}});
  }

  std::string ScalarInstruction() {
    const std::string name = RandomName(encoding_.scalar);
    const std::string address =
        Below(2) == 0 ? Register() : std::to_string(scalar_address_);
    const int number = Below(16);
    const std::string code = std::to_string(number);
    const int source = RandomCode();
    // Three registers, and the predicates that share their codes.
    const int codes[] = {RandomCode(), RandomCode(), RandomCode()};
    std::string registers, predicates;
    for (const int i : codes) {
      registers += ", " + Register(i);
      predicates += ", " + Predicate(i);
    }
    if (name == "nop") return name;
    if (name == "branch")
      return "branch null <- " + Predicate() + ", " + address;
    if (name == "stall") return "stall <- interlock" + code;
    if (name == "stalli") return "stalli <- " + std::to_string(number_);
    if (name == "ldu") return "ldu " + Register() + " <- " + address;
    if (name == "stu") return "stu " + address + " <- " + Register();
    if (name == "ldw") {
      return "ldw " + Register() + ", " + Register() + " <- " + address;
    }
    if (name == "stw") {
      return "stw " + address + " <- " + Register() + ", " + Register();
    }
    if (name == "rdstat") return "rdstat " + Register() + " <- src" + code;
    if (name == "interrupt") {
      return "interrupt <- " + Predicate() + ", " + Register();
    }
    if (name == "startio") {
      return "startio interlock" + code + " <- " + Predicate() + registers +
             predicates + ", shg" + std::to_string(16 * number);
    }
    return "startioi null <- " + Predicate(source) + ", " + Register(source) +
           registers + predicates;
  }

  // Some borrow the third source of the math lane.
  std::string MemoryInstruction(bool may_borrow) {
    const std::string name = RandomName(encoding_.memory);
    const std::string address = std::to_string(address_);
    const std::string place = Below(2) == 0 ? Register() : Address();
    const std::string result = Register();
    if (name == "voteand") return "voteand <- " + Predicate();
    if (name == "stia") return "stia " + address + " <- " + Register();
    if (IsOneOf(name, {"ldpm", "lddm"})) {
      return name + " " + result + " <- " + (Below(2) == 0 ? result : "zero") +
             ", " + address + ", " + Register();
    }
    if (name == "rdnxyi") {
      return "rdnxyi " + result + " <- " + Register() + ", " + address;
    }
    if (name == "rdstat") {
      return "rdstat " + result + " <- src" + std::to_string(Below(16));
    }
    if (IsOneOf(name, {"ldp", "ldd", "mmov"})) {
      return name + " " + result + " <- " + place;
    }
    if (name == "nop" || !may_borrow) return "nop";
    if (name == "stp") return "stp " + place + " <- " + Register();
    if (IsOneOf(name, {"stpm", "stdm"})) {
      return name + " " + address + ", " + Register() + " <- " + Register();
    }
    if (name == "quadrant") {
      return "quadrant " + result + " <- " + place + ", " + Register();
    }
    const int distance = address_ >= 512 ? address_ - 1024 : address_;
    return name + " " + result + " <- " + Register() + ", memimm(" +
           std::to_string(distance) + ")";
  }

  const IsaEncoding encoding_;
  std::minstd_rand random_{1};
  Lane lane_ = Lane::kScalar;
  bool uses_last_sources_ = false;  // Of four.
  // What all instructions of the word share.
  int number_ = 0;
  int address_ = 0;
  int scalar_address_ = 0;
};

}  // namespace

std::string MakeRandomProgram(IsaVersion version, int num_words) {
  WordMaker maker(version);
  std::string text = "[random]\n!pisa\n";
  for (int i = 0; i < num_words; ++i) text += maker.Make();
  return text;
}

}  // namespace korvane::assembler
