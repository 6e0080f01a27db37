#ifndef KORVANE_COMPILER_ASSEMBLER_ISA_ENCODING_H_
#define KORVANE_COMPILER_ASSEMBLER_ISA_ENCODING_H_

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/compiler/assembler/machine_operations.h"
#include "korvane/interfaces/hardware/hw_config.h"

namespace korvane::assembler {

// Names of operations or registers, each with its own code.
class CodeTable {
 public:
  // The name is for messages, the width that of a field with such a code.
  CodeTable(std::string_view name, int32_t width);

  void Add(std::string_view name, uint32_t code);
  // For codes in a row.
  void AddAll(const std::vector<std::string_view>& names, uint32_t first_code);

  const std::string& name() const { return name_; }
  const std::map<std::string, uint32_t, std::less<>>& codes() const {
    return codes_;
  }

  bool Has(std::string_view name) const {
    return codes_.find(name) != codes_.end();
  }
  // It must be there.
  uint32_t CodeOf(std::string_view name) const;

  bool HasCode(uint32_t code) const {
    return code < names_.size() && !names_[code].empty();
  }
  const std::string& NameOf(uint32_t code) const;

 private:
  std::string name_;
  std::map<std::string, uint32_t, std::less<>> codes_;
  std::vector<std::string> names_;  // By code.
};

// How one version of the stencil processor writes its instructions. Operations
// are named by mnemonic and flags, as in "add.s.ci.ov".
struct IsaEncoding {
  explicit IsaEncoding(common::hardware::IsaVersion version);

  const CodeTable& OperationsOf(OperationSet set) const;

  const common::hardware::IsaVersion version;
  CodeTable scalar{"Scalar", 6};  // Of the scalar unit alone. All end in 11.
  CodeTable math{"Math", 6};      // Of the scalar and the math unit.
  CodeTable mad{"MAD", 6};        // Multiplications, in place of these.
  CodeTable mad_shift{"MAD_shift", 6};  // What happens to a product.
  CodeTable memory{"Memory", 4};
  CodeTable registers{"Register", 4};
  CodeTable predicates{"Predicate", 4};
  CodeTable scalar_registers{"Scalar_Register", 4};
  CodeTable scalar_predicates{"Scalar_Predicate", 4};
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_ISA_ENCODING_H_
