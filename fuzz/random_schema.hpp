// Types with XML encoding instructions, as if translated from some XML Schema, and documents for them.
//
//     RandomSchema schema{table, random};                     PDU 1
//     const std::string text = schema.document(random);
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "fuzz/random.hpp"
#include "fuzz/respelling.hpp"
#include "fuzz/variant.hpp"
#include "tests/support/table_builder.hpp"

namespace vyr::fuzz {

class RandomSchema
{
public:
    RandomSchema(test::TableBuilder& table, Random& random, const Variant& variant = {});

    // Mostly valid.
    std::string document(Random& random) const;

    // Whether one document may stand for several values: there are unions, white-space rules, defaults or kept XML.
    bool changesValues() const { return changesValues_; }

    // Whether a value may hold XML as it was written.
    bool keepsXml() const { return keepsXml_; }

    // With EMBED-VALUES, white space between tags is a value.
    XmlFreedom freedom() const { return hasMixedContent_ ? XmlFreedom::butNoSpace : XmlFreedom::everywhere; }

    // Whether the elements of different components may have the same name, which no valid schema allows.
    bool isAmbiguous() const { return isAmbiguous_; }

    // Whether an UNTAGGED type is extensible.
    bool hidesAdditions() const { return hidesAdditions_; }

private:
    struct Content
    {
        std::string attributes; // each with a space in front
        std::string text;
    };
    struct Part
    {
        test::Type type;
        std::function<Content(Random&)> write;
    };
    struct Member
    {
        std::string name;
        Part part; // writes what the member adds to the enclosing element
        bool isOptional = false;
        bool isAddition = false;
    };

    static Part samples(const test::Type& type, std::vector<std::string> texts);

    Part word();
    Part characterData(bool inAttribute = false);
    Part unionOf();
    Part content(int depth);
    Part sequence(int depth, bool isUntagged);
    Part choice(int depth);
    Part typedChoice(int depth);
    Part list(int depth, bool isUntagged);

    Member child(int depth, bool mayBeUntagged = true);
    Member attribute();
    Member inElement(Part part);
    Member wildcard();

    test::Type structure(test::Asn1 kind, const std::vector<Member>& members, bool isExtensible);
    test::Type listOf(const test::Type& element, const std::string& elementName = {});
    test::Type perhapsBehindPointer(const test::Type& type);
    std::string freshName();
    bool mayChange(std::uint32_t percent) { return changesValues_ && random_.chance(percent); }

    test::TableBuilder& table_;
    Random& random_;
    const Variant variant_;
    const bool changesValues_ = random_.chance(60);
    const bool isAmbiguous_ = changesValues_ && random_.chance(40);
    const bool isModified_ = random_.chance(70);
    const bool keepsUnknown_ = variant_.keepsUnknown(changesValues_ && random_.chance(40));
    bool keepsXml_ = false;
    bool hasMixedContent_ = false;
    bool hidesAdditions_ = false;
    std::deque<test::Shape> shapes_;
    int names_ = 0;
    std::function<Content(Random&)> root_;
};

} // namespace vyr::fuzz
