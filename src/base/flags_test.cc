/*
 * Checks how option strings reach the storages of flags: tests pass argument vectors or single
 * texts to the parser, then read the FLAGS_ variables, the returned texts, the log and standard
 * error. The flags are globals that keep their values from one test to the next, so a test sets
 * what it relies on. Flags defined inside a test stay registered afterwards, which is why their
 * storages are static. A parse with errors ends the process, so such parses run in the child
 * process of a death test.
 */
#include "base/flags.h"

#include <string>
#include <thread>
#include <vector>

#include "absl/flags/flag.h"
#include "absl/flags/reflection.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

DEFINE_FLAG(bool, b, false, "A bool.");
DEFINE_FLAG(int32_t, i, 7, "An int32.");
DEFINE_FLAG(int64_t, i64, 0, "");
DEFINE_FLAG(uint64_t, u64, 0, "");
DEFINE_FLAG(double, d, 0.5, "");
// The help text is tested too: the error for a missing argument quotes it.
DEFINE_FLAG(std::string, s, "", "true or false.");
ABSL_FLAG(int64_t, absl_i64, 2, "Of Abseil's own kind.");
ABSL_FLAG(bool, absl_b, true, "");

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// An argument vector and what a parse makes of it.
class Arguments {
 public:
  // texts_ is declared before argc and so is filled by the time argc takes its size.
  explicit Arguments(std::vector<std::string> texts)
      : texts_(std::move(texts)), argc(texts_.size()) {
    // The pointers lead into the strings of texts_, so that vector must not change while they are
    // in use.
    for (std::string& text : texts_) pointers_.push_back(text.data());
    argv = pointers_.data();
  }
  std::vector<std::string> Rest() const { return {argv, argv + argc}; }

 private:
  std::vector<std::string> texts_;
  std::vector<char*> pointers_;

 public:
  int argc;
  char** argv;
};

// The leading "p" takes the place of the program's name. A bad argument ends the whole process, so
// outside EXPECT_EXIT only valid ones may be passed.
void Parse(std::vector<std::string> texts) {
  texts.insert(texts.begin(), "p");
  Arguments arguments(texts);
  ParseFlagArguments(&arguments.argc, &arguments.argv, false);
}

TEST(FlagsTest, FlagsMoveBeforeOtherArguments) {
  const std::vector<std::string> texts = {"p", "a",   "--i=3", "b",     "--s",
                                          "v", "--b", "--",    "--y=2", "c"};
  Arguments kept(texts);
  // Five arguments move to indexes 1 to 5: "--i=3", "--s" with its value "v", "--b" and "--"
  // itself, so the others start at 6. "--y=2" names no flag and would be an error if it stood
  // before "--".
  EXPECT_EQ(ParseFlagArguments(&kept.argc, &kept.argv, false), 6);
  EXPECT_THAT(kept.Rest(), ElementsAre("p", "--i=3", "--s", "v", "--b", "--",
                                       "a", "b", "--y=2", "c"));
  EXPECT_EQ(FLAGS_i, 3);
  EXPECT_EQ(FLAGS_s, "v");
  EXPECT_TRUE(FLAGS_b);

  Arguments removed(texts);
  // The same five are cut off and "p" now stands directly before "a", so argc drops from 10 to 5.
  EXPECT_EQ(ParseFlagArguments(&removed.argc, &removed.argv, true), 1);
  EXPECT_THAT(removed.Rest(), ElementsAre("p", "a", "b", "--y=2", "c"));
}

TEST(FlagsTest, ArgumentsWithoutFlagsStay) {
  Arguments plain({"p", "-", "a"});
  // A lone dash is an ordinary argument, not a flag without a name.
  EXPECT_EQ(ParseFlagArguments(&plain.argc, &plain.argv, true), 1);
  EXPECT_THAT(plain.Rest(), ElementsAre("p", "-", "a"));
  Arguments only_flags({"p", "-b"});
  // With nothing left but the name, the index equals argc, which is 1. The empty vector below has
  // no name either and gives 0.
  EXPECT_EQ(ParseFlagArguments(&only_flags.argc, &only_flags.argv, true), 1);
  EXPECT_THAT(only_flags.Rest(), ElementsAre("p"));
  Arguments nothing({});
  EXPECT_EQ(ParseFlagArguments(&nothing.argc, &nothing.argv, true), 0);
}

TEST(FlagsTest, EveryTypeReadsItsText) {
  // Mixes one and two dashes, values behind "=" and in the next argument, and a value that itself
  // starts with a dash. The i64 number needs more than 32 bits, and the u64 number is 2^64 - 1,
  // the largest there is. "--s=" carries an empty value, which differs from a missing one.
  Parse({"-i=-5", "--i64", "-9000000000", "--u64=18446744073709551615",
         "--d=2e-06", "--s=", "--absl_i64=12", "--noabsl_b"});
  EXPECT_EQ(FLAGS_i, -5);
  EXPECT_EQ(FLAGS_i64, -9000000000);
  EXPECT_EQ(FLAGS_u64, 18446744073709551615u);
  EXPECT_EQ(FLAGS_d, 2e-06);
  EXPECT_EQ(FLAGS_s, "");
  EXPECT_EQ(absl::GetFlag(FLAGS_absl_i64), 12);
  EXPECT_FALSE(absl::GetFlag(FLAGS_absl_b));
}

TEST(FlagsTest, BooleansNeedNoValue) {
  Parse({"--b"});
  EXPECT_TRUE(FLAGS_b);
  // From here on each parse has to reverse what the one before left, so a parse without effect
  // would be noticed.
  Parse({"--nob"});
  EXPECT_FALSE(FLAGS_b);
  Parse({"--b=true"});
  EXPECT_TRUE(FLAGS_b);
  Parse({"--b=false"});
  EXPECT_FALSE(FLAGS_b);
}

TEST(FlagsTest, FlagAsValueOfATrueOrFalseTextIsSuspicious) {
  base::LogCapture log;
  // The argument after "--s" is its value even with a dash in front, so "-v" is not looked up as a
  // flag. The warning does not keep the value from being set.
  Parse({"--s", "-v"});
  EXPECT_EQ(FLAGS_s, "-v");
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Did you really mean to set flag 's' to "
                          "the value '-v'?"));
}

TEST(FlagsTest, SettingModes) {
  static std::string current = "a", preset = "a";
  DefineFlag("mode_test", "string", "", "", &current, &preset);
  // Nobody has set the flag yet, so the value follows the default from "a" to "b".
  EXPECT_EQ(SetFlagFromText("mode_test", "b", kSetFlagDefault),
            "mode_test set to b\n");
  EXPECT_EQ(current, "b");
  EXPECT_EQ(SetFlagFromText("mode_test", "c", kSetFlagIfUnset),
            "mode_test set to c\n");
  // The value counts as set since "c". That is no error: the text returned reports the value kept,
  // not the one asked for.
  EXPECT_EQ(SetFlagFromText("mode_test", "d", kSetFlagIfUnset),
            "mode_test set to c\n");
  // Here the text reports the new default, while the value stays "c" because it was set on its
  // own.
  EXPECT_EQ(SetFlagFromText("mode_test", "e", kSetFlagDefault),
            "mode_test set to e\n");
  EXPECT_EQ(preset, "e");
  EXPECT_EQ(current, "c");
  EXPECT_EQ(SetFlagFromText("mode_test", "f", kSetFlag),
            "mode_test set to f\n");
  EXPECT_EQ(current, "f");
}

TEST(FlagsTest, RefusedTextsChangeNothing) {
  // Writing the variable changes the flag itself, so 5 is what a refused text has to leave behind.
  FLAGS_i = 5;
  testing::internal::CaptureStderr();
  EXPECT_EQ(SetFlagFromText("i", "five", kSetFlag), "");
  EXPECT_EQ(SetFlagFromText("absl_i64", "x", kSetFlag), "");
  // Unlike a parse, setting a single flag survives its errors, so all three messages can be
  // gathered in one capture.
  EXPECT_EQ(SetFlagFromText("none", "1", kSetFlag), "");
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "ERROR: illegal value 'five' specified for int32 flag 'i'\n"
            "ERROR: illegal value 'x' specified for int64 flag 'absl_i64'\n"
            "ERROR: unknown command line flag 'none'\n");
  EXPECT_EQ(FLAGS_i, 5);
}

TEST(FlagsTest, TypeNameMayBeQualified) {
  static int32_t current = 1, preset = 1;
  DefineFlag("qualified", "::int32", "", "", &current, &preset);
  Parse({"--qualified=3"});
  EXPECT_EQ(current, 3);
}

TEST(FlagsTest, FlagOfUnknownTypeTakesNoValue) {
  base::LogCapture log;
  static float current = 1, preset = 1;
  DefineFlag("f", "float", "", "", &current, &preset);
  EXPECT_THAT(log.Errors(), ElementsAre("Unknown flag type 'float'"));
  testing::internal::CaptureStderr();
  // The flag is registered in spite of its type: the error names the type and the value instead of
  // calling the flag unknown.
  EXPECT_EQ(SetFlagFromText("f", "2", kSetFlag), "");
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              HasSubstr("illegal value '2' specified for float flag 'f'"));
  EXPECT_EQ(current, 1);
}

TEST(FlagsTest, RetiredFlagsAreIgnored) {
  // Nothing here defines this name. The test needs no expectation, since an unknown flag would end
  // the process.
  Parse({"--tracer_debug_refcounts", "--notracer_debug_refcounts",
         "--tracer_debug_refcounts=1"});
}

bool IsEven(const int64_t& value) { return value % 2 == 0; }
bool IsOdd(const int64_t& value) { return !IsEven(value); }

TEST(FlagsTest, ValidationRefusesValues) {
  static int64_t current = 0, preset = 0;
  DefineFlag("even", "int64", "", "", &current, &preset);
  base::LogCapture log;
  EXPECT_TRUE(RegisterValidateFunction(&current, &IsEven));
  // Registering the same function again succeeds silently; only a different one is refused.
  EXPECT_TRUE(RegisterValidateFunction(&current, &IsEven));
  EXPECT_THAT(log.Warnings(), IsEmpty());
  EXPECT_FALSE(RegisterValidateFunction(&current, &IsOdd));
  // A flag is found by the address of its current value, so the storage of its default leads to
  // none.
  EXPECT_FALSE(RegisterValidateFunction(&preset, &IsEven));
  EXPECT_THAT(
      log.Warnings(),
      ElementsAre(
          "Ignoring RegisterValidateFunction() for flag 'even': "
          "validate-fn already registered",
          testing::MatchesRegex(
              "Ignoring RegisterValidateFunction\\(\\) for flag pointer "
              "0x[0-9a-f]+: no flag found at that address")));
  testing::internal::CaptureStderr();
  // "3" is a proper int64, so it is the registered function that turns it down, before the storage
  // changes.
  EXPECT_EQ(SetFlagFromText("even", "3", kSetFlag), "");
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "ERROR: failed validation of new value '3' for flag 'even'\n");
  EXPECT_EQ(current, 0);
}

TEST(FlagsTest, RegistryKnowsStoredFlags) {
  FLAGS_i = 11;
  const absl::CommandLineFlag* const flag = absl::FindCommandLineFlag("i");
  ASSERT_NE(flag, nullptr);
  // The registry reads the variable itself and so sees the plain assignment, while the default
  // keeps the 7 of the definition.
  EXPECT_EQ(flag->TryGet<int32_t>(), 11);
  EXPECT_EQ(flag->DefaultValue(), "7");
  EXPECT_EQ(flag->Help(), "An int32.");
  EXPECT_THAT(flag->Filename(), HasSubstr("flags_test.cc"));
}

TEST(FlagsTest, ThreadsReadWhileFlagsChange) {
  std::thread writer([] {
    // The lengths run from 0 to 49, so the string has to change its buffer at times. A reader
    // without the lock could then copy from memory already given back.
    for (int i = 0; i < 500; ++i) Parse({"--s=" + std::string(i % 50, 'x')});
  });
  for (int i = 0; i < 500; ++i) {
    const std::string value = FlagValue(FLAGS_s);
    // "v" and "-v" may remain from earlier tests until the first parse of the writer is through,
    // hence the two extra characters.
    EXPECT_EQ(value.find_first_not_of("-vx"), std::string::npos);
  }
  writer.join();
}

class FlagsDeathTest : public testing::Test {
 protected:
  // In this style the child starts the test program anew, so flags and the record of the first
  // parse are as they were at the start.
  FlagsDeathTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

// Together with the "^" that begins the patterns, the closing "$" makes them cover all of standard
// error, so further messages fail the test.
constexpr char kNote[] =
    "NOTE: command line flags are disabled in this build\n$";

TEST_F(FlagsDeathTest, AllErrorsAreShownInNameOrder) {
  // The arguments come as z, i, a and the errors as a, i, z: they are collected first and shown
  // together before the exit.
  EXPECT_EXIT(Parse({"--z=1", "--i=x", "--a"}), testing::ExitedWithCode(1),
              std::string("^ERROR: unknown command line flag 'a'\n"
                          "ERROR: illegal value 'x' specified for int32 flag "
                          "'i'\n"
                          "ERROR: unknown command line flag 'z'\n") +
                  kNote);
}

TEST_F(FlagsDeathTest, OnlyBooleansCanBeNegated) {
  // The error quotes "noi" as it was typed, though the flag it found is "i".
  EXPECT_EXIT(Parse({"--noi"}), testing::ExitedWithCode(1),
              std::string("^ERROR: boolean value \\(noi\\) specified for int32 "
                          "command line flag\n") +
                  kNote);
}

TEST_F(FlagsDeathTest, LastFlagMissesItsArgument) {
  EXPECT_EXIT(Parse({"--s"}), testing::ExitedWithCode(1),
              std::string("^ERROR: flag '--s' is missing its argument; flag "
                          "description: true or false.\n") +
                  kNote);
  // This flag has an empty help text, so the part with the description is left out. The dashes are
  // quoted as typed, one here and two above.
  EXPECT_EXIT(
      Parse({"-i64"}), testing::ExitedWithCode(1),
      std::string("^ERROR: flag '-i64' is missing its argument\n") + kNote);
}

TEST_F(FlagsDeathTest, FirstParseNamesTheProgram) {
  const auto check = [] {
    // Has to be read before the first parse, which replaces the name for good.
    const bool unknown = ProgramShortName() == "UNKNOWN";
    Arguments first({"a/b/p", "x"}), second({"q"});
    ParseFlagArguments(&first.argc, &first.argv, false);
    ParseFlagArguments(&second.argc, &second.argv, false);
    const ProgramInvocation program = GetProgramInvocation();
    // The child reports through its exit status, as its variables are lost to the parent. The
    // second parse, with "q", must have changed nothing. The sum is over the bytes of "a/b/p x",
    // 553 with the blank.
    exit(unknown && ProgramShortName() == "p" && program.name == "a/b/p" &&
                 program.arguments.size() == 2 &&
                 program.command_line == "a/b/p x" &&
                 program.checksum == 97 + 47 + 98 + 47 + 112 + 32 + 120
             ? 0
             : 1);
  };
  EXPECT_EXIT(check(), testing::ExitedWithCode(0), "");
}

}  // namespace
