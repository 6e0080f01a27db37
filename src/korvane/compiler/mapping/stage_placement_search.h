#ifndef KORVANE_COMPILER_MAPPING_STAGE_PLACEMENT_SEARCH_H_
#define KORVANE_COMPILER_MAPPING_STAGE_PLACEMENT_SEARCH_H_

#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

namespace korvane::mapping {

// Finds the cheapest ways to give each stage a processor of its own. Two stages
// cost the data that they share, times the way between their processors. Stages
// and processors are known by their places in the tables.
class StagePlacementSearch {
 public:
  using Table = std::vector<std::vector<int64_t>>;
  using Placement = std::vector<size_t>;  // A processor for each stage.

  // At most so many are kept.
  static constexpr size_t kMaxPlacements = 30;

  // Both tables are symmetrical. Taken processors are left out. Tries only the
  // nearest ones for each stage, or all if there is no limit.
  StagePlacementSearch(Table affinities, Table distances,
                       std::vector<bool> taken, size_t nodes_to_try);

  // Tries processors that are near a stage's seed first, and ends early where
  // there are too many ways. May be repeated with other seeds: the best of all
  // are kept.
  void Run(const Placement& seeds);

  // By their costs.
  const std::multimap<int64_t, Placement>& placements() const {
    return placements_;
  }

 private:
  void Search(size_t stage, int64_t cost);
  int64_t CostOfAdding(size_t stage, size_t node) const;

  const Table affinities_;
  const Table distances_;
  const size_t nodes_to_try_;
  std::vector<bool> taken_;
  // What all stages from one on will cost at least.
  std::vector<int64_t> least_cost_from_;

  std::vector<std::vector<size_t>> candidates_;  // By stage.
  Placement placement_;
  std::multimap<int64_t, Placement> placements_;
  int32_t steps_left_ = 0;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_STAGE_PLACEMENT_SEARCH_H_
