/*
 * Evaluates a formula by recursive descent, straight from its text and without building a tree.
 * map() starts a new Parser on each call; sum() calls term(), term() calls factor(), and brackets
 * and argument lists lead back to sum(). All of them move one shared position forward through the
 * text. Mistakes raise an ert_Error that quotes the text from that position on. Reading a formula
 * only stores it, so a mistake shows up at the first map().
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScriptSclOp.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

// Error messages quote these signatures, not the names of the Parser methods below.
constexpr char kSum[] =
    "double vop_ScriptSclOp::parseHigh( const char** sA, double xA )";
constexpr char kTerm[] =
    "double vop_ScriptSclOp::parseLow( const char** sA, double xA )";
constexpr char kBlock[] =
    "double vop_ScriptSclOp::parseBlock( const char** sA, double xA )";
constexpr char kList[] =
    "ets_DoubleVec vop_ScriptSclOp::parseVec( const char** sA, double xA )";

// Formulas come from files; deeper ones could exhaust the stack.
constexpr int kMaxNesting = 256;

// See map().
#ifdef FACE_NAMESPACE
constexpr bool kTermsFromRight = true;
#else
constexpr bool kTermsFromRight = false;
#endif

struct Function {
  const char* name;
  double (*function)(double);
};
// Names are matched as prefixes in this order, so a longer name such as "sinh" would have to stand
// before "sin".
constexpr Function kFunctions[] = {
    {"abs", std::fabs},  {"acos", std::acos}, {"asin", std::asin},
    {"atan", std::atan}, {"cos", std::cos},   {"exp", std::exp},
    {"log", std::log},   {"sin", std::sin},   {"sqrt", std::sqrt},
    {"tan", std::tan},
};

// Evaluates while it reads.
class Parser {
 public:
  // Keeps a pointer into textA, which must end in 0 and outlive the parser.
  Parser(const char* textA, double xA) : nextE(textA), xE(xA) {}

  const char* rest() const { return nextE; }

  // Adds and subtracts from the left. It stops at a closing bracket, a comma or the end without
  // taking it; the caller decides whether that belongs there.
  double sum() {
    double value = term();
    for (;;) {
      if (accept("+")) {
        value += term();
      } else if (accept("-")) {
        value -= term();
      } else if (*nextE == ')' || *nextE == ',' || *nextE == 0) {
        return value;
      } else {
        throw ert_Error("%s:\ninvalid termination at position '%s'", kSum,
                        nextE);
      }
    }
  }

 private:
  // When working from the right, it first collects all factors; divides[i] tells how factors[i] is
  // joined to what follows. Otherwise factors[0] holds the running result and divides stays empty,
  // so the last loop does nothing.
  double term() {
    std::vector<double> factors{factor()};
    std::vector<bool> divides;
    for (;;) {
      const bool isQuotient = accept("/");
      if (!isQuotient && !accept("*")) break;
      const double next = factor();
      if (kTermsFromRight) {
        divides.push_back(isQuotient);
        factors.push_back(next);
      } else {
        factors[0] = isQuotient ? factors[0] / next : factors[0] * next;
      }
    }
    double value = factors.back();
    // For 12 / 2 * 3, value starts at 3, becomes 2 * 3 = 6, then 12 / 6 = 2.
    for (size_t i = divides.size(); i-- > 0;) {
      value = divides[i] ? factors[i] / value : factors[i] * value;
    }
    return value;
  }

  double factor() {
    // Signs, brackets and arguments all recurse through here, so one counter limits them all. The
    // check comes before the increment, so 257 factors may be open at once.
    if (nestingE > kMaxNesting) fail(kTerm, "nested too deeply\n");
    ++nestingE;
    const double value = nestedFactor();
    --nestingE;
    return value;
  }

  double nestedFactor() {
    // isDigit() and the test for '(' look at the bare character, so blanks must be gone first.
    skipBlanks();
    if (isDigit()) return number();
    if (accept("x")) return xE;
    if (accept("PI")) return 3.141592653589793;
    if (accept("+")) return factor();
    // A sign binds one factor only: -x*2 is (-x)*2.
    if (accept("-")) return -factor();
    if (*nextE == '(') return block();
    for (const Function& function : kFunctions) {
      if (accept(function.name)) return function.function(block());
    }
    if (accept("max")) {
      // list() returns at least one value, so the element found can be dereferenced.
      const std::vector<double> values = list();
      return *std::max_element(values.begin(), values.end());
    }
    if (accept("min")) {
      const std::vector<double> values = list();
      return *std::min_element(values.begin(), values.end());
    }
    if (accept("pow")) {
      const std::vector<double> values = list();
      if (values.size() != 2) fail(kTerm, "pow requires two arguments\n");
      return std::pow(values[0], values[1]);
    }
    throw ert_Error("%s:\nparse error at position '%s'", kTerm, nextE);
  }

  double block() {
    if (!accept("(")) fail(kBlock, "'(' expected\n");
    const double value = sum();
    if (!accept(")")) fail(kBlock, "')' expected\n");
    return value;
  }

  std::vector<double> list() {
    if (!accept("(")) fail(kList, "'(' expected\n");
    std::vector<double> values{sum()};
    while (accept(",")) values.push_back(sum());
    if (!accept(")")) fail(kList, "')' expected\n");
    return values;
  }

  double number() {
    // Each call of digits() sets count anew. For 1.25 it is 2 after the fraction, giving 1 + 25 *
    // 10^-2. Missing digits count as 0, so "5." is 5 and "2e" is 2.
    int count = 0;
    double value = digits(count);
    if (*nextE == '.') {
      ++nextE;
      const double fraction = digits(count);
      value += fraction * std::pow(10., -count);
    }
    if (*nextE == 'e' || *nextE == 'E') {
      ++nextE;
      const bool minus = *nextE == '-';
      if (minus || *nextE == '+') ++nextE;
      const double exponent = digits(count);
      value *= std::pow(10., minus ? -exponent : exponent);
    }
    return value;
  }

  double digits(int& countA) {
    double value = 0;
    for (countA = 0; isDigit(); ++countA) value = value * 10 + (*nextE++ - '0');
    return value;
  }

  bool isDigit() const { return *nextE >= '0' && *nextE <= '9'; }
  void skipBlanks() { nextE += std::strspn(nextE, " \t\n\r"); }
  // Skips blanks even if the token does not match, but passes the token only on success. Only a
  // prefix is compared: "sinh" is accepted as "sin", and the 'h' then fails as a missing bracket.
  bool accept(const char* tokenA) {
    skipBlanks();
    const size_t length = std::strlen(tokenA);
    if (std::strncmp(nextE, tokenA, length) != 0) return false;
    nextE += length;
    return true;
  }

  [[noreturn]] void fail(const char* signatureA, const char* reasonA) const {
    throw ert_Error("%s:\nparse error at position '%s'\n%s", signatureA, nextE,
                    reasonA);
  }

  const char* nextE;
  const double xE;
  int nestingE = 0;
};

}  // namespace

ebs_Object& vop_ScriptSclOp::operator=(const ebs_Object& objectA) {
  if (const auto* const text = ebs_cast<ebs_StringObj>(objectA)) {
    formula = text->value;
    return *this;
  }
  return ebs_TmplRecord::operator=(objectA);
}

esm_InStream& vop_ScriptSclOp::read(esm_InStream& inA) {
  ets_ScalarOperator::read(inA);
  ebs_version(inA, staticClassId(), kRecord);
  // Binary data holds just the string, without braces or label.
  if (!inA.isText()) return inA >> formula;
  inA.expect("{");
  if (inA.accept("string")) {
    inA.expect("=");
    inA >> formula;
    inA.expect("}");
    return inA;
  }
  // A bare formula is gathered character by character up to the brace, dropping blanks and
  // comments between them. It is appended to, so the old one must go first.
  formula.clear();
  while (!inA.accept("}")) {
    inA.skipBlanksAndComments();
    if (inA.eof()) inA.expect("}");  // Raises.
    formula += static_cast<char>(inA.get());
  }
  return inA;
}

float vop_ScriptSclOp::map(float valueA) const {
  Parser parser(formula.c_str(), valueA);
  const double value = parser.sum();
  // sum() also stops at ')' and ','. At the top level nothing has opened a bracket or list, so
  // "1+2)" ends up here with ")" left.
  if (*parser.rest() != 0) {
    throw ert_Error(
        "%s:\nPremature completion of expression '%s' at '%s'.\n"
        "Possibly a closing bracket is missing.",
        "float vop_ScriptSclOp::map( float valA ) const", formula.c_str(),
        parser.rest());
  }
  return static_cast<float>(value);
}

FACE_NAMESPACE_END
