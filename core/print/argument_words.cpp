#include "core/print/argument_words.hpp"

#include <cstddef>
#include <cstring>
#include <string_view>

namespace vyr {
namespace {

enum class Width : std::uint8_t
{
    integer,
    pointer,
    wide // 64 bits
};

// The arguments that a format takes, in order.
struct Signature
{
    std::array<Width, std::tuple_size_v<ArgumentWords>> widths;
    std::size_t count = 0;

    bool add(Width width)
    {
        if (count == widths.size()) return false;
        widths[count++] = width;
        return true;
    }
};

Width widthOf(std::string_view lengthModifier)
{
    if (lengthModifier == "ll" || lengthModifier == "j") return Width::wide;
    return lengthModifier == "l" || lengthModifier == "z" || lengthModifier == "t" ? Width::pointer : Width::integer;
}

// False for a conversion whose argument can't be passed in words, and for too many arguments.
bool readFormat(Signature& signature, const char* format)
{
    static constexpr char beforeConversion[] = "-+ #0123456789.";
    while ((format = std::strchr(format, '%'))) {
        ++format;
        while (format += std::strspn(format, beforeConversion), *format == '*') {
            if (!signature.add(Width::integer)) return false;
            ++format;
        }
        const std::size_t modifier = std::strspn(format, "hljzt");
        const char conversion = format[modifier];
        if (conversion == '\0' || !std::strchr("diouxXcsp%", conversion)) return false;
        const bool pointer = conversion == 's' || conversion == 'p';
        const Width width = pointer ? Width::pointer : widthOf({format, modifier});
        if (conversion != '%' && !signature.add(width)) return false;
        format += modifier + 1;
    }
    return true;
}

} // namespace

bool readArgumentWords(ArgumentWords& words, const char* format, std::va_list arguments)
{
    Signature signature;
    if (!readFormat(signature, format)) return false;

    std::size_t used = 0;
    const auto put = [&](std::uintptr_t word) {
        if (used < words.size()) words[used] = word;
        ++used;
    };
    std::va_list rest;
    va_copy(rest, arguments);
    for (std::size_t i = 0; i < signature.count; ++i) {
        switch (signature.widths[i]) {
            case Width::integer: put(static_cast<std::uintptr_t>(va_arg(rest, int))); break;
            case Width::pointer: put(reinterpret_cast<std::uintptr_t>(va_arg(rest, void*))); break;
            case Width::wide: {
                const std::uint64_t number = va_arg(rest, std::uint64_t);
                put(static_cast<std::uintptr_t>(number));
                if constexpr (sizeof(std::uintptr_t) < sizeof number) put(static_cast<std::uintptr_t>(number >> 32));
                break;
            }
        }
    }
    va_end(rest);
    return used <= words.size();
}

} // namespace vyr
