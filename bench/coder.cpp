/*
 * Sets up a world for one message and one set of rules and checks, unless the rules only encode,
 * that the value survives a round trip before it is measured. The linked value comes from a
 * second, compact coder by way of DER, which also serves to count values.
 */
#include "bench/coder.hpp"

#include <cstdio>
#include <cstdlib>

namespace vyr::bench {

Coder::Coder(const Setting& setting) : setting_{setting}, value_{setting.message.value}
{
    std::vector<test::LinkFunction> links = {linkOf(setting.rules, types_)};
    if (setting.isChecked) {
        types_.flags(VYR_TABLE_CONSTRAINTS);
        links.push_back(vyrLinkConstraint);
    }
    const Message::Describe describe = setting.isLinked ? setting.message.linked : setting.message.compact;
    expect(vyrinit(&world_, &types_.pdu(describe(types_, setting.rules)).table(links)));
    if (setting.isLinked) {
        // Only the compact form has a ready value. The inner coder is not linked, so this nests
        // just once.
        std::vector<unsigned char> octets = Coder{{setting.message, setting.rules}}.der();
        use(test::rulesNamed("DER"));
        value_ = decode({static_cast<std::uint32_t>(octets.size()), octets.data()});
    }
    use(setting.rules);
    if (setting.rules.has(Rules::encodesOnly)) return;
    void* const decoded = decode(encode());
    expect(vyrCmpValue(&world_, pdu, value_, decoded));
    free(decoded);
}

Coder::~Coder()
{
    // Only a decoded value is the coder's own, and freeing it needs the world, so this comes
    // before vyrterm.
    if (setting_.isLinked) free(const_cast<void*>(value_));
    vyrterm(&world_);
}

void Coder::use(const Rules& rules)
{
    expect(vyrSetEncodingRules(&world_, rules.number));
    vyrSetEncodingFlags(&world_, rules.flags);
}

std::vector<unsigned char> Coder::der()
{
    // The octets are copied out at the end because the next encode() overwrites the buffer.
    use(test::rulesNamed("DER"));
    const VyrBuf encoding = encode();
    use(setting_.rules);
    return {encoding.value, encoding.value + encoding.length};
}

// In the messages that count them each value has one tag, of one octet.
std::uint32_t Coder::valueCount()
{
    if (!setting_.message.countsValues) return 0;
    const std::vector<unsigned char> octets = der();
    std::uint32_t count = 0;
    for (std::size_t at = 0; at < octets.size(); ++count) {
        // The contents of a constructed value are walked too, not skipped: 30 03 02 01 05 counts
        // two values.
        const bool isConstructed = (octets[at++] & 0x20) != 0;
        std::size_t length = octets[at++];
        // The long form: 82 01 0A has two length octets, which give 1 << 8 | 10 = 266.
        if (length >= 0x80)
            for (std::size_t left = std::exchange(length, 0) & 0x7F; left != 0; --left) length = length << 8 | octets[at++];
        if (!isConstructed) at += length;
    }
    return count;
}

void Coder::fail(int code)
{
    const char* const text = vyrGetErrMsg(&world_);
    std::fprintf(stderr, "%s, %s: code %d %s\n", setting_.message.name, setting_.rules.name, code, text ? text : "");
    std::exit(1);
}

} // namespace vyr::bench
