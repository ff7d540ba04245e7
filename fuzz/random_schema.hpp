// Types with XML encoding instructions, as if translated from some XML Schema, and documents for them.
//
//     RandomSchema schema{table, random};                     PDU 1
//     const std::string text = schema.document(random);
#pragma once

#include <deque>
#include <functional>
#include <optional>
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
    RandomSchema(const RandomSchema&) = delete;
    RandomSchema& operator=(const RandomSchema&) = delete;

    // Mostly valid.
    std::string document(Random& random) const;

    // Whether one document may stand for several values.
    bool changesValues() const { return hasUnions_ || mayBeAmbiguous_; }

    // Whether a value may hold XML as it was written.
    bool keepsXml() const { return keepsXml_; }

    // With EMBED-VALUES, white space between tags is a value.
    XmlFreedom freedom() const { return hasMixedContent_ ? XmlFreedom::butNoSpace : XmlFreedom::everywhere; }

    // Whether an element may belong to one component or another, which no valid schema allows.
    bool isAmbiguous() const { return isAmbiguous_; }

    // Whether an alternative of a newer version is UNTAGGED, and so may have many elements, or an attribute of one holds a
    // QName, whose prefix is not declared where it is sent on.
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
        std::vector<std::string> elements = {}; // the names of those that it adds to the enclosing one
        bool mayJoinNext = false;               // without its additions, two in a row may read as one
    };
    struct Member
    {
        std::string name;
        Part part; // writes what the member adds to the enclosing element
        bool isOptional = false;
        bool isAddition = false;
        bool hasDefault = false; // and is an INTEGER
    };

    // Its key selects the type of an open type.
    struct Object
    {
        std::int32_t key;
        std::uint16_t pdu;
    };

    static Part samples(const test::Type& type, std::vector<std::string> texts);

    Part word();
    Part characterData(bool inAttribute = false);
    Part unionOf();
    Part whole(const std::string& name, const Part& inner);
    Part content(int depth);
    Part keyed();
    Part containing();
    Part sequence(int depth, bool isUntagged);
    Part choice(int depth);
    Part typedChoice(int depth);
    Part list(int depth, bool isUntagged);

    Member child(int depth, bool mayBeUntagged = true);
    Member attribute();
    Member inElement(Part part);
    Member withDefault();
    Member wildcard();
    std::vector<std::string> elementsOf(const std::vector<Member>& members, bool isExtensible);

    test::Type structure(test::Asn1 kind, const std::vector<Member>& members, bool isExtensible);
    test::Type listOf(const test::Type& element, const std::string& elementName = {});
    test::Type perhapsBehindPointer(const test::Type& type);
    std::string freshName();
    bool mayChange(std::uint32_t percent) { return mayChange_ && random_.chance(percent); }

    test::TableBuilder& table_;
    Random& random_;
    const Variant variant_;
    const bool mayChange_ = random_.chance(60);
    const bool mayBeAmbiguous_ = mayChange_ && random_.chance(40);
    const bool isModified_ = random_.chance(70);
    const bool keepsUnknown_ = variant_.keepsUnknown(mayChange_ && random_.chance(40));
    bool keepsXml_ = false;
    bool hasMixedContent_ = false;
    bool hasUnions_ = false;
    bool hidesAdditions_ = false;
    bool isAmbiguous_ = false;
    std::deque<test::Shape> shapes_;
    Object objects_[3] = {{5, 2}, {127, 3}, {0, 1}}; // the last one for a whole document in itself
    std::optional<test::ObjectSet> objectSet_;
    std::optional<Part> held_; // in strings and open types
    int names_ = 0;
    int qnames_ = 0;         // types
    mutable int nested_ = 0; // documents in open types
    std::function<Content(Random&)> root_;
};

} // namespace vyr::fuzz
