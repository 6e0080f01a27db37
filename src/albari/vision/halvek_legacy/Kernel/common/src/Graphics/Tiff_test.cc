/*
 * Checks the TIFF reader and writer against files laid out byte by byte. File builds a small
 * picture from a content block and a list of directory entries, and a test changes one or two of
 * these before read() sends the bytes through a stream into an egr_Bitmap. What comes back is
 * compared as pixels, or the error is searched for a telling piece of text. The writing tests
 * compare the bytes themselves and then read them again, so that a mistake shared by both
 * directions would still show.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Tiff.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using namespace std::string_literals;

using testing::ElementsAre;
using testing::HasSubstr;

struct Entry {
  int32 tag;
  int32 type;
  uint32 count;
  uint32 value;
};

// A file whose data stands between the header and the directory, from offset 8
// on.
struct File {
  // Lays out the header, the content, the directory and the offset of the next directory, in this
  // order. As the header has 8 bytes, the directory starts at 8 plus the size of the content: at
  // 14 for six pixels.
  std::string data() const {
    std::string file = bigEndian ? "MM" : "II";
    const auto put = [&](uint32 valueA, int32 sizeA) {
      for (int32 i = 0; i < sizeA; ++i) {
        // Big-endian files get the highest byte first: 42 in two bytes becomes 00 2A, and 2A 00 in
        // the other order.
        file +=
            static_cast<char>(valueA >> 8 * (bigEndian ? sizeA - 1 - i : i));
      }
    };
    put(42, 2);
    put(8 + static_cast<uint32>(content.size()), 4);
    file += content;
    put(static_cast<uint32>(entries.size()), 2);
    for (const Entry& entry : entries) {
      put(entry.tag, 2);
      put(entry.type, 2);
      put(entry.count, 4);
      // A single SHORT fills the first two of the four value bytes in either byte order, with
      // zeros behind it. Written as four bytes, a big-endian 3 would end up in the last two and be
      // read as 0. With several SHORTs the field holds an offset, which needs all four.
      const int32 size = entry.type == 3 && entry.count == 1 ? 2 : 4;
      put(entry.value, size);
      file.append(4 - size, '\0');
    }
    put(nextDirectory, 4);
    return file;
  }

  // Replaces the first entry with the same tag, or else appends, so a test can alter a valid file
  // without making a second entry. Entries are not sorted by tag.
  File& set(const Entry& entryA) {
    for (Entry& entry : entries) {
      if (entry.tag == entryA.tag) {
        entry = entryA;
        return *this;
      }
    }
    entries.push_back(entryA);
    return *this;
  }

  std::string content;
  std::vector<Entry> entries;
  bool bigEndian = false;
  uint32 nextDirectory = 0;
};

// Of six bytes, 3 x 2 pixels.
File grayFile() {
  // The single strip starts at 8, right behind the header. There is no entry for the rows per
  // strip (278), so the strip has to hold both rows.
  return {"\1\2\3\4\5\6",
          {{256, 3, 1, 3},
           {257, 3, 1, 2},
           {258, 3, 1, 8},
           {262, 3, 1, 1},
           {273, 4, 1, 8}}};
}

egr_Bitmap read(const File& fileA) {
  return readFrom<egr_Bitmap>(fileA.data(), esm_IO_TIFF);
}

const Pixels kGray = {1, 2, 3, 4, 5, 6};

TEST(TiffTest, WritesAndReadsGray) {
  const egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 3, kGray);
  const std::string data = written(bitmap, esm_IO_TIFF);
  // The directory comes first here: 8 + 2 + 9 * 12 + 4 = 122, which is the strip offset 0x7A. Six
  // pixels later the file ends at 128, the 0x80 in the last entry. The suffix s keeps the zeros,
  // at which a plain C string would end.
  EXPECT_EQ(data,
            "II\x2A\0\x08\0\0\0\x09\0"
            "\0\1\4\0\1\0\0\0\3\0\0\0"
            "\1\1\4\0\1\0\0\0\2\0\0\0"
            "\2\1\3\0\1\0\0\0\x08\0\0\0"
            "\3\1\3\0\1\0\0\0\1\0\0\0"
            "\6\1\3\0\1\0\0\0\1\0\0\0"
            "\x11\1\4\0\1\0\0\0\x7A\0\0\0"
            "\x16\1\4\0\1\0\0\0\2\0\0\0"
            "\x17\1\4\0\1\0\0\0\6\0\0\0"
            "\x7E\x92\4\0\1\0\0\0\x80\0\0\0"
            "\0\0\0\0\1\2\3\4\5\6"s);
  EXPECT_EQ(readFrom<egr_Bitmap>(data, esm_IO_TIFF), bitmap);
}

TEST(TiffTest, WritesAndReadsColor) {
  const egr_Bitmap bitmap =
      makeBitmap(egr_LONG_RGB, 2, {0x010203, 0x040506, 0x070809, 0x0A0B0C});
  const std::string data = written(bitmap, esm_IO_TIFF);
  ASSERT_EQ(data.size(), 152u);
  // The strip starts at 134 with 12 bytes in the order red, green, blue. The three SHORTs behind
  // it are the bits per sample, which no longer fit into their entry.
  EXPECT_EQ(data.substr(134),
            "\1\2\3\4\5\6\7\x08\x09\x0A\x0B\x0C\x08\0\x08\0\x08\0"s);
  EXPECT_EQ(readFrom<egr_Bitmap>(data, esm_IO_TIFF), bitmap);
}

TEST(TiffTest, LeavesWhatFollowsInTheStream) {
  const std::string data =
      written(makeBitmap(egr_BYTE_GRAY, 3, kGray), esm_IO_TIFF) + "next";
  esm_InMemStream in(data.data(), data.size(), esm_IO_TIFF);
  egr_Bitmap bitmap;
  bitmap.read(in);
  EXPECT_EQ(in.remaining(), 4);
}

TEST(TiffTest, ReadsBothByteOrders) {
  File file = grayFile();
  EXPECT_EQ(pixelsOf(read(file)), kGray);
  file.bigEndian = true;
  EXPECT_EQ(pixelsOf(read(file)), kGray);
  // The largest count possible still means one strip for both rows. Adding to it in 32 bits would
  // wrap around.
  file.set({278, 4, 1, 0xFFFFFFFF});  // Rows per strip.
  EXPECT_EQ(pixelsOf(read(file)), kGray);
}

TEST(TiffTest, ReadsStrips) {
  File file = grayFile();
  // A row each, the second one first, and their offsets behind them.
  file.content = std::string("\4\5\6\1\2\3\x0B\0\0\0\x08\0\0\0", 14);
  // The two offsets stand at 14, behind six pixels: 11 for the first row and 8 for the second.
  file.set({273, 4, 2, 14}).set({278, 3, 1, 1});
  EXPECT_EQ(pixelsOf(read(file)), kGray);
}

TEST(TiffTest, ReadsPalettes) {
  for (const bool bigEndian : {false, true}) {
    File file = grayFile();
    file.bigEndian = bigEndian;
    for (int32 channel = 1; channel <= 3; ++channel) {
      for (int32 i = 0; i < 256; ++i) {
        // Both bytes of a 16-bit entry are equal, so the map is the same in either byte order. All
        // reds come first, then the greens and the blues; color 4 gets 4, 8 and 12, or 0x04080C.
        file.content.append(2, static_cast<char>(i * channel));
      }
    }
    file.set({262, 3, 1, 3}).set({320, 3, 768, 14});
    EXPECT_THAT(pixelsOf(read(file)),
                ElementsAre(0x010203, 0x020406, 0x030609, 0x04080C, 0x050A0F,
                            0x060C12));
  }
}

// The size is that of the bitmap, whatever comes later.
TEST(TiffTest, TakesTheFirstOfTwoWidths) {
  File file = grayFile();
  // Appended directly, because set() would replace the first width.
  file.entries.push_back({256, 3, 1, 60});
  EXPECT_EQ(pixelsOf(read(file)), kGray);
}

struct BadCase {
  Entry entry;
  const char* error;
};

TEST(TiffTest, RefusesWhatItCannotRead) {
  // Each case changes one entry of a valid file. For the color depth, three SHORTs at offset 8 are
  // the pixels themselves, and 1 and 2 make 0x0201 = 513. The content ends at 14, so a strip of
  // six bytes from 9 on would reach 15, while one at 7 would begin inside the header.
  for (const BadCase& c : {
           BadCase{{256, 4, 1, 0x80000000}, "no room"},
           {{256, 4, 1, 100}, "not enough"},
           {{257, 13, 1, 2}, "unhandled data type (13)"},
           {{258, 3, 1, 16}, "different color depth, 16 != 8"},
           {{258, 3, 2, 8}, "bits per sample entries (2)"},
           {{258, 3, 3, 8}, "component: 0 has color depth: 513"},
           {{259, 3, 1, 5}, "compression type 5"},
           {{262, 3, 1, 0}, "interpretation type (0)"},
           {{262, 3, 1, 3}, "entry 320 is missing"},
           {{273, 3, 1, 8}, "type was 3"},
           {{273, 4, 0, 8}, "row 0 of 2 is in no strip"},
           {{273, 4, 1, 14}, "offset points to unresolvable position"},
           {{273, 4, 1, 1000}, "offset points to unresolvable position"},
           {{273, 4, 1, 7}, "offset points to unresolvable position"},
           {{273, 4, 1, 9}, "end of data region is not resolvable"},
           {{278, 3, 1, 1}, "row 1 of 2 is in no strip"},
           {{278, 3, 1, 0}, "row 0 of 2 is in no strip"},
           {{320, 3, 768, 8}, "colormap without correct photometric"},
       }) {
    File file = grayFile();
    file.set(c.entry);
    EXPECT_THAT(errorOf([&] { read(file); }), HasSubstr(c.error));
  }

  File file = grayFile();
  // Anything but 0 announces another directory.
  file.nextDirectory = 5;
  EXPECT_THAT(errorOf([&] { read(file); }),
              HasSubstr("more than one image file directory (5)"));
  file = grayFile();
  file.set({262, 3, 1, 2}).set({284, 3, 1, 2});
  EXPECT_THAT(errorOf([&] { read(file); }), HasSubstr("separate color planes"));
}

TEST(TiffTest, DoesNotCompress) {
  esm_OutMemStream out(esm_IO_TIFF);
  const egr_Bitmap bitmap;
  // The search minds upper and lower case, and each of the two ways in has its own wording.
  EXPECT_THAT(errorOf([&] { bitmap.writeTiff(out, true); }), HasSubstr("LZW"));
  EXPECT_THAT(errorOf([&] { egr_Tiff::write(out, bitmap, true); }),
              HasSubstr("lzw"));
}

}  // namespace

FACE_NAMESPACE_END
