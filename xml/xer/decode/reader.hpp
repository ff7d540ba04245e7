// Reads an XER document as tags and characters. It knows the XML that XER uses and no more: no attributes, no prefixes, no
// CDATA sections.
//
//     <age> 41 <!-- years --></age>
//
//     reader.look();             Token::opening   "<" has been read
//     reader.takeTag(age);       Token::start     false for another name; readTag takes any tag
//     reader.look();             Token::text      character is '4'
//     ...
//     reader.look();             Token::end       "</" has been read
//     reader.expectEnd(age);
//
// The name of a tag is left in the input until the caller has said which one it expects: most tags then take one comparison.
// Lines and columns are counted only when a block of input is left or a message needs them.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "coder/decode/containing.hpp"
#include "coder/decode/input.hpp"
#include "core/base/octets.hpp"
#include "xml/xer/canonical.hpp"
#include "xml/xer/decode/tag_name.hpp"

namespace vyr::xer::decode {

enum class Token : std::uint8_t
{
    text,    // one octet of character data
    opening, // a start tag or an empty-element tag, not read yet
    start,
    empty,
    end
};

// What white space, comments and processing instructions are where a token is read. CXER allows no markup of that kind.
enum class Gap : std::uint8_t
{
    inString, // white space is text, a comment an error
    inWord,   // white space is text, a comment reads as one blank
    skipped   // CXER: an error
};

class Reader : public Input
{
public:
    // Where the octets go that are read while it is set: into a marked object, or else into text.
    struct Copy
    {
        Scratch& text;
        void** object = nullptr;
        std::uint64_t length = 0;
    };

    // gathered: where the decoder collects what it reads across blocks.
    Reader(VyrGlobal& world, const Scratch& gathered) : Input{world}, isCanonical{world.encRules == VYR_CXER}, text_{gathered}
    {
    }

    // For stored text, which XER lays out under CXER too.
    Reader(VyrGlobal& world, const Scratch& gathered, std::string_view stored)
        : Input{world, Row::misencodedValue, asOctets(stored)}, isCanonical{false}, text_{gathered}
    {
    }

    // ---- Tokens ----

    [[gnu::always_inline]] Token look(Gap gap = Gap::skipped) { return lookAtOnce() ? token : lookFurther(gap); }

    // Fast path of look, which can't fail. False: nothing is read, for there is white space or other markup, or the block ends.
    [[gnu::always_inline]] bool lookAtOnce()
    {
        if (ahead() < 2) [[unlikely]]
            return false;
        if (at_[0] == '<') {
            if (at_[1] <= '?' && at_[1] != '/') return false;
            token = at_[1] == '/' ? Token::end : Token::opening;
            at_ += token == Token::end ? 2 : 1;
            return true;
        }
        if (at_[0] <= ' ') return false;
        character = *at_++;
        token = Token::text;
        return true;
    }

    // The same, and a tag that opens an element is read.
    Token next(Gap gap = Gap::skipped) { return look(gap) == Token::opening ? readTag() : token; }

    // For Token::opening. takeTag may miss a tag of that name, at the end of a block or with white space in it.
    Token readTag();
    [[gnu::always_inline]] bool takeTag(const TagName& expected)
    {
        const std::size_t size = expected.text.size(), equal = expected.match(at_, ahead());
        if (equal > size) {
            at_ += size + 1;
            token = Token::start;
        } else if (equal == size && equal != 0 && at_[size] == '/' && at_[size + 1] == '>') {
            at_ += size + 2;
            token = Token::empty;
        } else {
            return false;
        }
        name = expected.text;
        return true;
    }

    // Reads the rest of an end tag. expectEnd raises Row::xmlEndTagExpected for any other token and Row::xmlEndTagMismatch for
    // another name.
    void readEndTag();
    void expectEnd(const TagName& expected)
    {
        if (token == Token::end && expected.match(at_, ahead()) > expected.text.size()) [[likely]]
            at_ += expected.text.size() + 1;
        else
            expectEnd(expected.text);
    }
    void expectEnd(std::string_view expected);

    // The XML declaration, if there is one, and what stands before the root element.
    void skipProlog();

    // ---- Character data ----

    // The octets in the window from here on that pass a test. Valid until the next read.
    template <class Test>
    Octets takeRun(Test&& belongs)
    {
        const std::uint8_t* const first = at_;
        const std::uint8_t* after = first;
        while (after != end_ && belongs(*after)) ++after;
        at_ = after;
        return {first, after};
    }

    // The same for a class of octets, see runs.hpp. Quicker, unless most runs are very short.
    template <class Class>
    [[gnu::always_inline]] Octets takeLongRun(Class belongs)
    {
        const std::size_t length = runLength(window(), belongs);
        at_ += length;
        return {at_ - length, length};
    }

    // Like look when an end tag begins here in the window; else nothing is read.
    bool takeEnd()
    {
        if (ahead() < 2 || at_[0] != '<' || at_[1] != '/') return false;
        at_ += 2;
        token = Token::end;
        return true;
    }

    bool isAt(char wanted) const { return token == Token::text && character == wanted; }
    bool isAtDigit() const { return token == Token::text && isDecimalDigit(character); }

    // After a number or another text without white space: passes what may stand before the end tag.
    void finishWord()
    {
        if (token == Token::text && isXmlSpace(character)) [[unlikely]]
            skipTrailingSpace();
    }

    // After "&": the character that the reference stands for.
    std::uint32_t readReference();

    // ---- Single octets, for skipping and capturing elements ----

    std::uint8_t peek()
    {
        if (at_ == end_) [[unlikely]]
            nextBlock();
        return *at_;
    }
    std::uint8_t octet()
    {
        peek();
        return *at_++;
    }

    // After "<", when "!" or "?" follows: passes a comment, a processing instruction or a declaration.
    void skipMarkup();

    // Passes the rest of the input. False at an octet that is no white space.
    bool hasOnlySpaceLeft();

    // back: octets that have just been read from this block, and belong to the copy.
    void beginCopy(Copy& copy, std::size_t back = 0);
    void endCopy();
    Octets endCopyInPlace(); // of a copy that lies in this block: it is counted and returned, not added to the text
    void addToCopy(Copy& copy, Octets octets);

    // ---- Positions and messages ----

    // Counting goes on from a position in the block that is current now. It is paused while a nested call has the input.
    void countFrom(TextPosition position)
    {
        position_ = position;
        counted_ = at_;
    }
    TextPosition textPosition();
    TextPosition pauseCounting();

    [[noreturn, gnu::cold]] void fail(Row row, Detail detail = {});
    [[noreturn, gnu::cold]] void failWithName(Row row, std::string_view tagName);
    [[noreturn, gnu::cold]] void fail(Canonical broken);
    void refuseIfCanonical(Canonical broken)
    {
        if (isCanonical) fail(broken);
    }

    Token token = Token::text;
    std::uint8_t character = 0; // of Token::text
    const bool isCanonical;
    std::string_view name; // of the tag that was read last; valid until the next read

private:
    Token lookFurther(Gap gap);
    std::uint8_t readName();
    std::uint8_t skipSpaceInTag(std::uint8_t first);
    void skipTrailingSpace();
    void skipComment();
    void skipInstruction();
    void skipDeclaration();
    std::uint32_t readCharacterReference();
    [[gnu::cold]] void nextBlock();

    const Scratch& text_;
    const std::uint8_t* counted_ = nullptr; // position_ is that of this octet of the block; nullptr: counting is paused
    TextPosition position_;
    Copy* copy_ = nullptr;
    const std::uint8_t* copied_ = nullptr; // the octets of the block from here on are still to be copied
    std::array<char, longestTagName + 1> nameRoom_;
};

} // namespace vyr::xer::decode
