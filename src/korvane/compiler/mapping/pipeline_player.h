#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_PLAYER_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_PLAYER_H_

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <tuple>

#include "korvane/compiler/representation/pipeline.h"

namespace korvane::mapping {

// Runs the programs of a pipeline on simulated processors, for tests. Its
// images pass through line buffers that hold as many rows as their preferred
// sizes say: a stage waits while rows are missing, or others still need those
// that it would overwrite.
//
//   PipelinePlayer player(*pipeline, [](int64_t x, int64_t y, int64_t) {
//     return 10 * y + x;
//   });
//   ASSERT_TRUE(player.Play());
//   player.results().at("__out");
//
// Stages need strides and image regions, and the pipeline its order. Around
// images there are zeros.
class PipelinePlayer {
 public:
  // What comes into the pipeline.
  using Picture = std::function<int64_t(int64_t x, int64_t y, int64_t z)>;
  using Elements = std::map<std::tuple<int64_t, int64_t, int64_t>, int64_t>;

  PipelinePlayer(const Pipeline& pipeline, Picture picture);
  ~PipelinePlayer();

  // False if stages wait for each other.
  [[nodiscard]] bool Play();

  // What has left the pipeline, by buffer. Elements are known by z, y and x.
  const std::map<std::string, Elements>& results() const { return results_; }

 private:
  class RingBuffer;
  struct Player;

  bool CanRun(const Player& player) const;
  void Run(Player* player);
  void RunProgram(const Player& player);
  void Transfer(const Player& player);

  const Pipeline& pipeline_;
  const Picture picture_;
  std::map<const PipelineBuffer*, std::unique_ptr<RingBuffer>> buffers_;
  std::map<const PipelineStage*, std::unique_ptr<Player>> players_;
  std::map<std::string, Elements> results_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_PLAYER_H_
