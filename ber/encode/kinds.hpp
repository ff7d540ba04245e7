// Which function of the encoder writes which kind of values. See encoder.hpp.
#pragma once

#include "ber/encode/encoder.hpp"

namespace vyr::ber {

template <Order order>
constexpr typename Encoder<order>::Kinds Encoder<order>::listKinds()
{
    Kinds kinds{};
    kinds.fill(run<&Encoder::notSupported>);
    const auto set = [&](Encode encode, auto... numbers) { ((kinds[numbers] = encode), ...); };

    set(run<&Encoder::integer<std::int64_t>>, VYR_KIND_INTEGER);
    set(run<&Encoder::integer<std::uint64_t>>, VYR_KIND_INTEGER_UNSIGNED);
    set(run<&Encoder::hugeInteger>, VYR_KIND_HUGE_INTEGER);
    set(run<&Encoder::enumerated>, VYR_KIND_ENUMERATED, VYR_KIND_ENUMERATED_UNSIGNED);
    set(run<&Encoder::boolean>, VYR_KIND_BOOLEAN);
    set(run<&Encoder::null>, VYR_KIND_NULL);
    set(run<&Encoder::real>, VYR_KIND_REAL, VYR_KIND_REAL_DECIMAL, VYR_KIND_REAL_MIXED);
    set(run<&Encoder::objectIdentifier>, VYR_KIND_OBJID_ARRAY, VYR_KIND_OBJID_LINK, VYR_KIND_OBJID_UNBND);
    set(run<&Encoder::encodedIdentifier>, VYR_KIND_OBJID_ENCODED, VYR_KIND_RELATIVE_OID_ENCODED);
    set(run<&Encoder::clockTime>, VYR_KIND_UTCTIME, VYR_KIND_GENERALIZEDTIME);
    set(run<&Encoder::timeText>, VYR_KIND_TIME);

    set(run<&Encoder::octetString<Form::varying>>, VYR_KIND_OCTET_STRING_VARYING);
    set(run<&Encoder::characterString<Form::varying>>, VYR_KIND_CHAR_STRING_VARYING);
    set(run<&Encoder::string>, VYR_KIND_CHAR_STRING_PAD, VYR_KIND_CHAR_STRING_NLLTRM, VYR_KIND_BIT_STRING_PAD);
    set(run<&Encoder::string>, VYR_KIND_OCTET_STRING_UNBND, VYR_KIND_CHAR_STRING_UNBND, VYR_KIND_BIT_STRING_UNBND);
    set(run<&Encoder::wideString>, VYR_KIND_BMP_STRING, VYR_KIND_UNIVERSAL_STRING);
    set(run<&Encoder::bitString<Form::varying>>, VYR_KIND_BIT_STRING_VARYING);
    set(run<&Encoder::bitsInInteger>, VYR_KIND_BIT_STRING_INT);

    set(run<&Encoder::components<true>>, VYR_KIND_SEQUENCE, VYR_KIND_EMBEDDED_PDV, VYR_KIND_CHARACTER_STRING);
    set(run<&Encoder::set>, VYR_KIND_SET);
    set(run<&Encoder::choice>, VYR_KIND_CHOICE);
    set(run<&Encoder::array<Form::varying>>, VYR_KIND_SEQUENCE_OF_ARRAY);
    set(run<&Encoder::setOfArray<Form::varying>>, VYR_KIND_SET_OF_ARRAY);
    set(run<&Encoder::list>, VYR_KIND_SEQUENCE_OF_UNBND, VYR_KIND_SET_OF_UNBND);

    set(run<&Encoder::any>, VYR_KIND_ANY_VARYING, VYR_KIND_ANY_UNBND);
    set(run<&Encoder::anyList>, VYR_KIND_ANY_LINK, VYR_KIND_ANY_DLINK);
    set(run<&Encoder::openType>, VYR_KIND_OPEN_TYPE);
    set(run<&Encoder::boundOpenType>, VYR_KIND_OPEN_TYPE_REF_A, VYR_KIND_OPEN_TYPE_REF_B);
    set(run<&Encoder::containing>, VYR_KIND_CONTAINING);

    for (std::uint32_t kind = 0; kind < VYR_KIND_COUNT; ++kind) {
        const KindInfo& info = kindInfo(kind);
        if (info.isList() && info.links != Links::none) kinds[kind] = run<&Encoder::list>;
        if (info.isSegmented() && info.family != Family::any) kinds[kind] = run<&Encoder::longString>;
    }
    return kinds;
}

template <Order order>
constinit const typename Encoder<order>::Kinds Encoder<order>::kinds = listKinds();

template <Order order>
constinit const typename Encoder<order>::Kinds Encoder<order>::quickKinds = [] {
    Kinds kinds = listKinds();
    kinds[VYR_KIND_OCTET_STRING_UNBND] = run<&Encoder::octetString<Form::pointer>>;
    kinds[VYR_KIND_CHAR_STRING_UNBND] = run<&Encoder::characterString<Form::pointer>>;
    kinds[VYR_KIND_BIT_STRING_UNBND] = run<&Encoder::bitString<Form::pointer>>;
    kinds[VYR_KIND_SEQUENCE_OF_UNBND] = run<&Encoder::array<Form::pointer>>;
    kinds[VYR_KIND_SET_OF_UNBND] = run<&Encoder::setOfArray<Form::pointer>>;
    return kinds;
}();

template <Order order>
constinit const typename Encoder<order>::Kinds Encoder<order>::tracedKinds = [] {
    Kinds kinds{};
    kinds.fill(run<&Encoder::traced>);
    return kinds;
}();

} // namespace vyr::ber
