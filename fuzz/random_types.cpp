/*
 * Draws ASN.1 types at random and enters them in a table, together with the C++ layouts that hold
 * their values. The constructor sets the table's options, two pools of ready leaf types and a set
 * of three keyed objects. addPdu then starts a recursion in which structure, list and holder make
 * components through part, until the depth runs out and simple ends it. Shared state carries it:
 * shapes_ keeps the layouts at stable addresses, key_ is the key that open types may refer to, and
 * heldTypes_ gathers types that need PDU numbers. Those numbers go into the objects last, after
 * the types are registered.
 */
#include "fuzz/random_types.hpp"

#include <algorithm>
#include <cstring>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "core/base/access.hpp"
#include "tests/support/table_tags.hpp"
#include "vyr/flags.h"

namespace vyr::fuzz {
namespace {

using namespace vyr::test;

// Whatever a part is, it lies well at a multiple of 8.
constexpr std::uint32_t aligned(std::size_t offset) { return static_cast<std::uint32_t>((offset + 7) / 8 * 8); }

// Lends its member pointers to table_.unknown in structure(). The offsets of its own members do
// not count there, since place() gives the field its offset afterwards.
struct Unknown
{
    UnknownAdditions* additions;
    UnknownAlternative alternative;
};

// Unlike the types of structure(), whose offsets are computed, this one takes its layout from the
// compiler. The bit 0x80 for the optional next goes with present.
struct Chain
{
    std::uint8_t present;
    VyrOpenTypeValue next;
    std::int32_t key;
};

// The name depends on the number alone, so keyIn can refer to a key component before it is made,
// and moveKey can find it again under the same name.
std::string nameOf(std::uint32_t component) { return std::string{"f"}.append(std::to_string(component)); }

using Octets = Counted<std::uint8_t>;
using Octets8 = Varying<std::uint8_t, 8>;
using Numbers = Node<std::int32_t>*;
using Octets200 = Varying<std::uint8_t, 200>;

// Runs while table_ is being initialised, ahead of the pools, so that the options are set before
// the first type is built. It takes random as an argument because the member random_ is not bound
// yet at that point.
TableBuilder& withOptions(TableBuilder& t, Random& random)
{
    if (random.chance(20)) t.componentTagsInExtParms();
    if (random.chance(15)) t.flags(VYR_TABLE_ENUM_INDEXES);
    if (random.chance(50)) t.flags(VYR_TABLE_CONSTRAINTS);
    return t;
}

// Leaf types held in plain, counted or varying forms. simple() takes them unless unusually(65)
// turns it to otherTypes: in a plain table that is 65% of 15%, so just under 10% of the draws from
// the pools.
std::vector<Type> usualTypes(TableBuilder& t)
{
    return {
        t.boolean().as<std::uint8_t>(),
        t.integer().as<std::int8_t>(),
        t.integer().as<std::int16_t>(),
        t.integer().as<std::int32_t>(),
        t.integer().as<std::int64_t>(),
        t.integer().as<std::uint8_t>(),
        t.integer().range(0, 65535).as<std::uint16_t>(),
        t.integer().as<std::uint32_t>(),
        t.integer().as<std::uint64_t>(),
        t.enumerated({{"a", 0}, {"b", 5}, {"c", 127}}).as<std::int32_t>(),
        t.enumerated({{"a", 0}, {"b", 5}}, {{"c", 100}}).as<std::uint8_t>(),
        t.bitString().as<Octets>(),
        t.bitString().size(1, 30).as<Octets>(),
        t.bitString().as<Octets8>(),
        t.octetString().as<Octets>(),
        t.octetString().size(4).as<Octets>(),
        t.octetString().size(0, 4).extensible().as<Octets>(),
        t.octetString().as<Counted<std::uint8_t, std::uint16_t>>(),
        t.octetString().as<Octets8>(),
        t.octetString().as<Octets200>(),
        t.octetString().as<Varying<std::uint8_t, 8, std::uint16_t>>(),
        t.utf8String().as<Counted<char>>(),
        t.utf8String().as<Varying<char, 20>>(),
        t.ia5String().as<Counted<char>>(),
        t.ia5String().size(0, 6).as<Varying<char, 8>>(),
        t.objectIdentifier().as<Octets>(),
        t.relativeOid().as<Octets8>(),
    };
}

// Rarer kinds and forms: lists, C strings, fixed arrays, wide characters, time structures, and
// numbers whose bounds take nine bytes and so exceed 64 bits. The SEQUENCE OF held as Numbers is
// the one that letBeAbsent recognises, by the address of its shape, to give it a list as DEFAULT.
std::vector<Type> otherTypes(TableBuilder& t)
{
    return {
        t.integer().as<Octets>(),
        t.integer().magnitude().as<Octets>(),
        t.integer()
            .range(Number{{0x80, 0, 0, 0, 0, 0, 0, 0, 0}}, Number{{0x7F, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}})
            .as<Octets>(),
        t.null().as<std::uint8_t>(),
        t.ia5String().as<Varying<char, 1000>>(),
        t.real().as<float>(),
        t.real().as<double>(),
        t.real().as<char*>(),
        t.real().as<char[12]>(),
        t.real().as<MixedReal>(),
        t.bitString().as<std::uint16_t>(),
        t.bitString().size(12).as<std::uint8_t[2]>(),
        t.bitString().names({{"a", 0}, {"c", 2}}).as<Octets>(),
        t.bitString().names({{"a", 0}, {"c", 2}}).size(4, 12).as<Octets8>(),
        t.bitString().names({{"a", 0}, {"c", 2}}).as<std::uint8_t>(),
        t.bitString().as<DoubleNode<Octets8>*>(),
        t.bitString().as<Node<Octets>*>(),
        t.octetString().as<Trailing<std::uint8_t>*>(),
        t.octetString().as<Node<Octets8>*>(),
        t.octetString().as<DoubleNode<Octets>*>(),
        t.octetString().size(0, 10).as<Node<Octets>*>(),
        t.bitString().size(0, 10).extensible().as<Node<Octets>*>(),
        t.utf8String().size(0, 4).extensible().as<Varying<char, 8>>(),
        t.ia5String().as<char*>(),
        t.ia5String().as<char[6]>(),
        t.ia5String().padded().as<char[4]>(),
        t.ia5String().as<Node<Counted<char>>*>(),
        t.ia5String().as<DoubleNode<char[4]>*>(),
        t.utf8String().as<char*>(),
        t.utf8String().as<Counted<std::uint16_t>>(),
        t.utf8String().as<Counted<std::uint32_t>>(),
        t.printableString().as<Node<char[4]>*>(),
        t.bmpString().as<Counted<std::uint16_t>>(),
        t.universalString().as<Counted<std::uint32_t>>(),
        t.string(35).as<Counted<char>>(), // OID-IRI
        t.objectIdentifier().as<Varying<std::uint32_t, 4, std::uint16_t>>(),
        t.objectIdentifier().as<Counted<std::uint16_t, std::uint16_t>>(),
        t.objectIdentifier().as<Node<std::uint32_t>*>(),
        t.objectIdentifier().as<Varying<std::uint8_t, 240>>(),
        t.utcTime().as<VyrTimeStruct>(),
        t.utcTime().as<char*>(),
        t.generalizedTime().as<VyrTimeStruct>(),
        t.generalizedTime().as<char*>(),
        t.time().as<char*>(),
        t.date().as<char[12]>(),
        t.duration().as<char*>(),
        t.sequenceOf(t.integer()).as<Numbers>(), // may get a DEFAULT
        t.any().as<Octets>(),
        t.any().as<Node<Octets>*>(),
        t.any().as<DoubleNode<Octets>*>(),
        t.any().as<Octets8>(),
        t.openType().as<VyrOpenTypeValue>(),
        t.openType().as<DescribedOpenType<>>(),
    };
}

} // namespace

// Gives the components of one type tags that tell them apart.
class RandomTypes::Tagger
{
public:
    // In BER, tag numbers up to 30 fit into the first octet, those up to 127 need one more, and
    // larger ones at least two more. Starting at 28 or 125 lets a type with a few components cross
    // such a border.
    explicit Tagger(RandomTypes& types) : types_{types}, next_{types.unusually(30) ? types.random_.oneOf({28, 125, 16000}) : 0}
    {
    }

    // A type may keep its own tags if none of them is 0 or already taken. An untagged CHOICE can
    // start with several tags, so the whole set is checked and then reserved. Otherwise it gets a
    // fresh tag.
    Type tagged(const Type& type)
    {
        const std::vector<std::uint16_t> own = firstTags(type);
        const bool isClear = std::ranges::none_of(own, [&](std::uint16_t tag) { return tag == 0 || taken_.contains(tag); });
        if (isClear && isClosed(type) && types_.random_.chance(40)) {
            taken_.insert(own.begin(), own.end());
            return type;
        }
        // A type without a tag of its own, such as a CHOICE, has nothing that an implicit tag
        // could replace, so its new tag must be explicit. Others get an explicit one now and then.
        const Tag tag = freeTag();
        return tagsOf(type).empty() || types_.unusually(25) ? type.explicitTag(tag) : type.implicitTag(tag);
    }

    // An extensible CHOICE without a tag would claim the unknown additions of what is around it.
    static bool isClosed(const Type& type)
    {
        const auto isMore = [](const Field& field) { return field.role == Field::Role::more; };
        return type.asn1 != Asn1::choice || std::ranges::none_of(type.parts->fields, isMore);
    }

private:
    // next_ stays where it is after a success. The next call tries the same number again, which
    // works if the other class is drawn: after [0] may come [APPLICATION 0]. If the code is taken,
    // the loop goes on to the next number.
    Tag freeTag()
    {
        for (;; ++next_) {
            const Tag tag = types_.random_.chance(90) ? Tag{next_} : Tag::application(next_);
            if (taken_.insert(tag.code).second) return tag;
        }
    }

    RandomTypes& types_;
    int next_;
    std::set<std::uint16_t> taken_;
};

// The order of the members matters: random_ must be bound before the flags that draw from it, and
// objects_ must exist before objectSet_ takes their addresses. Their pdu numbers are still 0 here
// and are filled in by addPdu or addChains.
RandomTypes::RandomTypes(TableBuilder& table, Random& random, const Rules& rules, const Variant& variant)
    : table_{withOptions(table, random)},
      rules_{rules},
      random_{random},
      variant_{variant},
      usualTypes_{usualTypes(table)},
      otherTypes_{otherTypes(table)},
      objectSet_{table.objectSet(table.objectClass<KeyedType>("KEYED").fields({
                                     table.field("key", table.integer(), &KeyedType::key).with(VYR_FIELD_UNIQUE),
                                     table.field("Type", table.typeField(), &KeyedType::pdu),
                                 }),
                                 {&objects_[0], &objects_[1], &objects_[2]})}
{
}

// The PDUs are numbered in the order of the vector: root 1, part 2, other 3, then the held types
// from 4 on. heldTypes_ is complete only when the first three are built, so it is appended after
// them. Key 0 then selects the simple type, 5 the small structure and 127 the root.
void RandomTypes::addPdu()
{
    if (random_.chance(4)) return addChains();
    const Type root = structure(3), part = simple(), other = structure(1);
    std::vector<Type> pdus = {root, part, other};
    pdus.insert(pdus.end(), heldTypes_.begin(), heldTypes_.end()); // which have the same numbers in every variant
    table_.pdus(pdus);
    root_ = root;
    objects_[0].pdu = 2;
    objects_[1].pdu = 3;
    objects_[2].pdu = 1; // within itself
}

int RandomTypes::addListOfPdus()
{
    // Needs root_, which both addPdu and addChains set. The layout is a count of 4 bytes at the
    // start and the elements' pointer at offset 8, 16 bytes together.
    return table_.requirePdu(table_.setOf(*root_).heldIn(keep({Form::counted, 16, 4, 8, 0, root_->shape})));
}

// A list of values that hold their like in an open type, before or behind its key. Checked for each of its two constraints,
// the contents would take 2^n checks at n levels.
void RandomTypes::addChains()
{
    // The type is created without fields first, because the constraint on its open type refers to
    // the type itself.
    const Type chain = table_.sequence<Chain>("Chain");
    const Type selected =
        table_.openType().constrained(selectedBy(objectSet_, "Type", {{chain, "key", "key"}}) & memberOf(objectSet_, "Type"));
    // It has to be optional: each key selects Chain again, so a value can end only where next is
    // absent.
    const Field next = table_.field("next", selected.explicitTag(0), &Chain::next).optional(0x80);
    const Field key = table_.field("key", table_.integer(), &Chain::key);
    // With next in front, the open type arrives before the key that tells its type.
    chain.fields(random_.chance(70) ? std::vector{next, key} : std::vector{key, next});
    root_ = table_.sequenceOf(chain).named("Chains").as<Counted<Chain>>();
    table_.pdu(*root_);
    for (KeyedType& object : objects_) object.pdu = static_cast<std::uint16_t>(table_.requirePdu(chain));
}

// Makes a SEQUENCE, SET or CHOICE with up to 6 components, or 1 to 7 alternatives. It fixes the
// places of the additions and of the key first, then makes the components in order while growing
// the shape, and finally lets the variant alter the fields.
Type RandomTypes::structure(int depth)
{
    const Asn1 kind = unusually(50) ? random_.oneOf({Asn1::choice, Asn1::set}) : Asn1::sequence;
    const bool isChoice = kind == Asn1::choice;
    const std::uint32_t count = random_.below(7) + isChoice;
    // Additions stand behind the first "...". Behind the second, if there is one, the root goes on; a SET's is sorted by tags,
    // with all additions behind it.
    const bool isExtensible = random_.chance(30);
    // A CHOICE keeps at least one alternative in its root: with count 3 this gives 1 to 3, for the
    // others 0 to 3. The value count means that the "..." has nothing behind it.
    const std::uint32_t firstAddition = isExtensible ? isChoice + random_.below(count + !isChoice) : count;
    // With count 5, firstAddition 2 and a result of 4, f0 and f1 are root, f2 and f3 additions,
    // and f4 is root again. If it equals firstAddition, the two "..." have no addition between
    // them.
    const std::uint32_t behindAdditions = isExtensible && kind == Asn1::sequence && random_.chance(30)
                                              ? firstAddition + random_.below(count + 1 - firstAddition)
                                              : count;

    // The presence map or the selector comes first.
    Shape& shape = keep({Form::structure, 8, static_cast<std::uint16_t>(isChoice ? 2 : 4)});
    const int tag = isChoice ? 0 : kind == Asn1::set ? 17 : 16;
    // keep() has just added a shape for this type, so the number in the name differs from that of
    // each other structure.
    const Type type = table_.structure(kind, tag, std::string{"T"}.append(std::to_string(shapes_.size())), shape);

    // A key serves the open types beside it and further in.
    const std::optional<Key> outerKey = key_;
    // The key's place is drawn before any component is made, so that open types in front of it can
    // refer to it too. The result count means no key.
    const std::uint32_t keyAt = !isChoice && unusually(40) ? random_.below(count + 1) : count;
    const bool hasKey = keyAt < count;
    if (hasKey) key_ = keyIn(type, keyAt);

    Tagger tagger{*this};
    bool isInTurn = kind == Asn1::sequence && !isExtensible && !hasKey; // no tag is needed to tell the next component
    std::vector<Field> fields;
    // Alternatives share offset 8, components follow each other. Sizes 4 and 12 give a CHOICE of
    // 24 bytes, but a SEQUENCE with offsets 8 and 16 and 32 bytes. Nested calls add shapes
    // meanwhile; the reference to this one stays valid because a deque does not move its elements
    // when it grows at the end.
    const auto place = [&](Field& field, std::uint32_t size) {
        field.offset = isChoice ? 8 : shape.size;
        shape.size = std::max(shape.size, field.offset + aligned(size));
    };
    const auto endAdditions = [&] {
        Field unknown;
        if (keepsUnknown_)
            unknown = isChoice ? Field{table_.unknown(&Unknown::alternative)} : Field{table_.unknown(&Unknown::additions)};
        place(unknown, isChoice ? sizeof(UnknownAlternative) : sizeof(void*)); // in every variant
        if (keepsUnknown_) fields.push_back(std::move(unknown));
    };
    for (std::uint32_t i = 0; i < count; ++i) {
        if (isExtensible && i == firstAddition) fields.push_back(table_.more());
        if (i == behindAdditions) {
            endAdditions();
            fields.push_back(table_.more());
        }
        const bool isAddition = i >= firstAddition && i < behindAdditions;
        Field field;
        field.name = nameOf(i);
        field.flags = VYR_FIELD_NAMED;
        // Additions take this path without a draw, since a sender of an older version leaves them
        // out.
        const bool mayBeAbsent = !isChoice && (isAddition || random_.chance(30));
        const bool isRemoved = i != keyAt && i != 0 && !isAddition && unusually(3);
        // Once false, it stays false. As long as each component so far must be there, two INTEGERs
        // in a row may have the same tag; from the first that may be missing, each goes through
        // the tagger.
        isInTurn &= !mayBeAbsent && !isRemoved;
        const bool isFreeKey = i == keyAt && !isAddition && random_.chance(60);
        const Type held = isFreeKey    ? table_.integer().as<std::int32_t*>()
                          : i == keyAt ? table_.integer().as<std::int32_t>()
                                       : part(depth - 1);
        field.type = isInTurn && tagger.isClosed(held) && random_.chance(30) ? held : tagger.tagged(held);
        place(field, held.isPointer ? sizeof(void*) : held.shape->size);
        if (isFreeKey) {
            // The component is a pointer, so its default is a pointer as well, and both objects
            // are static to outlive the table. The number 5 is a key in objects_, so an absent key
            // still selects a type. No random number is drawn here, which keeps the variants in
            // step.
            static std::int32_t five = 5;
            static const std::int32_t* const defaultKey = &five;
            if (variant_.hasDefaultKeys) field.setDefault(&defaultKey, sizeof defaultKey);
            if (variant_.hasDefaultKeys) field.flags |= VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT;
        } else if (mayBeAbsent) {
            letBeAbsent(field, i, isAddition);
        }
        // Assigned and not added, so that an OPTIONAL set by letBeAbsent disappears: DEFAULT alone
        // is the form of a removed component.
        if (isRemoved) field.flags = VYR_FIELD_NAMED | VYR_FIELD_DEFAULT;
        // Additions stand alone or in version groups, and one may join the group just before it.
        // fields is not empty here, because the "..." was pushed before the first addition.
        if (!isAddition || random_.chance(60))
            fields.push_back(std::move(field));
        else if (fields.back().role == Field::Role::group && random_.chance(60))
            fields.back().members.push_back(std::move(field));
        else
            fields.push_back(table_.group({field}));
    }
    // The loop does not reach the index count, so a "..." or an end of the additions that falls
    // there is written here.
    if (isExtensible && firstAddition == count) fields.push_back(table_.more());
    if (isExtensible && behindAdditions == count) endAdditions();
    // If the key is itself an addition, the variant leaves the fields alone, since open types
    // refer to that component by name.
    if (!hasKey || keyAt < firstAddition || keyAt >= behindAdditions) {
        variant_.dropAdditions(fields, random_);
        if (hasKey) variant_.moveKey(fields, nameOf(keyAt));
    }
    // Types made after this one are outside it and must not refer to its key.
    key_ = outerKey;
    return type.fields(std::move(fields));
}

// The outermost type with a key is the scope that those further in are elements of.
RandomTypes::Key RandomTypes::keyIn(const Type& type, std::uint32_t number)
{
    if (key_) return {type, nameOf(number), random_.oneOf({Scope::reference, Scope::elementReference, Scope::outerReference})};
    type.parts->scopeFlags |= VYR_TYPE_SCOPE;
    return {type, nameOf(number), Scope::reference};
}

// Chooses between a DEFAULT and OPTIONAL, and then how absence is shown in the value. An addition
// may end up with neither.
void RandomTypes::letBeAbsent(Field& field, std::uint32_t number, bool isAddition)
{
    const Type& type = *field.type;
    const bool isNumber = type.asn1 == Asn1::integer && !type.shape->element;
    const Constraint* const range = type.constraint.get();
    if (type.shape == &shapeOf<Numbers> && !type.isPointer && random_.chance(70)) {
        static const Node<std::int32_t> seven{nullptr, 7};
        field.flags |= VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT;
        field.defaultValue.resize(sizeof(void*));
        store<const void*>(field.defaultValue.data(), &seven);
        // The pointer to the list can itself show that the value is absent.
        if (random_.chance(50)) return; // without a presence bit
    } else if (isNumber && (!range || (range->lower <= Number{0} && range->upper >= Number{5})) && random_.chance(60)) {
        // The condition lets in just those ranges that hold both 0 and 5, the possible defaults.
        // resize fills the value with zeros, and the first byte makes the number on a
        // little-endian machine: 05 00 00 00 for 5 in four bytes.
        field.flags |= VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT;
        field.defaultValue.resize(type.shape->size);
        field.defaultValue.front() = random_.oneOf<std::uint8_t>({0, 5, 5});
        // A component behind a pointer has a pointer as its default, so the number moves into the
        // table's records and its address takes its place.
        if (type.isPointer) {
            const void* const value = table_.records().copy(field.defaultValue.data(), field.defaultValue.size());
            field.defaultValue.resize(sizeof value);
            std::memcpy(field.defaultValue.data(), &value, sizeof value);
        }
    } else if (!isAddition || random_.chance(60)) {
        field.flags |= VYR_FIELD_OPTIONAL;
    }
    // A value in place needs a bit to show whether it is there, while a pointer may do without
    // one. f0 has 0x80000000 and f2 0x20000000; with at most 7 components, the map of 4 bytes
    // suffices.
    if (!type.isPointer || random_.chance(30)) field.presence = Presence{0x80000000U >> number};
}

// The recursion ends because structure and list pass on a smaller depth. At 0 or below, only
// simple types remain, or holders of simple types.
Type RandomTypes::part(int depth)
{
    if (depth > 0 && random_.chance(40)) return behindPointer(random_.chance(45) ? structure(depth) : list(depth));
    return unusually(20) ? behindPointer(holder(depth)) : simple();
}

// The sizes of ranges are those at which PER and OER change their forms (X.691 11.5.7, X.696 10).
Type RandomTypes::boundedNumber()
{
    const std::int64_t lower = random_.oneOf<std::int64_t>({0, 0, 0, 1, 1000, -1, -128, -32769, INT32_MIN});
    // A span is one less than the number of values: 255 stands for 256 values, which aligned PER
    // writes in one octet, and 256 for 257 values, which take two.
    const std::int64_t span =
        random_.oneOf<std::int64_t>({0, 1, 5, 7, 127, 254, 255, 256, 65535, 65536, UINT32_MAX, INT64_MAX / 2});
    const bool hasUpper = random_.chance(90);
    const bool isExtensible = random_.chance(25);
    Type type = table_.integer().range(lower, hasUpper ? std::optional<Number>{lower + span} : std::nullopt);
    if (isExtensible) type = type.extensible();

    // An extensible type also admits values below its lower bound, so it needs a signed integer
    // even if the bound is 0.
    const bool isSigned = lower < 0 || isExtensible;
    const Shape* const shapes[2][4] = {
        {&shapeOf<std::uint8_t>, &shapeOf<std::uint16_t>, &shapeOf<std::uint32_t>, &shapeOf<std::uint64_t>},
        {&shapeOf<std::int8_t>, &shapeOf<std::int16_t>, &shapeOf<std::int32_t>, &shapeOf<std::int64_t>}};
    // Takes a width that holds both ends, mostly the smallest: -1 to 254 does not fit int8_t but
    // fits int16_t. The last line can rely on 64 bits, as the largest sum is 1000 + INT64_MAX / 2.
    for (const Shape* const shape : shapes[isSigned])
        if (Number{lower}.in(shape->size, isSigned) && Number{lower + span}.in(shape->size, isSigned) && random_.chance(70))
            return type.heldIn(*shape);
    return type.heldIn(*shapes[isSigned][3]);
}

// Alphabets begin with the first letters or digits, which random encodings keep to. PER takes the characters of some as they
// are, and numbers those of others (X.691 30.5.4).
Type RandomTypes::boundedString()
{
    const std::string_view alphabet =
        random_.oneOf<std::string_view>({"A", "AB", "ABCD", "ABCDE", "ABCDEFGHIJKLMNOPQRSTUVWXYZ"});
    const std::uint32_t kind = random_.below(7);
    const Type types[] = {table_.ia5String(),     table_.visibleString(), table_.printableString(), table_.bmpString(),
                          table_.numericString(), table_.octetString(),   table_.bitString()};
    const bool hasLetters = kind < 4;
    Type type = types[kind];

    const std::uint32_t lower = random_.oneOf({0, 0, 1, 2, 3, 16, 17});
    // Two of the eight differences are 0, so a quarter of the sizes are fixed when an upper bound
    // is kept. The others reach past 64K, where PER no longer uses the bounds for the length.
    const std::uint32_t upper = lower + random_.oneOf({0, 0, 1, 3, 14, 255, 65535, 65536});
    if (random_.chance(85)) {
        type = type.size(lower, random_.chance(90) ? std::optional<Number>{upper} : std::nullopt);
        if (random_.chance(25)) type = type.extensible();
    }
    if (hasLetters && random_.chance(60)) type = type.from(alphabet);

    // 30 is the universal tag of BMPString, whose characters take two bytes each and so fit none
    // of the forms below.
    if (type.universalTag == 30) return type.as<Counted<std::uint16_t>>();
    if (type.asn1 == Asn1::restrictedString && random_.chance(25)) return type.as<char*>();
    return upper < 200 && random_.chance(30) ? type.as<Octets200>() : type.as<Octets>();
}

Type RandomTypes::simple()
{
    const auto any = [&] {
        if (random_.chance(30)) return random_.chance(55) ? boundedNumber() : boundedString();
        return random_.among(unusually(65) ? otherTypes_ : usualTypes_);
    };
    // Draws again until the rules serve the type, so they must serve at least one that can be
    // drawn, or the loop does not end.
    Type type = any();
    while (!rules_.serves(table_.entry(type))) type = any();
    // In a linked string the form of each piece counts, not that of the list. An object handle is
    // given only where the piece is a count with a pointer.
    const Shape& piece =
        type.shape->form == Form::list || type.shape->form == Form::doubleList ? *type.shape->element : *type.shape;
    const bool mayBeObject = piece.form == Form::counted && type.asn1 != Asn1::objectIdentifier;
    if (mayBeObject && hasObjectHandles_ && unusually(40)) return type.with(VYR_TYPE_OBJECT_HANDLE);
    return random_.chance(25) ? behindPointer(type) : type;
}

// What holds a value of another type as its encoding.
Type RandomTypes::holder(int depth)
{
    // With a key around, the open type mostly takes its type from the object that the key selects.
    // The second constraint, that the type is in the set at all, is added in 30% of the cases.
    if (key_ && random_.chance(60)) {
        const Reference reference{key_->around, key_->component, "key", key_->scope};
        const Constraint selected = selectedBy(objectSet_, "Type", {reference});
        const Type openType =
            table_.openType().constrained(random_.chance(70) ? selected : selected & memberOf(objectSet_, "Type"));
        if (random_.chance(20)) return openType.as<DescribedOpenType<>>();
        return openType.as<VyrOpenTypeValue>().with(hasObjectHandles_ && random_.chance(40) ? VYR_TYPE_OBJECT_HANDLE : 0);
    }
    const std::optional<Key> outerKey = std::exchange(key_, std::nullopt); // PDUs stand alone
    const Type held = depth > 0 ? structure(depth) : simple();
    // structure may come back to holder, so inner held types are pushed before the outer one and
    // get the lower PDU numbers.
    heldTypes_.push_back(held);
    key_ = outerKey;
    switch (random_.below(4)) {
        case 0: return table_.openType().as<VyrOpenTypeValue>().constrained(holds(held));
        case 1:
            // If the rules do not serve this kind, the type becomes a string with contents, which
            // is still a valid holder for held.
            if (!rules_.serves({.kind = VYR_KIND_OPEN_TYPE_REF_A})) break;
            return table_.deferred(held).as<VyrOpenTypeValue>();
        default: break;
    }
    const Type string = random_.chance(50) ? table_.octetString() : table_.bitString();
    const bool namesRules = rules_.has(Rules::containsOtherRules) && random_.chance(50);
    const Type containing = table_.containing(string, held, namesRules ? random_.oneOf<int>({VYR_BER, VYR_DER, VYR_CER}) : -1);
    return random_.chance(20) ? containing.as<Counted<std::uint8_t>>() : containing.as<Contained<char>>();
}

// Does not stack pointers. Since the chance is applied here again, the 25% in simple() come to
// 10%, and to 1.5% in plain tables.
Type RandomTypes::behindPointer(const Type& type)
{
    if (type.isPointer || !unusually(40)) return type;
    return type.heldIn(keep({Form::pointer, sizeof(void*), 0, 0, 0, type.shape}));
}

Type RandomTypes::list(int depth)
{
    Type element = random_.chance(40) ? behindPointer(structure(depth - 1)) : part(depth - 1);
    if (random_.chance(10)) element = Tagger{*this}.tagged(element);
    // For an element behind a pointer, element.shape describes the value pointed to. The list
    // needs the size of what lies in it, so the pointer gets a shape of its own.
    const Shape& held = element.isPointer ? keep({Form::pointer, sizeof(void*), 0, 0, 0, element.shape}) : *element.shape;
    Type type = random_.chance(30) ? table_.setOf(element) : table_.sequenceOf(element);
    if (random_.chance(20)) type = type.named("List");
    if (random_.chance(30)) {
        const int lower = random_.oneOf({0, 0, 1, 2});
        type = type.size(lower, lower + random_.oneOf({0, 1, 1, 4, 4, 12, 255, 65535}));
        if (random_.chance(30)) type = type.extensible();
    }

    if (unusually(40)) {
        // Where the element lies in a node: behind one link or behind two, at 8 or 16 with
        // pointers of 8 bytes.
        const std::uint16_t linked = aligned(sizeof(void*));
        const std::uint16_t doublyLinked = aligned(2 * sizeof(void*));
        return type.heldIn(keep(random_.oneOf<Shape>({
            {Form::list, sizeof(void*), 0, linked, 0, &held},
            {Form::doubleList, sizeof(void*), 0, doublyLinked, 0, &held},
            {Form::headedList, sizeof(ListHeader<int>), 4, doublyLinked, 0, &held},
        })));
    }
    // A count of 2 bytes must be able to hold the upper bound: 0 + 65535 still allows it, 2 +
    // 65535 does not.
    const std::uint16_t countWidth = (!type.constraint || type.constraint->upper <= Number{65535}) && unusually(20) ? 2 : 4;
    if (random_.chance(60)) return type.heldIn(keep({Form::counted, 16, countWidth, 8, 0, &held}));
    // The elements lie inside the value here, so large ones get little room, lest nested lists
    // multiply their size. Elements of 512 bytes give at most 8 + 14 * 512 = 7176 bytes, those of
    // 600 bytes 1208.
    const std::uint32_t room = held.size <= 512 ? random_.oneOf({3, 14}) : 2;
    return type.heldIn(keep({Form::varying, 8 + aligned(room * held.size), countWidth, 8, room, &held}));
}

} // namespace vyr::fuzz
