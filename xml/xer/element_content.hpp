// Follows the tags of an element whose type is not known, to find its end and to refuse mixed content, which XER does not have:
// text may stand only in an element that holds nothing else but empty elements.
//
// It counts the depth and keeps no names, so any nesting takes no memory.
#pragma once

#include <cstdint>

namespace vyr::xer {

class ElementContent
{
public:
    bool isOpen() const { return depth_ != 0; }

    // White space counts under CXER only.
    void addText() { hasText_ = true; }

    // False: there is text where the tag does not allow it.
    bool addStartTag()
    {
        ++depth_;
        isAfterEndTag_ = false;
        return !hasText_;
    }
    bool addEmptyTag() const { return !(hasText_ && isAfterEndTag_); }
    bool addEndTag()
    {
        const bool isMixed = hasText_ && isAfterEndTag_;
        --depth_;
        isAfterEndTag_ = true;
        hasText_ = false;
        return !isMixed;
    }

private:
    std::uint64_t depth_ = 0;
    bool hasText_ = false;
    bool isAfterEndTag_ = false; // of an element inside the innermost one
};

} // namespace vyr::xer
