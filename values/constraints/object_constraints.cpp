// Constraints that tie a value to information objects (X.682 clause 10) or an open type to one type (clause 11).
//
//     code      OPERATION.&code ({Operations})           the &code of one of the objects: checkObjectSet
//     argument  OPERATION.&Type ({Operations}{@code})    the &Type of the object with that code: checkRelation
//     extra     OPERATION.&Type (Extra)                  a value of type Extra: checkOpenTypePdu
//
// An open type that is still encoded is not checked.
#include "core/call/call.hpp"
#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "values/compare/compare.hpp"
#include "values/constraints/check.hpp"
#include "values/object_sets/objects.hpp"
#include "values/object_sets/selection.hpp"
#include "vyr/compare_copy.h"

namespace vyr {
namespace {

bool isOpenType(const VyrTypeEntry& type) { return type.kind == VYR_KIND_OPEN_TYPE; }

// Whether only the encoding counts. An encoder sends that, whatever the decoded value is; a decoder may have kept it beside the
// value (DONT_FREE_ENCODED).
bool isEncoded(const Check& check, const OpenTypeParts& parts)
{
    return parts.length != 0 && parts.encoding && !(check.caller == VYR_CALLER_DECODER && parts.decoded);
}

// A decoder leaves the PDU number of some open types at 0, for the constraint that tells it. In the control table it stays so,
// also when a decoded value that refers to a DEFAULT there is checked again.
void completePdu(const Check& check, const Value& openType, OpenTypeParts& parts, int pdu)
{
    const bool isDecoder = check.caller == VYR_CALLER_DECODER;
    if (parts.pdu != 0 || !(isDecoder || check.isInTable)) return;
    parts.pdu = pdu;
    const auto width = static_cast<int>(openTypeLayout(openType.type).pduWidth);
    if (width != 0 && !check.isInTable)
        storeInteger(const_cast<std::uint8_t*>(openType.at), width, static_cast<std::uint64_t>(pdu));
}

// Whether a value of one type can be read as one of the other: of a subtype, such as Message (WITH COMPONENTS {...}).
bool haveSameForm(const VyrTypeEntry& a, const VyrTypeEntry& b)
{
    constexpr unsigned forms = VYR_TYPE_POINTER | VYR_TYPE_OBJECT_HANDLE;
    if (a.kind != b.kind || a.size != b.size || a.lenWidth != b.lenWidth || a.dataOffset != b.dataOffset) return false;
    if ((a.flags ^ b.flags) & forms) return false;
    const Family family = kindInfo(a).family;
    const bool hasNoParts = family == Family::integer || family == Family::hugeInteger || family == Family::characterString;
    return hasNoParts || (a.count == b.count && a.index == b.index);
}

// Whether the decoded value of an open type can be read as one of the type.
bool isReadableAs(const Check& check, const OpenTypeParts& parts, const VyrTypeEntry& type)
{
    const VyrTypeEntry* const own = findContentsPdu(check.world, check.table, parts.pdu);
    return own && haveSameForm(*own, type);
}

// In a union with others, which a value may belong to instead.
bool isAlternative(const Check& check, const VyrConstraintNode& node)
{
    const bool isFirst = &node == check.table.constraints;
    return operatorOf(node) == ConstraintOperator::unionWith ||
           (!isFirst && operatorOf((&node)[-1]) == ConstraintOperator::unionWith);
}

// One constraint selects the type by which the contents of an open type are coded. Any other that must hold only narrows them:
// they are a value of its type too, but keep their PDU number, or PER would send other octets than the receiver expects.
bool isNarrowing(const Check& check, const Value& openType, const VyrConstraintNode& node)
{
    const VyrConstraintNode* const selecting = selectingConstraint(check.table, openType.type);
    return selecting && selecting != &node && !isAlternative(check, node);
}

// Class fields that any value fits.
bool fitsAll(const VyrFieldEntry& classField) { return (classField.flags & VYR_FIELD_ADDITION) != 0; }

// Whether the caller's flags let a value pass that matches no object of an extensible set.
bool toleratesUnknown(const Check& check)
{
    switch (check.caller) {
        case VYR_CALLER_DECODER: return true;
        case VYR_CALLER_ENCODER: return (check.flags & VYR_AUTO_ENCODE_WITHOUT_CHECKING_CONSTRAINT) != 0;
        default: return !check.isStrict() && !(check.world.compatFlags & VYR_COMPAT_OLD_OBJECT_RULES);
    }
}

bool sameContents(const Value& a, const Value& b)
{
    const OpenTypeParts x = openTypeParts(a);
    const OpenTypeParts y = openTypeParts(b);
    if (x.pdu != y.pdu) return false;
    const VyrTypeEntry* const type = findContentsPdu(a.world, a.table(), x.pdu);
    if (!type || !x.decoded || !y.decoded) return !x.decoded && !y.decoded;
    const std::size_t size = placeSize(*type);
    return sameObject(valueIn(a.world, *type, a.mapped(x.decoded, size)), valueIn(b.world, *type, b.mapped(y.decoded, size)));
}

// A set, and the field of its class that a node names.
struct ClassField
{
    ClassField(const Check& check, const VyrConstraintNode& node)
        : setIndex{secondIndexIn(node)},
          set{objectSet(check.world, setIndex)},
          field{check.table.fields[indexIn(node)]},
          type{check.table.types[field.type]}
    {
    }

    std::size_t setIndex;
    const VyrInfoObjectSet* set; // nullptr: the program does without information objects
    const VyrFieldEntry& field;
    const VyrTypeEntry& type;
};

// The first object of a set for which a test holds.
template <class Test>
bool anyObject(const Check& check, const VyrInfoObjectSet& set, const Test& test)
{
    const VyrTypeEntry& type = check.table.types[set.type];
    for (const VyrInfoObject* node = set.first; node; node = node->next)
        if (node->object && test(valueAt(check.world, type, node->object))) return true;
    return false;
}

bool fitsAnyObject(const Check& check, const ClassField& wanted, const Value& value)
{
    if (fitsAll(wanted.field)) return true;
    if (!isOpenType(value.type)) return findObject(check.world, *wanted.set, wanted.field, value) != nullptr;
    const int pdu = openTypeParts(value).pdu;
    return anyObject(check, *wanted.set, [&](const Value& object) {
        const Value held = fieldValue(object, wanted.field);
        if (!held) return false;
        return isOpenType(held.type) ? sameContents(held, value) : pduInObject(object, wanted.field) == pdu;
    });
}

} // namespace

// ---- One field ----

bool checkObjectSet(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const Value& value = operand.value;
    const ClassField wanted{check, node};
    if (!wanted.set || (isOpenType(value.type) && isEncoded(check, openTypeParts(value)))) return true;
    if (!fitsAnyObject(check, wanted, value)) {
        const bool passes = toleratesUnknown(check) && !isClosedSet(check.world, wanted.setIndex);
        return check.answer(passes, Row::tableConstraint);
    }
    if (isOpenType(value.type)) {
        const OpenTypeParts parts = openTypeParts(value);
        if (parts.pdu != 0) checkContents(check, value, parts.pdu, parts.decoded);
    }
    return check.answer(true, Row::tableConstraint);
}

// ---- Fields of one object ----

namespace {

class RelationCheck
{
public:
    RelationCheck(Check& check, const Operand& operand, const VyrConstraintNode& node, const void* referenced)
        : check_{check},
          value_{operand.value},
          relation_{node},
          wanted_{check, check.table.constraints[skipMarkers(check.table, secondIndexIn(node))]},
          component_{selectingComponent(check.table, node)},
          key_{check.table.fields[component_.key]},
          referenced_{valueAt(check.world, check.table.types[check.table.fields[component_.field].type], referenced)}
    {
    }

    bool holds()
    {
        if (!wanted_.set || fitsAll(wanted_.field)) return true;
        if (anyMatching([&](const Value& object) { return fits(object); })) return true;

        // The sender's version of an extensible set may have more objects, so there a value passes that fits none.
        if (isClosedSet(check_.world, wanted_.setIndex)) return check_.answer(false, Row::relationConstraint);
        if (contradictsKnownObject()) return check_.answer(false, Row::relationWithoutUniqueField);
        if (!keyFound_ && isComplete() && !(check_.world.internalFlags & VYR_IF_OBJSET_READY)) return true;
        if (!toleratesUnknown(check_)) return check_.answer(false, Row::relationConstraint);
        checkWhatWasDecoded();
        return true;
    }

private:
    // Objects whose key equals the component that the relation refers to.
    template <class Test>
    bool anyMatching(const Test& test)
    {
        const auto testObject = [&](const Value& object) {
            keyFound_ = true;
            return test(object);
        };
        const VyrInfoObjectSet& set = *wanted_.set;
        if (fitsAll(key_) || isOpenType(referenced_.type)) return anyObject(check_, set, testObject);
        if (!referenced_) return false;
        if (isUnique(key_)) {
            const VyrInfoObject* const found = findObject(check_.world, set, key_, referenced_);
            return found && testObject(valueAt(check_.world, check_.table.types[set.type], found->object));
        }
        return anyObject(check_, set, [&](const Value& object) {
            const Value held = fieldValue(object, key_);
            return held && sameInObject(held, referenced_) && testObject(object);
        });
    }

    bool fits(const Value& object)
    {
        if (isOpenType(value_.type) && wanted_.type.kind == VYR_KIND_TYPE_FIELD) return fitsType(object);
        const Value held = fieldValue(object, wanted_.field);
        if (!held) return false;
        if (isOpenType(value_.type) && isEncoded(check_, openTypeParts(value_))) return true;
        return isOpenType(held.type) ? sameContents(held, value_) : sameInObject(held, value_);
    }

    // The object names the type of what the open type holds.
    bool fitsType(const Value& object)
    {
        OpenTypeParts parts = openTypeParts(value_);
        const int pdu = pduInObject(object, wanted_.field, parts.pdu);
        const bool isDecoder = check_.caller == VYR_CALLER_DECODER;
        completePdu(check_, value_, parts, pdu);
        if (isEncoded(check_, parts) || (parts.pdu == 0 && !parts.decoded)) return true;

        const bool isNarrowed = isNarrowing(check_, value_, relation_);
        if (!isDecoder || isNarrowed) { // else it was decoded by this very relation
            const VyrTypeEntry* const type = findContentsPdu(check_.world, check_.table, pdu);
            if (!type) return false;
            if (parts.decoded && parts.pdu != pdu && !isOpenType(*type)) {
                if (!isNarrowed || !isReadableAs(check_, parts, *type)) return false;
                parts.pdu = pdu;
            }
        }
        if (parts.decoded) checkContents(check_, value_, parts.pdu, parts.decoded);
        return true;
    }

    // Whether the key or the value names a known object by a unique field. The other would have to be that object's too.
    bool contradictsKnownObject() const
    {
        if (check_.world.compatFlags & VYR_COMPAT_OLD_OBJECT_RULES) return false;
        if (keyFound_ && isUnique(key_)) return true;
        return isUnique(wanted_.field) && !isOpenType(value_.type) &&
               findObject(check_.world, *wanted_.set, wanted_.field, value_);
    }

    // When the key lies in a component that is absent, no object matches, but a decoder has decoded the contents by the key's
    // DEFAULT value.
    void checkWhatWasDecoded() const
    {
        if (check_.caller != VYR_CALLER_DECODER || !isOpenType(value_.type)) return;
        const OpenTypeParts parts = openTypeParts(value_);
        if (parts.decoded) checkContents(check_, value_, parts.pdu, parts.decoded);
    }

    // An open type that has both a PDU number and a decoded value.
    bool isComplete() const
    {
        if (!isOpenType(value_.type)) return false;
        const OpenTypeParts parts = openTypeParts(value_);
        return check_.caller != VYR_CALLER_DECODER && parts.pdu != 0 && parts.decoded;
    }

    Check& check_;
    const Value& value_;
    const VyrConstraintNode& relation_;
    ClassField wanted_;
    const SelectingComponent component_;
    const VyrFieldEntry& key_;
    Value referenced_;
    bool keyFound_ = false;
};

} // namespace

bool checkRelation(Check& check, const Operand& operand, const VyrConstraintNode& node, const void* referenced)
{
    return RelationCheck{check, operand, node, referenced}.holds();
}

// ---- One type ----

bool checkOpenTypePdu(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    VyrGlobal& world = check.world;
    const Value& value = operand.value;
    if (value.kind().family != Family::openType) return true;
    int pdu = indexIn(node);
    if (world.presetDecFlags & VYR_PRESET_TYPE_INDEXES && pdu >= 1 && pdu <= check.table.pduCount)
        pdu = check.table.pduMap[pdu - 1];
    const VyrTypeEntry* const type = findContentsPdu(world, check.table, pdu);
    if (!type) raise(world, Row::badOpenTypePdu, pdu);

    OpenTypeParts parts = openTypeParts(value);
    if (isOpenType(*type)) return true;
    if (isEncoded(check, parts)) return check.notCompared();
    const bool isDecoder = check.caller == VYR_CALLER_DECODER;
    if (isDecoder && parts.pdu == 0 && !parts.decoded) return check.notCompared();
    if (!check.negated) completePdu(check, value, parts, pdu);
    const bool mayBeSubtype = !check.negated && (isDecoder || isNarrowing(check, value, node));
    const bool belongs = parts.pdu == pdu || (mayBeSubtype && isReadableAs(check, parts, *type));
    if (!check.answer(belongs, Row::typeConstraint, parts.pdu)) return false;
    checkContents(check, value, pdu, parts.decoded);
    return true;
}

} // namespace vyr
