#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_ELEMENT_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_ELEMENT_H_

#include <array>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/InStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OutStream.h"

FACE_NAMESPACE_BEGIN

// What the elements of features have in common, by which these tell faces from
// other windows. An element lays a grid of equal cells over a part of the
// window and adds up their pixels.

// A window of an image, seen through the sums of all pixels, and of their
// squares, above and to the left of each place. Images of several channels have
// the sums of all channels side by side. Sums wrap around, which differences do
// not notice.
struct vbs_Window {
  vbs_Window channel(uint32 channelA) const {
    return {sums + channelA, sqSums + channelA, xStep, yStep};
  }
  // Of one rectangle.
  uint32 sum(int32 xA, int32 yA, int32 widthA, int32 heightA) const {
    return sum(sums, xA, yA, widthA, heightA);
  }
  uint32 sqSum(int32 xA, int32 yA, int32 widthA, int32 heightA) const {
    return sum(sqSums, xA, yA, widthA, heightA);
  }
  const uint32* at(int32 xA, int32 yA) const {
    return sums + xA * xStep + yA * yStep;
  }

  const uint32* sums;    // At the upper left corner of the window, as are
  const uint32* sqSums;  // these.
  int64 xStep;           // From one place to the next.
  int64 yStep;

 private:
  uint32 sum(const uint32* sumsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const {
    const uint32* const top = sumsA + xA * xStep + yA * yStep;
    const uint32* const bottom = top + heightA * yStep;
    const int64 right = widthA * xStep;
    return bottom[right] - bottom[0] - top[right] + top[0];
  }
};

// How a feature can be changed to find what is turned or mirrored.
enum vbs_Turn { vbs_TURN_RIGHT, vbs_TURN_LEFT, vbs_MIRROR_X, vbs_MIRROR_Y };

// The cells of an element: the corner in the window, and the size of one cell.
struct vbs_Grid {
  // Whether there are such elements.
  bool isKnown() const { return true; }
  bool fits(int32 columnsA, int32 rowsA, int32 widthA, int32 heightA) const {
    return x + columnsA * w <= widthA && y + rowsA * h <= heightA;
  }
  // In a window that had this size before it was turned.
  void turn(vbs_Turn turnA, int32 columnsA, int32 rowsA, int32 widthA,
            int32 heightA);
  // The variance of the pixels, times the square of their number. 0 unless the
  // variance is above the minimum.
  float variance(const vbs_Window& windowA, int32 columnsA, int32 rowsA,
                 float minVarianceA) const;

  uint8 x = 0;
  uint8 y = 0;
  uint8 w = 0;
  uint8 h = 0;
};

// Where a cell of a grid is after the turn.
struct vbs_Cell {
  vbs_Cell turned(vbs_Turn turnA, int32 columnsA, int32 rowsA) const;

  int32 column;
  int32 row;
};

// Text "(1,2,3)".
template <typename Type, size_t kSize>
struct vbs_Table : std::array<Type, kSize> {
  esm_OutStream& write(esm_OutStream& outA) const {
    const char* separator = "(";
    for (const Type element : *this) {
      if (outA.isText()) outA << separator;
      outA << element;
      separator = ",";
    }
    return outA.isText() ? outA << ")" : outA;
  }
  esm_InStream& read(esm_InStream& inA) {
    const char* separator = "(";
    for (Type& element : *this) {
      if (inA.isText()) inA.expect(separator);
      inA >> element;
      separator = ",";
    }
    if (inA.isText()) inA.expect(")");
    return inA;
  }
};

// What an element adds to the activity, by bins of what it found.
struct vbs_Activation {
  // In units of 1 / 65536.
  int32 operator[](int32 binA) const {
    if (shift >= 32) return 0;
    return static_cast<int32>(static_cast<uint32>(table[binA]) << shift);
  }
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("act arr = ", selfA.table, "\n");
    visitA("act shift = ", selfA.shift, "\n");
  }

  vbs_Table<int8, 16> table = {};
  uint8 shift = 0;
};

// The same where bins are not equally wide.
struct vbs_Curve {
  float operator()(float valueA) const;
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("arg weight = ", selfA.weight);
    visitA("arg offset = ", selfA.offset, "\n");
    visitA("thr arr = ", selfA.thresholds, "\n");
    vbs_Activation::forFields(selfA.activation, visitA);
  }

  float weight = 0;
  float offset = 0;
  vbs_Table<uint8, 15> thresholds = {};  // Ascending.
  vbs_Activation activation;
};

// Visitors of an element's fields, in the order in which files hold them. Text
// has a label before each, and something behind it.
struct vbs_ElementWriter {
  template <typename T>
  void operator()(const char* labelA, const T& fieldA,
                  const char* endA = " ") const {
    if (out.isText()) {
      out << labelA << fieldA << endA;
    } else {
      out << fieldA;
    }
  }

  esm_OutStream& out;
};

struct vbs_ElementReader {
  template <typename T>
  void operator()(const char* labelA, T& fieldA, const char* = "") const {
    expectLabel(labelA);
    in >> fieldA;
  }
  void expectLabel(const char* labelA) const;

  esm_InStream& in;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_ELEMENT_H_
