// Tables of documents with what the scanner must make of them, whole and in blocks of one and of three octets.
#pragma once

#include <gmock/gmock.h>

#include <initializer_list>

#include "tests/support/world.hpp"
#include "tests/xml/scanner/scanning.hpp"

namespace vyr::test {

struct AnyTable
{
    AnyTable() { table.pdu(table.boolean().as<std::uint8_t>()); }
    TableBuilder table;
};

// The scanner needs a world, but none of its types.
struct ScannerWorld : private AnyTable, World
{
    ScannerWorld() : World{table} {}
};

struct ScannerCase
{
    std::string document;
    std::string expected; // the work's result; or "!" and a part of the message
};

inline void expectScan(VyrGlobal& world, const ScannerCase& one, const ScannerWork& work,
                       const xml::ScannerSettings& settings = {})
{
    SCOPED_TRACE(one.document.substr(0, 200));
    const Scanned result = scan(world, one.document, work, settings);
    if (!one.expected.starts_with('!')) {
        EXPECT_EQ(result.code, 0);
        EXPECT_EQ(result.text, one.expected);
        return;
    }
    EXPECT_NE(result.code, 0);
    EXPECT_THAT(result.text, testing::HasSubstr(one.expected.substr(1)));
}

inline void expectScans(const ScannerWork& work, std::initializer_list<ScannerCase> cases,
                        const xml::ScannerSettings& settings = {})
{
    inAnyMemory([&] {
        ScannerWorld world;
        for (const ScannerCase& one : cases) expectScan(world, one, work, settings);
    });
}

// Work that begins with the first item of the root element's content pending.
inline ScannerWork inContent(ScannerWork work)
{
    return [work](xml::Scanner& scanner) {
        scanner.readProlog();
        scanner.next();
        return work(scanner);
    };
}

inline std::string repeated(std::string_view text, std::size_t count)
{
    std::string all;
    while (count-- > 0) all += text;
    return all;
}

} // namespace vyr::test
