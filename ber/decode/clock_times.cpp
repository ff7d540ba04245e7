// UTCTime and GeneralizedTime that are held as numbers (X.680 46 and 47, X.690 11.7 and 11.8).
#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "values/time/struct_reader.hpp"

namespace vyr::ber {
namespace {

// In VyrGlobal.compatFlags.
constexpr std::uint32_t anyForm = 0x8000; // DER and CER allow all forms of a time,
constexpr std::uint32_t anyZone = 0x20;   // but for this still only universal time

} // namespace

void readClockTime(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const TimeType which = type.kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
    const StringContents contents = readOctets(decoder, header);
    const TimeText text{{reinterpret_cast<const char*>(contents.octets.data()), contents.octets.size()}, which};
    const VyrTimeStruct time = toStruct(text);
    {
        const Target target{decoder, type, place};
        store<VyrTimeStruct>(target.at(), time);
    }

    const bool isStrict = strictTimes(world.encRules);
    const Row fault = faultOf(text, which, isStrict && !(world.compatFlags & anyForm));
    if (fault != Row::noMessage) return report(world, fault);
    if (isStrict && !time.utc && !(world.compatFlags & anyZone)) return report(world, Row::timeNotUtc);
    if (decoder.has(NOCONSTRAIN)) return;
    if (const auto wrong = findFieldFault(fieldsOf(time))) report(world, wrong->row, wrong->value);
}

} // namespace vyr::ber
