/*
 * Puts a table of texts through isWellFormedXml in all four Fragment modes. Each text is listed
 * once, with the strictest mode that still takes it, and the looser modes are expected to take it
 * too. A nest of elements then shows that end-tags are matched by name at depth.
 */
#include "xml/text/fragment_check.hpp"

#include <gtest/gtest.h>

#include <string>

namespace vyr {
namespace {

TEST(FragmentCheck, TellsWhatMayBeCopiedIntoADocument)
{
    // The order counts, since the checks compare with >=. A text marked asMarkup (2) must pass
    // anyContent and anyMarkup but fail oneElement and onlyElement.
    enum Passes
    {
        never,
        asContent,
        asMarkup,
        asElement,
        always
    };
    const std::pair<std::string_view, Passes> cases[] = {
        {"<a>1 > 0\t<b/>\xC3\xA9</a>", always},
        {"<a b=\"x>y\" c='/>'/>", always},
        {"<a><![CDATA[</a><]]><!-- </a> - --><?p </a> ?></a>", always},
        {"<p:a x='1'><b ><c/></b\n></p:a >", always},
        {" <a/>", asElement},
        {"<!-- c --><a/>", asElement},
        {"<a/><?p?>\n", asElement},
        {"", asMarkup},
        {" <!----> ", asMarkup},
        {"<a/>x<a/>", asContent},
        {"x", asContent},
        {"</a><a>", never},
        {"<a b=\"/>", never},
        {"<a b=\"<\"/>", never},
        {"<a><b></b/>", never},
        {"<a>", never},
        {"<a></b>", never},
        {"<a><b></a></b>", never},
        {"x</a>", never},
        {"<a<b/>/>", never},
        {"<a/><", never},
        {"<a><!-- -- --></a>", never},
        {"<a><!--></a>", never},
        {"<a><?></a>", never},
        {"<!DOCTYPE a><a/>", never},
        {"<a>\f</a>", never},
        {"<a>\xE2\x82</a>", never},
        {"<a>\xA9</a>", never},
    };
    for (const auto& [text, passes] : cases) {
        EXPECT_EQ(isWellFormedXml(text, Fragment::anyContent), passes >= asContent) << text;
        EXPECT_EQ(isWellFormedXml(text, Fragment::anyMarkup), passes >= asMarkup) << text;
        EXPECT_EQ(isWellFormedXml(text, Fragment::oneElement), passes >= asElement) << text;
        EXPECT_EQ(isWellFormedXml(text, Fragment::onlyElement), passes >= always) << text;
    }
    // Built from the inside out, so <a> is the innermost pair around <x/> and <z> the root.
    // Changing the only "</a" to "</b" leaves one wrong name below 25 open elements.
    std::string deep = "<x/>";
    for (const char name : std::string{"abcdefghijklmnopqrstuvwxyz"})
        deep = std::string{"<"} + name + ">" + deep + "</" + name + ">";
    EXPECT_TRUE(isWellFormedXml(deep, Fragment::onlyElement));
    deep[deep.find("</a") + 2] = 'b';
    EXPECT_FALSE(isWellFormedXml(deep, Fragment::onlyElement));
}

} // namespace
} // namespace vyr
