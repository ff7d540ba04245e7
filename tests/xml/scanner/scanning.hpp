// Runs the scanner alone, inside a call as a decoder would, and writes down what it delivers. For tests and the fuzz target.
//
//     scan(world, "<a xmlns='urn:x' b='1'>c<d/></a>", transcript).text      <{urn:x}a b='1'>c<{urn:x}d/></>
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "xml/scanner/scanner.hpp"

namespace vyr::test {

struct Scanned
{
    int code = 0;
    std::string text; // what the work returned, or the message of its failure
    std::uint64_t octetsRead = 0;

    bool operator==(const Scanned&) const = default;
};

using ScannerWork = std::function<std::string(xml::Scanner&)>;

inline Scanned scan(VyrGlobal& world, std::string_view document, const ScannerWork& work,
                    const xml::ScannerSettings& settings = {})
{
    const auto octets = std::make_unique<char[]>(document.size()); // of exactly this size, so that reading on is noticed
    document.copy(octets.get(), document.size());
    const Restore rules{world.encRules, VYR_EXER};
    const Restore line{world.block->errorLine};
    const Restore column{world.block->errorColumn};
    xml::Scanner::link();

    Scanned result;
    memory::beginCall(world);
    auto run = [&](Call&) {
        world.pduNumber = 0;
        Input input{world};
        input.open(octets.get(), static_cast<std::uint32_t>(document.size()));
        xml::Scanner scanner{world, input, settings};
        result.text = work(scanner);
        scanner.finish();
        result.octetsRead = input.position();
    };
    result.code = runCall(world, {Registry::exerDecoder, Direction::decode}, 0, run, [](Call&) {});
    memory::endCall(world);
    if (result.code != 0) result.text = vyrGetErrMsg(&world);
    return result;
}

inline std::string expandedName(const xml::Name& name)
{
    return (name.namespaceName ? "{" + std::string{name.namespaceName} + "}" : "") + std::string{name.local()};
}

// The characters from the pending item on, up to the next tag or the end.
inline std::string characters(xml::Scanner& scanner)
{
    std::string text;
    for (; scanner.isCharacter(); scanner.next()) text += scanner.run();
    return text;
}

inline std::string valueOf(xml::Scanner& scanner, xml::Attribute& attribute)
{
    attribute.state = xml::Attribute::State::used;
    const xml::PushedText value{scanner, attribute};
    scanner.next();
    return characters(scanner);
}

// Deals with the pending item and, unless that ends the root element, reads the next.
inline std::string step(xml::Scanner& scanner)
{
    if (scanner.isCharacter()) return characters(scanner);
    xml::Tag& tag = scanner.tag();
    std::string text = "</>";
    if (scanner.isStartTag()) {
        text = "<" + expandedName(tag.name);
        for (xml::Attribute& attribute : tag.attributes)
            text += " " + expandedName(attribute.name) + "='" + valueOf(scanner, attribute) + "'";
        text += tag.isEmpty ? "/>" : ">";
    }
    if (!scanner.isStartTag() || tag.isEmpty) scanner.closeElement(tag);
    if (scanner.depth() != 0) scanner.next();
    return text;
}

// From the pending item to the end of the root element.
inline std::string rest(xml::Scanner& scanner)
{
    std::string text;
    while (scanner.depth() != 0) text += step(scanner);
    return text;
}

inline std::string transcript(xml::Scanner& scanner)
{
    scanner.readProlog();
    return rest(scanner);
}

} // namespace vyr::test
