// One INTEGER, which shows the cost of a call; the personnel record of X.690, Annex A; and 1,000 small records.
#include <string>

#include "bench/messages.hpp"

namespace vyr::bench {
namespace {

using test::Tag;

template <class Form>
Type integerType(TableBuilder& t, const Rules&)
{
    // as<>() states how the value lies in memory: a std::int32_t itself when compact, a pointer to
    // a std::uint64_t when linked.
    return t.integer().named("Number").as<Part<Form, typename Form::Number>>();
}

template <class Form>
struct Name
{
    Form::Text given, initial, family;
};

template <class Form>
struct Child
{
    Part<Form, Name<Form>> name;
    Form::Text dateOfBirth;
};

template <class Form>
struct Employee
{
    std::uint8_t present;
    Part<Form, Name<Form>> name;
    Form::Text title;
    Form::Number number;
    Form::Text dateOfHire;
    Part<Form, Name<Form>> spouse;
    List<Form, Child<Form>> children;
};

// One description serves both forms: the member pointers tell whether a component lies in place or
// behind a pointer.
template <class Form>
Type personnelType(TableBuilder& t, const Rules&)
{
    using N = Name<Form>;
    using C = Child<Form>;
    using E = Employee<Form>;
    t.anyOrder(); // as in the standard, so that canonical rules have to sort
    // The implicit tag replaces that of SEQUENCE. Where nameOfSpouse adds the explicit tag 2, that
    // one goes around APPLICATION 1, so both are encoded in BER.
    const Type name = t.sequence<N>("Name", {t.field("givenName", t.visibleString(), &N::given),
                                             t.field("initial", t.visibleString(), &N::initial),
                                             t.field("familyName", t.visibleString(), &N::family)})
                          .implicitTag(Tag::application(1));
    const Type date = t.visibleString().implicitTag(Tag::application(3));
    const Type child = t.set<C>(
        "ChildInformation", {t.field("name", name, &C::name), t.field("dateOfBirth", date.explicitTag(0), &C::dateOfBirth)});
    return t
        .set<E>("PersonnelRecord",
                {t.field("name", name, &E::name), t.field("title", t.visibleString().explicitTag(0), &E::title),
                 t.field("number", t.integer().implicitTag(Tag::application(2)), &E::number),
                 t.field("dateOfHire", date.explicitTag(1), &E::dateOfHire),
                 t.field("nameOfSpouse", name.explicitTag(2), &E::spouse),
                 t.field("children", t.sequenceOf(child).implicitTag(3), &E::children).defaultsToZero().optional(0x80)})
        .implicitTag(Tag::application(0));
}

// Only compact names are built by hand, since the linked value is decoded from the encoding of the
// compact one.
Name<Compact> named(const char* given, const char* initial, const char* family)
{
    return {pointingTo(given), pointingTo(initial), pointingTo(family)};
}

// Eight values: itself, five components and two keys.
template <class Form>
struct Record
{
    Form::Number number;
    Form::Text name;
    Either<Form, Varying<std::uint8_t, 4>, Octets> marks;
    // Behind a pointer in the linked form, while number stays in place there, so a linked record
    // holds an INTEGER in both ways.
    Part<Form, typename Form::Number> level;
    List<Form, typename Form::OctetString> keys;
};

// withAttributes: the two numbers are XML attributes, which only E-XER heeds.
template <class Form, bool withAttributes = false>
Type recordsType(TableBuilder& t, const Rules&)
{
    using R = Record<Form>;
    // Serves both number and level. withAttributes changes the description only, not the layout of
    // Record.
    const Type number = withAttributes ? t.integer().attribute() : t.integer();
    const Type record =
        t.sequence<R>("Record", {t.field("number", number, &R::number), t.field("name", t.utf8String(), &R::name),
                                 t.field("marks", t.bitString(), &R::marks), t.field("level", number, &R::level),
                                 t.field("keys", t.sequenceOf(t.octetString()), &R::keys)});
    return t.sequenceOf(record).named("Records").as<List<Form, R>>();
}

} // namespace

Message oneInteger()
{
    // Takes two octets of contents in BER, 03 E8. Numbers here must not be negative, as the linked
    // form holds them unsigned.
    static const std::int32_t number = 1000;
    return {"integer", integerType<Compact>, integerType<Linked>, &number};
}

Message personnelRecord()
{
    static std::array children = {Child<Compact>{named("Ralph", "T", "Smith"), pointingTo("19571111")},
                                  Child<Compact>{named("Susan", "B", "Jones"), pointingTo("19590717")}};
    // present has bit 0x80 because there are children; at 0 they would count as absent.
    static const Employee<Compact> john = {.present = 0x80,
                                           .name = named("John", "P", "Smith"),
                                           .title = pointingTo("Director"),
                                           .number = 51,
                                           .dateOfHire = pointingTo("19710917"),
                                           .spouse = named("Mary", "T", "Smith"),
                                           .children = listOf(children)};
    return {"personnel", personnelType<Compact>, personnelType<Linked>, &john};
}

Message smallRecords()
{
    static std::array keys = {pointingTo<std::uint8_t>("8 octets"), pointingTo<std::uint8_t>("and six")};
    // Static like keys and records, because the message refers to them after the return. Each call
    // fills them again with the same values.
    static std::array<std::string, 1000> names;
    static std::array<Record<Compact>, names.size()> records;
    for (std::size_t i = 0; i < names.size(); ++i) {
        const auto number = static_cast<std::int32_t>(i);
        // Every fourth name, 250 in all, holds an ë, which takes two octets in UTF-8, so not all
        // texts are plain ASCII.
        names[i] = (i % 4 == 0 ? "Zoë Record " : "record number ") + std::to_string(i);
        // The largest product is 999 * 1,000,003 = 999,002,997, below the limit of std::int32_t;
        // with more than 2,147 records it would overflow. Of the 16 bits in the marks 11 count,
        // and the five unused ones are zero.
        records[i] = {number * 1'000'003, pointingTo(names[i]), {11, {0xA5, 0xE0}}, number, listOf(keys)};
    }
    static const Counted<Record<Compact>> all = listOf(records);
    // The last argument sets countsValues, which needs one tag of one octet for each value. DER
    // yields 1,000 * 8 + 1 = 8,001 of them, the outer list included.
    return {"records", recordsType<Compact>, recordsType<Linked>, &all, true};
}

Message recordsWithAttributes()
{
    // The value of smallRecords fits here too, as Record<Compact> is the same struct with or
    // without attributes.
    return {"attributes", recordsType<Compact, true>, recordsType<Linked, true>, smallRecords().value, true};
}

} // namespace vyr::bench
