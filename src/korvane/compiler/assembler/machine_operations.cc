#include "korvane/compiler/assembler/machine_operations.h"

#include <algorithm>
#include <iterator>

#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane::assembler {

// Reads a line like "r <- =0 r r".
constexpr OperandPlaces::OperandPlaces(const char* letters) {
  const std::string_view text = letters;
  // A store reads what it has on its left.
  const bool is_store =
      text[0] == Place::kAddress || text[0] == Place::kWordAddress;
  uint8_t next_field = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == ' ') continue;
    if (text[i] == '<') {
      num_places_on_left_ = num_places_;
      if (!is_store) {
        num_outputs_ = num_places_;
        next_field = 0;
      }
      ++i;
      continue;
    }
    Place& place = places_[num_places_++];
    place.kind = static_cast<Place::Kind>(text[i]);
    if (place.HasField()) place.field = next_field++;
    if (i + 1 < text.size() && text[i + 1] >= '0' && text[i + 1] <= '9') {
      place.field = static_cast<uint8_t>(text[++i] - '0');
    }
  }
}

namespace {

using common::hardware::IsaVersion;

constexpr VersionRange Since(IsaVersion version) {
  return {version, *std::rbegin(common::hardware::kIsaVersions)};
}
constexpr VersionRange kTavik = Since(IsaVersion::TAVIK);
constexpr VersionRange kPelmar = Since(IsaVersion::PELMAR);
constexpr VersionRange kMirlox = Since(IsaVersion::MIRLOX);
constexpr VersionRange kOnlyTavik = {IsaVersion::TAVIK, IsaVersion::TAVIK};

// A signed sum overflows where an unsigned one carries. Only the first two
// forms are older than Pelmar.
using Forms = MachineOperation::Forms;
constexpr Forms kSigned = {"", ".s"};
constexpr Forms kAverage = {"", "", ".s"};
constexpr Forms kSum = {"",    ".s",    ".co",    ".s.ov",
                        ".ci", ".s.ci", ".ci.co", ".s.ci.ov"};
constexpr Forms kProduct = {"",    ".s",    ".pk",    ".s.pk",
                            ".ov", ".s.ov", ".pk.ov", ".s.pk.ov"};

constexpr OperationSet kMath = OperationSet::kMath;
constexpr OperationSet kMad = OperationSet::kMad;
constexpr OperationSet kControl = OperationSet::kControl;
constexpr OperationSet kMemory = OperationSet::kMemory;

// The operations of the processor. The last column says since when there is
// another one of that name and "w", for numbers of 32 bits.
//
// Operands stand here as in a program's text; a store has some of what it reads
// on its left. Each takes the next field of its lane, or the field whose number
// is behind it:
//
//   r  a register, or the number that all lanes can read
//   i  the same, and the number is signed in every form
//   d  the same, and memimm(...) is a signed distance
//   p  a predicate
//   a  a register that holds an address, or the address itself
//   s  a source's number, as in "src3"
//   l  an interlock's number
//   _  nothing, and the field stays empty
//
// These have no field:
//
//   =  the predicate of the same number as the register in that field
//   ~  the same, or null, which takes what the register makes of it
//   @  an address
//   o  the result again, or zero: for lanes that are masked
//   ?  the result again, if the text has it
//   g  the registers of the interlock
//
// clang-format off
constexpr MachineOperation kOperations[] = {
    // Set  Name      Code  Since       Operands          Forms     For 32 bits
    {kMath, "abs",       0, kOnlyTavik, "r <- i _",       {},       kTavik},
    {kMath, "absadd",    0, kPelmar,    "r <- i i",       {},       kTavik},
    {kMath, "sel",       1, kTavik,     "r <- =0 r r"},
    {kMath, "clz",       5, kTavik,     "r <- r _",       {},       kTavik},
    {kMath, "popc",      7, kMirlox,    "r <- r _"},
    {kMath, "max",       8, kTavik,     "r <- r r",       kSigned,  kTavik},
    {kMath, "satu",     10, kPelmar,    "r <- =0 r _",    kSigned,  kTavik},
    {kMath, "min",      12, kTavik,     "r <- r r",       kSigned,  kTavik},
    {kMath, "add",      16, kTavik,     "r <- r r",       kSum,     kTavik},
    {kMath, "sub",      24, kTavik,     "r <- r r",       kSum,     kTavik},
    {kMath, "seq",      32, kTavik,     "p <- r r",       {},       kTavik},
    {kMath, "sne",      33, kTavik,     "p <- r r",       {},       kTavik},
    {kMath, "slt",      36, kTavik,     "p <- r r",       kSigned,  kTavik},
    {kMath, "sle",      40, kTavik,     "p <- r r",       kSigned,  kTavik},
    {kMath, "pand",     44, kTavik,     "p <- p p"},
    {kMath, "por",      45, kTavik,     "p <- p p"},
    {kMath, "pnot",     46, kTavik,     "p <- p _"},
    {kMath, "shr",      48, kTavik,     "r <- r r",       kSigned,  kPelmar},
    {kMath, "avg",      52, kTavik,     "r <- r r",       kAverage, kTavik},
    {kMath, "shl",      53, kTavik,     "r <- r r",       {},       kPelmar},
    {kMath, "and",      56, kTavik,     "r <- r r"},
    {kMath, "or",       57, kTavik,     "r <- r r"},
    {kMath, "xor",      58, kTavik,     "r <- r r"},
    {kMath, "not",      59, kTavik,     "r <- r _"},
    {kMath, "divit",    61, kTavik,     "r r <- r r r r"},
    {kMath, "mov",      62, kTavik,     "r <- r _"},
    {kMath, "nop",      63, kTavik,     "_ <- _ _"},
    // For the compiler alone.
    {kMath, "dsel",      0, kNever,     "r <- =0 =1 r r"},

    {kMad, "madnw",   0, kTavik, "r r <- r r r3",    kProduct},
    {kMad, "msubnw",  8, kTavik, "r r <- r r r3",    kProduct},
    {kMad, "madnn",  16, kTavik, "r <- r r r3",      kProduct},
    {kMad, "msubnn", 24, kTavik, "r <- r r r3",      kProduct},
    {kMad, "madww",  32, kTavik, "r r <- r r r3 r2", kProduct},
    {kMad, "msubww", 40, kTavik, "r r <- r r r3 r2", kProduct},
    {kMad, "nop",    63, kTavik, "_ <- _ _"},

    {kControl, "branch",     3, kTavik,  "r <- p1 a0"},
    {kControl, "stall",      7, kTavik,  "<- l"},
    {kControl, "ldu",       11, kTavik,  "r <- a"},
    {kControl, "stu",       15, kTavik,  "a <- r"},
    {kControl, "ldw",       19, kTavik,  "r r <- a"},
    {kControl, "stw",       23, kTavik,  "a <- r r"},
    {kControl, "startio",   27, kTavik,  "l <- p r r r ~1 ~2 ~3 g"},
    {kControl, "rdstat",    31, kTavik,  "r <- s"},
    {kControl, "interrupt", 35, kTavik,  "<- p r"},
    {kControl, "stalli",    39, kPelmar, "<- r"},
    {kControl, "startioi",  59, kPelmar, "_ <- =0 r r r r ~1 ~2 ~3"},
    {kControl, "nop",       63, kTavik,  "_ <- _ _"},

    {kMemory, "stia",      0, kTavik, "@ <- r"},
    {kMemory, "stdm",      1, kTavik, "@ r <- r"},
    {kMemory, "stp",       2, kTavik, "a <- r"},
    {kMemory, "stpm",      3, kTavik, "@ r <- r"},
    {kMemory, "ldd",       4, kTavik, "r <- a"},
    {kMemory, "lddm",      5, kTavik, "r <- o @ r"},
    {kMemory, "ldp",       6, kTavik, "r <- a"},
    {kMemory, "ldpm",      7, kTavik, "r <- o @ r"},
    {kMemory, "rdnx",      8, kTavik, "r <- d d"},
    {kMemory, "rdny",      9, kTavik, "r <- d d"},
    {kMemory, "mmov",     10, kTavik, "r <- a"},
    {kMemory, "rdstat",   11, kTavik, "r <- s"},
    {kMemory, "rdnxyi",   12, kTavik, "r <- i @ ?"},
    {kMemory, "voteand",  13, kTavik, "<- p"},
    {kMemory, "quadrant", 14, kTavik, "r <- a r"},
    {kMemory, "nop",      15, kTavik, "_ <- _"},
};
// clang-format on

bool IsIn(Lane lane, OperationSet set) {
  if (set == kMemory) return lane == Lane::kMemory;
  if (set == kControl) return lane == Lane::kScalar;
  return lane != Lane::kMemory;
}

bool IsWideName(std::string_view name, const MachineOperation& operation) {
  const size_t size = operation.name.size();
  return name.size() == size + 1 && name.back() == 'w' &&
         name.substr(0, size) == operation.name &&
         operation.wide_versions.first <= operation.wide_versions.last;
}

}  // namespace

bool MachineOperation::HasForm(size_t index, IsaVersion version) const {
  return versions.Has(version) && (index == 0 || !forms[index].empty()) &&
         (index < 2 || kPelmar.Has(version));
}

bool MachineOperation::Takes(std::string_view modifier) const {
  return std::any_of(forms.begin(), forms.end(), [&](std::string_view form) {
    return form.find(modifier) != std::string_view::npos;
  });
}

bool MachineOperation::IsSigned() const {
  const Place::Kind kind = places.inputs()[0].kind;
  return kind == Place::kSigned || kind == Place::kDistance;
}

bool MachineOperation::FeedsSelection(IsaVersion version) const {
  return kPelmar.Has(version) || IsComparison();
}

absl::Span<const MachineOperation> MachineOperations() { return kOperations; }

const MachineOperation* FindOperation(Lane lane, std::string_view name) {
  for (const MachineOperation& operation : kOperations) {
    if (IsIn(lane, operation.set) &&
        (operation.name == name || IsWideName(name, operation))) {
      return &operation;
    }
  }
  return nullptr;
}

}  // namespace korvane::assembler
