// A message in the manner of mobile networks: small numbers, enumerations and short strings in extensible SEQUENCEs and
// CHOICEs, many of them optional, eight levels deep.
#include <string>

#include "bench/messages.hpp"

namespace vyr::bench {
namespace {

// Compact takes the first type and Linked the second. The ranges given to these members further
// down end at 255 or lower, so one octet is enough in the compact form.
template <class Form>
using Small = Either<Form, std::uint8_t, std::uint32_t>;
// For ranges that pass 255. The greatest upper bound used with it here is 4000, which 16 bits
// hold.
template <class Form>
using Medium = Either<Form, std::uint16_t, std::uint64_t>;
// enumeration() numbers its names from 0, and the longest list here has 31, so an octet holds the
// greatest number, 30.
template <class Form>
using Enumerator = Either<Form, std::uint8_t, std::int32_t>;
// The compact form has room for most elements inside the structure, behind a count, while the
// linked form points to a list. most has to keep up with the upper bound given to size(): 8 for
// cells, 11 for bearers.
template <class Form, class T, std::size_t most>
using Bounded = Either<Form, Varying<T, most>, test::DoubleNode<T>*>;

template <class Form>
struct Timers
{
    // Holds the presence bits of the optional members, handed out from the top bit down. Here only
    // status has one, 0x80.
    std::uint8_t present;
    Medium<Form> poll;
    Small<Form> reassembly;
    Part<Form, Medium<Form>> status;
};

template <class Form>
struct Acknowledged
{
    Enumerator<Form> numbering;
    Part<Form, Timers<Form>> timers;
    Enumerator<Form> retries;
};

template <class Form>
struct Unacknowledged
{
    Enumerator<Form> numbering;
    Small<Form> reassembly;
};

template <class Form>
struct Mode
{
    // Says which member of the union is in use, counted from 1 in the order in which the
    // alternatives are listed: 1 is acknowledged, 2 is unacknowledged.
    std::uint16_t choice;
    union
    {
        Part<Form, Acknowledged<Form>> acknowledged;
        Part<Form, Unacknowledged<Form>> unacknowledged;
    };
};

template <class Form>
struct Bearer
{
    std::uint8_t present;
    Small<Form> id;
    Part<Form, Small<Form>> session;
    Small<Form> priority;
    Enumerator<Form> rate;
    Mode<Form> mode;
    Part<Form, Medium<Form>> discard;
};

template <class Form>
struct Cell
{
    Medium<Form> id;
    Enumerator<Form> offset;
};

template <class Form>
struct Measurement
{
    std::uint8_t present;
    // The range runs to 3,000,000, which takes 22 bits, so both forms use the same 32-bit type.
    std::uint32_t frequency;
    Enumerator<Form> bandwidth;
    // Signed, because the range is -15 to 15.
    Part<Form, std::int8_t> offset;
    Bounded<Form, Cell<Form>, 8> cells;
    Part<Form, Small<Form>> threshold;
    Part<Form, Small<Form>> hysteresis;
    bool periodic;
};

template <class Form>
struct Security
{
    Enumerator<Form> cipher, integrity;
    Small<Form> counter;
    // Always there, so the linked form holds the Octets in place. The optional identity of
    // Reconfiguration is an Octets pointer instead, so that it can be NULL.
    Either<Form, Varying<std::uint8_t, 8>, Octets> nonce;
};

template <class Form>
struct Reconfiguration
{
    // All eight bits are taken, from 0x80 for identity to 0x01 for slice. One more optional member
    // would need a wider type here.
    std::uint8_t present;
    Either<Form, Varying<std::uint8_t, 2>, Octets*> identity;
    Bounded<Form, Bearer<Form>, 11> bearers;
    Part<Form, Measurement<Form>> measurement;
    Part<Form, Security<Form>> security;
    Either<Form, Varying<char, 24>, char*> network;
    Form::OctetString payload;
    Part<Form, Small<Form>> waitTime;
    Part<Form, Small<Form>> slice;
};

template <class Form>
struct Body
{
    std::uint16_t choice;
    union
    {
        Part<Form, Reconfiguration<Form>> reconfiguration;
        // NULL carries no contents. The octet gives the field of this alternative a member to
        // refer to.
        std::uint8_t release;
    };
};

template <class Form>
struct Downlink
{
    Small<Form> transaction;
    Body<Form> body;
};

// In the linked form a NULL pointer says that it is absent.
template <class Member>
test::Field optional(test::FieldOf<Member> field, std::uint8_t presenceBit)
{
    // The type of the member decides, not the form: a pointer leaves presenceBit unused, any other
    // member is tied to its bit in present. A NULL list cannot be confused with an empty one, as
    // cells and bearers both have a size of at least 1.
    return std::is_pointer_v<Member> ? field.optional() : field.optional(presenceBit);
}

// Makes count names out of the prefix and a number, starting at 0: enumeration(t, "size", 2) gives
// size0 = 0 and size1 = 1.
Type enumeration(TableBuilder& t, const std::string& prefix, int count, bool isExtensible = false)
{
    std::vector<test::NamedNumber> root;
    for (int number = 0; number < count; ++number) root.push_back({prefix + std::to_string(number), number});
    // The empty second list makes the type extensible without any additions yet.
    return isExtensible ? t.enumerated(root, {}) : t.enumerated(root);
}

// Types are built from the inside out, since a field takes the finished Type of its member: timers
// before acknowledged, both modes before the choice, the choice before the bearer.
template <class Form>
Type bearerType(TableBuilder& t)
{
    using T = Timers<Form>;
    using A = Acknowledged<Form>;
    using U = Unacknowledged<Form>;
    using M = Mode<Form>;
    using B = Bearer<Form>;
    // One type, used by both modes.
    const Type numbering = enumeration(t, "size", 2);
    const Type timers =
        t.sequence<T>("Timers", {t.field("poll", t.integer().range(0, 4000), &T::poll),
                                 t.field("reassembly", t.integer().range(0, 200), &T::reassembly),
                                 optional(t.field("status", t.integer().range(0, 2400), &T::status), 0x80), t.more()});
    const Type acknowledged =
        t.sequence<A>("Acknowledged", {t.field("numbering", numbering, &A::numbering), t.field("timers", timers, &A::timers),
                                       t.field("retries", enumeration(t, "limit", 8), &A::retries), t.more()});
    const Type unacknowledged = t.sequence<U>(
        "Unacknowledged",
        {t.field("numbering", numbering, &U::numbering), t.field("reassembly", t.integer().range(0, 200), &U::reassembly)});
    const Type mode = t.choice<M>("Mode", {t.field("acknowledged", acknowledged, &M::acknowledged),
                                           t.field("unacknowledged", unacknowledged, &M::unacknowledged), t.more()});
    return t.sequence<B>("Bearer", {t.field("id", t.integer().range(1, 32), &B::id),
                                    optional(t.field("session", t.integer().range(0, 255), &B::session), 0x80),
                                    t.field("priority", t.integer().range(1, 16), &B::priority),
                                    t.field("rate", enumeration(t, "rate", 16), &B::rate), t.field("mode", mode, &B::mode),
                                    optional(t.field("discard", t.integer().range(10, 1500), &B::discard), 0x40), t.more()});
}

template <class Form>
Type measurementType(TableBuilder& t)
{
    using C = Cell<Form>;
    using M = Measurement<Form>;
    const Type cell = t.sequence<C>(
        "Cell", {t.field("id", t.integer().range(0, 1007), &C::id), t.field("offset", enumeration(t, "step", 31), &C::offset)});
    // The masks fall from 0x80 to 0x10 in the order of the optional fields. A sample value has to
    // set the same bits, or a member is taken for absent or for present by mistake.
    return t.sequence<M>("Measurement", {t.field("frequency", t.integer().range(0, 3'000'000), &M::frequency),
                                         t.field("bandwidth", enumeration(t, "width", 6), &M::bandwidth),
                                         optional(t.field("offset", t.integer().range(-15, 15), &M::offset), 0x80),
                                         optional(t.field("cells", t.sequenceOf(cell).size(1, 8), &M::cells), 0x40),
                                         optional(t.field("threshold", t.integer().range(0, 127), &M::threshold), 0x20),
                                         optional(t.field("hysteresis", t.integer().range(0, 30), &M::hysteresis), 0x10),
                                         t.field("periodic", t.boolean(), &M::periodic), t.more()});
}

template <class Form>
Type downlinkType(TableBuilder& t, const Rules&)
{
    using S = Security<Form>;
    using R = Reconfiguration<Form>;
    using B = Body<Form>;
    using D = Downlink<Form>;
    // Comes before the first type is made, so that the setting is in place for all of them.
    t.automaticTags();
    // Shared by cipher and integrity, and the one extensible enumeration of the message.
    const Type algorithm = enumeration(t, "algorithm", 8, true);
    const Type security =
        t.sequence<S>("Security", {t.field("cipher", algorithm, &S::cipher), t.field("integrity", algorithm, &S::integrity),
                                   t.field("counter", t.integer().range(0, 7), &S::counter),
                                   t.field("nonce", t.octetString().size(8), &S::nonce), t.more()});
    // The bearer and measurement types are made while this list is evaluated, from left to right.
    // slice stands behind t.more(), which makes it an extension addition, yet its presence bit
    // lies in the same octet as those of the root fields.
    const Type reconfiguration = t.sequence<R>(
        "Reconfiguration", {optional(t.field("identity", t.bitString().size(16), &R::identity), 0x80),
                            optional(t.field("bearers", t.sequenceOf(bearerType<Form>(t)).size(1, 11), &R::bearers), 0x40),
                            optional(t.field("measurement", measurementType<Form>(t), &R::measurement), 0x20),
                            optional(t.field("security", security, &R::security), 0x10),
                            optional(t.field("network", t.printableString().size(1, 24), &R::network), 0x08),
                            optional(t.field("payload", t.octetString(), &R::payload), 0x04),
                            optional(t.field("waitTime", t.integer().range(1, 16), &R::waitTime), 0x02), t.more(),
                            optional(t.field("slice", t.integer().range(0, 255), &R::slice), 0x01)});
    const Type body = t.choice<B>("Body", {t.field("reconfiguration", reconfiguration, &B::reconfiguration),
                                           t.field("release", t.null(), &B::release), t.more()});
    return t.sequence<D>("Downlink",
                         {t.field("transaction", t.integer().range(0, 3), &D::transaction), t.field("body", body, &D::body)});
}

// The parameters have the exact types of the compact members. With a plain int the braces below
// would not compile, because they forbid narrowing.
Bearer<Compact> acknowledgedBearer(std::uint8_t id, std::uint16_t poll)
{
    // Present is 0x80, so session is 5 and discard, left out at the end, is absent and zero. The
    // inner 0x80 marks status, here 700, as present.
    return {0x80, id, 5, 7, 9, {.choice = 1, .acknowledged = {1, {0x80, poll, 35, 700}, 3}}};
}

} // namespace

Message signalling()
{
    // The alternative must be named, because braces without a name would initialize the first
    // member of the union, acknowledged.
    const Bearer<Compact> voice = {0x80, 6, 130, 2, 4, {.choice = 2, .unacknowledged = {0, 40}}};
    // 0xFD is 1111 1101: everything is present but waitTime, whose bit is 0x02. The 16 in identity
    // counts bits, the 8 in nonce octets. In measurement, 0xE0 marks offset, cells and threshold,
    // so the 0 for hysteresis only fills the place of an absent member.
    const Reconfiguration<Compact> reconfiguration = {
        .present = 0xFD,
        .identity = {16, {0x4E, 0x21}},
        .bearers = {4, {acknowledgedBearer(1, 45), acknowledgedBearer(2, 80), acknowledgedBearer(4, 300), voice}},
        .measurement = {0xE0, 632'628, 4, -6, {3, {{101, 15}, {347, 12}, {998, 18}}}, 56, 0, true},
        .security = {2, 2, 5, {8, {0x3C, 0x91, 0x07, 0xE2, 0x58, 0xAB, 0x6D, 0x14}}},
        .network = {7, "Example"},
        .payload = pointingTo<std::uint8_t>("\x7E\x02\x51\xC4\x09\x33\xA8\x01"),
        .slice = 17};
    // Static, because the Message returned below holds its address. The inner 1 chooses
    // reconfiguration.
    static const Downlink<Compact> value = {2, {1, {reconfiguration}}};
    return {"signalling", downlinkType<Compact>, downlinkType<Linked>, &value, true};
}

} // namespace vyr::bench
