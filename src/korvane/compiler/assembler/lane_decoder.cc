/*
 * Turns the bits that one lane owns in an instruction word back into assembly text. The
 * constructor does the decoding: mode and opcodes give one or two operations, and the places of
 * each operation then say which fields to read and whether their text joins the destinations or
 * the sources. ToString joins these lists, while BroadcastText reads its field when called. A wide
 * instruction can stand as two entries of the same operation, and the tests for the first and last
 * half keep its name and predicates from being printed twice. A word that breaks the layout stops
 * at a CHECK.
 */
#include "korvane/compiler/assembler/lane_decoder.h"

#include <bitset>

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace korvane::assembler {
namespace {

// Where nothing is written.
std::string DestinationText(const std::string& name) {
  if (name == "pf" || name == "spf") return "pnull";
  return name == "zero" || name == "szero" ? "null" : name;
}

// The width decides where the sign bit is: 0xffff of width 16 prints as -1 when signed and as
// 65535 otherwise.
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

// The encoding is kept by reference and must outlive the decoder, while the word is copied.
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
    // Outputs go first, because an input that repeats the old result copies the first destination.
    ReadOutputs(i);
    ReadInputs(i);
  }
}

std::string LaneDecoder::ToString() const {
  std::string text;
  for (size_t i = 0; i < operations_.size() && IsFirstHalf(i); ++i) {
    const auto& [machine, name] = operations_[i];
    if (!text.empty()) text += "&";
    text += machine->name;
    // A wide instruction made of two narrow halves gets its "w" between name and modifiers, so
    // add.s becomes addw.s.b16.
    if (mode_ == kWide && !machine->IsWide()) text += "w";
    text += name.substr(machine->name.size());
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
  OperationSet set = OperationSet::kMath;
  if (lane_ == Lane::kMemory) set = OperationSet::kMemory;
  if (mode_ == kMad) set = OperationSet::kMad;
  if (mode_ == kControl) {
    set = OperationSet::kControl;
    code |= 3;  // An address may lie over these bits.
  }
  const CodeTable& table = encoding_.OperationsOf(set);
  AddOperation(table.NameOf(code));
  const MachineOperation& first = *operations_.front().machine;
  if (mode_ == kWide) {
    // Both opcode fields must hold the same code in this mode, even for an operation that is wide
    // by itself and therefore gets a single entry.
    CHECK_EQ(code, bits_.Get(format_.Opcode(1)))
        << "32-bit instruction with mismatched opcodes";
    if (!first.IsWide()) operations_.push_back(operations_.front());
  } else if (set == OperationSet::kMath && !first.IsWide()) {
    const std::string& second = table.NameOf(bits_.Get(format_.Opcode(1)));
    if (second != "nop") AddOperation(second);
    // A wide operation needs both halves of the lane, so it cannot be the second of a pair.
    CHECK(second == "nop" || !operations_.back().machine->IsWide())
        << "No room for " << second;
  }
  // A pair takes the numbers of these for unsigned ones.
  is_signed_ |= first.IsSigned() && (operations_.size() == 1 || mode_ == kWide);
}

void LaneDecoder::AddOperation(const std::string& name) {
  operations_.push_back(
      {FindOperation(lane_, name.substr(0, name.find('.'))), name});
  is_signed_ |= operations_.back().Has(".s");
}

void LaneDecoder::ReadOutputs(size_t index) {
  const OperationForm& operation = operations_[index];
  uint32_t code = 0;
  for (const Place& place : operation.machine->places.outputs()) {
    // The outputs of the second operation start one field after those of the first.
    code = bits_.Get(format_.Output(static_cast<int32_t>(index) + place.field));
    destinations_.push_back(
        place.kind == Place::kInterlock
            ? "interlock" + std::to_string(code)
            : DestinationText(
                  (place.kind == Place::kPredicate ? predicates_ : registers_)
                      .NameOf(code)));
  }
  if (IsLastHalf(index) && (operation.Has(".co") || operation.Has(".ov"))) {
    // A carry has no field of its own. It goes to the predicate with the same number as the last
    // register written, so the code left by the loop is looked up again, this time among the
    // predicates.
    destinations_.push_back(DestinationText(predicates_.NameOf(code)));
  }
}

void LaneDecoder::ReadInputs(size_t index) {
  const OperationForm& operation = operations_[index];
  const OperandPlaces& places = operation.machine->places;
  const auto inputs = places.inputs();
  if (places.num_inputs_on_left() > 0 && inputs[0].kind == Place::kAddress) {
    // A store has its address on the left, so the output field has to name no register.
    CHECK_EQ(DestinationText(registers_.NameOf(bits_.Get(format_.Output(0)))),
             "null")
        << "Store with a result: " << operation.name;
  }
  // Each operation owns two input fields: 0 and 1 for the first, 2 and 3 for the second.
  const int32_t first = 2 * static_cast<int32_t>(index);
  const auto predicate = [&](int32_t field) {
    return mode_ == kFused && index > 0 ? "pbypass0"
                                        : predicates_.NameOf(InputCode(field));
  };
  for (size_t i = 0; i < inputs.size(); ++i) {
    Place place = inputs[i];
    if (place.kind == Place::kOptionalOldResult) continue;
    if (place.SharesField() && !IsFirstHalf(index)) continue;
    // What fills the place of a predicate reads like one.
    if (place.kind == Place::kNothing && inputs[0].kind == Place::kPredicate) {
      place.kind = Place::kPredicate;
    }
    // The predicate of both halves belongs to the upper one.
    const std::string text =
        place.SharesField()
            ? predicate(place.field + (mode_ == kWide ? 2 : first))
            : InputText(place, place.field + first);
    (i < places.num_inputs_on_left() ? destinations_ : sources_)
        .push_back(text);
  }
  if (IsLastHalf(index) && operation.Has(".ci")) {
    // The carry enters at the lower half, hence field 0 when wide, though it is printed after the
    // sources of both halves.
    sources_.push_back(predicate(mode_ == kWide ? 0 : first));
  }
}

std::string LaneDecoder::InputText(const Place& place, int32_t field) const {
  const MachineOperation& first = *operations_.front().machine;
  const uint32_t code = InputCode(field);
  switch (place.kind) {
    case Place::kSource:
      return "src" + std::to_string(code);
    case Place::kInterlock:
      return "interlock" + std::to_string(code);
    case Place::kInterlockRegisters:
      // Each interlock stands for 16 registers, so code 2 prints as shg32.
      return "shg" + std::to_string(16 * bits_.Get(format_.Output(0)));
    case Place::kOldResult:
      return destinations_.front();
    case Place::kWordAddress:
      return Number(bits_.Get(kMemoryImmediate), kMemoryImmediate.width,
                    /*is_signed=*/false);
    case Place::kPredicate:
      return mode_ == kFused && field == kBorrowedInput
                 ? "pbypass0"
                 : predicates_.NameOf(code);
    default:
      break;
  }
  if (mode_ != kFused || field != kBorrowedInput)
    return RegisterText(place, code);
  // A selection after a comparison takes what that one has compared.
  return first.WritesRegister()
             ? "bypass0"
             : RegisterText(first.places.inputs()[0], InputCode(0));
}

std::string LaneDecoder::RegisterText(const Place& place, uint32_t code) const {
  const std::string& name = registers_.NameOf(code);
  if (name == "szero") return "zero";
  if (name == "imm") return "bcast0";
  if (name == "memimm") {
    return "memimm(" +
           Number(bits_.Get(kMemoryImmediate), kMemoryImmediate.width,
                  place.kind == Place::kDistance) +
           ")";
  }
  if (name != "simm") return name;
  if (place.kind == Place::kAddress) {
    // The number is split over two fields, and the high part is shifted past the low one. If the
    // low part had 8 bits, a high part of 1 and a low part of 2 would give 258.
    const auto& [high, low] = kScalarMemoryImmediate;
    return Number(bits_.Get(high) << low.width | bits_.Get(low),
                  kScalarMemoryImmediateWidth, is_signed_);
  }
  return Number(bits_.Get(kImmediate), kImmediate.width, is_signed_);
}

}  // namespace korvane::assembler
