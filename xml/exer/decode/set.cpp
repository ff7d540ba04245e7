// SET, and SEQUENCE with USE-ORDER (X.693 35): the elements of the components come in any order.
#include "xml/exer/decode/match.hpp"
#include "xml/exer/decode/structure.hpp"

namespace vyr::exer::decode {
namespace {

class SetReader : Structure
{
public:
    explicit SetReader(ValueFrame& frame) : Structure{frame}, info_{type_.info.setInfo()} {}

    [[nodiscard]] bool read() { return begin() && (!hasChildren_ || readChildren()) && finish(); }

private:
    [[nodiscard]] bool readChildren()
    {
        std::size_t remaining = 0;
        for (std::size_t index = 0; index < components_.size(); ++index) remaining += !isSeen(index);

        const bool mayHaveMore = skipsUnknown() ? type_.hasElement : type_.plan->isExtensible;
        while (remaining != 0 || mayHaveMore) {
            if (!passSpace()) return false;
            if (!scanner_.isStartTag()) return true;
            std::size_t index = find(scanner_.tag().name);
            if (index == none) [[unlikely]] {
                const Owner owner = ownerOfChild();
                if (owner.what == Owner::extension) {
                    passUnknown();
                    continue;
                }
                if (owner.what != Owner::component) return endAtChild(owner);
                index = owner.index;
            }
            if (isSeen(index)) [[unlikely]]
                return !type_.hasElement || refuse(Row::fieldRepeated, index);
            const bool isAmbiguous = info_ && info_->flags & VYR_EXER_AMBIGUOUS;
            if (isAmbiguous ? !readCandidates(index) : !readComponent(index)) [[unlikely]]
                return false;
            next_ = index + 1 == components_.size() ? 0 : index + 1;
            --remaining;
        }
        return true;
    }

    // A component that was already read matches only when no other does.
    std::size_t find(const xml::Name& name) const
    {
        if (info_ && info_->names) {
            const std::size_t index = lookUp(*info_->names, name);
            const bool isChild =
                index < components_.size() && (type_.takesElements(index) || components_[index].plan->isRemoved);
            return isChild ? index : none;
        }
        const std::size_t index = search(0, name, false);
        return index != none ? index : search(0, name, true);
    }

    // Searches cyclically from the component after the last one read, skipping the first `steps`.
    std::size_t search(std::size_t steps, const xml::Name& name, bool amongSeen) const
    {
        for (; steps < components_.size(); ++steps) {
            const std::size_t index = next_ + steps - (next_ + steps < components_.size() ? 0 : components_.size());
            if (isSeen(index) == amongSeen && type_.takesElements(index) && beginsWith(decoder_, components_[index], name))
                return index;
        }
        return none;
    }

    // The last candidate is not decoded tentatively: its errors are reported. index: of the first one, then of the one that was
    // read.
    [[nodiscard, gnu::noinline]] bool readCandidates(std::size_t& index)
    {
        for (;;) {
            const std::size_t steps = (index + components_.size() - next_) % components_.size();
            const std::size_t other = search(steps + 1, scanner_.tag().name, false);
            if (other == none) break;
            if (tryComponent(index)) return true;
            index = other;
        }
        return readComponent(index);
    }

    const VyrExerSetInfo* const info_;
    std::size_t next_ = 0;
};

} // namespace

void readSet(ValueFrame& frame) { frame.isRefused = !SetReader{frame}.read(); }

} // namespace vyr::exer::decode
