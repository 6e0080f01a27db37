/*
 * Checks which VLOG levels are on for a file after a pattern, the global flag, a list of items or
 * the time mask has changed, and that the word stored at a call site keeps up. These settings
 * belong to the process, so a test that touches the flag or the mask puts it back to 0. LevelOf
 * turns yes-or-no answers into a number to compare.
 */
#include "base/vlog.h"

#include <cerrno>
#include <string>
#include <thread>
#include <vector>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/android_log.h"

namespace base_logging {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

// Patterns stay for the life of the process, so each test uses names of its
// own.

int LevelOf(const char* file) {
  // A stale site makes the first question look the level up instead of answering from the word.
  std::atomic<uint32_t> site{kStaleVLogSite};
  // Climbs from -9 until a level is off: for a file at level 2, -9 to 2 are on, 3 is off, and 2 is
  // returned. If even -9 is off, the result is -10.
  int level = -10;
  while (VLogIsOn(&site, level + 1, file)) ++level;
  return level;
}

struct PatternCase {
  const char* name;
  const char* pattern;
  const char* file;
  bool applies;
};

class VLogPatternTest : public testing::TestWithParam<PatternCase> {};

TEST_P(VLogPatternTest, AppliesToItsFilesOnly) {
  const PatternCase& c = GetParam();
  // The newest pattern that fits decides, unless an older one covers it.
  static int level = 0;
  // The level rises with each case, so a file that picked up another case's pattern would show the
  // wrong number.
  SetVLOGLevel(c.pattern, ++level);
  EXPECT_EQ(LevelOf(c.file), c.applies ? level : 0);
}

INSTANTIATE_TEST_SUITE_P(
    VLog, VLogPatternTest,
    testing::Values(PatternCase{"AnyExtension", "ant", "a/b/ant.pb.cc", true},
                    PatternCase{"InlineHeader", "bee", "bee-inl.h", true},
                    PatternCase{"NotAPrefix", "cat", "cats.cc", false},
                    PatternCase{"OneCharacter", "do?", "dog.cc", true},
                    PatternCase{"StarInside", "e*t", "elephant.cc", true},
                    PatternCase{"StarBacktracks", "f*xy*z", "fxxyaz.cc", true},
                    PatternCase{"StarNeedsItsRest", "g*xyz", "gxyzx.cc", false},
                    PatternCase{"StarMatchesNothing", "hen*", "hen.cc", true},
                    PatternCase{"EmptyPattern", "", "ibis.cc", false},
                    PatternCase{"PathWithStar", "*/b/jay", "a/b/jay.cc", true},
                    PatternCase{"PathMustBeWhole", "b/kiwi", "a/b/kiwi.cc",
                                false},
                    PatternCase{"StarCrossesFolders", "l/*", "l/m/n.cc", true}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(VLogTest, StatementsFollowTheLevelOfTheirFile) {
  // The sink's lambda captures nothing, so it reaches the local vector through this static
  // pointer.
  static std::vector<std::string>* lines;
  std::vector<std::string> seen;
  lines = &seen;
  platform::SetAndroidLogSink([](int priority, const char*, const char* text) {
    lines->push_back(absl::StrCat(priority, " ", text));
  });
  int evaluated = 0;
  // Each run passes the same two call sites, so their stored answers have to follow the changes of
  // level.
  const auto log = [&] {
    VLOG(0) << "zero";
    VLOG(2) << "two" << ++evaluated;
  };
  log();
  SetVLOGLevel("vlog_test", 2);
  log();
  SetVLOGLevel("vlog_test", 1);
  log();
  // Must come before `seen` is destroyed, since `lines` still points to it.
  platform::SetAndroidLogSink(nullptr);
  // The level is 2 in just one of the three runs: a statement that is off doesn't evaluate its
  // operands.
  EXPECT_EQ(evaluated, 1);
  EXPECT_THAT(seen, ElementsAre(MatchesRegex("4 vlog_test.cc:[0-9]+ zero\n"),
                                HasSubstr("zero"),
                                MatchesRegex("2 vlog_test.cc:[0-9]+ two1\n"),
                                HasSubstr("zero")));
}

TEST(VLogTest, GlobalLevelCountsWithoutPattern) {
  FLAGS_v = 3;
  EXPECT_EQ(LevelOf("global.cc"), 3);
  // Files without a pattern take this level, and other tests expect 0 for theirs.
  FLAGS_v = 0;
}

TEST(VLogTest, SettingReturnsTheLevelThatApplied) {
  EXPECT_EQ(SetVLOGLevel("newt*", 1), 0);
  EXPECT_EQ(SetVLOGLevel("newt*", 2), 1);
  // An older pattern that covers the new one wins.
  EXPECT_EQ(SetVLOGLevel("newton", 5), 2);
  EXPECT_EQ(LevelOf("newton.cc"), 2);
}

TEST(VLogTest, HugeLevelsStayHuge) {
  // 65536 is 2^16, so a level cut to its low 16 bits would be 0 and turn 100 off.
  SetVLOGLevel("owl", 65536);
  std::atomic<uint32_t> site{kStaleVLogSite};
  EXPECT_TRUE(VLogIsOn(&site, 100, "owl.cc"));
  EXPECT_TRUE(VLogIsOn(&site, 100, "owl.cc"));  // From the word of the site.
}

TEST(VLogTest, UnreadableItemsOfVmoduleAreSkipped) {
  ApplyVmodule("pa=1,pb=x,pc=2");
  EXPECT_EQ(LevelOf("pa.cc"), 1);
  EXPECT_EQ(LevelOf("pb.cc"), 0);
  EXPECT_EQ(LevelOf("pc.cc"), 2);
  ApplyVmodule("nothing to see,");
}

TEST(VLogTest, TimeMaskHoldsMessagesBack) {
  std::atomic<uint32_t> site{kStaleVLogSite};
  vlog_time_mask = uint64_t{1} << 62;  // Not in this age.
  EXPECT_FALSE(VLogIsOn(&site, 0, "quail.cc"));
  vlog_time_mask = 0;
  // The same site as before: a refusal because of the mask must not stick to its word.
  EXPECT_TRUE(VLogIsOn(&site, 0, "quail.cc"));
}

TEST(VLogTest, ErrnoSurvivesARefresh) {
  errno = ENOENT;
  EXPECT_EQ(LevelOf("raven.cc"), 0);
  EXPECT_EQ(errno, ENOENT);
}

TEST(VLogTest, ThreadsMayTestWhileLevelsChange) {
  static std::atomic<uint32_t> site{kStaleVLogSite};
  std::atomic<bool> done{false};
  std::vector<std::thread> readers;
  for (int t = 0; t < 3; ++t) {
    readers.emplace_back([&done] {
      while (!done) VLogSiteIsOn(&site, 1, "snipe.cc");
    });
  }
  // More changes than 16 bits can count. The last i is 69999, which is odd, so the level ends at
  // 1.
  for (int i = 0; i < 70000; ++i) SetVLOGLevel("snipe", i % 2);
  done = true;
  for (std::thread& reader : readers) reader.join();
  EXPECT_TRUE(VLogSiteIsOn(&site, 1, "snipe.cc"));
}

}  // namespace
}  // namespace base_logging
