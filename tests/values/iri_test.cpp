/*
 * Checks the rules for object identifiers written as paths, such as /ISO/Member-Body/840, and the
 * reports made when one is broken. Most tests go through faultOf, which turns the result of
 * findIriFault into a short text, so that tables of inputs can be compared with plain strings. A
 * separate test cuts long quotations to size with quote, and the last one runs checkIri against a
 * world that records each message it is given.
 */
#include "values/oid/iri.hpp"

#include <gtest/gtest.h>

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "vyr/world.h"

namespace vyr::test {
namespace {

// "" for a valid value, else the number of the message and what it quotes.
std::string faultOf(std::string_view text, Iri form = Iri::absolute)
{
    const auto fault = findIriFault(text, form);
    if (!fault) return "";
    // The row tells a fault in the form of the whole value from a fault in one arc: "/1//2" gives
    // "value /1//2", while "/1/40" gives "arc 40".
    return (fault->row == Row::badOidIri ? "value " : "arc ") + std::string{fault->quoted};
}

TEST(OidIri, KnowsTheArcsBelowTheRoots)
{
    // The limits depend on the place. Below root 1 the arc 39 still passes and 40 doesn't, but
    // root 2 takes 40. Numbers directly below /0/0 run from 1 to 26, yet 27 is valid in /0/2/27
    // and /1/0/27.
    for (const std::string_view valid :
         {"/ISO/Member-Body/840", "/1/2/840", "/iso/2", "/ISO", "/2", "/1/9", "/1/39", "/ITU-T/Recommendation/X", "/0/0/24",
          "/0/0/26", "/0/0/9", "/0/2/27", "/0/Recommendation/X/a", "/1/0/27", "/Joint-ISO-ITU-T/Example", "/2/40", "/Other/40",
          "/1/2/0/10"}) {
        EXPECT_EQ(faultOf(valid), "") << valid;
    }
    EXPECT_EQ(faultOf("/ISO/Registration-Authority/19785.CBEFF"), "");
    EXPECT_EQ(faultOf("/ISO/Registration_Authority/19785.CBEFF"), "") << "as published modules write it";
    // An empty arc spoils the form, so the whole value is quoted. A wrong number, an unknown name
    // or a leading zero concerns one arc, and just that arc is quoted, even if valid ones follow
    // it as in "/0/0/01/5".
    const struct
    {
        std::string_view text;
        std::string_view fault;
    } cases[] = {
        {"", "value "},
        {"/", "value /"},
        {"1/2", "value 1/2"},
        {"//1", "value //1"},
        {"/1/", "value /1/"},
        {"/1//2", "value /1//2"},
        {"/2//2", "value /2//2"},
        {"/1/2/", "value /1/2/"},
        {"/1/2/3//4", "value /1/2/3//4"},
        {"/0/0/", "value /0/0/"},
        {"/0/0/7/", "value /0/0/7/"},
        {"/ISO/40", "arc 40"},
        {"/ISO/05", "arc 05"},
        {"/ISO/Recommendation/1", "arc Recommendation"},
        {"/ISO/Standar", "arc Standar"},
        {"/0/0/27", "arc 27"},
        {"/0/0/x", "arc x"},
        {"/0/0/0", "arc 0"},
        {"/0/0/01/5", "arc 01"},
        {"/1/2/012/5", "arc 012"},
        {"/1/2/5/00", "arc 00"},
    };
    for (const auto& [text, fault] : cases) EXPECT_EQ(faultOf(text), fault) << text;
}

TEST(OidIri, ARelativeValueBeginsAnywhere)
{
    EXPECT_EQ(faultOf("2/840", Iri::relative), "");
    EXPECT_EQ(faultOf("1/40", Iri::relative), "");
    // A relative value has no known roots, so 40 may follow 1. A lone 0 is valid here, and the
    // leading zero of "0.5" does no harm because that arc is not a number.
    EXPECT_EQ(faultOf("0.5/0-1/0/10", Iri::relative), "");
    EXPECT_EQ(faultOf("", Iri::relative), "value ");
    EXPECT_EQ(faultOf("/840", Iri::relative), "value /840");
    EXPECT_EQ(faultOf("2/012", Iri::relative), "arc 012");
    EXPECT_EQ(iriForm(35), Iri::absolute);
    EXPECT_EQ(iriForm(36), Iri::relative);
}

TEST(OidIri, ArcsTakeLettersOfAllLanguagesAndNoOtherSigns)
{
    using namespace std::string_view_literals;
    for (const std::string_view valid : {"aZ09-._~"sv, "\xC2\xA0"sv, "\xED\xBF\xBE"sv, "\xEF\xA4\x80"sv, "\xF0\x90\x80\x80"sv,
                                         "\xF3\xA1\x80\x80"sv, "\xF3\xAF\xBF\xBD"sv}) {
        EXPECT_EQ(faultOf(valid, Iri::relative), "") << valid;
    }
    // The sv suffix keeps the length of each literal, so the zero octet in "a\0" is a part of the
    // arc; a conversion from a plain pointer would end before it.
    for (const std::string_view bad :
         {"a b"sv, "a\0"sv, "a%20"sv, "\x7F"sv, "\x80"sv, "\xC3"sv, "\xC3g"sv, "\xC2\x9F"sv, "\xC1\x81"sv /* an overlong A */,
          "\xED\xBF\xBF"sv, "\xEE\x80\x80"sv, "\xEF\xBF\xB0"sv, "\xF0\x9F\xBF\xBE"sv, "\xF3\xA0\x80\x80"sv,
          "\xF3\xAF\xBF\xBE"sv, "\xF3\xB0\x80\x80"sv}) {
        EXPECT_EQ(faultOf(bad, Iri::relative), "arc " + std::string{bad}) << bad;
    }
}

TEST(OidIri, QuotesTheSurroundingsOfAFault)
{
    const auto quotation = [](std::size_t size, std::size_t bad) {
        std::string text(size, 'a');
        // Changing letters make the search below meaningful: in a text of one repeated letter, a
        // quotation that skipped a few signs would still be found.
        for (std::size_t i = 0; i < size; ++i) text[i] = static_cast<char>('a' + i % 26);
        text[bad] = '!';
        std::array<char, 200> room;
        TextOut out{room};
        // The result may be dereferenced without a check because the '!' put into every text is a
        // fault.
        quote(out, *findIriFault(text, Iri::relative));
        // Every quotation shows the fault, and a real part of the text around it.
        std::string_view shown = out.text();
        if (shown.starts_with("...")) shown.remove_prefix(3);
        if (shown.ends_with("...")) shown.remove_suffix(3);
        EXPECT_NE(text.find(shown), std::string::npos);
        EXPECT_NE(shown.find('!'), std::string::npos);
        return std::string{out.text()};
    };
    EXPECT_EQ(quotation(127, 126).size(), 127u);
    // A quotation of 127 signs with dots at one end has room for 124 of the text. Index 123 is
    // thus the last that a quotation from the beginning can show.
    EXPECT_TRUE(quotation(200, 123).ends_with("..."));
    EXPECT_TRUE(quotation(200, 190).starts_with("..."));
    EXPECT_EQ(quotation(200, 190).size(), 127u);
    const std::string middle = quotation(400, 200);
    EXPECT_TRUE(middle.starts_with("...") && middle.ends_with("..."));
    EXPECT_EQ(middle.size(), 127u);
    // Three dots and 60 signs stand before the fault, 60 signs and three dots after it: 3 + 60 + 1
    // + 60 + 3 = 127.
    EXPECT_EQ(middle[63], '!');
    // These two count for the checks within quotation. The last 124 signs of 400 begin at index
    // 276, so the faults lie just before and just at the start of that tail.
    quotation(400, 275);
    quotation(400, 276);
}

struct Listener : VyrGlobal
{
    Listener() : VyrGlobal{}
    {
        // The lambda captures nothing, so that it can serve as a plain function pointer; it gets
        // back to the list by casting the world, which is valid only for a world that is a
        // Listener. "none" keeps a missing detail apart from an empty one.
        errorRoutine = [](VyrGlobal* world, int row, const void* detail) {
            static_cast<Listener*>(world)->heard.push_back(
                {static_cast<Row>(row), detail ? static_cast<const char*>(detail) : "none"});
            return 0;
        };
    }
    std::vector<std::pair<Row, std::string>> heard;
};

TEST(OidIri, ReportsAFaultOnceAndQuotesOnlyForReaders)
{
    Listener world;
    EXPECT_TRUE(checkIri(world, "/1/2", Iri::absolute));
    EXPECT_TRUE(world.heard.empty());
    EXPECT_FALSE(checkIri(world, "/1/40", Iri::absolute));
    EXPECT_FALSE(checkIri(world, "", Iri::relative));
    // For a copier, and below for a decoder with this flag set, the fault is still reported by its
    // row, but without a quotation.
    world.callerIsDecoder = VYR_CALLER_COPIER;
    EXPECT_FALSE(checkIri(world, "/1/40", Iri::absolute));
    world.callerIsDecoder = VYR_CALLER_DECODER;
    world.internalFlags = 0x200000;
    EXPECT_FALSE(checkIri(world, "/1/40", Iri::absolute));
    EXPECT_EQ(world.heard,
              (std::vector<std::pair<Row, std::string>>{
                  {Row::badOidIriArc, "40"}, {Row::badOidIri, ""}, {Row::badOidIriArc, "none"}, {Row::badOidIriArc, "none"}}));
}

} // namespace
} // namespace vyr::test
