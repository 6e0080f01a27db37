#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Huffman.h"

#include <array>
#include <functional>
#include <queue>
#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/PreImage/ByteForm.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr uint32 kMaxCopies = 1 << 24;

// The code is a tree: each bit leads from an inner node to one of its two
// children. Inner nodes are numbered from the root on, and the children of node
// k are entries 2k and 2k + 1.
struct Child {
  uint8 value = 0;  // A byte, or the number of an inner node.
  bool isLeaf = false;
};
using Tree = std::vector<Child>;

// Joins the two rarest nodes until one is left: the root. Of equally rare nodes
// the older one comes first.
Tree makeTree(const ebs_ByteArr& bytesA) {
  std::array<int32, 256> counts = {};
  for (const uint8 byte : bytesA) ++counts[byte];

  using Node = std::pair<int32, int32>;  // How frequent, and its number.
  std::priority_queue<Node, std::vector<Node>, std::greater<Node>> nodes;
  std::vector<uint8> leaves;
  for (int32 byte = 0; byte < 256; ++byte) {
    if (counts[byte] == 0) continue;
    nodes.emplace(counts[byte], static_cast<int32>(leaves.size()));
    leaves.push_back(static_cast<uint8>(byte));
  }

  const int32 leafCount = static_cast<int32>(leaves.size());
  const int32 root = 2 * leafCount - 2;
  Tree tree(root);
  const auto takeRarest = [&](Child& childA) {
    const auto [count, node] = nodes.top();
    nodes.pop();
    childA.isLeaf = node < leafCount;
    childA.value =
        childA.isLeaf ? leaves[node] : static_cast<uint8>(root - node);
    return count;
  };
  for (int32 node = leafCount; node <= root; ++node) {
    Child* const children = &tree[2 * (root - node)];
    const int32 count = takeRarest(children[0]);
    nodes.emplace(count + takeRarest(children[1]), node);
  }
  return tree;
}

// At most 46 bits, since each two of them make a byte rarer by as much as the
// Fibonacci numbers grow.
struct Code {
  uint64 bits = 0;  // The first one is the lowest.
  int32 length = 0;
};

std::array<Code, 256> codesOf(const Tree& treeA) {
  std::array<Code, 256> codes;
  std::array<Code, 256> innerCodes;
  for (size_t i = 0; i < treeA.size(); ++i) {
    Code code = innerCodes[i / 2];
    code.bits |= uint64{i % 2} << code.length++;
    (treeA[i].isLeaf ? codes : innerCodes)[treeA[i].value] = code;
  }
  return codes;
}

class BitWriter {
 public:
  explicit BitWriter(ebs_ByteArr& outA) : outE(outA) {}

  void put(const Code& codeA) {
    pendingE |= codeA.bits << pendingCountE;
    pendingCountE += codeA.length;
    for (; pendingCountE >= 8; pendingCountE -= 8) putByte();
  }
  // Fills the last byte up.
  void align() {
    if (pendingCountE > 0) putByte();
    pendingCountE = 0;
  }

 private:
  void putByte() {
    outE.append(static_cast<uint8>(pendingE));
    pendingE >>= 8;
  }

  ebs_ByteArr& outE;
  uint64 pendingE = 0;
  int32 pendingCountE = 0;
};

[[noreturn]] void raiseDecodingError(const char* reasonA) {
  throw ert_Error(
      "void vpi_huffmanDecode( const ebs_ByteArr& inA, ebs_ByteArr& outA ):\n"
      "%s",
      reasonA);
}

class BitReader {
 public:
  BitReader(const ebs_ByteArr& inA, int32 positionA)
      : inE(inA), positionE(int64{8} * positionA) {}

  int64 remaining() const { return int64{8} * inE.size() - positionE; }
  bool get() {
    if (remaining() <= 0) raiseDecodingError("parse error");
    const uint8 byte = inE[static_cast<int32>(positionE / 8)];
    return (byte >> (positionE++ % 8)) & 1;
  }
  // Skips the rest of the byte and tells where the next one is.
  int32 align() {
    positionE = (positionE + 7) / 8 * 8;
    return static_cast<int32>(positionE / 8);
  }

 private:
  const ebs_ByteArr& inE;
  int64 positionE;
};

Tree readTree(const ebs_ByteArr& inA, int32 innerCountA, BitReader& bitsA) {
  Tree tree(2 * innerCountA);
  for (size_t i = 0; i < tree.size(); ++i) {
    tree[i] = {inA[5 + static_cast<int32>(i)], bitsA.get()};
    if (!tree[i].isLeaf && tree[i].value >= innerCountA) {
      raiseDecodingError("parse error");
    }
  }
  bitsA.align();
  return tree;
}

uint8 readByte(const Tree& treeA, BitReader& bitsA) {
  Child child;
  do {
    child = treeA[2 * child.value + bitsA.get()];
  } while (!child.isLeaf);
  return child.value;
}

}  // namespace

void vpi_huffmanEncode(const ebs_ByteArr& inA, ebs_ByteArr& outA) {
  outA.size(0, false);
  vpi_appendBytes(static_cast<uint32>(inA.size()), outA);
  if (inA.size() == 0) return;
  const Tree tree = makeTree(inA);
  outA.append(static_cast<uint8>(tree.size() / 2));
  if (tree.empty()) {
    if (inA.size() > static_cast<int32>(kMaxCopies)) {
      throw ert_Error(
          "void vpi_huffmanEncode( const ebs_ByteArr& inA, ebs_ByteArr& outA "
          "):\n%i times the same byte",
          inA.size());
    }
    outA.append(inA[0]);
    return;
  }
  for (const Child& child : tree) outA.append(child.value);
  BitWriter bits(outA);
  for (const Child& child : tree) bits.put({child.isLeaf, 1});
  bits.align();
  const std::array<Code, 256> codes = codesOf(tree);
  for (const uint8 byte : inA) bits.put(codes[byte]);
  bits.align();
  vpi_appendBytes(vpi_byteSum(inA), outA);
}

void vpi_huffmanDecode(const ebs_ByteArr& inA, ebs_ByteArr& outA) {
  if (inA.size() < 6) raiseDecodingError("invalid header");
  const uint32 size = vpi_getBytes(inA.data);
  const int32 innerCount = inA[4];
  if (size == 0 || innerCount == 0) {
    if (size > kMaxCopies) raiseDecodingError("invalid header");
    outA.size(static_cast<int32>(size), false);
    outA.fill(inA[5]);
    return;
  }
  if (inA.size() < 2 * innerCount + 5) raiseDecodingError("invalid header");
  BitReader bits(inA, 2 * innerCount + 5);
  const Tree tree = readTree(inA, innerCount, bits);
  // Each byte takes a bit, at least.
  if (size > bits.remaining()) raiseDecodingError("parse error");
  outA.size(static_cast<int32>(size), false);
  for (uint8& byte : outA) byte = readByte(tree, bits);
  const int32 end = bits.align();
  if (inA.size() - end < 4 ||
      vpi_getBytes(inA.data + end) != vpi_byteSum(outA)) {
    raiseDecodingError("checksum error");
  }
}

FACE_NAMESPACE_END
