// A certificate as in X.509, with keys of 2,048 bits.
#include "bench/messages.hpp"

namespace vyr::bench {
namespace {

// The compact form keeps a count and room for eight arcs in place, the linked form one list node
// for each arc. The longest identifier below has seven arcs; one with more than eight needs a
// larger capacity here.
template <class Form>
using Oid = Either<Form, Varying<std::uint32_t, 8, std::uint16_t>, test::Node<std::uint32_t>*>;

template <class Form>
struct Algorithm
{
    Oid<Form> id;
    Octets parameters;
};

template <class Form>
struct Attribute
{
    Oid<Form> type;
    // A complete encoding, tag and length included: \014\024 before the organization's name says
    // UTF8String, 20 octets. Whoever changes a text must change its length octet too.
    Octets value;
};

template <class Form>
using DistinguishedName = List<Form, List<Form, Attribute<Form>>>;

template <class Form>
struct Validity
{
    Either<Form, Counted<char>, VyrTimeStruct> notBefore, notAfter;
};

template <class Form>
struct PublicKey
{
    Part<Form, Algorithm<Form>> algorithm;
    Octets key;
};

template <class Form>
struct Extension
{
    std::uint8_t present;
    Oid<Form> id;
    bool critical;
    Form::OctetString value;
};

template <class Form>
struct ToBeSigned
{
    Form::Number version;
    Octets serialNumber;
    Part<Form, Algorithm<Form>> signature;
    DistinguishedName<Form> issuer;
    Part<Form, Validity<Form>> validity;
    DistinguishedName<Form> subject;
    Part<Form, PublicKey<Form>> key;
    List<Form, Extension<Form>> extensions;
};

template <class Form>
struct Certificate
{
    Part<Form, ToBeSigned<Form>> contents;
    Part<Form, Algorithm<Form>> algorithm;
    Octets signature;
};

// Builds the description from the inside out, as a type must exist before a field can name it.
// Both forms share this code, because the member pointers take each component's C++ type from the
// structs above. A new component therefore has to go into the struct, in here and into the value
// in certificate().
template <class Form>
Type certificateType(TableBuilder& t, const Rules& rules)
{
    using Alg = Algorithm<Form>;
    using Attr = Attribute<Form>;
    using Val = Validity<Form>;
    using Key = PublicKey<Form>;
    using Ext = Extension<Form>;
    using Tbs = ToBeSigned<Form>;
    using Cert = Certificate<Form>;
    const Type oid = t.objectIdentifier();
    const Type any = rules.has(Rules::isXml) ? t.octetString() : t.any(); // what they hold is BER, which is no XML text
    const Type algorithm = t.sequence<Alg>("AlgorithmIdentifier",
                                           {t.field("algorithm", oid, &Alg::id), t.field("parameters", any, &Alg::parameters)});
    const Type attribute =
        t.sequence<Attr>("AttributeTypeAndValue", {t.field("type", oid, &Attr::type), t.field("value", any, &Attr::value)});
    // A name is a list of lists. The inner list is no struct member, so as<>() states its C++
    // type, which no member pointer gives.
    const Type name = t.sequenceOf(t.setOf(attribute).as<List<Form, Attr>>());
    const Type validity = t.sequence<Val>(
        "Validity", {t.field("notBefore", t.utcTime(), &Val::notBefore), t.field("notAfter", t.utcTime(), &Val::notAfter)});
    const Type key = t.sequence<Key>("SubjectPublicKeyInfo", {t.field("algorithm", algorithm, &Key::algorithm),
                                                              t.field("subjectPublicKey", t.bitString(), &Key::key)});
    const Type extension =
        t.sequence<Ext>("Extension", {t.field("extnID", oid, &Ext::id),
                                      t.field("critical", t.boolean(), &Ext::critical).defaultsTo(false).optional(0x80),
                                      t.field("extnValue", t.octetString(), &Ext::value)});
    // The version and the extensions have explicit tags, so in BER each gets an outer tag around
    // its own INTEGER or SEQUENCE tag.
    const Type contents = t.sequence<Tbs>(
        "TBSCertificate",
        {t.field("version", t.integer().explicitTag(0), &Tbs::version),
         t.field("serialNumber", t.integer(), &Tbs::serialNumber), t.field("signature", algorithm, &Tbs::signature),
         t.field("issuer", name, &Tbs::issuer), t.field("validity", validity, &Tbs::validity),
         t.field("subject", name, &Tbs::subject), t.field("subjectPublicKeyInfo", key, &Tbs::key),
         t.field("extensions", t.sequenceOf(extension).explicitTag(3), &Tbs::extensions)});
    return t.sequence<Cert>("Certificate", {t.field("tbsCertificate", contents, &Cert::contents),
                                            t.field("signatureAlgorithm", algorithm, &Cert::algorithm),
                                            t.field("signature", t.bitString(), &Cert::signature)});
}

// Any octets will do.
template <std::size_t size>
Octets octets()
{
    // One array for each size, filled on first use and kept to the program's end, so the returned
    // list stays valid. Calls with the same size share it: both extensions of 22 octets point to
    // the same storage.
    static std::array<std::uint8_t, size> filled = [] {
        std::array<std::uint8_t, size> octets;
        octets.fill(0x5A);
        return octets;
    }();
    return listOf(filled);
}

// A BIT STRING's count is in bits: 256 octets become a count of 2,048, over the same elements.
Octets bits(Octets octets) { return {octets.count * 8, octets.elements}; }

} // namespace

Message certificate()
{
    constexpr std::size_t keySize = 2048 / 8;
    // The parameters are an encoded NULL, tag 5 and length 0. The size 2 is given because the
    // second octet is zero, where a C string would end.
    static const Algorithm<Compact> sha256WithRsa = {{7, {1, 2, 840, 113549, 1, 1, 11}},
                                                     pointingTo<std::uint8_t>({"\005\000", 2})};
    // Takes its parameters from sha256WithRsa, which therefore has to be initialized first.
    static const Algorithm<Compact> rsa = {{7, {1, 2, 840, 113549, 1, 1, 1}}, sha256WithRsa.parameters};

    // Their values are encoded: a UTF8String has the tag 014.
    static std::array attributes = {
        std::array{Attribute<Compact>{{4, {2, 5, 4, 6}}, pointingTo<std::uint8_t>("\023\002XX")}},
        std::array{Attribute<Compact>{{4, {2, 5, 4, 10}}, pointingTo<std::uint8_t>("\014\024Example Organization")}},
        std::array{Attribute<Compact>{{4, {2, 5, 4, 11}}, pointingTo<std::uint8_t>("\014\022Measuring Division")}},
        std::array{Attribute<Compact>{{4, {2, 5, 4, 3}}, pointingTo<std::uint8_t>("\014\020www.example.test")}}};
    static std::array names = {listOf(attributes[0]), listOf(attributes[1]), listOf(attributes[2]), listOf(attributes[3])};

    // Where critical is true, present has the bit 0x80 that the description names; where it is
    // false, the default, present is 0 and the component is left out, as DER demands.
    static std::array extensions = {Extension<Compact>{0, {4, {2, 5, 29, 14}}, false, octets<22>()},
                                    Extension<Compact>{0, {4, {2, 5, 29, 35}}, false, octets<24>()},
                                    Extension<Compact>{0x80, {4, {2, 5, 29, 15}}, true, octets<4>()},
                                    Extension<Compact>{0x80, {4, {2, 5, 29, 19}}, true, octets<2>()},
                                    Extension<Compact>{0, {4, {2, 5, 29, 37}}, false, octets<22>()},
                                    Extension<Compact>{0, {4, {2, 5, 29, 17}}, false, octets<64>()},
                                    Extension<Compact>{0, {4, {2, 5, 29, 31}}, false, octets<80>()}};

    // Version 2 stands for v3, the one that has extensions. The key has 256 + 14 = 270 octets,
    // thus 2,160 bits; the signature has 256, thus 2,048. All that the value refers to is static,
    // as Message carries bare pointers.
    static const Certificate<Compact> value = {
        .contents = {.version = 2,
                     .serialNumber = octets<16>(),
                     .signature = sha256WithRsa,
                     .issuer = listOf(names),
                     .validity = {pointingTo("250101000000Z"), pointingTo("260101000000Z")},
                     .subject = listOf(names),
                     .key = {rsa, bits(octets<keySize + 14>())},
                     .extensions = listOf(extensions)},
        .algorithm = sha256WithRsa,
        .signature = bits(octets<keySize>())};
    // countsValues stays false: Coder::valueCount counts tags, and a component with an explicit
    // tag has two.
    return {"certificate", certificateType<Compact>, certificateType<Linked>, &value};
}

} // namespace vyr::bench
