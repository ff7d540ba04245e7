// The names by which generated code knows the decoder's routines.
#include "oer/decode/decoder.hpp"

using namespace vyr::oer;

namespace {

// Forwards each linked routine to the reader that does the work, and swaps in faster readers where
// a type allows it. The routines share one signature, so a type can hold any of them in its read
// member; they turn the pointers into references, and neither decoder nor type may be null.
// chooseFastReader compares that member with the routines by address, so it has to run while the
// type still holds the routine it was linked with.
std::uint8_t* at(void* place) { return static_cast<std::uint8_t*>(place); }

} // namespace

void _vyr_do_int(Decoder* decoder, const Type* type, void* place) { readInteger(*decoder, *type, at(place)); }
void _vyr_do_huge_int(Decoder* decoder, const Type* type, void* place) { readHugeInteger(*decoder, *type, at(place)); }
void _vyr_do_enum(Decoder* decoder, const Type* type, void* place) { readEnumerated(*decoder, *type, at(place)); }
void _vyr_do_bool(Decoder* decoder, const Type* type, void* place) { readBoolean(*decoder, *type, at(place)); }
void _vyr_do_null(Decoder* decoder, const Type* type, void* place) { readNull(*decoder, *type, at(place)); }
// The three REAL routines accept the same text and differ in the form they store.
void _vyr_do_real(Decoder* decoder, const Type* type, void* place) { readBinaryReal(*decoder, *type, at(place)); }
void _vyr_do_char_real(Decoder* decoder, const Type* type, void* place) { readDecimalReal(*decoder, *type, at(place)); }
void _vyr_do_mixed_real(Decoder* decoder, const Type* type, void* place) { readMixedReal(*decoder, *type, at(place)); }
// Both BIT STRING routines share a reader, which has to learn the form from the type; only the
// unbounded one has a row in the table below.
void _vyr_do_pad_bit(Decoder* decoder, const Type* type, void* place) { readBitString(*decoder, *type, at(place)); }
void _vyr_do_unbnd_bit(Decoder* decoder, const Type* type, void* place) { readBitString(*decoder, *type, at(place)); }
void _vyr_do_unbnd_octet(Decoder* decoder, const Type* type, void* place) { readOctetString(*decoder, *type, at(place)); }
// The padded, unbounded and terminated forms share readCharacters, which tells them apart by the
// type.
void _vyr_do_pad_char(Decoder* decoder, const Type* type, void* place) { readCharacters(*decoder, *type, at(place)); }
void _vyr_do_unbnd_char(Decoder* decoder, const Type* type, void* place) { readCharacters(*decoder, *type, at(place)); }
void _vyr_do_nlltrm_char(Decoder* decoder, const Type* type, void* place) { readCharacters(*decoder, *type, at(place)); }
void _vyr_do_4byte_char(Decoder* decoder, const Type* type, void* place) { readWideCharacters(*decoder, *type, at(place)); }
void _vyr_do_utc_time(Decoder* decoder, const Type* type, void* place) { readClockTime(*decoder, *type, at(place)); }
// Arrays, unbounded arrays and linked lists of arcs share readArcs; the place for each arc comes
// from the type's form.
void _vyr_do_array_objid(Decoder* decoder, const Type* type, void* place) { readArcs(*decoder, *type, at(place)); }
void _vyr_do_unbnd_objid(Decoder* decoder, const Type* type, void* place) { readArcs(*decoder, *type, at(place)); }
void _vyr_do_link_objid(Decoder* decoder, const Type* type, void* place) { readArcs(*decoder, *type, at(place)); }
// Keeps the contents octets as they came, with no split into arcs.
void _vyr_do_encoded_objid(Decoder* decoder, const Type* type, void* place) { readEncodedOid(*decoder, *type, at(place)); }
void _vyr_do_seq(Decoder* decoder, const Type* type, void* place) { readSequence(*decoder, *type, at(place)); }
void _vyr_do_choice(Decoder* decoder, const Type* type, void* place) { readChoice(*decoder, *type, at(place)); }
// The slow path serves all three list forms; fastListReader has rows for the same three.
void _vyr_do_array_seqof(Decoder* decoder, const Type* type, void* place) { readList(*decoder, *type, at(place)); }
void _vyr_do_unbnd_seqof(Decoder* decoder, const Type* type, void* place) { readList(*decoder, *type, at(place)); }
void _vyr_do_link_seqof(Decoder* decoder, const Type* type, void* place) { readList(*decoder, *type, at(place)); }
void _vyr_do_opentype(Decoder* decoder, const Type* type, void* place) { readOpenType(*decoder, *type, at(place)); }
void _vyr_do_containing(Decoder* decoder, const Type* type, void* place) { readContaining(*decoder, *type, at(place)); }
// Lets a type be linked although it cannot be decoded: the error is raised only when a value of it
// is reached.
void _vyr_do_not_supported(Decoder* decoder, const Type* type, void* place) { readNotSupported(*decoder, *type, at(place)); }

void vyr::oer::chooseFastReader(Type& type)
{
    static constexpr struct
    {
        // A row applies only while type.read still holds this routine. No routine stands in two
        // rows, so the first match decides.
        ReadRoutine* linked;
        // Looks at the type once, ahead of decoding, and returns null if the type does not
        // qualify.
        ReadRoutine* (*fastPathFor)(const Type&);
    } choices[] = {{_vyr_do_int, fastIntegerReader},
                   {_vyr_do_unbnd_bit, fastBitStringReader},
                   {_vyr_do_unbnd_octet, fastOctetsReader},
                   {_vyr_do_unbnd_char, fastCharactersReader},
                   {_vyr_do_nlltrm_char, fastCharactersReader},
                   {_vyr_do_seq, fastSequenceReader},
                   {_vyr_do_array_seqof, fastListReader},
                   {_vyr_do_unbnd_seqof, fastListReader},
                   {_vyr_do_link_seqof, fastListReader}};
    for (const auto& [linked, fastPathFor] : choices) {
        if (type.read != linked) continue;
        // Without a fast reader the linked routine stays, and it can read the type by itself.
        // Types whose routine has no row, such as padded strings, are left alone too.
        if (ReadRoutine* const fast = fastPathFor(type)) type.read = fast;
        return;
    }
}
