/*
 * Turns the documents that a group has described into a sweep, and lists the groups under their
 * names. A group's function fills the list of documents and may also change the types, the flags
 * and the set-up. sweep() reads all of these, so it has to come after that function.
 */
#include "tests/xml/exer/documents.hpp"

namespace vyr::test {

Counted<Text> Documents::texts(std::initializer_list<std::string_view> texts)
{
    std::vector<Text> copies;
    for (const std::string_view text : texts) copies.push_back(pointingTo({types.records().text(text), text.size()}));
    return listOf<Text>(copies);
}

Sweep Documents::sweep(const Rules& rules)
{
    rules_ = rules;
    // The flags of the given row are replaced, not added to: isCompact alone decides them.
    rules_.flags = isCompact ? COMPACT_XER_ENCODING : 0;
    // Document::text has no XML declaration, so the encoder must not write one either.
    Sweep sweep{types, rules_, {}, encodingFlags | NO_XML_DECLARATION, decodingFlags, setUp};
    // One-way documents are left out unless the rules only encode, since reading them back would
    // not give an equal value.
    for (const Document& document : all)
        if (document.isReadBack || rules.has(Rules::encodesOnly))
            sweep.samples.push_back({document.what, document.pdu, document.value,
                                     Octets(reinterpret_cast<const std::uint8_t*>(document.text.data()), document.text.size()),
                                     true, document.line});
    return sweep;
}

const std::vector<DocumentGroup>& documentGroups()
{
    using namespace documents;
    static const std::vector<DocumentGroup> groups = {
        {"Numbers", numbers},
        {"EnumeratorPositions", enumeratorPositions},
        {"Reals", reals},
        {"Characters", characters},
        {"BitsAndOctets", bitsAndOctets},
        {"IdentifiersAndTimes", identifiersAndTimes},
        {"Attributes", attributes},
        {"Lists", lists},
        {"Untagged", untagged},
        {"DefaultForEmpty", defaultForEmpty},
        {"Nil", nil},
        {"TypesAndUnions", typesAndUnions},
        {"EmbeddedAndOrdered", embeddedAndOrdered},
        {"Layout", layout},
        {"Namespaces", namespaces},
        {"DefaultNamespace", defaultNamespace},
        {"ChosenDefaultNamespace", chosenDefaultNamespace},
        {"AllNamespaces", allNamespaces},
        {"QNames", qnames},
        {"AnyAttributes", anyAttributes},
        {"AnyElements", anyElements},
        {"Extensions", extensions},
        {"OpenTypes", openTypes},
    };
    return groups;
}

} // namespace vyr::test
