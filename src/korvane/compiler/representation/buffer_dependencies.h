#ifndef KORVANE_COMPILER_REPRESENTATION_BUFFER_DEPENDENCIES_H_
#define KORVANE_COMPILER_REPRESENTATION_BUFFER_DEPENDENCIES_H_

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace korvane {

// Which of its inputs a stage needs for each of its outputs, by the names that
// its program uses.
class BufferDependencies {
 public:
  using Map = std::map<std::string, std::vector<std::string>, std::less<>>;

  BufferDependencies() = default;
  explicit BufferDependencies(Map inputs) : inputs_(std::move(inputs)) {}

  const Map& map() const { return inputs_; }
  bool HasDependencies(std::string_view output) const {
    return inputs_.find(output) != inputs_.end();
  }

  // These must be new.
  void AddDependency(std::string_view input, std::string_view output);
  void AddDependencies(const BufferDependencies& other);

  void RenameInput(std::string_view old_name, std::string_view new_name);
  // The stage no longer reads a buffer. What needed it now needs what it was
  // made of, if the stage writes it itself.
  void RemoveInput(std::string_view name);
  // The same for a buffer between two merged stages, which is gone altogether.
  void BypassBuffer(std::string_view name);

 private:
  Map inputs_;  // By output.
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_BUFFER_DEPENDENCIES_H_
