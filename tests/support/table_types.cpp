/*
 * Derives type descriptions from one another. The modifiers copy the Type, change the copy and
 * return it. fields() differs: it fills the Parts that all copies share by pointer, so copies
 * taken earlier see the components too, and it may run only once for each Parts. Constraints are
 * also shared between copies, but are replaced, not altered, when more are added.
 */
#include "tests/support/table_types.hpp"

#include "tests/support/table_tags.hpp"

namespace vyr::test {

Type::Type(Asn1 asn1, int universalTag, Parts* parts)
    : asn1{asn1}, universalTag{static_cast<std::uint16_t>(universalTag)}, parts{parts}
{
}
Type::Type(const Type&) = default;
Type::Type(Type&&) noexcept = default;
Type& Type::operator=(const Type&) = default;
Type& Type::operator=(Type&&) noexcept = default;
Type::~Type() = default;

Field::Field() = default;
Field::Field(const Field&) = default;
Field::Field(Field&&) noexcept = default;
Field& Field::operator=(const Field&) = default;
Field& Field::operator=(Field&&) noexcept = default;
Field::~Field() = default;

void Field::holdIn(const Type& held, const Shape& shape) { type = held.heldIn(shape); }

void Field::setDefault(const void* value, std::size_t size)
{
    defaultValue.resize(size);
    std::memcpy(defaultValue.data(), value, size);
}

// this-> is needed because the parameter hides the function, and the vector made here selects the
// other overload instead of this one again.
Type Type::fields(std::initializer_list<Field> fields) const { return this->fields(std::vector<Field>{fields}); }

Type Type::heldIn(const Shape& shape) const
{
    const bool pointer = shape.form == Form::pointer;
    const Shape& held = pointer ? *shape.element : shape;
    // Shapes are compared by address, so a type with parts stays bound to the first Shape it was
    // given; types without parts may be bound anew.
    if (parts && this->shape && this->shape != &held)
        cannot("a value of " + name + " is held in another struct than the one described");
    Type type = *this;
    type.isPointer = pointer;
    type.shape = &held;
    return type;
}

Type Type::fields(std::vector<Field> fields) const
{
    if (parts->isComplete) cannot(name + " gets its components twice");
    parts->fields = std::move(fields);
    parts->isComplete = true;
    if (parts->automaticTags) tagAutomatically(parts->fields);
    return *this;
}

Type Type::named(std::string_view name) const
{
    Type type = *this;
    type.name = name;
    return type;
}

// Goes to the end of the taggings and so becomes the outermost: the order of calls is the order of
// tagging.
Type Type::implicitTag(Tag tag) const
{
    Type type = *this;
    type.taggings.push_back({tag.code, false});
    return type;
}

Type Type::explicitTag(Tag tag) const
{
    Type type = *this;
    type.taggings.push_back({tag.code, true});
    return type;
}

Type Type::constrained(const Constraint& more) const
{
    Type type = *this;
    type.constraint = std::make_shared<Constraint>(constraint ? *constraint & more : more);
    return type;
}

Type Type::range(std::optional<Number> lower, std::optional<Number> upper) const
{
    return constrained(test::range(std::move(lower), std::move(upper)));
}

Type Type::size(std::optional<Number> lower, std::optional<Number> upper) const
{
    return constrained(sizeIs(test::range(std::move(lower), std::move(upper))));
}

Type Type::from(std::string_view characters) const { return constrained(test::from(characters)); }

Type Type::extensible() const
{
    // The order of calls matters: range(...).extensible() marks the constraint, while
    // extensible().range(...) sets the flag of the type and leaves the constraint unmarked.
    if (!constraint) return with(VYR_TYPE_EXTENSIBLE);
    Type type = *this;
    type.constraint = std::make_shared<Constraint>(constraint->extensible());
    return type;
}

Type Type::names(std::vector<NamedNumber> names) const
{
    Type type = *this;
    type.namedNumbers = std::move(names);
    return type;
}

Type Type::padded() const
{
    Type type = *this;
    type.isPadded = true;
    return type;
}

Type Type::magnitude() const
{
    Type type = *this;
    type.isMagnitude = true;
    return type;
}

// Flags are only added; nothing here clears one.
Type Type::with(unsigned flags) const
{
    Type type = *this;
    type.flags |= static_cast<std::uint16_t>(flags);
    return type;
}

} // namespace vyr::test
