/*
 * Decides whether a verbose statement writes its message, and keeps the patterns that set levels.
 * The inline test in the header calls VLogIsOn() when the remembered word is stale or the level
 * suffices; a stale word is renewed from the newest pattern that matches the file. Readers take no
 * lock. SetVLOGLevel() changes patterns under a mutex and only then raises the generation, which
 * makes remembered words stale.
 */
#include "base/vlog.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>

#include "absl/base/internal/raw_logging.h"
#include "absl/strings/string_view.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"

namespace base_logging {

std::atomic<int32_t> FLAGS_v{0};
std::string FLAGS_vmodule;

std::atomic<uint32_t> vlog_generation{1};
std::atomic<uint64_t> vlog_time_mask{0};

namespace {

// Only the level changes once an entry is published, hence the atomic.
struct VLogPattern {
  const std::string pattern;
  std::atomic<int32_t> level;
  VLogPattern* const next;
};

// Newest first. Threads read along while a writer, who holds the mutex, puts a
// new pattern in front. None is ever removed.
std::atomic<VLogPattern*> vlog_patterns{nullptr};
ABSL_CONST_INIT absl::Mutex vlog_patterns_mutex(absl::kConstInit);

// Goes back to the last star only. For the text "abbc" and the pattern "a*bc", the star first
// takes nothing and c fails on the second b; then the star takes one b, and bc fits.
bool Matches(absl::string_view text, absl::string_view pattern) {
  size_t t = 0, p = 0;
  // Behind the last star: what follows it, and where that is being tried.
  size_t after_star = absl::string_view::npos, tried = 0;
  while (t < text.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      after_star = ++p;
      tried = t;
    } else if (p < pattern.size() &&
               (pattern[p] == '?' || pattern[p] == text[t])) {
      ++p;
      ++t;
    } else if (after_star != absl::string_view::npos) {
      p = after_star;
      t = ++tried;
    } else {
      return false;
    }
  }
  return pattern.find_first_not_of('*', p) == absl::string_view::npos;
}

// The file's path up to the end of its module name: "a/b/plane" for
// "a/b/plane-inl.h".
absl::string_view ModulePath(absl::string_view file) {
  const size_t slash = file.rfind('/');
  const size_t base = slash == absl::string_view::npos ? 0 : slash + 1;
  // Searching from base ignores dots in directory names. Without a dot, npos yields the whole
  // length.
  size_t end = std::min(file.find('.', base), file.size());
  constexpr absl::string_view kInline = "-inl";
  if (end - base >= kInline.size() &&
      file.substr(end - kInline.size(), kInline.size()) == kInline) {
    end -= kInline.size();
  }
  return file.substr(0, end);
}

int LevelOfFile(absl::string_view file) {
  const absl::string_view path = ModulePath(file);
  const absl::string_view module = path.substr(path.rfind('/') + 1);
  for (const VLogPattern* entry = vlog_patterns.load(std::memory_order_acquire);
       entry != nullptr; entry = entry->next) {
    const bool whole_path = entry->pattern.find('/') != std::string::npos;
    if (Matches(whole_path ? path : module, entry->pattern)) {
      // What the word of a site can hold.
      return std::clamp(entry->level.load(), kNoPatternMatches + 1, 32767);
    }
  }
  return kNoPatternMatches;
}

int RefreshVLogSite(std::atomic<uint32_t>* site, const char* file) {
  // A message may stream errno after this test, as the one in OpenProcFile() does.
  const int saved_errno = errno;
  // Read before the patterns: if a level changes in between, the word carries the older generation
  // and is renewed at the next turn.
  const uint32_t generation = vlog_generation.load();
  uint32_t old_word = site->load();
  const int level = LevelOfFile(file);
  // Generation 3 and level 2 give 0x00020003.
  const uint32_t word = (generation & 0xffff) | static_cast<uint32_t>(level)
                                                    << 16;
  // Whoever was faster found the same level, or a newer one.
  site->compare_exchange_strong(old_word, word);
  errno = saved_errno;
  return level;
}

}  // namespace

bool VLogIsOn(std::atomic<uint32_t>* site, int level, const char* file) {
  const uint32_t word = site->load();
  const uint32_t generation = vlog_generation.load();
  int site_level = ((word ^ generation) & 0xffff) == 0
                       ? static_cast<int16_t>(word >> 16)
                       : RefreshVLogSite(site, file);
  // The word holds "no pattern" and not the value of FLAGS_v, so a new FLAGS_v counts without a
  // new generation.
  if (site_level == kNoPatternMatches) site_level = FLAGS_v.load();
  if (site_level < level) return false;
  const uint64_t mask = vlog_time_mask.load();
  // With mask 4, millisecond 5 passes and 8 does not, as bit 2 is set only in 5.
  return mask == 0 ||
         (mask & ~static_cast<uint64_t>(absl::ToUnixMillis(absl::Now()))) == 0;
}

}  // namespace base_logging

int SetVLOGLevel(const std::string& pattern, int level) {
  using namespace base_logging;  // NOLINT
  absl::MutexLock lock(&vlog_patterns_mutex);
  int previous = FLAGS_v.load();
  bool found = false;
  VLogPattern* const head = vlog_patterns.load();
  for (VLogPattern* entry = head; entry != nullptr; entry = entry->next) {
    const bool same = entry->pattern == pattern;
    // The newest entry that equals or covers the pattern gives the result. After "pla*" at 2,
    // setting "plane" to 1 returns 2 and adds no entry.
    if (!found && (same || Matches(pattern, entry->pattern))) {
      previous = entry->level.load();
      found = true;
    }
    if (same) entry->level.store(level);
  }
  if (!found) {
    vlog_patterns.store(new VLogPattern{pattern, {level}, head},
                        std::memory_order_release);
  }
  // Generation 0 is the mark of statements that never looked.
  if ((vlog_generation.fetch_add(1) + 1) % 0x10000 == 0) ++vlog_generation;
  // This test takes no mutex, so it can run while the lock is held.
  if (VLOG_IS_ON(1)) {
    ABSL_RAW_LOG(INFO, "Set VLOG level for \"%s\" to %d", pattern.c_str(),
                 level);
  }
  return previous;
}

void ApplyVmodule(const std::string& text) {
  size_t begin = 0;
  while (begin != std::string::npos) {
    const size_t equals = text.find('=', begin);
    if (equals == std::string::npos) return;
    const char* const number = text.c_str() + equals + 1;
    char* number_end;
    // strtol stops at the comma. In "a=x,b=2" it finds no digits for a, which is skipped, and b is
    // still set.
    const long level = strtol(number, &number_end, 10);
    if (number_end != number) {
      SetVLOGLevel(text.substr(begin, equals - begin),
                   std::clamp<long>(level, INT_MIN, INT_MAX));
    }
    const size_t comma = text.find(',', equals);
    begin = comma == std::string::npos ? comma : comma + 1;
  }
}
