#include <cstdint>
#include <cstring>

#include "vyr/print.h"
#include "vyr/values.h"

namespace {

int digitValue(char digit) { return digit > '9' ? digit - 'A' + 10 : digit - '0'; }

// Hands the octets of a text like 'C0A80001'H to action.
template <class Action>
void forEachOctet(const char* text, Action&& action)
{
    const std::size_t length = text ? std::strlen(text) : 0;
    for (std::size_t at = 1; at + 4 <= length; at += 2) {
        action(static_cast<std::uint8_t>(digitValue(text[at]) << 4 | digitValue(text[at + 1])));
    }
}

} // namespace

void vyrPrintOctetAsIPAddress(VyrGlobal* world, const char* text)
{
    const char* separator = "";
    forEachOctet(text, [&](std::uint8_t octet) {
        vyrPrint(world, "%s%d", separator, octet);
        separator = ".";
    });
}

void vyrPrintOctetAsASCII(VyrGlobal* world, const char* text)
{
    vyrPrint(world, "\"");
    forEachOctet(text,
                 [&](std::uint8_t octet) { vyrPrint(world, "%c", _vyrCharFlags[octet] & VYR_CHAR_PRINTABLE ? octet : '?'); });
    vyrPrint(world, "\"");
}
