/*
 * Tests Status, StatusOr, StatusBuilder and the checking macros together, mostly by comparing
 * whole statuses, which covers space, code and message at once. Tests of logging hold a LogCapture
 * while the code under test runs and then look at what it caught. The macros need functions to
 * return from, so small helpers halve a number once or twice and fail on odd or non-positive
 * input.
 */
#include "util/task/status.h"

#include <cerrno>
#include <cstring>
#include <memory>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/comma_locale.h"
#include "base/log_capture.h"
#include "base/vlog.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "util/task/status_builder.h"
#include "util/task/statusor.h"

namespace util {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::StartsWith;

// The code goes in with the message; the other two fields are what must come out. The name only
// labels the test.
struct TextCase {
  const char* name;
  int code;
  const char* message;
  int canonical_code;
  const char* text;
};

class StatusTextTest : public testing::TestWithParam<TextCase> {};

TEST_P(StatusTextTest, ShowsSpaceCodeAndMessage) {
  const TextCase& c = GetParam();
  const Status status(c.code, c.message);
  EXPECT_EQ(status.ToString(), c.text);
  EXPECT_EQ(status.error_code(), c.code);
  EXPECT_EQ(status.CanonicalCode(), c.canonical_code);
  EXPECT_EQ(status.ok(), c.code == 0);
}

// Code 17 has no meaning, so its canonical code is UNKNOWN (2), yet error_code() and the text
// still show 17. Code 20 is valid and stays 20, but is printed as unknown for want of a name.
INSTANTIATE_TEST_SUITE_P(
    Status, StatusTextTest,
    testing::Values(
        TextCase{"OkDropsItsMessage", 0, "x", 0, "OK"},
        TextCase{"NoMessage", 5, "", 5, "generic::not_found: "},
        TextCase{"Message", 5, "x", 5, "generic::not_found: x"},
        TextCase{"LastName", 16, "x", 16, "generic::unauthenticated: x"},
        TextCase{"Reserved", 20, "x", 20, "generic::unknown: x"},
        TextCase{"Invalid", 17, "x", 2, "generic::17: x"},
        TextCase{"InvalidWithoutMessage", 17, "", 2, "generic::17: "},
        TextCase{"Negative", -1, "", 2, "generic::-1: "}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(StatusTest, EqualityLooksAtCodeAndMessage) {
  const Status original = NotFoundError("x");
  const Status copy = original;
  EXPECT_EQ(copy, original);
  EXPECT_EQ(NotFoundError("x"), original);
  EXPECT_NE(NotFoundError("y"), original);
  EXPECT_NE(AbortedError("x"), original);
  EXPECT_NE(NotFoundError(""), original);
  EXPECT_EQ(NotFoundError(""), Status(error::NOT_FOUND, ""));
  // Code and message are the same on both sides; only the space differs.
  EXPECT_NE(Status(PosixErrorSpace(), ENOENT, "x"), Status(ENOENT, "x"));
}

// Runs once without a message, when the code sits in the status word itself, and once with one,
// when the word points to a shared representation. Reading a moved-from status is intended, as its
// state is defined.
TEST(StatusTest, MovedFromStatusIsInternal) {
  for (const char* const message : {"", "x"}) {
    Status from = NotFoundError(message);
    Status to = std::move(from);
    EXPECT_EQ(from, InternalError(""));  // NOLINT
    Status assigned = AbortedError("y");
    assigned = std::move(to);
    EXPECT_EQ(to, InternalError(""));  // NOLINT
    EXPECT_EQ(assigned, NotFoundError(message));
  }
}

TEST(StatusTest, PosixErrorsHaveCanonicalCodes) {
  const Status status(PosixErrorSpace(), ENOENT, "model.bin");
  EXPECT_EQ(
      status.ToString(),
      absl::StrCat("util::PosixErrorSpace::", strerror(ENOENT), ": model.bin"));
  // Written as numbers, so the table holds where errno has these values, as on Linux. The last two
  // show the fallback to UNKNOWN.
  const std::pair<int, int> codes[] = {
      {1, error::PERMISSION_DENIED},   {2, error::NOT_FOUND},
      {4, error::UNAVAILABLE},         {11, error::UNAVAILABLE},
      {12, error::RESOURCE_EXHAUSTED}, {13, error::PERMISSION_DENIED},
      {17, error::ALREADY_EXISTS},     {22, error::INVALID_ARGUMENT},
      {110, error::DEADLINE_EXCEEDED}, {125, error::CANCELLED},
      {127, error::UNKNOWN},           {-5, error::UNKNOWN}};
  for (const auto& [posix, canonical] : codes) {
    EXPECT_EQ(Status(PosixErrorSpace(), posix, "").CanonicalCode(), canonical)
        << posix;
  }
  // Compares the full list in order, so one more space registered in this binary would fail here.
  EXPECT_THAT(RegisteredErrorSpaces(),
              ElementsAre(CanonicalErrorSpace(), PosixErrorSpace()));
}

// The copies share one representation, so setting the code must first give the changed one its
// own. A status of the canonical space ignores the call.
TEST(StatusTest, CanonicalCodeIsSetForOneCopyOnly) {
  const Status original(PosixErrorSpace(), ENOENT, "x");
  Status changed = original;
  changed.SetCanonicalCode(error::ABORTED);
  EXPECT_EQ(changed.CanonicalCode(), error::ABORTED);
  EXPECT_EQ(original.CanonicalCode(), error::NOT_FOUND);
  Status canonical = NotFoundError("x");
  canonical.SetCanonicalCode(error::ABORTED);
  EXPECT_EQ(canonical, NotFoundError("x"));
}

TEST(StatusTest, ThreadsShareCopies) {
  const Status status = AbortedError("shared");
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    // Each thread gets its own copy, but all of them share one message. The loop makes and drops
    // references from four threads at once, which would free the message early or corrupt the
    // count if counting were not atomic.
    threads.emplace_back([copy = status] {
      for (int i = 0; i < 1000; ++i) {
        const Status another = copy;
        ASSERT_EQ(another.message(), "shared");
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST(StatusTest, FirstErrorIsKept) {
  Status result;
  KeepFirstError(OkStatus(), &result);
  EXPECT_TRUE(result.ok());
  KeepFirstError(AbortedError("first"), &result);
  KeepFirstError(NotFoundError("second"), &result);
  // An OK that comes after an error must not wipe it out.
  KeepFirstError(OkStatus(), &result);
  EXPECT_EQ(result, AbortedError("first"));
}

TEST(StatusOrTest, HoldsAValueOrAStatus) {
  // A literal converts to std::string but not to Status, so this picks the value constructor; the
  // AbortedError below picks the other.
  const StatusOr<std::string> value = "text";
  ASSERT_TRUE(value.ok());
  EXPECT_EQ(*value, "text");
  EXPECT_EQ(value->size(), 4);
  const StatusOr<std::string> failed = AbortedError("no text");
  EXPECT_EQ(failed.status(), AbortedError("no text"));
  StatusOr<std::unique_ptr<int>> owner = std::make_unique<int>(5);
  // Needs the overload for rvalues, since a unique_ptr can only be moved out.
  const std::unique_ptr<int> taken = *std::move(owner);
  EXPECT_EQ(*taken, 5);
}

TEST(StatusOrTest, OkWithoutValueIsAnError) {
  base::LogCapture log;
  const StatusOr<int> result = OkStatus();
  EXPECT_EQ(result.status(),
            InternalError("An OK status is not a valid constructor argument to "
                          "StatusOr<T>"));
  EXPECT_THAT(log.Errors(), ElementsAre(result.status().message()));
}

TEST(StatusOrDeathTest, FailureHasNoValue) {
  // Starts the test binary anew for the child instead of relying on a bare fork, which is risky
  // once a process has had threads.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const StatusOr<int> result = AbortedError("tired");
  EXPECT_DEATH(*result,
               "Attempting to fetch value instead of handling error "
               "generic::aborted: tired\n");
}

TEST(StatusBuilderTest, TextJoinsTheMessageAsAsked) {
  const Status a = AbortedError("a");
  // Conversion empties a builder, so every check needs a fresh one.
  const auto builder = [&a] { return StatusBuilder(a, "f.cc", 1); };
  EXPECT_EQ(Status(builder() << "b" << 1), AbortedError("a; b1"));
  EXPECT_EQ(Status(builder().SetAppend() << "b"), AbortedError("ab"));
  EXPECT_EQ(Status(builder().SetPrepend() << "b"), AbortedError("ba"));
  // A join style without text leaves the message alone.
  EXPECT_EQ(Status(builder().SetPrepend()), a);
  // With no old message there is nothing to separate, so no "; " appears.
  EXPECT_EQ(Status(StatusBuilder(error::ABORTED, "f.cc", 1) << "b"),
            AbortedError("b"));
}

TEST(StatusBuilderTest, OtherSpacesKeepTheirCanonicalCode) {
  Status status(PosixErrorSpace(), ENOENT, "a");
  // ENOENT alone would give NOT_FOUND, so ABORTED below proves that the code set by hand survives
  // the joining.
  status.SetCanonicalCode(error::ABORTED);
  const Status joined = StatusBuilder(status, "f.cc", 1) << "b";
  EXPECT_EQ(joined.error_space(), PosixErrorSpace());
  EXPECT_EQ(joined.error_code(), ENOENT);
  EXPECT_EQ(joined.CanonicalCode(), error::ABORTED);
}

TEST(StatusBuilderTest, OkStaysOkAndSilent) {
  base::LogCapture log;
  EXPECT_EQ(Status(StatusBuilder(OkStatus(), "f.cc", 1).Log(2) << "b"),
            OkStatus());
  EXPECT_THAT(log.Errors(), IsEmpty());
}

TEST(StatusBuilderTest, IsUnknownOnceTaken) {
  StatusBuilder builder(error::ABORTED, "f.cc", 1);
  // The first conversion takes the status and leaves UNKNOWN without a message, which the second
  // one returns.
  EXPECT_EQ(Status(builder), AbortedError(""));
  EXPECT_EQ(Status(builder), UnknownError(""));
}

TEST(StatusBuilderTest, VerboseStatusFollowsTheLevelOfItsFile) {
  base::LogCapture log;
  // Both calls use the same literal and so share one cached level. The second must notice that
  // SetVLOGLevel has changed it since the first. The level is asked for "tuned.cc", the file given
  // to the builder, not for this one.
  const auto fail = [] {
    return Status(
        StatusBuilder(AbortedError("x"), "tuned.cc", 1).LogVerbose(2));
  };
  EXPECT_EQ(fail(), AbortedError("x"));
  EXPECT_THAT(log.Infos(), IsEmpty());
  SetVLOGLevel("tuned", 2);
  EXPECT_EQ(fail(), AbortedError("x"));
  EXPECT_THAT(log.Infos(), ElementsAre("generic::aborted: x"));
}

TEST(StatusBuilderTest, InvalidArgumentTakesStreamedText) {
  const Status status = MakeInvalidArgumentStatus() << "Bad width " << 7;
  EXPECT_EQ(status, InvalidArgumentError("Bad width 7"));
}

TEST(StatusBuilderTest, NumbersAreTheSameInAnyLanguage) {
  const base::CommaLocale language;
  // Four digits are needed here: a locale that groups thousands would leave a shorter number
  // unchanged.
  const Status status = MakeInvalidArgumentStatus() << "Bad width " << 1920;
  EXPECT_EQ(status, InvalidArgumentError("Bad width 1920"));
}

// Fails for zero and below with extra text, and for odd numbers with none. The builder the macros
// return converts itself to StatusOr<int>.
StatusOr<int> Half(int x) {
  RET_CHECK(x > 0) << "got " << x;
  RET_CHECK_EQ(x % 2, 0);
  return x / 2;
}

TEST(RetCheckTest, FailureIsReturnedAndLoggedWithTheStack) {
  base::LogCapture log;
  EXPECT_EQ(*Half(4), 2);
  EXPECT_THAT(log.Errors(), IsEmpty());
  const Status status = Half(-1).status();
  EXPECT_EQ(status.error_code(), error::INTERNAL);
  EXPECT_THAT(status.message(),
              MatchesRegex("RET_CHECK failure \\(.*status_test.cc:[0-9]+\\) "
                           "x > 0 got -1"));
  // Must come before Half(3), which logs an error of its own.
  EXPECT_THAT(log.Errors(),
              ElementsAre(StartsWith("generic::internal: " + status.message() +
                                     "\nStack trace:\n    @ ")));
  // The macro shows the operands as they are written, not their values.
  EXPECT_THAT(Half(3).status().message(), testing::HasSubstr("(x % 2)==(0) "));
}

TEST(RetCheckDeathTest, FailureCanBeMadeFatal) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // Set outside EXPECT_DEATH, but the child runs this test from its start and so sets it too. It
  // is reset below so that later failures in this process are returned again.
  FLAGS_ret_check_is_fatal = true;
  EXPECT_DEATH((void)Half(-1), "RET_CHECK failure");
  FLAGS_ret_check_is_fatal = false;
}

// Adds text to the first failure only, so the message tells which halving failed: 7 fails at once,
// while 6 becomes 3 and fails at the second.
Status Quarter(int x, int* result) {
  StatusOr<int> half = Half(x);
  RETURN_IF_ERROR(half.status()) << "at first";
  half = Half(*half);
  RETURN_IF_ERROR(half.status());
  *result = *half;
  return OkStatus();
}

TEST(ReturnIfErrorTest, PassesFailuresOn) {
  int result = 0;
  EXPECT_EQ(Quarter(8, &result), OkStatus());
  EXPECT_EQ(result, 2);
  EXPECT_THAT(Quarter(7, &result).message(), testing::EndsWith("; at first"));
  // Nothing was streamed, so the message still ends with the space that RET_CHECK puts after its
  // condition.
  EXPECT_THAT(Quarter(6, &result).message(), testing::EndsWith("(0) "));
  // Both failures returned before the write, so the 2 from Quarter(8) is still there.
  EXPECT_EQ(result, 2);
}

StatusOr<std::unique_ptr<int>> HalfOnHeap(int x) {
  ASSIGN_OR_RETURN(const int half, Half(x));
  return std::make_unique<int>(half);
}

Status QuarterOnHeap(int x, std::unique_ptr<int>* result) {
  // Two uses fit in one scope because the macro's hidden variable carries the line number in its
  // name. One declares its target, the other assigns to an existing one, and both must move the
  // pointer.
  ASSIGN_OR_RETURN(const std::unique_ptr<int> half, HalfOnHeap(x));
  ASSIGN_OR_RETURN(*result, HalfOnHeap(*half));
  return OkStatus();
}

TEST(AssignOrReturnTest, TakesTheValueOrPassesTheFailureOn) {
  std::unique_ptr<int> result;
  EXPECT_EQ(QuarterOnHeap(8, &result), OkStatus());
  ASSERT_NE(result, nullptr);
  EXPECT_EQ(*result, 2);
  EXPECT_EQ(QuarterOnHeap(7, &result).error_code(), error::INTERNAL);
  // Here the first step succeeds with 3 and the second fails, before *result is touched.
  EXPECT_EQ(QuarterOnHeap(6, &result).error_code(), error::INTERNAL);
  EXPECT_EQ(*result, 2);
}

}  // namespace
}  // namespace util
