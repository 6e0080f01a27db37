#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Command.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

bool isSpace(char charA) { return charA == ' ' || charA == '\t'; }

// The others, such as '_' and braces, belong to words.
bool isPunctuation(char charA) {
  return (charA >= '!' && charA <= '/') || (charA >= ':' && charA <= '@') ||
         (charA >= '[' && charA <= '^');
}

bool isDigit(char charA) { return charA >= '0' && charA <= '9'; }

}  // namespace

ebs_Command::ebs_Command(const ebs_String& textA)
    : textE(textA), positionE(skipSpaces(0)) {}

size_t ebs_Command::skipSpaces(size_t positionA) const {
  while (positionA < textE.size() && isSpace(textE[positionA])) ++positionA;
  return positionA;
}

size_t ebs_Command::tokenEnd(size_t startA) const {
  if (startA == textE.size()) return startA;
  const char first = textE[startA];
  if (first == '"') {
    return std::min(textE.find('"', startA + 1), textE.size() - 1) + 1;
  }
  if (first == '(' || first == ')' || first == ';') return startA + 1;

  size_t end = startA;
  while (end < textE.size() && textE[end] != '#' && !isSpace(textE[end])) {
    const bool isPoint = isDigit(first) && textE[end] == '.';
    if (isPunctuation(textE[end]) != isPunctuation(first) && !isPoint) break;
    ++end;
  }
  return end;
}

void ebs_Command::token(ebs_String& outA, int32 numberA) const {
  size_t start = positionE;
  for (int32 i = 1; i < numberA && start < textE.size(); ++i) {
    start = skipSpaces(tokenEnd(start));
  }
  outA = textE.substr(start, tokenEnd(start) - start);
}

bool ebs_Command::next(ebs_String& outA) {
  token(outA, 1);
  return advance();
}

bool ebs_Command::advance() {
  positionE = skipSpaces(tokenEnd(positionE));
  return positionE < textE.size() && textE[positionE] != '#';
}

FACE_NAMESPACE_END
