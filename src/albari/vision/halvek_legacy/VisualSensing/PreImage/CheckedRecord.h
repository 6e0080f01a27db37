#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_CHECKEDRECORD_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_CHECKEDRECORD_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"

FACE_NAMESPACE_BEGIN

// A block of bytes with its size before it and the sum of all bytes behind.
void vpi_writeBlock(esm_OutStream& outA, const esm_OutMemStream& blockA);
// Raises in the name of a class that reads it if the sum is wrong.
ebs_ByteArr vpi_readBlock(esm_InStream& inA, const ebs_ClassId& cidA);

// A pre-image that callers keep and bring back: a record whose fields are such
// a block in binary form, since the first version or a later one.
//
//   class vpi_JpvPreImage
//       : public vpi_TmplCheckedRecord<vpi_JpvPreImage, eim_PreImage> {
//     ...
//     static constexpr int32 kCheckedSince = 100;
//     void check() const;  // Raises if the fields make no sense.
//
// What cannot be read leaves the old fields.
template <typename Self, typename Base>
class vpi_TmplCheckedRecord : public ebs_TmplRecord<Self, Base> {
  using Record = ebs_TmplRecord<Self, Base>;

 public:
  using Record::operator=;
  eim_PreImage& operator=(const eim_PreImage& preImageA) override {
    this->copy(preImageA);
    return *this;
  }
  esm_OutStream& write(esm_OutStream& outA) const override {
    if (outA.isText()) return Record::write(outA);
    Base::write(outA);
    ebs_writeVersion(outA, Self::staticClassId(), Self::kRecord);
    esm_OutMemStream block(esm_IO_BINARY);
    Self::forFields(static_cast<const Self&>(*this), ebs_FieldWriter{block});
    vpi_writeBlock(outA, block);
    return outA;
  }

  esm_InStream& read(esm_InStream& inA) override {
    Base::read(inA);
    const int32 version =
        ebs_version(inA, Self::staticClassId(), Self::kRecord);
    Self fields;
    if (inA.isText() || version < Self::kCheckedSince) {
      Self::forFields(fields, ebs_FieldReader{inA, version});
    } else {
      const ebs_ByteArr block = vpi_readBlock(inA, Self::staticClassId());
      esm_InMemStream in(block.data, block.size(), esm_IO_BINARY);
      Self::forFields(fields, ebs_FieldReader{in, version});
    }
    fields.check();
    static_cast<Self&>(*this) = fields;
    return inA;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_CHECKEDRECORD_H_
