#ifndef BASE_VLOG_H_
#define BASE_VLOG_H_

#include <atomic>
#include <cstdint>
#include <string>

#include "absl/base/optimization.h"
#include "base/log.h"

// Messages that somebody has to ask for:
//
//   VLOG(2) << "Tile " << tile;  // Costs two loads and a comparison when off.
//
// A message appears when its level is at most the one set for its file, or
// FLAGS_v where no pattern names the file:
//
//   SetVLOGLevel("tile*", 2);               // tiling.cc, tile.h, tile-inl.h
//   SetVLOGLevel("*/camera/common/*", 1);   // A slash asks for the whole path.
//
// Any thread may change levels; every statement notices at its next turn.

#define VLOG(level)                                          \
  !VLOG_IS_ON(level) ? static_cast<void>(0)                  \
                     : ::base_logging::LogMessageVoidify() & \
                           BASE_LOG_INFO.WithVerbosity(level)

#define VLOG_IS_ON(level)                                                     \
  ::base_logging::VLogSiteIsOn(                                               \
      []() -> std::atomic<uint32_t>* {                                        \
        static std::atomic<uint32_t> word = {::base_logging::kStaleVLogSite}; \
        return &word;                                                         \
      }(),                                                                    \
      level, __FILE__)

// Sets the level of a pattern, in which ? stands for one character and * for
// any number. Returns the level that applied to it. If an older pattern covers
// the new one, nothing changes.
int SetVLOGLevel(const std::string& pattern, int level);

// Sets the levels of a "vmodule" text and skips what it cannot read.
void ApplyVmodule(const std::string& text);

namespace base_logging {

// Other libraries have global settings of these names.
extern std::atomic<int32_t> FLAGS_v;
extern std::string FLAGS_vmodule;  // A text for ApplyVmodule.

// Each verbose statement remembers its level in one word: below, 16 bits of the
// generation in which it was found, above, the level itself.
constexpr uint32_t kStaleVLogSite =
    0x80000000;  // Of generation 0, which is none.
constexpr int kNoPatternMatches = -32768;

// Counts changes of levels.
extern std::atomic<uint32_t> vlog_generation;

// Verbose messages appear only in those milliseconds since 1970 that have all
// these bits set.
extern std::atomic<uint64_t> vlog_time_mask;

// The whole test, which renews a stale word.
bool VLogIsOn(std::atomic<uint32_t>* site, int level, const char* file);

inline bool VLogSiteIsOn(std::atomic<uint32_t>* site, int level,
                         const char* file) {
  const uint32_t word = site->load(std::memory_order_relaxed);
  const uint32_t generation = vlog_generation.load(std::memory_order_relaxed);
  if (ABSL_PREDICT_TRUE(((word ^ generation) & 0xffff) == 0)) {
    int site_level = static_cast<int16_t>(word >> 16);
    if (site_level == kNoPatternMatches) {
      site_level = FLAGS_v.load(std::memory_order_relaxed);
    }
    if (ABSL_PREDICT_TRUE(site_level < level)) return false;
  }
  return VLogIsOn(site, level, file);
}

}  // namespace base_logging

#endif  // BASE_VLOG_H_
