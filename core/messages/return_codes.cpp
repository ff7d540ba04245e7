/*
 * Turns a return code into a fixed English text. Most codes are looked up in a table that is
 * filled at compile time and indexed by the code itself. Two codes are caught before that lookup,
 * because their wording depends on whether the world's caller is a decoder; without a world the
 * text covers both sides.
 */
#include <array>

#include "vyr/messages.h"

namespace {

// A code without a TEXT line keeps nullptr, so a gap in the list reads like an unknown code.
constexpr auto texts = [] {
    std::array<const char*, VYR_RC_LAST + 1> table{};
#define TEXT(code, text) table[code] = text;
#include "core/messages/return_code_texts.inc"
#undef TEXT
    return table;
}();

// Two codes mean one thing to an encoder and another to a decoder.
#define BAD_SELECTOR "Choice selector is out of range"
#define BAD_TAG "The PDU number that you specified does not match the tag found in the encoded data"
#define DECODER_LIMIT "Implementation limit exceeded.  For example, an integer value was too great"
#define ENCODER_LIMIT                                                                                                     \
    "OBJECT IDENTIFIER value conflicts with X.680; or the value specified is too large for the chosen C representation, " \
    "or it is too large to fit the implementation limit, or its length exceeds the value set by the VYR.OBJECTID LONG "   \
    "directive"

const char* forCaller(const VyrGlobal* world, const char* encoder, const char* decoder, const char* both)
{
    return !world ? both : world->callerIsDecoder == VYR_CALLER_DECODER ? decoder : encoder;
}

} // namespace

const char* vyrDescribeReturnCode(VyrGlobal* world, int code)
{
    switch (code) {
        case VYR_RC_BAD_CHOICE_OR_TAG:
            return forCaller(world, BAD_SELECTOR, BAD_TAG, "Encoder: " BAD_SELECTOR ".  Decoder: " BAD_TAG);
        case VYR_RC_LIMIT_EXCEEDED:
            return forCaller(world, ENCODER_LIMIT, DECODER_LIMIT,
                             "Decoder: " DECODER_LIMIT ".  Encoder/Constraint checker: " ENCODER_LIMIT);
        // The range is tested before indexing; negative codes and those above VYR_RC_LAST give
        // nullptr.
        default: return code >= 0 && code <= VYR_RC_LAST ? texts[code] : nullptr;
    }
}
