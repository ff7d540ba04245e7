// SEQUENCE: the elements of the components come in their order (X.680 25.20).
#include "xml/exer/decode/match.hpp"
#include "xml/exer/decode/structure.hpp"

namespace vyr::exer::decode {
namespace {

class SequenceReader : Structure
{
public:
    explicit SequenceReader(ValueFrame& frame) : Structure{frame}, insertionPoint_{type_.insertionPoint()}
    {
        const VyrExerSequenceInfo* const info = type_.info.sequenceInfo();
        if (info && info->positions && !(info->positions[0].flags & VYR_EXER_INSERTION_ONLY)) positions_ = info->positions;
    }

    [[nodiscard]] bool read()
    {
        if (!begin()) return false;
        if (!hasChildren_)
            next_ = components_.size();
        else if (!readChildren())
            return false;
        if (ownsContent()) {
            if (!frame_.has(isGuessed) && !readToEndTag()) return false;
        } else if (!type_.hasElement && insertionPoint_ == components_.size()) {
            passLastExtensions();
        }
        return finish();
    }

private:
    [[nodiscard]] bool readChildren()
    {
        for (;;) {
            while (next_ < components_.size() && isSeen(next_)) ++next_;
            if (next_ == components_.size()) return true;
            if (!passSpace()) return false;
            if (!scanner_.isStartTag()) return true;
            const xml::Name& name = scanner_.tag().name;
            const Component& expected = components_[next_];
            const bool isExpected =
                expected.isNamed && expected.isElement && name.is(expected.type->namespaceName, expected.name);
            std::size_t index = isExpected ? next_ : find(name);
            if (index == none) [[unlikely]] {
                const Unmatched answer = passUnmatched();
                if (answer == Unmatched::passed) continue;
                return answer == Unmatched::endsValue;
            }
            if (!isExpected && isSeen(index)) return refuse(Row::fieldRepeated, index);
            const bool isAmbiguous = positions_ && positions_[next_].flags & VYR_EXER_AMBIGUOUS;
            if (isAmbiguous ? !readCandidates(index) : !readComponent(index)) [[unlikely]]
                return false;
            next_ = index + 1;
        }
    }

    [[gnu::noinline]] std::size_t find(const xml::Name& name)
    {
        if (!positions_ || !positions_[next_].names) return search(next_, name);
        const std::size_t index = lookUp(*positions_[next_].names, name);
        return index >= components_.size() || components_[index].plan->holdsUnknown ? none : index;
    }

    std::size_t search(std::size_t first, const xml::Name& name) const
    {
        for (std::size_t index = first; index < components_.size(); ++index) {
            if (!isOpen(index)) continue;
            if (beginsWith(decoder_, components_[index], name)) return index;
            if (components_[index].isRequired) break;
        }
        return none;
    }

    // The last candidate is not decoded tentatively: its errors are reported. index: of the first one, then of the one that was
    // read.
    [[nodiscard, gnu::noinline]] bool readCandidates(std::size_t& index)
    {
        while (!components_[index].isRequired) {
            const std::size_t other = search(index + 1, scanner_.tag().name);
            if (other == none) break;
            if (tryComponent(index)) return true;
            index = other;
        }
        return readComponent(index);
    }

    // Handles an element that matches no component.
    [[gnu::noinline]] Unmatched passUnmatched()
    {
        if (const std::size_t index = findForUnknown(next_, insertionPoint_); index != none) {
            next_ = index + 1;
            return readComponent(index) ? Unmatched::passed : Unmatched::refused;
        }
        if (!type_.plan->isExtensible && !skipsUnknown()) return Unmatched::endsValue;
        if (const std::size_t index = findForSkipped(next_); index != none && isKnown()) {
            next_ = index + 1;
            return readComponent(index) ? Unmatched::passed : Unmatched::refused;
        }
        if (isAtOthersElement() || isAtNextComponent(next_)) return Unmatched::endsValue;
        if (!requireUnknown()) return Unmatched::refused;
        if (skipsUnknown()) {
            skipChild();
            return Unmatched::passed;
        }

        if (next_ > insertionPoint_) { // only a value around this one can have an extension here
            if (!isInAttempt() && unknownAround(frame_) != Unknown::refused) return Unmatched::endsValue;
            if (!refuseChild()) return Unmatched::refused;
        }
        for (; next_ < insertionPoint_; ++next_) {
            if (!isMissing(next_) || !type_.takesElements(next_)) continue;
            const bool mayBeEmpty = components_[next_].type->info.has(VYR_EXER_MAY_BE_EMPTY);
            if (!(mayBeEmpty ? readFromEmptyContent(next_) : refuseChild())) return Unmatched::refused;
        }
        passUnknown();
        if (type_.holder) next_ = type_.holder->plan->number - 1;
        return Unmatched::passed;
    }

    [[nodiscard]] bool readToEndTag()
    {
        if (!passSpace()) return false;
        if (scanner_.isStartTag()) {
            if (!skipsUnknown()) {
                if (!type_.plan->isExtensible || next_ != insertionPoint_) return refuseChild();
                hasUnknown_ = true;
            }
            if (!skipChildren()) return false;
        }
        return !scanner_.isNothing() || frame_.refuse(Row::xmlTagExpected);
    }

    const VyrExerPosition* positions_ = nullptr;
    std::size_t insertionPoint_; // the component before which newer versions put theirs
    std::size_t next_ = 0;
};

} // namespace

void readSequence(ValueFrame& frame) { frame.isRefused = !SequenceReader{frame}.read(); }

} // namespace vyr::exer::decode

using namespace vyr::exer::decode;

// The table's record of a type is laid out for the order that the type has, whichever of the two routines was linked for it.
static void readInOrderOfType(VyrExerDecFrame& frame)
{
    const bool isInAnyOrder = frame.type.entry().kind == VYR_KIND_SET || frame.order || frame.type.orderIndex != none;
    isInAnyOrder ? readSet(frame) : readSequence(frame);
}

void _vyr_dex_normal_seq(VyrExerDecFrame* frame) { readInOrderOfType(*frame); }
void _vyr_dex_set(VyrExerDecFrame* frame) { readInOrderOfType(*frame); }
