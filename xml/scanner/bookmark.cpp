// Leaving the document's order: pushed texts and bookmarks.
#include <algorithm>

#include "xml/scanner/scanner.hpp"

namespace vyr::xml {

// The next end tag that fits no element would overwrite the name.
Name Scanner::lastingEndTag()
{
    if (isEndTag() && endTag_.text.data() == strayName_.view().data()) {
        charge(endTag_.text.size());
        endTag_.text = lasting_.copy(endTag_.text);
    }
    return endTag_;
}

PushedText::PushedText(Scanner& scanner, const Text& text, Syntax syntax)
    : scanner_{scanner},
      level_{scanner.reader_.level()},
      item_{scanner.item_},
      endTag_{scanner.lastingEndTag()},
      lastTagEnd_{scanner.lastTagEnd_},
      scopeDepth_{scanner.scopeDepth_}
{
    scanner.reader_.pushText(text, syntax);
    scanner.scopeDepth_ = SIZE_MAX;
}

PushedText::~PushedText()
{
    scanner_.reader_.popTo(level_);
    scanner_.item_ = item_;
    scanner_.endTag_ = endTag_;
    scanner_.lastTagEnd_ = lastTagEnd_;
    scanner_.scopeDepth_ = scopeDepth_;
}

Bookmark::Bookmark(Scanner& scanner)
    : scanner_{scanner},
      source_{scanner.reader_.source},
      item_{scanner.item_},
      open_{*scanner.open_},
      endTag_{scanner.lastingEndTag()},
      lastTagEnd_{scanner.lastTagEnd_},
      outerPinned_{scanner.pinned_}
{
    Arena& arena = scanner.elements_;
    arena.release(Arena::later(open_.end, outerPinned_)); // what earlier bookmarks in this element have left
    suspended_ = arena.copyOf(scanner.reader_.suspended());
    if (scanner.isStartTag() && !open_.attributes.empty()) {
        const std::size_t count = open_.attributes.size();
        scanner.charge(count);
        states_ = {static_cast<Attribute::State*>(arena.allocate(count * sizeof(Attribute::State))), count};
        std::ranges::transform(open_.attributes, states_.begin(), &Attribute::state);
    }
    scanner.pinned_ = arena.mark();
    scanner.reader_.hold();
}

Bookmark::~Bookmark()
{
    scanner_.reader_.release();
    scanner_.pinned_ = outerPinned_;
}

std::uint64_t Bookmark::rewind(std::uint64_t costOfAttempt)
{
    scanner_.charge(costOfAttempt);
    const std::uint64_t again = scanner_.reader_.goBack(source_, suspended_);

    reopen(open_);
    scanner_.elements_.release(scanner_.pinned_);
    scanner_.item_ = item_;
    scanner_.endTag_ = endTag_;
    scanner_.lastTagEnd_ = lastTagEnd_;
    for (std::size_t index = 0; index < states_.size(); ++index) open_.attributes[index].state = states_[index];
    return again;
}

// Makes the tag the innermost open one. It recurses once for each element that the attempt has ended: as a rule one at most.
void Bookmark::reopen(Tag& tag)
{
    while (scanner_.open_ != &tag && scanner_.open_->depth >= tag.depth) scanner_.pop();
    if (scanner_.open_ == &tag) return;
    reopen(*tag.parent);

    scanner_.namespaces_.reenter(tag.declarations);
    scanner_.open_ = &tag;
    ++scanner_.reader_.depth;
    scanner_.charge(tag.endOffset - tag.offset); // its attributes and declarations are gone through again
}

} // namespace vyr::xml
