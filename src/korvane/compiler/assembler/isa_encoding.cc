#include "korvane/compiler/assembler/isa_encoding.h"

#include <algorithm>
#include <ios>
#include <iterator>

#include "base/check.h"
#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane::assembler {
namespace {

using common::hardware::IsaVersion;
using common::hardware::kIsaVersions;

// In the order of OperationSet.
constexpr CodeTable IsaEncoding::*kOperationTables[] = {
    &IsaEncoding::math, &IsaEncoding::mad, &IsaEncoding::scalar,
    &IsaEncoding::memory};

}  // namespace

CodeTable::CodeTable(std::string_view name, int32_t width)
    : name_(name), names_(size_t{1} << width) {}

void CodeTable::Add(std::string_view name, uint32_t code) {
  CHECK(!Has(name) && code < names_.size() && !HasCode(code))
      << name_ << " " << name << " " << code;
  codes_.emplace(name, code);
  names_[code] = name;
}

void CodeTable::AddAll(const std::vector<std::string_view>& names,
                       uint32_t first_code) {
  for (const std::string_view name : names) Add(name, first_code++);
}

uint32_t CodeTable::CodeOf(std::string_view name) const {
  const auto found = codes_.find(name);
  CHECK(found != codes_.end())
      << "Map " << name_ << " does not contain name " << name;
  return found->second;
}

const std::string& CodeTable::NameOf(uint32_t code) const {
  // Logs write the 0x.
  CHECK(HasCode(code)) << "Map " << name_ << " does not contain value "
                       << std::hex << code;
  return names_[code];
}

IsaEncoding::IsaEncoding(IsaVersion version) : version(version) {
  CHECK(std::count(std::begin(kIsaVersions), std::end(kIsaVersions), version))
      << "Unknown isa_version " << static_cast<int32_t>(version);
  for (const MachineOperation& operation : MachineOperations()) {
    CodeTable& table =
        this->*kOperationTables[static_cast<size_t>(operation.set)];
    for (uint32_t i = 0; i < operation.forms.size(); ++i) {
      if (!operation.HasForm(i, version)) continue;
      std::string name(operation.name);
      table.Add(name += operation.forms[i], operation.code + i);
    }
  }
  mad_shift.AddAll({"f0", "f8", "f12"}, 0);
  mad_shift.AddAll({"f0.rtn", "f8.rtn", "f12.rtn"}, 32);
  registers.AddAll({"s0", "s1", "s2", "s3", "t0", "t1", "t2", "t3", "t4", "t5",
                    "unused0", "unused1", "unused2", "zero", "memimm", "imm"},
                   0);
  predicates.AddAll({"p0", "p1", "p2", "p3", "p4", "p5", "p6", "p7", "p8", "p9",
                     "unused0", "unused1", "unused2", "pf", "pt_unused", "pt"},
                    0);
  for (uint32_t i = 0; i < 14; ++i) {
    scalar_registers.Add("st" + std::to_string(i), i);
    scalar_predicates.Add("sp" + std::to_string(i), i);
  }
  scalar_registers.AddAll({"simm", "szero"}, 14);
  scalar_predicates.AddAll({"spt", "spf"}, 14);
}

const CodeTable& IsaEncoding::OperationsOf(OperationSet set) const {
  return this->*kOperationTables[static_cast<size_t>(set)];
}

}  // namespace korvane::assembler
