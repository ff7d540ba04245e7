// The names by which generated code knows the encoder's routines.
#include "oer/encode/encoder.hpp"

using namespace vyr::oer;

namespace {

// Turns the untyped pointer of the routines below into the octet pointer that the write functions
// add offsets to.
const std::uint8_t* at(const void* value) { return static_cast<const std::uint8_t*>(value); }

} // namespace

// The routines share one signature, so that the planner can pick them from a table indexed by kind
// and store them as Type::writeValue. They dereference encoder and type at once, so neither may be
// null.
void _vyr_eo_int(Encoder* encoder, const Type* type, const void* value) { writeInteger(*encoder, *type, at(value)); }
void _vyr_eo_huge_int(Encoder* encoder, const Type* type, const void* value) { writeHugeInteger(*encoder, *type, at(value)); }
void _vyr_eo_enum(Encoder* encoder, const Type* type, const void* value) { writeEnumerated(*encoder, *type, at(value)); }
void _vyr_eo_bool(Encoder* encoder, const Type* type, const void* value) { writeBoolean(*encoder, *type, at(value)); }
void _vyr_eo_null(Encoder* encoder, const Type* type, const void* value) { writeNull(*encoder, *type, at(value)); }
// Binary, decimal and mixed reals meet in writeReal, which tells them apart by the selector that
// it finds for the value.
void _vyr_eo_real(Encoder* encoder, const Type* type, const void* value) { writeReal(*encoder, *type, at(value)); }
void _vyr_eo_char_real(Encoder* encoder, const Type* type, const void* value) { writeReal(*encoder, *type, at(value)); }
void _vyr_eo_mixed_real(Encoder* encoder, const Type* type, const void* value) { writeReal(*encoder, *type, at(value)); }
void _vyr_eo_pad_bit(Encoder* encoder, const Type* type, const void* value) { writeFixedBits(*encoder, *type, at(value)); }
void _vyr_eo_unbnd_bit(Encoder* encoder, const Type* type, const void* value) { writeBitString(*encoder, *type, at(value)); }
void _vyr_eo_unbnd_octet(Encoder* encoder, const Type* type, const void* value)
{
    writeOctetString(*encoder, *type, at(value));
}
// The next three kinds differ in how the characters are held. writeCharacters finds that out from
// type.form, for instance whether a NUL has to be looked for.
void _vyr_eo_pad_char(Encoder* encoder, const Type* type, const void* value) { writeCharacters(*encoder, *type, at(value)); }
void _vyr_eo_unbnd_char(Encoder* encoder, const Type* type, const void* value) { writeCharacters(*encoder, *type, at(value)); }
void _vyr_eo_nlltrm_char(Encoder* encoder, const Type* type, const void* value) { writeCharacters(*encoder, *type, at(value)); }
// Serves characters of 2 and 4 octets; the width comes from the type, as does the choice between
// UTF-8 and characters of fixed width.
void _vyr_eo_4byte_char(Encoder* encoder, const Type* type, const void* value)
{
    writeWideCharacters(*encoder, *type, at(value));
}
// Takes a time held as a struct; the entry's kind decides between UTCTime and GeneralizedTime.
void _vyr_eo_utc_time(Encoder* encoder, const Type* type, const void* value) { writeClockTime(*encoder, *type, at(value)); }
// Arcs in an array and arcs in a linked list go through the same function.
void _vyr_eo_unbnd_objid(Encoder* encoder, const Type* type, const void* value) { writeArcs(*encoder, *type, at(value)); }
void _vyr_eo_link_objid(Encoder* encoder, const Type* type, const void* value) { writeArcs(*encoder, *type, at(value)); }
void _vyr_eo_encoded_objid(Encoder* encoder, const Type* type, const void* value)
{
    writeEncodedOid(*encoder, *type, at(value));
}
void _vyr_eo_seq(Encoder* encoder, const Type* type, const void* value) { writeSequence(*encoder, *type, at(value)); }
void _vyr_eo_choice(Encoder* encoder, const Type* type, const void* value) { writeChoice(*encoder, *type, at(value)); }
// An array, an unbounded list and a linked list have the same encoding, so one function writes all
// three.
void _vyr_eo_array_seqof(Encoder* encoder, const Type* type, const void* value) { writeList(*encoder, *type, at(value)); }
void _vyr_eo_unbnd_seqof(Encoder* encoder, const Type* type, const void* value) { writeList(*encoder, *type, at(value)); }
void _vyr_eo_link_seqof(Encoder* encoder, const Type* type, const void* value) { writeList(*encoder, *type, at(value)); }
void _vyr_eo_opentype(Encoder* encoder, const Type* type, const void* value) { writeOpenType(*encoder, *type, at(value)); }
void _vyr_eo_containing(Encoder* encoder, const Type* type, const void* value) { writeContaining(*encoder, *type, at(value)); }
// Handed to the kind table as the routine for kinds without support. It writes nothing and raises
// an error that carries the kind.
void _vyr_eo_not_supported(Encoder* encoder, const Type* type, const void* value)
{
    writeNotSupported(*encoder, *type, at(value));
}
