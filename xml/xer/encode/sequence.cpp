// SET, SEQUENCE and CHOICE. Components go out in the order of the table.
#include <algorithm>

#include "coder/encode/additions.hpp"
#include "core/call/frame.hpp"
#include "core/model/facts.hpp"
#include "xml/xer/encode/encoder.hpp"

using namespace vyr;
using namespace vyr::xer::encode;

namespace {

using Component = vyr::xer::encode::Component;

// An addition that only points at its DEFAULT value was not in the encoding, and may follow an absent mandatory one.
bool isThere(const ComponentPlan& component, const std::uint8_t* value)
{
    return !component.isRemoved && component.isPresent(value) && !(component.isAddition && component.pointsAtDefault(value));
}

// Returns MissingAddition::versionEnd.
[[gnu::noinline]] std::uint32_t checkAdditions(Element& sequence)
{
    VyrGlobal& world = sequence.out.world();
    sequence.at = withoutFilledIn(world, *sequence.type->plan, sequence.at);
    const MissingAddition missing =
        findMissingAddition(*sequence.type->plan, [&](const ComponentPlan& member) { return isThere(member, sequence.at); });
    if (missing.error == Row::noMessage) return missing.versionEnd;
    raiseAbout(world, missing.error, *missing.component);
}

// CXER writes the DEFAULT value of an absent component, if the value's version has the component.
bool writesDefault(const Encoder& out, const ComponentPlan& component, std::uint32_t versionEnd)
{
    return out.isCanonical && component.hasDefault && (!component.isAddition || component.number < versionEnd);
}

bool isEmpty(const Element& sequence, std::uint32_t versionEnd)
{
    return std::ranges::none_of(sequence.type->plan->components(), [&](const ComponentPlan& component) {
        return isThere(component, sequence.at) || writesDefault(sequence.out, component, versionEnd);
    });
}

// part: has the component's type and name.
[[gnu::noinline]] void writeIfDue(Element& part, const Type& type, const Component& component, const std::uint8_t* sequence,
                                  std::uint32_t versionEnd)
{
    const ComponentPlan& plan = *component.plan;
    if (isThere(plan, sequence)) {
        part.at = valueInPlace(part.out, *part.type, sequence + plan.offset);
    } else if (writesDefault(part.out, plan, versionEnd)) {
        part.at = defaultOf(part.out.world(), *plan.field).at;
    } else {
        if (part.type->write == writeWithAttributes && !plan.isRemoved) noteAbsent(part.out, component);
        return;
    }
    plan.holdsUnknown ? writeUnknownAdditions(type, part) : writePart(part, Start::newLine);
}

} // namespace

void _vyr_ex_seq(VyrXerEncFrame* frame)
{
    Encoder& out = frame->out;
    const Type& type = *frame->type;
    const std::uint32_t versionEnd = type.hasAdditions ? checkAdditions(*frame) : UINT32_MAX;
    const std::uint8_t* const value = frame->at;
    if (!type.hasMandatory && isEmpty(*frame, versionEnd)) return frame->writeEmpty();
    if (out.isTracing) traceParts(*frame, TraceRecord::About::fieldCount, type.plan->componentCount);

    frame->writeElement([&] {
        Frame path{out.world(), VYR_FRAME_FIELD};
        Element part{out};
        const bool hasFastPaths = out.hasFastPaths;
        for (const Component& component : type.components()) {
            path.enter(*component.plan);
            part.type = component.type;
            part.name = &component.name;
            if (!component.isMandatory) {
                writeIfDue(part, type, component, value, versionEnd);
                continue;
            }
            part.at = valueInPlace(out, *component.type, value + component.offset);
            hasFastPaths ? component.type->write(&part) : writeLaidOut(part, Start::newLine);
        }
        out.newLine();
    });
}

void _vyr_ex_choice(VyrXerEncFrame* frame)
{
    Encoder& out = frame->out;
    const std::span<const Component> alternatives = frame->type->components();
    const std::uint64_t selector = loadUnsigned(frame->at, frame->type->plan->lengthWidth);
    if (out.isTracing) traceParts(*frame, TraceRecord::About::index, selector - 1);
    const Component* const chosen =
        selector - 1 < alternatives.size() ? &alternatives[static_cast<std::size_t>(selector - 1)] : nullptr;
    if (!chosen || chosen->plan->isRemoved) raise(out.world(), Row::badChoiceSelector, selector);

    // As an item of a list a CHOICE has no tags, and the list has begun the line.
    const Start start = frame->name->text.empty() ? Start::sameLine : Start::newLine;
    frame->writeElement([&] {
        Frame path{out.world(), VYR_FRAME_FIELD};
        path.enter(*chosen->plan);
        Element part{out, chosen->type, &chosen->name, valueInPlace(out, *chosen->type, frame->at + chosen->plan->offset)};
        chosen->plan->holdsUnknown ? writeUnknownAlternative(*frame->type, part, start) : writePart(part, start);
        if (start == Start::newLine) out.newLine();
    });
}
