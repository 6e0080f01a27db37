#include "korvane/compiler/assembler/lane_decoder.h"

#include <bitset>
#include <utility>

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace korvane::assembler {
namespace {

bool HasFlag(std::string_view operation, std::string_view flag) {
  return operation.find(flag) != std::string_view::npos;
}

bool ReadsNeighbour(std::string_view operation) {
  return IsOneOf(operation, {"rdnx", "rdny", "rdnxyi"});
}

// Where nothing is written.
std::string DestinationText(const std::string& name) {
  if (name == "pf" || name == "spf") return "pnull";
  return name == "zero" || name == "szero" ? "null" : name;
}

std::string Number(uint32_t value, int32_t width, bool is_signed) {
  return std::to_string(base::ExtendBits(value, width, is_signed));
}

std::string Join(const std::vector<std::string>& texts) {
  std::string joined;
  for (const std::string& text : texts) {
    if (!joined.empty()) joined += ", ";
    joined += text;
  }
  return joined;
}

}  // namespace

LaneDecoder::LaneDecoder(Lane lane, const IsaEncoding* encoding,
                         const InstructionWord& bits)
    : lane_(lane),
      format_(FormatOf(lane)),
      encoding_(*encoding),
      registers_(lane == Lane::kScalar ? encoding->scalar_registers
                                       : encoding->registers),
      predicates_(lane == Lane::kScalar ? encoding->scalar_predicates
                                        : encoding->predicates),
      bits_(bits),
      mode_(static_cast<Mode>(bits.Get(format_.Mode()))) {
  // Only the scalar lane has so many bits.
  CHECK_LE(mode_, kControl) << "Unknown mode " << std::bitset<3>(mode_);
  ReadOperations();
  for (size_t i = 0; i < operations_.size(); ++i) {
    ReadOutputs(i);
    ReadInputs(i);
  }
  OrderOperands();
}

std::string LaneDecoder::ToString() const {
  std::string text;
  for (const std::string_view operation : operations_) {
    const std::string_view mnemonic = WithoutFlags(operation);
    if (!text.empty()) text += "&";
    text += mnemonic;
    if (mode_ == kWide && mnemonic != "divit") text += "w";
    text += operation.substr(mnemonic.size());
    if (mode_ == kMad) {
      text += "." + encoding_.mad_shift.NameOf(bits_.Get(format_.Opcode(1)));
    }
    text += ".b16";
  }
  return text + " " + Join(destinations_) + " <- " + Join(sources_);
}

std::string LaneDecoder::BroadcastText(bool is_signed) const {
  const std::string& name =
      registers_.NameOf(bits_.Get(format_.Input(kBroadcastInput)));
  if (name == "simm") {
    return Number(bits_.Get(kImmediate), kImmediate.width,
                  is_signed || is_signed_);
  }
  return name == "szero" ? "zero" : name;
}

void LaneDecoder::ReadOperations() {
  uint32_t code = bits_.Get(format_.Opcode(0));
  const CodeTable* table = &encoding_.math;
  if (lane_ == Lane::kMemory) table = &encoding_.memory;
  if (mode_ == kMad) table = &encoding_.mad;
  if (mode_ == kControl) {
    table = &encoding_.scalar;
    code |= 3;  // An address may lie over these bits.
  }
  operations_.push_back(table->NameOf(code));
  if (mode_ == kWide) {
    CHECK_EQ(code, bits_.Get(format_.Opcode(1)))
        << "32-bit instruction with mismatched opcodes";
  }
  if (format_.num_opcodes == 2 && (mode_ == kPair || mode_ == kFused)) {
    const std::string_view second = table->NameOf(bits_.Get(format_.Opcode(1)));
    if (second != "nop") operations_.push_back(second);
  }
  for (const std::string_view operation : operations_) {
    is_signed_ |= HasFlag(operation, ".s") || ReadsNeighbour(operation);
  }
  // A pair takes the numbers of these for unsigned ones.
  is_signed_ |= operations_.size() == 1 &&
                IsOneOf(operations_.front(), {"abs", "absadd"});
}

void LaneDecoder::ReadOutputs(size_t operation) {
  const std::string_view name = WithoutFlags(operations_[operation]);
  const bool are_predicates = WritesPredicates(name);
  uint32_t code = 0;
  for (int32_t i = CountOutputs(name); i > 0; --i) {
    code = bits_.Get(format_.Output(num_outputs_++));
    destinations_.push_back(
        name == "startio"
            ? "interlock" + std::to_string(code)
            : DestinationText(
                  (are_predicates ? predicates_ : registers_).NameOf(code)));
  }
  if (HasFlag(operations_[operation], ".co") ||
      HasFlag(operations_[operation], ".ov")) {
    destinations_.push_back(DestinationText(predicates_.NameOf(code)));
  }
}

void LaneDecoder::ReadInputs(size_t operation) {
  const std::string_view name = WithoutFlags(operations_[operation]);
  const size_t first_source = sources_.size();
  std::vector<uint32_t> codes;
  for (int32_t i = 0; i < CountInputs(name); ++i) {
    codes.push_back(bits_.Get(format_.Input(num_inputs_)));
    sources_.push_back(InputText(name, i, num_inputs_, codes.back()));
    ++num_inputs_;
  }
  AddSharedPredicates(operation, first_source, codes);
}

// Predicates that have the field of another operand.
void LaneDecoder::AddSharedPredicates(size_t operation, size_t first_source,
                                      const std::vector<uint32_t>& codes) {
  const std::string_view name = WithoutFlags(operations_[operation]);
  const auto predicate = [&](size_t index) {
    return operation == 1 && mode_ == kFused
               ? "pbypass0"
               : predicates_.NameOf(codes.at(index));
  };
  const auto first =
      sources_.begin() + static_cast<std::ptrdiff_t>(first_source);
  if (name == "sel") sources_.insert(first, predicate(0));
  if (name == "satu") sources_.insert(first, predicate(codes.size() - 2));
  if (name == "startioi") sources_.insert(first, predicate(0));
  if (HasFlag(operations_[operation], ".ci")) sources_.push_back(predicate(0));
  if (name == "startio" || name == "startioi") {
    for (size_t i = 1; i < 4; ++i) sources_.push_back(predicate(i));
  }
  if (name == "startio") {
    const uint32_t interlock = bits_.Get(format_.Output(0));
    sources_.push_back("shg" + std::to_string(16 * interlock));
  }
}

// From the order of the fields to that of the text.
void LaneDecoder::OrderOperands() {
  const std::string_view operation = WithoutFlags(operations_.front());
  if (lane_ == Lane::kMemory) {
    OrderMemoryOperands();
  } else if (operation == "branch") {
    std::swap(sources_[0], sources_[1]);
  } else if (mode_ == kMad) {
    std::swap(sources_[2], sources_[3]);
    if (IsNarrowMad(operation)) sources_.pop_back();
  } else if (IsOneOf(operation, {"stu", "stw"})) {
    MoveSourceToDestination(0);
  }
}

void LaneDecoder::OrderMemoryOperands() {
  const std::string_view operation = operations_.front();
  const std::string address = Number(
      bits_.Get(kMemoryImmediate), kMemoryImmediate.width, /*is_signed=*/false);
  if (IsOneOf(operation, {"ldpm", "lddm"})) {
    sources_.insert(sources_.begin(), {destinations_.front(), address});
  } else if (operation == "stp") {
    MoveSourceToDestination(0);
    sources_.push_back(SharedSourceText());
  } else if (IsOneOf(operation, {"stpm", "stdm"})) {
    destinations_ = {address, sources_.front()};
    sources_ = {SharedSourceText()};
  } else if (operation == "stia") {
    destinations_ = {address};
  } else if (IsOneOf(operation, {"rdnx", "rdny", "quadrant"})) {
    sources_.push_back(SharedSourceText());
  } else if (operation == "rdnxyi") {
    sources_.push_back(address);
  }
}

void LaneDecoder::MoveSourceToDestination(size_t destination) {
  CHECK_EQ(destinations_.at(destination), "null")
      << "Store with a result: " << operations_.front();
  destinations_[destination] = std::move(sources_.front());
  sources_.erase(sources_.begin());
}

int32_t LaneDecoder::CountOutputs(std::string_view operation) const {
  if (IsOneOf(operation, {"stall", "stalli", "voteand", "interrupt"})) return 0;
  return mode_ == kWide || IsOneOf(operation, {"ldw", "divit"}) ||
                 HasWideResult(operation)
             ? 2
             : 1;
}

int32_t LaneDecoder::CountInputs(std::string_view operation) const {
  if (lane_ == Lane::kMemory) return 1;
  if (mode_ == kWide || mode_ == kMad ||
      IsOneOf(operation, {"startio", "startioi"})) {
    return 4;
  }
  if (operation == "stw") return 3;
  return IsOneOf(operation, {"ldu", "ldw", "stall", "stalli", "rdstat"}) ? 1
                                                                         : 2;
}

std::string LaneDecoder::InputText(std::string_view operation, int32_t position,
                                   int32_t field, uint32_t code) const {
  if (operation == "rdstat") return "src" + std::to_string(code);
  if (operation == "stall") return "interlock" + std::to_string(code);
  const bool is_predicate = ReadsPredicate(
      operation, operation == "branch" ? 1 - position : position);
  if (mode_ == kFused && field == 2) {
    if (is_predicate) return "pbypass0";
    const std::string_view first = WithoutFlags(operations_.front());
    if (HasDataResult(first)) return "bypass0";
    // A selection after a comparison takes what that one has compared.
    return RegisterText(registers_.NameOf(bits_.Get(format_.Input(0))), first,
                        0);
  }
  return RegisterText((is_predicate ? predicates_ : registers_).NameOf(code),
                      operation, field);
}

std::string LaneDecoder::RegisterText(const std::string& name,
                                      std::string_view operation,
                                      int32_t field) const {
  if (name == "szero") return "zero";
  if (name == "memimm") return MemoryImmediateText();
  if (name == "imm") return "bcast0";
  return name == "simm" ? NumberText(operation, field) : name;
}

// A number of the scalar lane. Its addresses lie in the lane itself.
std::string LaneDecoder::NumberText(std::string_view operation,
                                    int32_t field) const {
  if (field == 0 && mode_ == kControl &&
      IsOneOf(operation, {"ldu", "stu", "ldw", "stw", "branch"})) {
    const auto& [high, low] = kScalarMemoryImmediate;
    return Number(bits_.Get(high) << low.width | bits_.Get(low),
                  kScalarMemoryImmediateWidth, is_signed_);
  }
  return Number(bits_.Get(kImmediate), kImmediate.width, is_signed_);
}

std::string LaneDecoder::MemoryImmediateText() const {
  const bool is_distance =
      lane_ == Lane::kMemory && IsOneOf(operations_.front(), {"rdnx", "rdny"});
  return "memimm(" +
         Number(bits_.Get(kMemoryImmediate), kMemoryImmediate.width,
                is_distance) +
         ")";
}

std::string LaneDecoder::SharedSourceText() const {
  return RegisterText(registers_.NameOf(bits_.Get(kMathLane.Input(2))),
                      operations_.front(), 0);
}

}  // namespace korvane::assembler
