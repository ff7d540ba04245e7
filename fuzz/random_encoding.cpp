#include "fuzz/random_encoding.hpp"

#include <algorithm>
#include <string_view>

#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "core/model/kind.hpp"

namespace vyr::fuzz {
namespace {

using Octets = std::vector<std::uint8_t>;

class BerText
{
public:
    BerText(const VyrControlTable& table, Random& random) : table_{table}, random_{random} {}

    Octets value(const VyrTypeEntry& type)
    {
        bool isConstructed = false;
        Octets octets = contents(type, isConstructed);
        const auto tags = tagsOf(table_, type);
        for (std::size_t i = tags.size(); i != 0; --i, isConstructed = true) octets = wrap(tags[i - 1], isConstructed, octets);
        return octets;
    }

private:
    Octets contents(const VyrTypeEntry& type, bool& isConstructed)
    {
        const Family family = kindInfo(type).family;
        isConstructed = family == Family::structure || family == Family::setOf || family == Family::sequenceOf;
        switch (family) {
            case Family::structure: return components(type);
            case Family::choice: {
                const auto alternatives = fieldsOf(table_, type);
                isConstructed = true;
                return value(table_.types[alternatives[random_.below(static_cast<std::uint32_t>(alternatives.size()))].type]);
            }
            case Family::setOf:
            case Family::sequenceOf: {
                Octets all;
                for (std::uint32_t left = random_.below(5); left != 0; --left) append(all, value(table_.types[type.index]));
                return all;
            }
            case Family::any:
            case Family::openType:
                isConstructed = true;
                return of({"\x02\x01\x05", "\x30\x00", "\x30\x80\x00\x00", "\x04\x02xy"});
            case Family::null: return {};
            case Family::boolean: return {static_cast<std::uint8_t>(random_.below(256))};
            case Family::integer:
            case Family::hugeInteger:
            case Family::enumerated:
                return of({{"\0", 1}, "\x05", "\x7F", "\xFF", "\x12\x34", "\x12\x34\x56\x78\x12\x34\x56\x78"});
            case Family::real:
                return of({"",
                           "\x80\xFF\x05",
                           {"\x80\0\x03", 3},
                           "\x03"
                           "12.E1",
                           "\x03"
                           "1.E0",
                           "\x40",
                           "\x42",
                           "\x43",
                           "\x01 12"});
            case Family::objectIdentifier:
            case Family::encodedOid: return of({"\x2B\x06\x01", "\x2A\x86\x48", "\x55\x04\x03"});
            case Family::timeStruct:
                return type.kind == VYR_KIND_UTCTIME ? of({"240229103000Z", "2402291030+0100"})
                                                     : of({"20240229103000Z", "20240229103000.5Z", "20240229103000"});
            case Family::bitString: return string(0x03, {{"\0", 1}, "\x04\xA0", {"\0\x12\x34", 3}}, isConstructed);
            default:
                if (type.subKind == 23 || type.subKind == 24) return of({"20240229103000Z", "20240229103000.25Z"});
                return string(0x04, {"", "ab12", "ABCD", "\xC3\xA9xy"}, isConstructed);
        }
    }

    Octets components(const VyrTypeEntry& type)
    {
        Octets all;
        for (const VyrFieldEntry& field : fieldsOf(table_, type)) {
            if (field.flags & VYR_FIELD_MAY_BE_ABSENT && random_.chance(40)) continue;
            append(all, value(table_.types[field.type]));
        }
        if (random_.chance(5)) append(all, wrap(0x8000 | 29, false, of({"new"})));
        return all;
    }

    // In one piece or in segments.
    Octets string(std::uint16_t tag, std::initializer_list<std::string_view> some, bool& isConstructed)
    {
        if (!random_.chance(15)) return of(some);
        isConstructed = true;
        Octets all;
        for (std::uint32_t left = random_.below(4); left != 0; --left) append(all, wrap(tag, false, of(some)));
        return all;
    }

    Octets of(std::initializer_list<std::string_view> some)
    {
        const std::string_view chosen = some.begin()[random_.below(static_cast<std::uint32_t>(some.size()))];
        return {chosen.begin(), chosen.end()};
    }

    Octets wrap(std::uint16_t tag, bool isConstructed, const Octets& contents)
    {
        const std::uint16_t number = tag & 0x3FFF;
        Octets all{
            static_cast<std::uint8_t>(tag >> 14 << 6 | (isConstructed ? 0x20 : 0) | std::min<std::uint16_t>(number, 31))};
        if (number >= 31) all.push_back(static_cast<std::uint8_t>(number)); // none here needs more
        const std::size_t length = contents.size();
        const bool isIndefinite = isConstructed && random_.chance(20);
        if (isIndefinite)
            all.push_back(0x80);
        else if (length < 128 && !random_.chance(5))
            all.push_back(static_cast<std::uint8_t>(length));
        else
            append(all, {0x82, static_cast<std::uint8_t>(length >> 8), static_cast<std::uint8_t>(length)});
        append(all, contents);
        if (isIndefinite) append(all, {0, 0});
        return all;
    }

    static void append(Octets& all, const Octets& more) { all.insert(all.end(), more.begin(), more.end()); }

    const VyrControlTable& table_;
    Random& random_;
};

} // namespace

std::vector<std::uint8_t> randomBer(const VyrControlTable& table, const VyrTypeEntry& type, Random& random)
{
    return BerText{table, random}.value(type);
}

void damage(std::vector<std::uint8_t>& octets, Random& random)
{
    for (std::uint32_t left = random.below(4); left != 0 && !octets.empty(); --left) {
        const std::uint32_t at = random.below(static_cast<std::uint32_t>(octets.size()));
        const auto place = octets.begin() + at;
        switch (random.below(5)) {
            case 0: *place = static_cast<std::uint8_t>(random.below(256)); break;
            case 1: *place ^= static_cast<std::uint8_t>(1 << random.below(8)); break;
            case 2: octets.erase(place); break;
            case 3: octets.insert(place, *place); break;
            default: octets.resize(at); break;
        }
    }
}

} // namespace vyr::fuzz
