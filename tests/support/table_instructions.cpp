/*
 * Attaches XML encoding instructions to a type description. Each method copies the type, changes
 * the instructions of the copy and returns it, so calls can be chained and the instructions of the
 * original stay as they were. Flags add up along a chain, while names, texts and lists replace
 * earlier ones.
 */
#include "tests/support/table_types.hpp"

namespace vyr::test {

Type Type::withExerFlags(std::uint32_t flags0, std::uint32_t flags1) const
{
    Type type = *this;
    type.instructions.flags0 |= flags0;
    type.instructions.flags1 |= flags1;
    return type;
}

// The bits are noted apart and not cleared in flags1, so they stay known when further flags are
// set later.
Type Type::withoutExerFlags(std::uint32_t flags1) const
{
    Type type = *this;
    type.instructions.withoutFlags1 |= flags1;
    return type;
}

Type Type::anyAttributes(Namespaces allowed) const
{
    Type type = withExerFlags(VYR_EXER_ANY_ATTRIBUTES);
    type.instructions.allowed = std::move(allowed);
    return type;
}

// Shares the allowed namespaces with anyAttributes: if both are called, both flags stay but the
// later list holds.
Type Type::anyElement(Namespaces allowed) const
{
    Type type = withExerFlags(VYR_EXER_ANY_ELEMENT);
    type.instructions.allowed = std::move(allowed);
    return type;
}

Type Type::xmlName(std::string_view name) const
{
    Type type = withExerFlags(0, VYR_EXER_OWN_NAME);
    type.instructions.name = name;
    return type;
}

Type Type::inNamespace(std::string_view name, std::string_view prefix) const
{
    Type type = *this;
    type.instructions.namespaceName = name;
    type.instructions.prefix = prefix;
    return type;
}

Type Type::piOrComment(PiPosition position, std::string_view text) const
{
    Type type = *this;
    type.instructions.piOrComment[static_cast<std::size_t>(position)] = text;
    return type;
}

Type Type::text(std::map<std::string, std::string> texts) const
{
    Type type = withExerFlags(0, VYR_EXER_TEXT);
    type.instructions.texts = std::move(texts);
    return type;
}

Type Type::alternativeOrder(std::vector<std::uint16_t> indexes) const
{
    Type type = withExerFlags(0, VYR_EXER_ALTERNATIVE_ORDER);
    type.instructions.alternativeOrder = std::move(indexes);
    return type;
}

// Copies the octets, so the value itself need not outlive the call; whatever a pointer inside it
// refers to is not copied.
Type Type::withDefaultForEmpty(const void* value, std::size_t size, bool isPointer) const
{
    Type type = *this;
    const auto* const octets = static_cast<const std::uint8_t*>(value);
    type.instructions.defaultForEmpty.assign(octets, octets + size);
    type.instructions.defaultIsPointer = isPointer;
    return type;
}

} // namespace vyr::test
