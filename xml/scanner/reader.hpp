// The scanner's lowest layer: where the next octet comes from, and where in the document that is.
//
//     while (reader.need() != '>') reader.take();
//     if (!reader.skip('>')) reader.refuse(Row::xmlTagSyntax);
//
// Octets come from one source at a time: the document, the replacement text of an entity, or a text that the decoder pushed.
// Sources stack. Inner loops run over the window [at, end) of the source and call peek when they reach its end.
//
// The document arrives in blocks, and a block is gone once the next is fetched. While a bookmark may lead back into a block,
// the octets already read are recorded, and going back makes the recording the window:
//
//     recordedFrom_              blockStartsAt_
//     |-------- recording --------|------ block ------|
//
// A column is computed when it is asked for, from the offset at which the line began. So only line ends cost anything.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "coder/decode/input.hpp"
#include "core/base/errors.hpp"
#include "xml/scanner/arena.hpp"
#include "xml/scanner/listener.hpp"
#include "xml/scanner/text.hpp"

namespace vyr::xml {

// What Scanner::nextInMode makes of white space.
enum class WhiteSpace : std::uint8_t
{
    keep,
    replace,  // each by a space
    collapse, // each run by a space
    drop
};

// What a text is read as.
enum class Syntax : std::uint8_t
{
    content,
    attributeValue, // white space that is not written as a reference becomes a space (XML 1.0 3.3.3)
    characters,     // no markup, no references
    cdata
};

// How the text for a message is validated first. A text that fails gets the check's message instead.
enum class NameCheck : std::uint8_t
{
    none,
    qualified,
    noColon
};

struct Source
{
    enum class Origin : std::uint8_t
    {
        document,
        entity, // its line ends are normalised already
        text
    };

    const char* begin = nullptr;
    const char* at = nullptr;
    const char* end = nullptr;
    std::uint64_t endOffset = 0;
    std::uint32_t line = 1;
    std::uint32_t columnZero = ~0u; // low bits of the offset in front of the line's first octet
    std::size_t depth = 0;          // of an entity: the elements that were open when it began
    Origin origin = Origin::document;
    Syntax syntax = Syntax::content;
    WhiteSpace whiteSpace = WhiteSpace::keep;
    std::uint8_t plainClass = plainOctet; // or 0, see holdsBracket
    bool isAfterSpace = false;
    bool isInMarkup = false;
    bool beganInMarkup = false;
    bool lasts = true; // the window stays in memory while the source is read

    // Whether a "]" of a CDATA section, which was looked at, waits to be delivered. Until then no octet is plain.
    bool holdsBracket() const { return plainClass == 0; }

    std::uint64_t offset() const { return endOffset - static_cast<std::uint64_t>(end - at); }
    InputPosition position() const { return {line, static_cast<std::uint32_t>(offset()) - columnZero}; }
    void startLine()
    {
        ++line;
        columnZero = static_cast<std::uint32_t>(offset()) - 1;
    }
};

class Reader
{
public:
    static constexpr int endOfInput = -1;
    static constexpr std::size_t mostLevels = 8;
    static constexpr std::uint64_t usualAllowance = 64 << 20;

    Reader(VyrGlobal& world, Input& input);
    ~Reader() { handBack(); }
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    Source source;
    VyrGlobal& world;
    Listener* listener = nullptr;
    std::uint32_t options = 0;
    std::size_t depth = 0; // open elements

    bool has(std::uint32_t option) const { return (options & option) != 0; }

    // ---- Octets ----

    // The next octet, not consumed; steps out of entities that have ended.
    int peek() { return source.at != source.end || moveOn() ? static_cast<std::uint8_t>(*source.at) : endOfInput; }

    // The same, but never beyond the current entity.
    bool isNextHere(char octet) { return (source.at != source.end || refill()) && *source.at == octet; }

    // The same inside of markup, where the input must not end.
    char need()
    {
        if (source.at == source.end) [[unlikely]]
            requireMore();
        return *source.at;
    }

    // Consumes an octet of markup. Line ends are counted, not normalised.
    char take()
    {
        const char octet = need();
        ++source.at;
        if (octet == '\n' || (octet == '\r' && !isNextHere('\n'))) [[unlikely]]
            source.startLine();
        return octet;
    }

    bool skip(char octet) // no line end
    {
        if (need() != octet) return false;
        ++source.at;
        return true;
    }

    void expect(char octet, Row row)
    {
        if (!skip(octet)) [[unlikely]]
            refuse(row);
    }

    // Whether there was any.
    bool skipSpace()
    {
        if (!isOf(need(), spaceOctet)) return false;
        do take();
        while (isOf(need(), spaceOctet));
        return true;
    }

    // Consumes the octets of a class that follow in the window. The class holds no line ends.
    std::string_view takeRun(std::uint8_t classes)
    {
        const char* const start = source.at;
        source.at = endOfRun(start, source.end, classes);
        return {start, source.at};
    }

    // Reads a word that no name octet follows. False, after the first octet that differs, when something else stands there.
    bool keyword(std::string_view word);

    // ---- Names ----

    // One or more name octets. Valid until something else is read, unless it lasts.
    Text name()
    {
        const InputPosition position = source.position();
        const std::string_view text = takeRun(nameOctet);
        if (source.at == source.end || text.empty()) [[unlikely]]
            return {gatherName(text), position};
        return {text, position};
    }

    // The text itself where it stays in the input, else a copy. For what was read last.
    std::string_view keep(std::string_view text, Arena& arena) const { return lasts(text) ? text : arena.copy(text); }
    bool lasts(std::string_view text) const { return source.lasts && text.data() != gathered_.view().data(); }

    // ---- Sources ----

    std::size_t level() const { return level_; }
    bool isInEntity() const;
    void pushEntity(const Text& replacement);
    void pushText(const Text& text, Syntax syntax);
    void popTo(std::size_t level) noexcept;

    // The sources under the current one, and all of them put back as they were. goBack returns the octets to be read again.
    std::span<const Source> suspended() const { return {suspended_.data(), level_}; }
    std::uint64_t goBack(const Source& current, std::span<const Source> suspended);

    // The document from here on is kept for going back, until the matching release. Holds nest.
    void hold()
    {
        if (holds_++ == 0) heldFrom_ = documentOffset();
    }
    void release() { --holds_; }

    // Octets of the document, when they lie in the current block.
    std::optional<std::string_view> inBlock(std::uint64_t from, std::uint64_t to) const;

    // Sets the Input to the first octet that has not been read.
    void handBack() noexcept;

    // For the time between these two the Input is the caller's, who may close it and open it again.
    Input& lend();
    void takeBack();

    // ---- The budget ----

    // Charges octets that are not read fresh from the input. Raises "Too complex XML document" beyond the call's budget.
    void charge(std::uint64_t octets);
    void spend(std::uint64_t octets, bool isFromEntity);
    bool isOverBudget(std::uint64_t allowance = usualAllowance) const;
    [[noreturn, gnu::cold]] void exhaustBudget();

    // The same with a budget of its own, for what names in the input add to the value.
    void chargeCopy(std::uint64_t octets);

    // Counts what a failed attempt has cost this or a nested reader. False when that is too much.
    bool affordsRetry(std::uint64_t octets);
    bool hasUsedEntities() const { return hasUsedEntities_; }
    void noteEntities() { hasUsedEntities_ = true; }

    // ---- Errors ----

    // Of the octet read last.
    InputPosition lastPosition() const { return {source.line, source.position().column - 1}; }
    void notePosition() const;

    [[noreturn, gnu::cold]] void fail(Row row, Detail detail = {}) const;
    [[noreturn, gnu::cold]] void fail(Row row, const Text& item, NameCheck check = NameCheck::qualified) const;

    // Fails at the next octet.
    [[noreturn, gnu::cold]] void refuse(Row row);

private:
    bool moveOn();
    bool refill();
    [[gnu::cold]] void requireMore();
    [[gnu::cold]] std::string_view gatherName(std::string_view start);

    void suspend(const Text& text, Source::Origin origin);
    void resume(const Source& suspended) noexcept;
    void leaveEntity();

    std::uint64_t documentOffset() const { return (level_ == 0 ? source : suspended_[0]).offset(); }
    std::uint64_t blockEndsAt() const { return blockStartsAt_ + block_.size(); }
    void seek(std::uint64_t offset) noexcept;
    void leaveBlock();
    void useBlock();
    void noteOctetsRead() noexcept;

    Input& input_;
    std::string_view block_;
    std::uint64_t blockStartsAt_ = 0;
    std::uint64_t inputStandsAt_ = 0;
    const bool isInPlace_; // the block is the whole document, and stays
    bool hasEnded_;        // a socket that is asked again would block

    TextBuffer recording_;
    std::uint64_t recordedFrom_ = 0;
    std::uint64_t heldFrom_ = 0;
    std::size_t holds_ = 0;

    const bool isOutermost_;     // a nested call's input may be the product of entities, so it adds nothing to the budget
    std::uint64_t furthest_ = 0; // offset that reading has reached
    std::uint64_t retried_ = 0;  // what affordsRetry has counted, in octets
    std::uint64_t copied_ = 0;   // what chargeCopy has counted
    bool hasUsedEntities_ = false;

    TextBuffer gathered_;
    std::size_t level_ = 0;
    std::array<Source, mostLevels> suspended_;
};

} // namespace vyr::xml
