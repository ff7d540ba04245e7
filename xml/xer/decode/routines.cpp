// The names by which generated code knows the decoder's routines.
#include "core/primitives/integers.hpp"
#include "xml/xer/decode/decoder.hpp"

using namespace vyr;
using namespace vyr::xer::decode;

namespace {

// Forwards calls made with an untyped place to the typed readers of the decoder. Where several
// entry names lead to one reader, as for character strings, object identifiers and lists, the name
// has no influence on the result: the reader can tell the layouts apart only by the type it is
// given. The wrappers dereference decoder and type without a test, so both must point to objects,
// while place is merely cast. The last routine stands apart: it needs no decoder or type, and
// works on an integer's octets where they lie.
std::uint8_t* at(void* place) { return static_cast<std::uint8_t*>(place); }

} // namespace

void _vyr_dx_null(Decoder* decoder, const Type* type, void* place) { readNull(*decoder, *type, at(place)); }
void _vyr_dx_bool(Decoder* decoder, const Type* type, void* place) { readBoolean(*decoder, *type, at(place)); }
void _vyr_dx_int(Decoder* decoder, const Type* type, void* place) { readInteger(*decoder, *type, at(place)); }
void _vyr_dx_huge_int(Decoder* decoder, const Type* type, void* place) { readHugeInteger(*decoder, *type, at(place)); }
void _vyr_dx_enum(Decoder* decoder, const Type* type, void* place) { readEnumerated(*decoder, *type, at(place)); }
// The three REAL entries differ in what they leave at the place: a binary number here, a text for
// the next one, and for the third either the zeroed number or a selector with a pointer to text.
void _vyr_dx_real(Decoder* decoder, const Type* type, void* place) { readBinaryReal(*decoder, *type, at(place)); }
void _vyr_dx_char_real(Decoder* decoder, const Type* type, void* place) { readDecimalReal(*decoder, *type, at(place)); }
void _vyr_dx_mixed_real(Decoder* decoder, const Type* type, void* place) { readMixedReal(*decoder, *type, at(place)); }
void _vyr_dx_unbnd_bit(Decoder* decoder, const Type* type, void* place) { readBitsOrOctets(*decoder, *type, at(place)); }
void _vyr_dx_pad_char(Decoder* decoder, const Type* type, void* place) { readCharacters(*decoder, *type, at(place)); }
void _vyr_dx_nlltrm_char(Decoder* decoder, const Type* type, void* place) { readCharacters(*decoder, *type, at(place)); }
void _vyr_dx_unbnd_char(Decoder* decoder, const Type* type, void* place) { readCharacters(*decoder, *type, at(place)); }
void _vyr_dx_4byte_char(Decoder* decoder, const Type* type, void* place) { readCharacters(*decoder, *type, at(place)); }
void _vyr_dx_utc_time(Decoder* decoder, const Type* type, void* place) { readClockTime(*decoder, *type, at(place)); }
void _vyr_dx_array_objid(Decoder* decoder, const Type* type, void* place) { readArcs(*decoder, *type, at(place)); }
void _vyr_dx_link_objid(Decoder* decoder, const Type* type, void* place) { readArcs(*decoder, *type, at(place)); }
void _vyr_dx_unbnd_objid(Decoder* decoder, const Type* type, void* place) { readArcs(*decoder, *type, at(place)); }
void _vyr_dx_encoded_objid(Decoder* decoder, const Type* type, void* place) { readEncodedOid(*decoder, *type, at(place)); }
void _vyr_dx_seq(Decoder* decoder, const Type* type, void* place) { readSequence(*decoder, *type, at(place)); }
void _vyr_dx_choice(Decoder* decoder, const Type* type, void* place) { readChoice(*decoder, *type, at(place)); }
void _vyr_dx_unbnd_seqof(Decoder* decoder, const Type* type, void* place) { readList(*decoder, *type, at(place)); }
void _vyr_dx_link_seqof(Decoder* decoder, const Type* type, void* place) { readList(*decoder, *type, at(place)); }
void _vyr_dx_dlink_seqof(Decoder* decoder, const Type* type, void* place) { readList(*decoder, *type, at(place)); }
void _vyr_dx_opentype(Decoder* decoder, const Type* type, void* place) { readOpenType(*decoder, *type, at(place)); }
void _vyr_dx_containing(Decoder* decoder, const Type* type, void* place) { readContaining(*decoder, *type, at(place)); }
// Ends in the error notImplementedYet whatever the input holds, and stores nothing.
void _vyr_dx_not_supported(Decoder* decoder, const Type* type, void* place) { readNotSupported(*decoder, *type, at(place)); }

void _vyr_dx_array_to_int(VyrGlobal* world, void* octets, std::uint32_t width)
{
    // world is tested before its errorRoutine is read, so a null world is allowed and makes the
    // call do nothing.
    const bool canFail = world && world->errorRoutine;
    // A width of 3 is converted only if an error routine is set; without one the octets stay as
    // they are. Other widths do not depend on the routine.
    if (world && octets && (width != 3 || canFail)) toMachineOrder(*world, octets, static_cast<int>(width));
}
