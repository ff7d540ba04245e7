/*
 * Describes three messages, a personnel record, a certificate and 1,000 small records, and fills a
 * value for each. describeMessages passes one TableBuilder through three functions; each builds
 * its types from the inside out, fills static data and ends in add, which registers the outermost
 * type and pairs its number with a pointer to the value. Fields are tied to the structs by member
 * pointers, so struct, description and value have to change together.
 */
#include "bench/messages.hpp"

#include <array>

namespace vyr::bench {
namespace {

using test::Counted;
using test::pointingTo;
using test::TableBuilder;
using test::Tag;
using test::Type;
using test::Varying;

using Text = Counted<char>;
using Octets = Counted<std::uint8_t>;

// The list points into the array and copies no elements, so the array has to outlive it; those
// passed below are static. The non-const reference keeps temporaries out.
template <class T, std::size_t size>
Counted<T> listOf(std::array<T, size>& elements)
{
    return {size, elements.data()};
}

// The count is read after pdu() has added the type, so that it includes it. The value is passed on
// as a pointer and must stay valid as long as the message is used.
Message add(TableBuilder& types, std::string name, const Type& type, const void* value)
{
    types.pdu(type);
    return {std::move(name), types.pduCount(), value};
}

// ---- The personnel record of X.690, Annex A ----

struct Name
{
    Text given, initial, family;
};

struct Child
{
    Name name;
    Text dateOfBirth;
};

struct PersonnelRecord
{
    std::uint8_t present;
    Name name;
    Text title;
    std::int32_t number;
    Text dateOfHire;
    Name spouse;
    Counted<Child> children;
};

Name named(const char* given, const char* initial, const char* family)
{
    return {pointingTo(given), pointingTo(initial), pointingTo(family)};
}

Message personnelRecord(TableBuilder& t)
{
    // An implicit tag takes the place of the type's own: in BER a Name starts with APPLICATION 1,
    // not with the tag of SEQUENCE.
    const Type name = t.sequence<Name>("Name", {t.field("givenName", t.visibleString(), &Name::given),
                                                t.field("initial", t.visibleString(), &Name::initial),
                                                t.field("familyName", t.visibleString(), &Name::family)})
                          .implicitTag(Tag::application(1));
    const Type date = t.visibleString().implicitTag(Tag::application(3));
    // The explicit tag 0 goes around the date, which keeps its own APPLICATION 3, so a date of
    // birth carries two tags in BER.
    const Type child = t.set<Child>("ChildInformation", {t.field("name", name, &Child::name),
                                                         t.field("dateOfBirth", date.explicitTag(0), &Child::dateOfBirth)});
    // The children's tag 3 replaces that of SEQUENCE OF, while tags 0 to 2 wrap what they tag. Bit
    // 0x80 of present tells whether there are children; without it the default holds, a list of
    // zero elements.
    const Type record =
        t.set<PersonnelRecord>("PersonnelRecord",
                               {t.field("name", name, &PersonnelRecord::name),
                                t.field("title", t.visibleString().explicitTag(0), &PersonnelRecord::title),
                                t.field("number", t.integer().implicitTag(Tag::application(2)), &PersonnelRecord::number),
                                t.field("dateOfHire", date.explicitTag(1), &PersonnelRecord::dateOfHire),
                                t.field("nameOfSpouse", name.explicitTag(2), &PersonnelRecord::spouse),
                                t.field("children", t.sequenceOf(child).implicitTag(3), &PersonnelRecord::children)
                                    .defaultsToZero()
                                    .optional(0x80)})
            .implicitTag(Tag::application(0));

    static std::array children = {Child{named("Ralph", "T", "Smith"), pointingTo("19571111")},
                                  Child{named("Susan", "B", "Jones"), pointingTo("19590717")}};
    // present is 0x80 because there are two children; whoever removes them has to clear it as
    // well.
    static const PersonnelRecord john = {.present = 0x80,
                                         .name = named("John", "P", "Smith"),
                                         .title = pointingTo("Director"),
                                         .number = 51,
                                         .dateOfHire = pointingTo("19710917"),
                                         .spouse = named("Mary", "T", "Smith"),
                                         .children = listOf(children)};
    return add(t, "personnel", record, &john);
}

// ---- 1,000 small records: 8,000 tags with their lengths and values ----

struct Record
{
    std::int32_t number;
    Text name;
    // Up to four octets in place; smallRecords uses two of them.
    Varying<std::uint8_t, 4> marks;
    std::int32_t level;
    Counted<Octets> keys;
};

// Each record yields eight tags: its own, five for the components and two for the keys. The
// enclosing list adds one more.
Message smallRecords(TableBuilder& t)
{
    const Type record = t.sequence<Record>(
        "Record", {t.field("number", t.integer(), &Record::number), t.field("name", t.utf8String(), &Record::name),
                   t.field("marks", t.bitString(), &Record::marks), t.field("level", t.integer(), &Record::level),
                   t.field("keys", t.sequenceOf(t.octetString()), &Record::keys)});

    static std::array keys = {pointingTo<std::uint8_t>("8 octets"), pointingTo<std::uint8_t>("and six")};
    static std::array<std::string, 1000> names;
    static std::array<Record, names.size()> records;
    for (std::size_t i = 0; i < names.size(); ++i) {
        const auto number = static_cast<std::int32_t>(i);
        // The text is stored before the record refers to it, and names is static so that it
        // outlives the call.
        names[i] = "record number " + std::to_string(i);
        // The numbers run from 0 to 999 * 1,000,003 = 999,002,997, which fits std::int32_t, and
        // take one, three or four octets in BER. The marks are 11 bits: all of 0xA5 and the top
        // three of 0xE0, whose other five are zero. All records share the same two keys.
        records[i] = {number * 1'000'003, pointingTo(names[i]), {11, {0xA5, 0xE0}}, number, listOf(keys)};
    }
    static const Counted<Record> all = listOf(records);
    return add(t, "records", t.sequenceOf(record).as<Counted<Record>>(), &all);
}

// ---- A certificate as in X.509, with keys of 2,048 bits ----

using Oid = Varying<std::uint32_t, 8, std::uint16_t>;

struct Algorithm
{
    Oid id;
    Octets parameters;
};

struct Attribute
{
    Oid type;
    // Described as ANY, so it holds a complete encoding with its tag and length.
    Octets value;
};

using RelativeName = Counted<Attribute>;
using DistinguishedName = Counted<RelativeName>;

struct Validity
{
    Text notBefore, notAfter;
};

struct PublicKey
{
    Algorithm algorithm;
    Octets key;
};

struct Extension
{
    std::uint8_t present;
    Oid id;
    bool critical;
    Octets value;
};

struct ToBeSigned
{
    std::int32_t version;
    // An INTEGER held as octets, since the 16 octets used below do not fit std::int32_t.
    Octets serialNumber;
    Algorithm signature;
    DistinguishedName issuer;
    Validity validity;
    DistinguishedName subject;
    PublicKey key;
    Counted<Extension> extensions;
};

struct Certificate
{
    ToBeSigned contents;
    Algorithm algorithm;
    Octets signature;
};

// The algorithm type is used three times: for the signature named in the contents, for the key and
// beside the signature itself. Registering the result as a PDU is left to add.
Type certificateType(TableBuilder& t)
{
    const Type oid = t.objectIdentifier();
    const Type algorithm = t.sequence<Algorithm>(
        "AlgorithmIdentifier",
        {t.field("algorithm", oid, &Algorithm::id), t.field("parameters", t.any(), &Algorithm::parameters)});
    const Type attribute = t.sequence<Attribute>(
        "AttributeTypeAndValue", {t.field("type", oid, &Attribute::type), t.field("value", t.any(), &Attribute::value)});
    // The inner list is an element and no struct member, so as<>() states its C++ type where no
    // member pointer can.
    const Type name = t.sequenceOf(t.setOf(attribute).as<RelativeName>());
    const Type validity = t.sequence<Validity>("Validity", {t.field("notBefore", t.utcTime(), &Validity::notBefore),
                                                            t.field("notAfter", t.utcTime(), &Validity::notAfter)});
    const Type key = t.sequence<PublicKey>(
        "SubjectPublicKeyInfo",
        {t.field("algorithm", algorithm, &PublicKey::algorithm), t.field("subjectPublicKey", t.bitString(), &PublicKey::key)});
    // critical is left out when it is false; bit 0x80 of Extension::present says that it is there.
    const Type extension = t.sequence<Extension>(
        "Extension", {t.field("extnID", oid, &Extension::id),
                      t.field("critical", t.boolean(), &Extension::critical).defaultsTo(false).optional(0x80),
                      t.field("extnValue", t.octetString(), &Extension::value)});
    const Type contents = t.sequence<ToBeSigned>(
        "TBSCertificate",
        {t.field("version", t.integer().explicitTag(0), &ToBeSigned::version),
         t.field("serialNumber", t.integer(), &ToBeSigned::serialNumber),
         t.field("signature", algorithm, &ToBeSigned::signature), t.field("issuer", name, &ToBeSigned::issuer),
         t.field("validity", validity, &ToBeSigned::validity), t.field("subject", name, &ToBeSigned::subject),
         t.field("subjectPublicKeyInfo", key, &ToBeSigned::key),
         t.field("extensions", t.sequenceOf(extension).explicitTag(3), &ToBeSigned::extensions)});
    return t.sequence<Certificate>("Certificate", {t.field("tbsCertificate", contents, &Certificate::contents),
                                                   t.field("signatureAlgorithm", algorithm, &Certificate::algorithm),
                                                   t.field("signature", t.bitString(), &Certificate::signature)});
}

// Any octets will do.
template <std::size_t size>
Octets octets()
{
    // Each size has one array, filled on first use and never freed, so lists made from it stay
    // valid. Calls with the same size share the storage.
    static std::array<std::uint8_t, size> filled = [] {
        std::array<std::uint8_t, size> octets;
        octets.fill(0x5A);
        return octets;
    }();
    return listOf(filled);
}

// Turns a count of octets into one of bits, as BIT STRINGs are counted: 270 octets become 2,160
// bits.
Octets bits(Octets octets) { return {octets.count * 8, octets.elements}; }

Message certificate(TableBuilder& t)
{
    constexpr std::size_t keySize = 2048 / 8;
    // An encoded NULL contains a zero octet, so its size of 2 is given instead of being taken from
    // the string's end.
    static const Algorithm sha256WithRsa = {{7, {1, 2, 840, 113549, 1, 1, 11}}, pointingTo<std::uint8_t>({"\005\000", 2})};
    static const Algorithm rsa = {{7, {1, 2, 840, 113549, 1, 1, 1}}, sha256WithRsa.parameters};

    // Their values are encoded: a UTF8String has the tag 014.
    static std::array attributes = {
        std::array{Attribute{{4, {2, 5, 4, 6}}, pointingTo<std::uint8_t>("\023\002XX")}},
        std::array{Attribute{{4, {2, 5, 4, 10}}, pointingTo<std::uint8_t>("\014\024Example Organization")}},
        std::array{Attribute{{4, {2, 5, 4, 11}}, pointingTo<std::uint8_t>("\014\022Measuring Division")}},
        std::array{Attribute{{4, {2, 5, 4, 3}}, pointingTo<std::uint8_t>("\014\020www.example.test")}}};
    // Issuer and subject both refer to this one array, so a change here alters both names.
    static std::array names = {listOf(attributes[0]), listOf(attributes[1]), listOf(attributes[2]), listOf(attributes[3])};

    // present and critical go together: 0x80 with true, 0 with false, because DER leaves out a
    // component that has its default value.
    static std::array extensions = {
        Extension{0, {4, {2, 5, 29, 14}}, false, octets<22>()},  Extension{0, {4, {2, 5, 29, 35}}, false, octets<24>()},
        Extension{0x80, {4, {2, 5, 29, 15}}, true, octets<4>()}, Extension{0x80, {4, {2, 5, 29, 19}}, true, octets<2>()},
        Extension{0, {4, {2, 5, 29, 37}}, false, octets<22>()},  Extension{0, {4, {2, 5, 29, 17}}, false, octets<64>()},
        Extension{0, {4, {2, 5, 29, 31}}, false, octets<80>()}};

    // Version 2 means v3, which extensions require. The algorithm inside the contents and the one
    // beside the signature are the same, as X.509 demands.
    static const Certificate value = {.contents = {.version = 2,
                                                   .serialNumber = octets<16>(),
                                                   .signature = sha256WithRsa,
                                                   .issuer = listOf(names),
                                                   .validity = {pointingTo("250101000000Z"), pointingTo("260101000000Z")},
                                                   .subject = listOf(names),
                                                   .key = {rsa, bits(octets<keySize + 14>())},
                                                   .extensions = listOf(extensions)},
                                      .algorithm = sha256WithRsa,
                                      .signature = bits(octets<keySize>())};
    return add(t, "certificate", certificateType(t), &value);
}

} // namespace

std::vector<Message> describeMessages(TableBuilder& types)
{
    // Components below do not stand in canonical tag order: in PersonnelRecord the title, with
    // context tag 0, precedes the number, with APPLICATION 2.
    types.anyOrder();
    // The elements of a braced list are evaluated from left to right, so the types are registered
    // in this order. Moving an entry changes the numbers of the messages.
    return {personnelRecord(types), certificate(types), smallRecords(types)};
}

} // namespace vyr::bench
