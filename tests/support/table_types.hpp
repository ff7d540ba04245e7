// Types and components as a test describes them, on their way into a control table. table_builder.hpp makes them.
#pragma once

#include <concepts>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/table_constraints.hpp"
#include "tests/support/table_instructions.hpp"
#include "tests/support/value_forms.hpp"

namespace vyr::test {

// A tag as the control table holds it. A plain number is a context-specific tag.
struct Tag
{
    constexpr Tag(int number) : Tag{0x8000, number} {}
    static constexpr Tag universal(int number) { return {0x0000, number}; }
    static constexpr Tag application(int number) { return {0x4000, number}; }
    static constexpr Tag privateUse(int number) { return {0xC000, number}; }

    std::uint16_t code;

private:
    constexpr Tag(int tagClass, int number) : code{static_cast<std::uint16_t>(tagClass | number)} {}
};

// An enumerator, a named number or a named bit.
struct NamedNumber
{
    std::string name;
    std::int32_t number;
    friend bool operator==(const NamedNumber&, const NamedNumber&) = default;
};

enum class Asn1 : std::uint8_t
{
    boolean,
    integer,
    bitString,
    octetString,
    null,
    objectIdentifier,
    relativeOid,
    real,
    enumerated,
    restrictedString,
    utcTime,
    generalizedTime,
    time,
    any,
    openType,
    deferred,
    containing,
    sequence,
    set,
    choice,
    embeddedPdv,
    characterString,
    sequenceOf,
    setOf,
    typeField, // of information object classes
    objectField
};

struct Field;
struct Parts;

// Every function returns a changed copy, so one description serves many components.
class Type
{
public:
    Type(Asn1 asn1, int universalTag, Parts* parts = nullptr);

    // Out of line, here and below, so that not every test compiles them with all their strings and vectors.
    Type(const Type&);
    Type(Type&&) noexcept;
    Type& operator=(const Type&);
    Type& operator=(Type&&) noexcept;
    ~Type();

    // The C++ type that holds the values. Components get it from their member.
    template <class T>
    Type as() const
    {
        return heldIn(shapeOf<T>);
    }

    // The components or alternatives of a type that was begun without.
    Type fields(std::vector<Field> fields) const;
    Type fields(std::initializer_list<Field> fields) const;

    Type named(std::string_view name) const; // a name string, attributes included
    Type implicitTag(Tag tag) const;
    Type explicitTag(Tag tag) const;

    // Constraints, on top of those there are. An empty bound is MIN or MAX. Numbers that can't be negative belong in unsigned
    // types, as a compiler would hold them: OER relies on it.
    Type range(std::optional<Number> lower, std::optional<Number> upper) const;
    Type size(std::optional<Number> lower, std::optional<Number> upper) const;
    Type size(const Number& exactly) const { return size(exactly, exactly); }
    Type from(std::string_view characters) const;
    Type constrained(const Constraint& more) const;
    Type extensible() const; // "..." behind them

    Type names(std::vector<NamedNumber> names) const; // of an INTEGER's numbers or a BIT STRING's bits
    Type padded() const;                              // a string in an array is filled with spaces, not ended by a NUL
    Type magnitude() const;                           // a huge INTEGER has no sign
    Type with(unsigned flags) const;                  // more VyrTypeFlags

    // XML encoding instructions, as X.693 names them. table_exer.hpp says what the builder makes of them.
    Type anyAttributes(Namespaces allowed = {}) const; // on a list of character strings
    Type anyElement(Namespaces allowed = {}) const;
    Type attribute() const { return withExerFlags(VYR_EXER_ATTRIBUTE); }
    Type base64() const { return withExerFlags(VYR_EXER_BASE64); }
    Type decimal() const { return withExerFlags(VYR_EXER_DECIMAL); }
    Type embedValues() const { return withExerFlags(VYR_EXER_EMBED_VALUES); }
    Type list() const { return withExerFlags(VYR_EXER_LIST); }
    Type modifiedEncodings() const { return withExerFlags(VYR_EXER_MODIFIED_ENCODINGS); } // for all types: ExerOptions
    Type xmlName(std::string_view name) const;                                            // NAME AS
    Type inNamespace(std::string_view name, std::string_view prefix = {}) const;          // once with a prefix is enough
    Type piOrComment(PiPosition position, std::string_view text) const;
    Type text(std::map<std::string, std::string> texts = {}) const; // TEXT, with other texts for some identifiers
    Type untagged() const { return withExerFlags(VYR_EXER_UNTAGGED); }
    Type useNil() const { return withExerFlags(VYR_EXER_USE_NIL); }
    Type useNumber() const { return withExerFlags(VYR_EXER_USE_NUMBER); }
    Type useOrder() const { return withExerFlags(VYR_EXER_USE_ORDER); }
    Type useQName() const { return withExerFlags(VYR_EXER_USE_QNAME); }
    Type useType() const { return withExerFlags(VYR_EXER_USE_TYPE); }
    Type useUnion() const { return withExerFlags(VYR_EXER_USE_UNION); }
    Type whitespaceCollapse() const { return withExerFlags(VYR_EXER_WHITESPACE_COLLAPSE); }
    Type whitespaceReplace() const { return withExerFlags(VYR_EXER_WHITESPACE_REPLACE); }

    // The value as a member of this type holds it; for a SEQUENCE, as its content or an embedded text is held. What it points
    // to must outlive the table.
    template <class T>
    Type defaultForEmpty(const T& value) const
    {
        return withDefaultForEmpty(&value, sizeof value, std::is_pointer_v<T>);
    }

    // What a compiler decides by itself.
    Type withTypeAttribute() const { return withExerFlags(0, VYR_EXER_TYPE_ATTRIBUTE); } // an alternative of USE-UNION
    Type alternativeOrder(std::vector<std::uint16_t> indexes) const;                     // of USE-TYPE and USE-UNION
    Type withExerFlags(std::uint32_t flags0, std::uint32_t flags1 = 0) const;
    Type withoutExerFlags(std::uint32_t flags1) const;

    // ---- For the builder ----

    struct Tagging
    {
        std::uint16_t tag;
        bool isExplicit;
        friend bool operator==(const Tagging&, const Tagging&) = default;
    };

    Asn1 asn1;
    std::uint16_t universalTag;   // 0: none
    Parts* parts = nullptr;       // of types that consist of others; the builder owns them
    const Shape* shape = nullptr; // of a value, or of what the pointer to it points to
    bool isPointer = false;
    bool isPadded = false;
    bool isMagnitude = false;
    std::uint16_t flags = 0; // VyrTypeFlags
    std::string name;
    std::vector<Tagging> taggings; // innermost first
    std::vector<NamedNumber> namedNumbers;
    std::shared_ptr<const Constraint> constraint;
    Instructions instructions;

    Type withDefaultForEmpty(const void* value, std::size_t size, bool isPointer) const;
    Type heldIn(const Shape& shape) const;
    friend bool operator==(const Type&, const Type&) = default;
};

// Where the presence map tells that a component is there: a mask for maps of 1, 2 and 4 octets, or a bit number for any.
struct Presence
{
    template <std::integral Mask>
    constexpr Presence(Mask mask) : mask{static_cast<std::uint32_t>(mask)}
    {
    }
    static constexpr Presence bit(int number)
    {
        Presence presence{0};
        presence.number = number;
        return presence;
    }

    std::uint32_t mask;
    int number = -1;
};

// A component or alternative, a group of additions, or "...".
struct Field
{
    enum class Role : std::uint8_t
    {
        component,
        group,
        more,
        unknown // holds what a newer version sends
    };

    Field();
    Field(const Field&);
    Field(Field&&) noexcept;
    Field& operator=(const Field&);
    Field& operator=(Field&&) noexcept;
    ~Field();

    void holdIn(const Type& held, const Shape& shape);
    void setDefault(const void* value, std::size_t size);

    Role role = Role::component;
    std::uint8_t flags = 0; // VyrFieldFlags
    std::uint32_t offset = 0;
    std::string name;
    std::optional<Type> type;
    std::optional<Presence> presence;
    std::vector<std::uint8_t> defaultValue; // as it lies in memory; empty: zero octets
    std::vector<Field> members;             // of a group
};

template <class Member>
struct FieldOf : Field
{
    // Without a presence bit the component is a pointer, absent when NULL.
    FieldOf optional() { return with(VYR_FIELD_OPTIONAL); }
    FieldOf optional(Presence bit) { return with(VYR_FIELD_OPTIONAL).present(bit); }

    // The same for additions that are neither OPTIONAL nor DEFAULT.
    FieldOf present(Presence bit)
    {
        presence = bit;
        return *this;
    }

    // What the value points to must outlive the table.
    FieldOf defaultsTo(const Member& value)
    {
        setDefault(&value, sizeof value);
        return with(VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT);
    }
    FieldOf defaultsToZero() { return with(VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT); } // NULL stands in the table

    FieldOf removed() { return with(VYR_FIELD_DEFAULT); } // from the specification
    FieldOf unnamed()
    {
        flags &= ~VYR_FIELD_NAMED;
        return *this;
    }
    FieldOf with(unsigned moreFlags)
    {
        flags |= static_cast<std::uint8_t>(moreFlags);
        return *this;
    }
};

// What a type consists of.
struct Parts
{
    std::vector<Field> fields; // of a SEQUENCE, SET or CHOICE
    bool isComplete = false;   // they are known
    bool automaticTags = false;
    bool anyOrder = false;
    bool tagsInExtParms = false;
    bool isObjectClass = false; // encoded never, so its fields have no tags

    std::vector<Type> types; // the element; the contained type's string and itself; the deferred type
    std::string elementName;
    int number = 0; // encoding rules of a contained value; kind of a deferred one

    std::vector<NamedNumber> root, additions; // of an ENUMERATED
    bool isExtensible = false;

    // What the entries of the type say of its components, once they are in the table.
    struct Place
    {
        std::uint16_t firstField = 0;
        std::uint16_t count = 0;
        std::uint16_t additions = 0;
        std::uint16_t dataOffset = 0;
        std::uint32_t tagLists = 0;
        bool isExtensible = false;
    };
    std::optional<Place> place;
    std::uint16_t scopeFlags = 0; // for component relations that refer to components of this type
};

} // namespace vyr::test
