// The reader's sources: the document's blocks, the recording, and the stack of entities and pushed texts.
#include <algorithm>

#include "core/primitives/utf8.hpp"
#include "vyr/world_block.h"
#include "xml/scanner/reader.hpp"

namespace vyr::xml {
namespace {

constexpr std::uint64_t perOctetRead = 100; // what each octet of input adds to a budget

void startAt(Source& source, InputPosition position)
{
    source.line = position.line;
    source.columnZero = static_cast<std::uint32_t>(source.offset()) - position.column;
}

// The octets of a source that are read again when it goes back from "now" to "then". Another source may stand at its level.
std::uint64_t readAgain(const Source& then, const Source* now)
{
    const bool isSame = now && (then.origin == Source::Origin::document || now->end == then.end);
    const std::uint64_t reached = isSame ? now->offset() : then.endOffset;
    return reached - std::min(reached, then.offset());
}

} // namespace

void TextBuffer::appendUtf8(std::uint32_t character)
{
    putUtf8(character, octets_.extend(static_cast<std::size_t>(utf8Size(character))));
}

Reader::Reader(VyrGlobal& world, Input& input)
    : world{world},
      input_{input},
      isInPlace_{input.staysInPlace()},
      hasEnded_{isInPlace_},
      recording_{world},
      isOutermost_{!world.block->nestedCall && !world.block->exerScanner},
      gathered_{world}
{
    if (isOutermost_) world.block->budgets.xmlRead = world.block->budgets.xmlCharged = 0;
    source.lasts = isInPlace_;
    useBlock();
    // A stored encoding is decoded with the position that it had in its document.
    if (world.block->errorLine != 0) startAt(source, {world.block->errorLine, world.block->errorColumn});
}

// ---- The end of the window ----

bool Reader::moveOn()
{
    while (source.at == source.end) {
        if (source.origin != Source::Origin::entity) return refill();
        leaveEntity();
    }
    return true;
}

void Reader::requireMore()
{
    if (!moveOn()) fail(Row::endOfInput);
}

bool Reader::refill()
{
    if (source.origin != Source::Origin::document) return false;
    if (source.endOffset < blockEndsAt()) { // the recording has been replayed
        seek(source.endOffset);
        return true;
    }
    if (hasEnded_) return false;
    leaveBlock();
    hasEnded_ = !input_.tryRefill();
    useBlock();
    return !hasEnded_;
}

std::string_view Reader::gatherName(std::string_view start)
{
    gathered_.clear();
    gathered_.append(start);
    while (isOf(need(), nameOctet)) gathered_.append(takeRun(nameOctet));
    if (gathered_.size() == 0) fail(Row::xmlNameExpected);
    return gathered_.view();
}

bool Reader::keyword(std::string_view word)
{
    for (const char octet : word)
        if (take() != octet) return false;
    if (!isOf(need(), nameOctet)) return true;
    take();
    return false;
}

// ---- The document ----

void Reader::seek(std::uint64_t offset) noexcept
{
    const bool isRecorded = offset < blockStartsAt_;
    const std::string_view window = isRecorded ? recording_.view() : block_;
    const std::uint64_t start = isRecorded ? recordedFrom_ : blockStartsAt_;
    source.begin = window.data();
    source.at = window.data() + static_cast<std::size_t>(offset - start);
    source.end = window.data() + window.size();
    source.endOffset = start + window.size();
}

// Gives up the block as far as it has been read, after recording what may be read again.
void Reader::leaveBlock()
{
    const std::uint64_t offset = documentOffset();
    const std::uint64_t neededFrom = holds_ != 0 ? heldFrom_ : offset;
    const std::uint64_t readTo = std::max(offset, blockStartsAt_);
    if (neededFrom >= blockStartsAt_) {
        recording_.clear();
        recordedFrom_ = neededFrom;
    }
    recording_.append(*inBlock(std::max(neededFrom, blockStartsAt_), readTo));
    handBack();
    block_ = {};
    blockStartsAt_ = readTo;
    if (level_ == 0) seek(offset);
}

void Reader::useBlock()
{
    const Octets window = input_.window();
    block_ = asText(window);
    if (level_ == 0) seek(source.offset());
}

std::optional<std::string_view> Reader::inBlock(std::uint64_t from, std::uint64_t to) const
{
    if (from < blockStartsAt_ || to > blockEndsAt()) return std::nullopt;
    return block_.substr(static_cast<std::size_t>(from - blockStartsAt_), static_cast<std::size_t>(to - from));
}

void Reader::handBack() noexcept
{
    noteOctetsRead();
    const std::uint64_t offset = documentOffset();
    if (offset <= inputStandsAt_) return;
    input_.continueAt(input_.window().data() + static_cast<std::size_t>(offset - inputStandsAt_));
    inputStandsAt_ = offset;
}

Input& Reader::lend()
{
    if (isInPlace_)
        handBack();
    else
        leaveBlock();
    return input_;
}

void Reader::takeBack()
{
    if (!isInPlace_) useBlock();
}

// ---- The stack of sources ----

void Reader::suspend(const Text& text, Source::Origin origin)
{
    if (level_ == mostLevels) fail(Row::xmlTooComplex);
    spend(text.text.size(), origin == Source::Origin::entity || isInEntity());
    suspended_[level_++] = source;
    source.begin = source.at = text.text.data();
    source.end = source.at + text.text.size();
    source.endOffset = text.text.size();
    source.origin = origin;
    source.lasts = true;
    startAt(source, text.position);
}

void Reader::resume(const Source& suspended) noexcept
{
    source = suspended;
    if (source.origin == Source::Origin::document) seek(source.offset());
}

void Reader::pushEntity(const Text& replacement)
{
    // Looking a reference up takes as long as reading this many octets, however short the entity is.
    constexpr std::uint64_t costOfReference = 32;
    spend(costOfReference, true);
    noteEntities();
    suspend(replacement, Source::Origin::entity);
    source.depth = depth;
    source.beganInMarkup = source.isInMarkup;
}

// XML 1.0 4.3.2: markup and elements end in the entity in which they began.
void Reader::leaveEntity()
{
    const Source entity = source;
    if ((entity.isInMarkup && !entity.beganInMarkup) || depth != entity.depth) fail(Row::xmlEntityNotWellFormed);
    if (listener && !entity.beganInMarkup) listener->entityEnds();
    resume(suspended_[--level_]);
    // The text that is being read goes on after the reference, and so does the handling of its white space.
    source.whiteSpace = entity.whiteSpace;
    source.isAfterSpace = entity.isAfterSpace;
    source.isInMarkup = entity.isInMarkup;
}

void Reader::pushText(const Text& text, Syntax syntax)
{
    suspend(text, Source::Origin::text);
    source.syntax = syntax;
    source.whiteSpace = WhiteSpace::keep;
    source.plainClass = plainOctet;
    source.isAfterSpace = source.isInMarkup = false;
}

void Reader::popTo(std::size_t level) noexcept
{
    if (level >= level_) return;
    level_ = level;
    resume(suspended_[level]);
}

std::uint64_t Reader::goBack(const Source& current, std::span<const Source> suspended)
{
    const auto now = [&](std::size_t level) {
        return level < level_ ? &suspended_[level] : level == level_ ? &source : nullptr;
    };
    std::uint64_t again = readAgain(current, now(suspended.size()));
    for (std::size_t level = 0; level < suspended.size(); ++level) again += readAgain(suspended[level], now(level));
    charge(again);

    std::ranges::copy(suspended, suspended_.begin());
    level_ = suspended.size();
    resume(current);
    return again;
}

// ---- The budget ----

void Reader::noteOctetsRead() noexcept
{
    auto& budgets = world.block->budgets;
    furthest_ = std::max(furthest_, documentOffset());
    if (isOutermost_) budgets.xmlRead = std::max(budgets.xmlRead, furthest_);
}

bool Reader::isInEntity() const
{
    const auto isEntity = [](const Source& source) { return source.origin == Source::Origin::entity; };
    return level_ != 0 && (isEntity(source) || std::ranges::any_of(suspended(), isEntity));
}

bool Reader::isOverBudget(std::uint64_t allowance) const
{
    const auto& budgets = world.block->budgets;
    return budgets.xmlCharged > allowance + perOctetRead * budgets.xmlRead;
}

void Reader::charge(std::uint64_t octets) { spend(octets, isInEntity()); }

// With entities, some hundred octets can stand for millions of elements.
void Reader::spend(std::uint64_t octets, bool isFromEntity)
{
    constexpr std::uint64_t allowanceForEntities = 1 << 20;
    noteOctetsRead();
    world.block->budgets.xmlCharged += octets;
    if (isOverBudget(isFromEntity ? allowanceForEntities : usualAllowance)) exhaustBudget();
}

// A message may hold many documents, as contained values or open types, so one in a nested call gets only a small allowance.
void Reader::chargeCopy(std::uint64_t octets)
{
    charge(octets);
    copied_ += octets;
    if (copied_ > (isOutermost_ ? 1 << 20 : 1 << 14) + perOctetRead * furthest_) exhaustBudget();
}

// A failure costs an exception, which takes as long as decoding some hundred octets. A message may hold many documents, as
// contained values or open types, so a document in a nested call gets only a small allowance.
bool Reader::affordsRetry(std::uint64_t octets)
{
    constexpr std::uint64_t costOfFailure = 128;
    const std::uint64_t allowedFailures = (isOutermost_ ? 8192 : 128) + 4 * furthest_;
    retried_ += octets;
    return retried_ <= allowedFailures * costOfFailure;
}

void Reader::exhaustBudget()
{
    world.block->budgets.xmlCharged = INT64_MAX; // for good, whatever is read later
    fail(Row::xmlTooComplex);
}

} // namespace vyr::xml
