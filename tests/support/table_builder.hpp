// Describes types for a test and makes the control table that a compiler would write for them.
//
//     struct Person
//     {
//         static constexpr std::uint8_t agePresent = 0x80;
//         std::uint8_t present;
//         Counted<char> name;
//         std::int32_t age;
//     };
//
//     TableBuilder t;
//     const Type person = t.sequence<Person>("Person").fields({
//         t.field("name", t.utf8String(), &Person::name),
//         t.field("age", t.integer().range(0, 120), &Person::age).optional(Person::agePresent),
//     });
//     World world(t.pdu(person), vyrLinkBer);                       // world.hpp
//     const VyrTypeEntry& entry = t.entry(t.integer().as<short>()); // or only the records
//
// How a value is held follows from its C++ type: value_forms.hpp shows the forms. A member of type T* is held through a
// pointer. Offsets, widths and sizes come from the structs, so a test runs at either pointer width.
//
// Extensible types are written as in ASN.1, with more() for "..." and group() for "[[ ]]":
//
//     t.sequence<S>("S").fields({t.field("a", ...), t.more(), t.field("b", ...), t.group({t.field("c", ...)}), t.more(), ...})
//
// What can't be held or told apart as described ends the test with a std::logic_error that says why. The records keep their
// addresses when types are added.
#pragma once

#include <bit>
#include <cstddef>
#include <deque>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "tests/support/table_objects.hpp"
#include "tests/support/table_records.hpp"
#include "tests/support/table_types.hpp"
#include "vyr/flags.h"
#include "vyr/world_block.h"

namespace vyr::test {

// What start-up calls to bring in a coder or a service: vyrLinkBer, ...
using LinkFunction = std::function<void(VyrGlobal*)>;

class TableBuilder
{
public:
    TableBuilder();
    ~TableBuilder();
    TableBuilder(const TableBuilder&) = delete;
    TableBuilder& operator=(const TableBuilder&) = delete;

    // ---- Simple types ----
    Type boolean() const { return {Asn1::boolean, 1}; }
    Type integer() const { return {Asn1::integer, 2}; }
    Type bitString() const { return {Asn1::bitString, 3}; }
    Type octetString() const { return {Asn1::octetString, 4}; }
    Type null() const { return {Asn1::null, 5}; }
    Type objectIdentifier() const { return {Asn1::objectIdentifier, 6}; }
    Type relativeOid() const { return {Asn1::relativeOid, 13}; }
    Type real() const { return {Asn1::real, 9}; }
    Type enumerated(std::vector<NamedNumber> root);
    Type enumerated(std::vector<NamedNumber> root, std::vector<NamedNumber> additions); // with "..." between them

    Type string(int universalTag) const { return {Asn1::restrictedString, universalTag}; }
    Type utf8String() const { return string(12); }
    Type numericString() const { return string(18); }
    Type printableString() const { return string(19); }
    Type ia5String() const { return string(22); }
    Type visibleString() const { return string(26); }
    Type universalString() const { return string(28); }
    Type bmpString() const { return string(30); }

    Type utcTime() const { return {Asn1::utcTime, 23}; }
    Type generalizedTime() const { return {Asn1::generalizedTime, 24}; }
    Type time() const { return {Asn1::time, 14}; }
    Type date() const { return {Asn1::time, 31}; }
    Type timeOfDay() const { return {Asn1::time, 32}; }
    Type dateTime() const { return {Asn1::time, 33}; }
    Type duration() const { return {Asn1::time, 34}; }

    // ---- Types that hold encodings ----
    Type any() const { return {Asn1::any, 0}; }
    Type openType() const { return {Asn1::openType, 0}; }
    // A value of type that is held as an open type, to be decoded later. type becomes a PDU.
    Type deferred(const Type& type, int kind = VYR_KIND_OPEN_TYPE_REF_A);
    // string: a BIT STRING or OCTET STRING. rules: VyrEncodingRules, or -1 for those around it. Held as Contained<T>, or as the
    // string alone. type becomes a PDU.
    Type containing(const Type& string, const Type& type, int rules = -1);

    // ---- Structured types ----

    // Their fields follow: t.sequence<T>("T").fields({...}). A type that contains itself gets them when its variable exists:
    //     const Type tree = t.sequence<Tree>("Tree");
    //     tree.fields({t.field("left", tree, &Tree::left).optional(), ...});
    template <class T>
    Type sequence(std::string_view name)
    {
        return structure(Asn1::sequence, 16, name, shapeOf<T>);
    }
    template <class T>
    Type set(std::string_view name)
    {
        return structure(Asn1::set, 17, name, shapeOf<T>);
    }
    template <class T>
    Type choice(std::string_view name)
    {
        return structure(Asn1::choice, 0, name, shapeOf<T>);
    }
    template <class T>
    Type embeddedPdv(std::string_view name)
    {
        return structure(Asn1::embeddedPdv, 11, name, shapeOf<T>);
    }
    template <class T>
    Type characterString(std::string_view name)
    {
        return structure(Asn1::characterString, 29, name, shapeOf<T>);
    }

    // For values that no C++ type describes, such as those of a fuzzer. The shape must outlive the table.
    Type structure(Asn1 asn1, int universalTag, std::string_view name, const Shape& shape);

    // Short for types of a line.
    template <class T>
    Type sequence(std::string_view name, std::initializer_list<Field> fields)
    {
        return sequence<T>(name).fields(fields);
    }
    template <class T>
    Type set(std::string_view name, std::initializer_list<Field> fields)
    {
        return set<T>(name).fields(fields);
    }
    template <class T>
    Type choice(std::string_view name, std::initializer_list<Field> alternatives)
    {
        return choice<T>(name).fields(alternatives);
    }

    // elementName: what messages and printed values call an element.
    Type sequenceOf(const Type& element, std::string_view elementName = {});
    Type setOf(const Type& element, std::string_view elementName = {});

    // Information objects: table_objects.hpp. A type field is a std::uint16_t that holds a PDU number.
    template <class T>
    Type objectClass(std::string_view name)
    {
        const Type type = sequence<T>(name);
        type.parts->isObjectClass = true;
        return type;
    }
    Type typeField() const { return {Asn1::typeField, 0}; }
    Type objectField(const Type& objectClass) const;
    ObjectSet objectSet(const Type& objectClass, std::initializer_list<const void*> objects);

    template <class T, class Member>
    FieldOf<Member> field(std::string_view name, const Type& type, Member T::*member) const
    {
        FieldOf<Member> field;
        field.name = name;
        field.flags = VYR_FIELD_NAMED;
        field.offset = offsetOf(member);
        field.holdIn(type, shapeOf<Member>);
        return field;
    }
    Field more() const;
    Field group(std::initializer_list<Field> members) const;

    // The last addition or alternative: it keeps what a newer version sends. Member: UnknownAdditions or UnknownAlternative, or
    // a pointer to it. The table gets VYR_TABLE_KEEP_UNKNOWN, so all its extensible types need one.
    template <class T, class Member>
    FieldOf<Member> unknown(Member T::*member)
    {
        FieldOf<Member> field;
        field.role = Field::Role::unknown;
        field.offset = offsetOf(member);
        if constexpr (std::is_same_v<std::remove_pointer_t<Member>, UnknownAlternative>) {
            field.type = unknownAlternative().template as<Member>();
        } else {
            field.flags = VYR_FIELD_OPTIONAL;
            field.type = unknownAdditions().template as<Member>();
        }
        return field;
    }

    // ---- Options, to be chosen before the types are described ----

    TableBuilder& flags(unsigned flags); // more VyrTableFlags
    // As in a module with AUTOMATIC TAGS: components get [0], [1], ... unless one of them has a tag of its own.
    TableBuilder& automaticTags();
    // Components of SETs and alternatives of CHOICEs needn't stand in the order of their tags. PER and OER rely on it.
    TableBuilder& anyOrder();
    // Each component of a SEQUENCE names its tag in VyrExtParms; else there is a list for each position.
    TableBuilder& componentTagsInExtParms();
    // Decoders can't find a PDU out by its tag. So it is anyway when two PDUs begin with the same.
    TableBuilder& withoutPduTags();
    // Those of the E-XER table may be chosen until a world is set up: t.exer().modifiedEncodings = true;
    ExerOptions& exer() { return exerOptions_; }

    // ---- The table ----

    // PDU numbers run from 1 in the order of these calls; deferred and contained types take the next ones.
    TableBuilder& pdu(const Type& type);
    TableBuilder& pdus(const std::vector<Type>& types); // with numbers in a row, whatever PDUs they need in turn
    TableBuilder& noPdu(); // a number without a type
    int pduNumber(const Type& type) const;
    int pduNumber(const Shape& shape) const; // of the first PDU held so; 0: there is none
    int pduCount() const { return static_cast<int>(pdus_.size()); }

    // The printer shows the name beside a value equal to this one, which must outlive the table.
    TableBuilder& namedOid(std::string_view name, const Type& type, const void* value);

    // For vyrinit; its start-up calls the links. Tables of one builder share all records.
    const VyrControlTable& table(std::vector<LinkFunction> links = {});
    std::uint16_t index(const Type& type);
    const VyrTypeEntry& entry(const Type& type) { return records_.types[index(type)]; }

    // What vyrSetExtParms must be given; nullptr when the table does without.
    const VyrExtParms* extParms();

    // For the link functions of E-XER, which rules.hpp calls. It gives the world's control table the order of types that goes
    // with it: table_exer.hpp.
    const VyrExerTable& exerTable(VyrGlobal& startingWorld);

    // For functions that write records.
    TableRecords& records() { return records_; }
    int requirePdu(const Type& type); // its number, also when it had none
    std::uint16_t constraintList(const Constraint& constraint, const VyrTypeEntry& type,
                                 std::vector<VyrConstraintNode> start = {});

private:
    template <class T, class Member>
    static std::uint32_t offsetOf(Member T::*member)
    {
        return static_cast<std::uint32_t>(std::bit_cast<std::ptrdiff_t>(member)); // that is what a pointer to a member holds
    }

    Type list(Asn1 asn1, int universalTag, const Type& element, std::string_view elementName);
    Type unknownAdditions();
    Type unknownAlternative();
    std::int32_t listPduTags();
    void checkUnknownHolders() const;

    // Start-up gets only the world. It finds this in front of the table's PDU map, also when a test copied the table.
    struct StartUp
    {
        std::vector<LinkFunction> links;
        const VyrExtParms* extParms;
        std::uint32_t rules;
    };
    static void startUp(VyrGlobal* world);

    TableRecords records_;
    std::deque<VyrControlTable> tables_;
    std::deque<StartUp> startUps_;
    Parts options_; // for the structured types to come
    bool pduTags_ = true;
    std::size_t listedPdus_ = 0;
    std::int32_t pduTagList_ = -1;

    std::vector<Type> known_; // those that have an entry, by its index
    std::vector<std::optional<Type>> pdus_;
    std::optional<Type> unknownAdditions_;
    std::deque<Parts> parts_;
    ExerOptions exerOptions_;
};

} // namespace vyr::test
