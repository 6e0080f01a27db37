/*
 * Keeps, for each output name, the list of inputs it depends on, and rewires these lists when
 * buffers are renamed or dropped. All methods work on this one map.
 */
#include "korvane/compiler/representation/buffer_dependencies.h"

#include "base/check.h"
#include "korvane/compiler/representation/pipeline_util.h"

namespace korvane {
namespace {

using Names = std::vector<std::string>;

}  // namespace

void BufferDependencies::AddDependency(std::string_view input,
                                       std::string_view output) {
  Names& inputs = inputs_[std::string(output)];
  // An input may be listed only once per output.
  CHECK(!Contains(inputs, input)) << output << " depends on " << input;
  inputs.emplace_back(input);
}

void BufferDependencies::AddDependencies(const BufferDependencies& other) {
  for (const auto& [output, inputs] : other.inputs_) {
    // Lists aren't merged: an output that is already there stops the program.
    const bool added = inputs_.emplace(output, inputs).second;
    CHECK(added) << "Second dependencies of " << output;
  }
}

void BufferDependencies::RenameInput(std::string_view old_name,
                                     std::string_view new_name) {
  for (auto& [output, inputs] : inputs_) {
    if (Remove(old_name, &inputs)) inputs.emplace_back(new_name);
  }
}

// Whoever read this buffer now depends on what it depended on: with c from b and b from a,
// removing b leaves c from a.
void BufferDependencies::RemoveInput(std::string_view name) {
  Names sources;
  const auto own = inputs_.find(name);
  if (own != inputs_.end()) {
    sources = own->second;
    // A buffer that depends on itself would otherwise put its own name back.
    Remove(name, &sources);
  }
  for (auto& [output, inputs] : inputs_) {
    if (!Remove(name, &inputs)) continue;
    for (const std::string& source : sources) {
      if (!Contains(inputs, source)) inputs.push_back(source);
    }
  }
}

void BufferDependencies::BypassBuffer(std::string_view name) {
  // Has to come before the erase, because it reads the buffer's own list.
  RemoveInput(name);
  const auto own = inputs_.find(name);
  if (own != inputs_.end()) inputs_.erase(own);
}

}  // namespace korvane
