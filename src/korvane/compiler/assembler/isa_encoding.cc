#include "korvane/compiler/assembler/isa_encoding.h"

#include <ios>

#include "base/check.h"

namespace korvane::assembler {
namespace {

using common::hardware::IsaVersion;

// An operation with one and with all combinations of its flags. Each flag adds
// to the code.
struct Flag {
  std::string_view text;
  uint32_t code;
};

void AddWithFlags(const std::string& name, uint32_t code,
                  const std::vector<Flag>& flags, CodeTable* table) {
  for (uint32_t used = 0; used < 1u << flags.size(); ++used) {
    std::string full_name = name;
    uint32_t full_code = code;
    for (size_t i = 0; i < flags.size(); ++i) {
      if ((used >> i & 1) == 0) continue;
      full_name += flags[i].text;
      full_code += flags[i].code;
    }
    table->Add(full_name, full_code);
  }
}

void FillScalar(bool is_first, CodeTable* table) {
  constexpr std::string_view kNames[] = {"branch",  "stall",  "ldu",
                                         "stu",     "ldw",    "stw",
                                         "startio", "rdstat", "interrupt"};
  uint32_t code = 3;
  for (const std::string_view name : kNames) {
    table->Add(name, code);
    code += 4;
  }
  if (!is_first) {
    table->Add("stalli", 39);
    table->Add("startioi", 59);
  }
  table->Add("nop", 63);
}

void FillMath(IsaVersion version, CodeTable* table) {
  const bool is_first = version == IsaVersion::TAVIK;
  const Flag kSigned = {".s", 1};
  table->Add(is_first ? "abs" : "absadd", 0);
  table->Add("sel", 1);
  table->Add("clz", 5);
  if (version >= IsaVersion::MIRLOX) table->Add("popc", 7);
  AddWithFlags("max", 8, {kSigned}, table);
  if (!is_first) AddWithFlags("satu", 10, {kSigned}, table);
  AddWithFlags("min", 12, {kSigned}, table);
  for (const auto& [name, code] : {Flag{"add", 16}, Flag{"sub", 24}}) {
    if (is_first) {
      AddWithFlags(std::string(name), code, {kSigned}, table);
      continue;
    }
    // A signed operation overflows where an unsigned one carries.
    const Flag kCarryIn = {".ci", 4};
    AddWithFlags(std::string(name), code, {kCarryIn, {".co", 2}}, table);
    AddWithFlags(std::string(name) + ".s", code + 1, {kCarryIn, {".ov", 2}},
                 table);
  }
  table->AddAll({"seq", "sne"}, 32);
  AddWithFlags("slt", 36, {kSigned}, table);
  AddWithFlags("sle", 40, {kSigned}, table);
  table->AddAll({"pand", "por", "pnot"}, 44);
  AddWithFlags("shr", 48, {kSigned}, table);
  table->AddAll({"avg", "shl"}, 52);
  if (!is_first) table->Add("avg.s", 54);
  table->AddAll({"and", "or", "xor", "not"}, 56);
  table->AddAll({"divit", "mov", "nop"}, 61);
}

void FillMad(bool is_first, CodeTable* table) {
  std::vector<Flag> flags = {{".s", 1}};
  if (!is_first) flags.insert(flags.end(), {{".pk", 2}, {".ov", 4}});
  uint32_t code = 0;
  for (const char* name :
       {"madnw", "msubnw", "madnn", "msubnn", "madww", "msubww"}) {
    AddWithFlags(name, code, flags, table);
    code += 8;
  }
  table->Add("nop", 63);
}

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
  CHECK(version >= IsaVersion::TAVIK && version <= IsaVersion::BORVELL)
      << "Unknown isa_version " << static_cast<int32_t>(version);
  const bool is_first = version == IsaVersion::TAVIK;
  FillScalar(is_first, &scalar);
  FillMath(version, &math);
  FillMad(is_first, &mad);
  mad_shift.AddAll({"f0", "f8", "f12"}, 0);
  mad_shift.AddAll({"f0.rtn", "f8.rtn", "f12.rtn"}, 32);
  memory.AddAll(
      {"stia", "stdm", "stp", "stpm", "ldd", "lddm", "ldp", "ldpm", "rdnx",
       "rdny", "mmov", "rdstat", "rdnxyi", "voteand", "quadrant", "nop"},
      0);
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

}  // namespace korvane::assembler
