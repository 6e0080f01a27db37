#ifndef BASE_CHECK_H_
#define BASE_CHECK_H_

#include <cstddef>
#include <memory>
#include <ostream>
#include <sstream>
#include <string>
#include <utility>

#include "absl/base/optimization.h"
#include "base/log.h"

// Invariants. One that does not hold ends the process, after a log line with
// the expression, its values and whatever the caller adds:
//
//   CHECK(!planes.empty()) << "for frame " << id;
//   CHECK_LT(index, count);
//   Engine* const engine = CHECK_NOTNULL(node->engine());
//
// Checks are on in every build. Data from outside the library is no invariant:
// answer it with an error.

#define CHECK(condition)                                      \
  ABSL_PREDICT_TRUE(condition)                                \
  ? static_cast<void>(0)                                      \
  : ::base_logging::LogMessageVoidify() &                     \
          ::base_logging::LogMessageFatal(__FILE__, __LINE__) \
              .AppendCheckFailed(#condition)

// Operands are evaluated once and compared by the language's own rules: -1 is
// above every unsigned number.
#define CHECK_EQ(a, b) BASE_CHECK_OP(EQ, ==, a, b)
#define CHECK_NE(a, b) BASE_CHECK_OP(NE, !=, a, b)
#define CHECK_LT(a, b) BASE_CHECK_OP(LT, <, a, b)
#define CHECK_LE(a, b) BASE_CHECK_OP(LE, <=, a, b)
#define CHECK_GT(a, b) BASE_CHECK_OP(GT, >, a, b)
#define CHECK_GE(a, b) BASE_CHECK_OP(GE, >=, a, b)

// Returns the pointer: an lvalue by reference, a temporary by value.
#define CHECK_NOTNULL(pointer) \
  ::base_logging::CheckNotNull(__FILE__, __LINE__, #pointer, pointer)

#define BASE_CHECK_OP(name, op, a, b)                                     \
  while (const ::base_logging::CheckOpString failure =                    \
             ::base_logging::Check_##name##Impl(a, b, #a " " #op " " #b)) \
  ::base_logging::LogMessageFatal(__FILE__, __LINE__)                     \
      .AppendCheckFailed(failure.text->c_str())

namespace base_logging {

// What a comparison says: null when it holds, else why not.
struct CheckOpString {
  explicit operator bool() const { return ABSL_PREDICT_FALSE(text != nullptr); }
  std::unique_ptr<const std::string> text;
};

// Builds "<expression> (<first value> vs. <second value>)".
class CheckOpMessageBuilder {
 public:
  explicit CheckOpMessageBuilder(const char* expression);
  std::ostream& ForVar1() { return stream_; }
  std::ostream& ForVar2();
  std::unique_ptr<const std::string> NewString();

 private:
  std::ostringstream stream_;
};

template <typename T>
void MakeCheckOpValueString(std::ostream& stream, const T& value) {
  stream << value;
}
void MakeCheckOpValueString(std::ostream& stream, const char* value);
inline void MakeCheckOpValueString(std::ostream& stream, char* value) {
  MakeCheckOpValueString(stream, static_cast<const char*>(value));
}
void MakeCheckOpValueString(std::ostream& stream, std::nullptr_t);

template <typename A, typename B>
ABSL_ATTRIBUTE_NOINLINE ABSL_ATTRIBUTE_COLD CheckOpString
MakeCheckOpString(const A& a, const B& b, const char* expression) {
  CheckOpMessageBuilder builder(expression);
  MakeCheckOpValueString(builder.ForVar1(), a);
  MakeCheckOpValueString(builder.ForVar2(), b);
  return {builder.NewString()};
}

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wsign-compare"
#define BASE_DEFINE_CHECK_OP_IMPL(name, op)                         \
  template <typename A, typename B>                                 \
  inline CheckOpString Check_##name##Impl(const A& a, const B& b,   \
                                          const char* expression) { \
    if (ABSL_PREDICT_TRUE(a op b)) return {nullptr};                \
    return MakeCheckOpString(a, b, expression);                     \
  }
BASE_DEFINE_CHECK_OP_IMPL(EQ, ==)
BASE_DEFINE_CHECK_OP_IMPL(NE, !=)
BASE_DEFINE_CHECK_OP_IMPL(LT, <)
BASE_DEFINE_CHECK_OP_IMPL(LE, <=)
BASE_DEFINE_CHECK_OP_IMPL(GT, >)
BASE_DEFINE_CHECK_OP_IMPL(GE, >=)
#undef BASE_DEFINE_CHECK_OP_IMPL
#pragma GCC diagnostic pop

[[noreturn]] void FailNotNull(const char* file, int line,
                              const char* expression);

template <typename T>
T CheckNotNull(const char* file, int line, const char* expression,
               T&& pointer) {
  if (ABSL_PREDICT_FALSE(pointer == nullptr)) {
    FailNotNull(file, line, expression);
  }
  return std::forward<T>(pointer);
}

}  // namespace base_logging

#endif  // BASE_CHECK_H_
