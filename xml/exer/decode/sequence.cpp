// SEQUENCE: the elements of the components come in their order (X.680 25.20).
#include "xml/exer/decode/match.hpp"
#include "xml/exer/decode/structure.hpp"

namespace vyr::exer::decode {
namespace {

// Makes one forward pass over the components. next_ is the first one that the coming element may
// belong to, and a match at index moves it to index + 1, so search() no longer offers earlier
// ones. Components that were passed over stay unseen, and finish() decides whether they may be
// absent.
class SequenceReader : Structure
{
public:
    explicit SequenceReader(ValueFrame& frame) : Structure{frame}, insertionPoint_{type_.insertionPoint()}
    {
        // If the first position has VYR_EXER_INSERTION_ONLY, positions_ stays null: find() then
        // searches the components one by one, and no element counts as ambiguous.
        const VyrExerSequenceInfo* const info = type_.info.sequenceInfo();
        if (info && info->positions && !(info->positions[0].flags & VYR_EXER_INSERTION_ONLY)) positions_ = info->positions;
    }

    [[nodiscard]] bool read() { return begin() && (!hasChildren_ || readChildren()) && finish(); }

private:
    [[nodiscard]] bool readChildren()
    {
        for (;;) {
            while (next_ < components_.size() && isSeen(next_)) ++next_;
            if (next_ == components_.size() && !mayHaveMore()) return true;
            if (!passSpace()) return false;
            if (!scanner_.isStartTag()) return true;
            const xml::Name& name = scanner_.tag().name;
            const bool isExpected = next_ != components_.size() && isNamed(components_[next_], name);
            std::size_t index = isExpected ? next_ : find(name);
            if (index == none) [[unlikely]] {
                const Owner owner = ownerOfChild(next_);
                if (owner.what == Owner::extension) {
                    passUnknown();
                    // After an extension that is not skipped, matching goes on at the insertion
                    // point: if that is 2, components 0 and 1 are no longer searched.
                    if (!skipsUnknown()) next_ = insertionPoint_;
                    continue;
                }
                if (owner.what != Owner::component) return endAtChild(owner);
                index = owner.index;
            }
            // search() passes over components that are not open, but the name table and
            // ownerOfChild() may give one that was already read.
            if (!isExpected && isSeen(index)) return refuse(Row::fieldRepeated, index);
            const bool isAmbiguous = positions_ && positions_[next_].flags & VYR_EXER_AMBIGUOUS;
            if (isAmbiguous ? !readCandidates(index) : !readComponent(index)) [[unlikely]]
                return false;
            // readCandidates() may have changed index to a later candidate, so next_ is set only
            // now.
            next_ = index + 1;
        }
    }

    // Behind the last component.
    bool mayHaveMore() const
    {
        // If this is false, readChildren() returns before passSpace() and leaves what follows the
        // last component unread.
        return type_.hasElement || (type_.plan->isExtensible && insertionPoint_ == components_.size() && !skipsUnknown());
    }

    static bool isNamed(const Component& component, const xml::Name& name)
    {
        return component.isNamed && component.isElement && name.is(component.type->namespaceName, component.name);
    }

    [[gnu::noinline]] std::size_t find(const xml::Name& name)
    {
        if (next_ == components_.size()) return none;
        if (!positions_ || !positions_[next_].names) return search(next_, name);
        const std::size_t index = lookUp(*positions_[next_].names, name);
        // A component that holds unknown elements does not count as a match, so the element goes
        // on to ownerOfChild().
        return index >= components_.size() || components_[index].plan->holdsUnknown ? none : index;
    }

    std::size_t search(std::size_t first, const xml::Name& name) const
    {
        for (std::size_t index = first; index < components_.size(); ++index) {
            if (!isOpen(index)) continue;
            if (beginsWith(decoder_, components_[index], name)) return index;
            // A required component cannot be passed over. With a OPTIONAL, b required and c, an
            // element c at position 0 finds nothing, because the search ends at b.
            if (components_[index].isRequired) break;
        }
        return none;
    }

    // The last candidate is not decoded tentatively: its errors are reported. index: of the first one, then of the one that was
    // read.
    [[nodiscard, gnu::noinline]] bool readCandidates(std::size_t& index)
    {
        // If components 1 and 3 both match, 1 is tried first. If it does not fit, 3 is read for
        // good, unless a later one matches too.
        while (!components_[index].isRequired) {
            const std::size_t other = search(index + 1, scanner_.tag().name);
            if (other == none) break;
            if (tryComponent(index)) return true;
            index = other;
        }
        return readComponent(index);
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
    // An order can also come from the enclosing frame, so the kind of the type alone does not
    // settle it.
    const bool isInAnyOrder = frame.type.entry().kind == VYR_KIND_SET || frame.order || frame.type.orderIndex != none;
    isInAnyOrder ? readSet(frame) : readSequence(frame);
}

void _vyr_dex_normal_seq(VyrExerDecFrame* frame) { readInOrderOfType(*frame); }
void _vyr_dex_set(VyrExerDecFrame* frame) { readInOrderOfType(*frame); }
