// The SAX adapter under a small driver, and with it every event of the scanner's listener.
#include "xml/scanner/sax_adapter.hpp"

#include "tests/xml/scanner/scanner_cases.hpp"

namespace vyr::test {
namespace {

using xml::Options;
using xml::SaxAdapter;
using xml::Scanner;

constexpr std::uint32_t namespaceAttributes = 1, stringMode = 2;

// Writes events down. A comment "stop" stops the parse, and one "deaf" takes away the handlers for comments and instructions.
struct Application
{
    template <class... Texts>
    static int note(void* data, const char* event, Texts... texts)
    {
        std::string& log = static_cast<Application*>(data)->log;
        log += event;
        ((log += std::string{" "} + (texts ? texts : "-")), ...);
        log += ";";
        return 0;
    }

    static int comment(void* data, const char* text, std::size_t length)
    {
        auto& self = *static_cast<Application*>(data);
        const std::string body = self.features & stringMode ? std::string{text} : std::string{text, length};
        if (body == "deaf") self.handlers.comment = nullptr, self.handlers.processingInstruction = nullptr;
        return body == "stop" ? 5 : note(data, "comment", body.c_str());
    }

    using Text = const char*;
    std::uint32_t features = 0;
    std::string log;
    xml::SaxHandlers handlers{
        .xmlDeclaration = [](void* d, Text version, Text encoding,
                             int alone) { return note(d, "xml", version, encoding, std::to_string(alone).c_str()); },
        .startDtd = [](void* d, Text name, Text system, Text id,
                       int subset) { return note(d, subset ? "dtd[" : "dtd", name, system, id); },
        .endDtd = [](void* d, Text name) { return note(d, "/dtd", name); },
        .unparsedEntity = [](void* d, Text name, Text system, Text id,
                             Text notation) { return note(d, "unparsed", name, system, id, notation); },
        .notation = [](void* d, Text name, Text system, Text id) { return note(d, "notation", name, system, id); },
        .characters = [](void* d, Text text, std::size_t length) { return note(d, std::to_string(length).c_str(), text); },
        .startPrefixMapping = [](void* d, Text prefix, Text name) { return note(d, "prefix", prefix, name); },
        .processingInstruction =
            [](void* d, Text target, Text text, std::size_t length) {
                return note(d, "pi", target, std::string{text, length}.c_str());
            },
        .comment = comment,
        .startCdata = [](void* d) { return note(d, "cdata"); },
        .endCdata = [](void* d) { return note(d, "/cdata"); },
        .startEntity = [](void* d, Text name) { return note(d, "entity", name); },
        .endEntity = [](void* d, Text name) { return note(d, "/entity", name); },
        .externalEntity = [](void* d, Text name, Text system, Text id) { return note(d, "external", name, system, id); },
    };
};

void drive(Scanner& scanner, SaxAdapter& sax, std::string& log)
{
    for (scanner.readProlog(); scanner.depth() != 0; scanner.next()) {
        if (scanner.isCharacter()) {
            sax.addCharacters(scanner.run());
            continue;
        }
        sax.flushCharacters();
        xml::Tag& tag = scanner.tag();
        if (scanner.isStartTag()) log += "<" + std::string{tag.name.text};
        for (const xml::Attribute& attribute : scanner.isStartTag() ? tag.attributes : std::span<xml::Attribute>{})
            log += " " + std::string{attribute.name.text} + "=" + std::string{attribute.value.text};
        if (scanner.isStartTag()) log += ">";
        if (scanner.isStartTag() && !tag.isEmpty) continue;
        for (const xml::Declaration* own = tag.declarations; own; own = own->nextInTag, sax.dropPrefix())
            log += std::string{"/prefix "} + sax.lastPrefix() + ";";
        scanner.closeScope(tag);
    }
}

ScannerWork parsing(std::uint32_t features)
{
    return [features](Scanner& scanner) {
        Application application{features};
        constexpr std::uint32_t fixed = Options::reportsExternalEntities | Options::replacesReferences;
        SaxAdapter sax{
            scanner, application.handlers, &application, {application.features, namespaceAttributes, stringMode, fixed}};
        try {
            drive(scanner, sax, application.log);
        } catch (const xml::SaxStop& stop) {
            application.log += "stopped " + std::to_string(stop.value);
        }
        return application.log;
    };
}

TEST(XmlSax, ReportsEveryEventInOrder)
{
    for (const std::uint32_t features : {0u, stringMode})
        expectScans(
            parsing(features),
            {
                {"<?xml version='1.0'?><!DOCTYPE a><a/>", "xml 1.0 - 0;dtd a - -;/dtd a;<a>"},
                {"<?xml version='1.1' encoding='utf-8' standalone='no'?><!DOCTYPE a PUBLIC 'p' 's' [<!--c--><?t?>"
                 "<!NOTATION n PUBLIC 'np'><!ENTITY u SYSTEM 'us' NDATA n>]><a/>",
                 "xml 1.1 utf-8 2;dtd[ a s p;comment c;pi t ;notation n - np;unparsed u us - n;/dtd a;<a>"},
                {"<a>12<!--long-->3<!--c--><?t  a?b?><![CDATA[<]]]>4</a>",
                 "<a>2 12;comment long;1 3;comment c;pi t a?b;cdata;2 <];/cdata;1 4;"},
                {"<!DOCTYPE a [<!ENTITY e '1&f;'><!ENTITY f '2'><!ENTITY x PUBLIC 'p' 's'>]><a b='&e;&lt;'>0&e;3&x;</a>",
                 "dtd[ a - -;/dtd a;<a b=12<>1 0;entity e;1 1;entity f;1 2;/entity f;/entity e;1 3;external x s p;"},
                {"<a xmlns:p='u:1'>x<b xmlns=''/></a>", "prefix p u:1;<a>1 x;prefix  -;<b>/prefix ;/prefix p;"},
            });
    expectScans(parsing(namespaceAttributes), {{"<a xmlns:p='u:1'/>", "<a xmlns:p=u:1>/prefix p;"}});
}

TEST(XmlSax, HandlersMayStopTheParseOrLeaveIt)
{
    expectScans(parsing(0), {
                                {"<a>1<!--stop-->2<!--c--></a>", "<a>1 1;stopped 5"},
                                {"<a><?t=?></a>", "!0279S"},
                                {"<a><!--deaf-->1<!--c--><?t=?>2</a>", "<a>comment deaf;2 12;"},
                            });
}

TEST(XmlSax, EventsOutOfOrderAreAnInternalError)
{
    const auto doing = [](void (*events)(SaxAdapter&)) {
        return [events](Scanner& scanner) {
            Application application;
            SaxAdapter sax{scanner, application.handlers, &application, {application.features}};
            return events(sax), "";
        };
    };
    expectScans(doing([](SaxAdapter& sax) { sax.entityEnds(); }), {{"<a/>", "!0276S"}});
    expectScans(doing([](SaxAdapter& sax) { sax.dtdStarts("a", {}, false), sax.dtdStarts("a", {}, false); }),
                {{"<a/>", "!0276S"}});
}

} // namespace
} // namespace vyr::test
