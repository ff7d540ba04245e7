// Types with XML encoding instructions, values of them, and the documents that X.693 gives for these. The encoder's tests write
// them; the decoder's read them back.
//
//     for (const DocumentGroup& group : documentGroups()) {
//         Documents documents;
//         group.describe(documents);
//         const Sweep sweep = documents.sweep(rulesNamed("E-XER"));    // its samples: those that are read back
//     }
#pragma once

#include <string>
#include <vector>

#include "tests/support/kept_values.hpp"
#include "tests/support/sweep.hpp"
#include "tests/xml/exer/small_types.hpp"

namespace vyr::test {

using Text = Counted<char>;
using OctetString = Counted<std::uint8_t>;

class Documents : public KeptValues
{
public:
    struct Document
    {
        std::string what;
        int pdu;
        const void* value;
        std::string text; // without XML declaration
        bool isReadBack;  // a decoder makes an equal value of it
        Line line;
    };

    struct Refusal
    {
        std::string what;
        int pdu;
        const void* value;
        int code;
        std::string message; // a part of it
        Line line;
    };

    // A type without a name is called V.
    template <class T>
    void add(const std::string& what, const Type& type, const T& value, const std::string& text, Line line = Line::here())
    {
        all.push_back({what, pduOf(type.as<T>()), keep(value), text, true, line});
    }
    template <class T>
    void addOneWay(const std::string& what, const Type& type, const T& value, const std::string& text, Line line = Line::here())
    {
        add(what, type, value, text, line);
        all.back().isReadBack = false;
    }
    template <class T>
    void refuse(const std::string& what, const Type& type, const T& value, int code, const std::string& message,
                Line line = Line::here())
    {
        refusals.push_back({what, pduOf(type.as<T>()), keep(value), code, message, line});
    }
    template <class T>
    void refuse(const std::string& what, const Type& type, const T& value, const std::string& message, Line line = Line::here())
    {
        refuse(what, type, value, VYR_RC_INVALID_ENCODING, message, line);
    }

    // The same for a SEQUENCE P of the components a and b.
    template <class A, class B>
    void addPair(const std::string& what, const Type& typeA, A a, const Type& typeB, B b, const std::string& text,
                 Line line = Line::here())
    {
        add(what, documents::pair<A, B>(types, typeA, typeB), documents::Pair<A, B>{a, b}, text, line);
    }
    template <class A, class B>
    void refusePair(const std::string& what, const Type& typeA, A a, const Type& typeB, B b, int code,
                    const std::string& message, Line line = Line::here())
    {
        refuse(what, documents::pair<A, B>(types, typeA, typeB), documents::Pair<A, B>{a, b}, code, message, line);
    }
    template <class A, class B>
    void refusePair(const std::string& what, const Type& typeA, A a, const Type& typeB, B b, const std::string& message,
                    Line line = Line::here())
    {
        refusePair(what, typeA, a, typeB, b, VYR_RC_INVALID_ENCODING, message, line);
    }

    Counted<Text> texts(std::initializer_list<std::string_view> texts);

    // rules: the row of E-XER, or a changed copy.
    Sweep sweep(const Rules& rules);

    TableBuilder types;
    std::vector<Document> all;
    std::vector<Refusal> refusals;
    bool isCompact = true;
    std::uint32_t encodingFlags = 0, decodingFlags = 0;
    std::function<void(World&)> setUp;

private:
    int pduOf(const Type& type) { return types.requirePdu(type.name.empty() ? type.named("V") : type); }

    Rules rules_{};
};

struct DocumentGroup
{
    const char* name;
    void (*describe)(Documents&);
};
const std::vector<DocumentGroup>& documentGroups();

inline const std::string declaresXsi = R"( xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance")";

namespace documents {

// documents_simple.cpp
void numbers(Documents& d);
void enumeratorPositions(Documents& d);
void reals(Documents& d);
void characters(Documents& d);
void bitsAndOctets(Documents& d);
void identifiersAndTimes(Documents& d);

// documents_structured.cpp
void attributes(Documents& d);
void lists(Documents& d);
void untagged(Documents& d);
void defaultForEmpty(Documents& d);
void nil(Documents& d);
void typesAndUnions(Documents& d);
void embeddedAndOrdered(Documents& d);
void layout(Documents& d);

// documents_open.cpp
void namespaces(Documents& d);
void defaultNamespace(Documents& d);
void chosenDefaultNamespace(Documents& d);
void allNamespaces(Documents& d);
void qnames(Documents& d);
void anyAttributes(Documents& d);
void anyElements(Documents& d);
void extensions(Documents& d);
void openTypes(Documents& d);

} // namespace documents
} // namespace vyr::test
