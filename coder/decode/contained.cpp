// Decodes the contents of CONTAINING values, and manages their encoded forms.
#include "coder/decode/containing.hpp"
#include "coder/decode/paused_input.hpp"
#include "coder/nested/nested_decode.hpp"
#include "coder/nested/path_for_nested.hpp"
#include "core/base/errors.hpp"
#include "core/memory/locked.hpp"
#include "core/model/facts.hpp"
#include "core/notes/notes.hpp"
#include "core/table/constraint_nodes.hpp"
#include "vyr/flags.h"
#include "vyr/open_types.h"

namespace vyr {
namespace {

constexpr bool isPer(std::uint32_t rules) { return rules == VYR_PER_ALIGNED || rules == VYR_PER_UNALIGNED; }

// The encoded form in the value: an OCTET STRING or BIT STRING behind a pointer.
class EncodedForm
{
public:
    // Rules of -1 mean those of the call itself. Throws out an empty encoding at once, before the
    // input is paused or a nested call begins.
    EncodedForm(VyrGlobal& world, const ContainedParts& parts, std::uint8_t* value)
        : world_{world},
          rules_{parts.rules == -1 ? world.encRules : static_cast<std::uint32_t>(parts.rules)},
          type_{world.walkTable->types[parts.encoded->type]},
          at_{value + parts.encoded->offset},
          length_{loadUnsigned(at_, type_.lenWidth)}
    {
        // Only a BIT STRING under PER can hold the encoding of a value that takes no bits.
        if (length_ == 0 && !(isBits() && isPer(rules_))) raise(world, Row::emptyContainedEncoding);
    }

    void* data() const { return load<void*>(at_ + type_.dataOffset); }
    std::uint32_t octets() const { return static_cast<std::uint32_t>(isBits() ? (length_ + 7) / 8 : length_); }

    // Whether the contents consumed the whole encoded form.
    bool isFilledBy(const NestedResult& contents) const
    {
        if (!isBits()) return contents.consumed == length_;
        if (length_ % 8 != 0 && !isPer(rules_)) return false;
        // Under PER a string of 10 bits is filled by 2 consumed octets with 6 bits of padding (16
        // - 6), and one of 16 bits by 2 octets whatever their padding. A string of no bits matches
        // contents that report a single octet or 8 bits of padding.
        const bool takesNoBits = contents.consumed == 1 || contents.paddingBits == 8;
        // X.691 11.1.1 pads the encoding to whole octets. Our encoder leaves the padding out.
        const std::uint64_t padded = std::uint64_t{contents.consumed} * 8;
        return padded == length_ || padded - contents.paddingBits == length_ || (length_ == 0 && takesNoBits);
    }

    void drop()
    {
        if (void* const block = data()) memory::freeHandle(world_, block);
        // Clears the length along with the pointer, so that the value doesn't refer to the freed
        // block.
        std::memset(at_, 0, type_.size);
    }

    const VyrTypeEntry& type() const { return type_; }

private:
    bool isBits() const { return type_.kind == VYR_KIND_BIT_STRING_UNBND; }

    VyrGlobal& world_;
    std::uint32_t rules_;
    const VyrTypeEntry& type_;
    // Points into the value's block, so the form may be used only while decodeContained holds its
    // lock.
    std::uint8_t* at_;
    // In bits for a BIT STRING, else in octets. Read once, so octets() still answers after drop()
    // has cleared the value.
    std::uint64_t length_;
};

NestedResult decodeContents(VyrGlobal& world, const ContainedParts& parts, const EncodedForm& form, std::uint32_t line,
                            std::uint32_t column)
{
    VyrWorldBlock& block = *world.block;
    const bool isText = parts.rules == -1 || parts.rules == VYR_XER || parts.rules == VYR_CXER;
    // Only contents in XER, or under the rules of the call itself, take over the position in the
    // outer text. The Restores here put back the outer call's state and frame on return.
    const Restore errorLine{block.errorLine, isText ? line : 0};
    const Restore errorColumn{block.errorColumn, isText ? column : 0};
    const Restore state{block.state, block.state & ~std::uint32_t{VYR_STATE_DEFERRED_NESTED}};
    const Restore frameKind{world.frames->kind, VYR_FRAME_PDU};
    const Restore frameNumber{world.frames->number, parts.pdu};
    const PathForNested path{world};

    static constinit unsigned char nothing = 0;
    const Locked data{world, form.data()};
    // A string of no bits may have no data block. The nested decoder then gets length 0 with the
    // address of a static octet in place of null.
    const VyrBuf encoding{form.octets(), data.at() ? data.at() : &nothing};
    return decodeNested(world, parts.rules, parts.pdu, encoding, world.nestedDecFlags);
}

// Each level of contained values holds a copy of all the levels inside it. Under RESTRAIN they count against the limit, with
// some slack, so that a limit which just fits a small value is enough.
void holdEncoding(VyrGlobal& world, EncodedForm& form)
{
    constexpr std::uint64_t slack = 64 * 1024;
    const std::uint32_t limit = world.block->budgets.memoryLimit;
    // Added up in 64 bits, so the slack can't wrap a large limit. With a limit of 1000, encodings
    // of up to 66536 octets in total pass.
    if ((notesOf(world).containedOctets += form.octets()) <= limit + slack) return;
    form.drop();
    raise(world, Row::outputBufferTooSmall, limit);
}

bool willBeChecked(const VyrGlobal& world)
{
    return !(world.decFlags & NOCONSTRAIN) && world.walkTable->flags & VYR_TABLE_CONSTRAINTS;
}

} // namespace

ContainedOutcome decodeContained(VyrGlobal& world, const VyrTypeEntry& type, void** handle, std::uint32_t* size,
                                 std::uint32_t* position, Place place, TextPosition text)
{
    const Locked value{world, place.block};
    std::uint8_t* const at = value.at() + place.offset;
    const ContainedParts parts = containedParts(*world.walkTable, type);
    EncodedForm form{world, parts, at};
    const bool isRestrained = (world.nestedDecFlags & RESTRAIN) != 0;
    if (isRestrained) holdEncoding(world, form);

    // Paused only after the steps above, which may raise. The contents' failure comes back as a
    // code, so resume() is reached before it is reported.
    PausedInput input{world, handle, size, position};
    const NestedResult contents = decodeContents(world, parts, form, text.line, text.column);
    if (contents.code == 0) store<void*>(at + parts.decoded->offset, contents.value);
    // Octets left over after the contents count as an error only under the strict rules.
    const bool isFilled = !(world.decFlags & STRICT_ENCODING_DECODING_RULES) || form.isFilledBy(contents);
    if (contents.code == 0 && isFilled && willBeChecked(world)) {
        // The encoded form stays in the value only if a constraint check is to come. Its place is
        // noted as block and offset, because the lock on the block ends with this function. The
        // last member is what was charged to containedOctets, 0 without RESTRAIN.
        notesOf(world).keptEncodings.push_back({{place.block, place.offset + parts.encoded->offset},
                                                form.type().size,
                                                form.data(),
                                                isRestrained ? form.octets() : 0});
    } else {
        form.drop();
        if (isRestrained) notesOf(world).containedOctets -= form.octets();
    }
    return {input.resume(), contents.code, parts.rules, isFilled};
}

void ContainedOutcome::raiseFailure(VyrGlobal& world) const
{
    // The code goes first: how much was consumed says nothing when the contents failed to decode.
    if (code != 0)
        failOrContinue(world, code, rules);
    else if (!isFilled)
        raise(world, Row::containerLengthMismatch);
}

} // namespace vyr

using namespace vyr;

unsigned char* vyrDecodeContainedType(VyrGlobal* world, const VyrTypeEntry* type, void** handle, std::uint32_t* size,
                                      std::uint32_t* position, void* block, std::uint32_t offset, std::uint32_t line,
                                      std::uint32_t column)
{
    if (!isInCall(world)) return nullptr;
    const ContainedOutcome outcome = decodeContained(*world, *type, handle, size, position, {block, offset}, {line, column});
    outcome.raiseFailure(*world);
    return outcome.block;
}

void vyrCloseDecodeContaining(VyrGlobal* world)
{
    WorldNotes* const notes = world ? findNotes(*world) : nullptr;
    if (!notes) return;
    // Clears the strings in the value while the list still tells where they are; forgetEncodings()
    // must come after this loop. A block without an address is passed over.
    for (const KeptEncoding& kept : notes->keptEncodings) {
        const Locked block{*world, kept.place.block};
        if (block.at()) std::memset(block.at() + kept.place.offset, 0, kept.size);
    }
    notes->forgetEncodings();
    world->block->state &= ~std::uint32_t{VYR_STATE_VALUE_HANDLES | VYR_STATE_STORED_ENCODING | VYR_STATE_DEFERRED_NESTED};
}
