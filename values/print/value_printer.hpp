// Prints a value in value notation, a component or element a line:
//
//     {
//       name "Ann",
//       tags
//       {
//         1,
//         2
//       }
//     }
//
//     ValuePrinter printer{world};
//     printer.print(value, ValuePrinter::Start::newLine);
//     printer.out().endLine();
//
// The depth of nesting, and with it the indentation, is the world's: what an application's routine prints from within a value
// stands below it. Long strings are cut at VyrGlobal.traceLimit.
#pragma once

#include <cstdint>

#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "values/print/character_text.hpp"
#include "values/print/line_out.hpp"

namespace vyr {

class ValuePrinter
{
public:
    // Where structured values begin.
    enum class Start : std::uint8_t
    {
        newLine,
        sameLine
    };

    explicit ValuePrinter(VyrGlobal& world);
    ~ValuePrinter();

    void print(const Value& value, Start start);

    // With the name of its type in front, as in an open type.
    void printNamed(const Value& value);

    LineOut& out() { return out_; }

private:
    // The place of a line in the nesting: that of the value's parts, or that of the value itself.
    enum class Level : std::uint8_t
    {
        parts,
        value
    };
    void breakLine(Level level);

    bool printByApplication(const Value& value);
    void printNumber(const Value& number);
    void printReal(const Value& real);
    void printIdentifier(const Value& identifier);
    void printTime(const Value& time);

    void printString(const Value& string);
    void printRun(const Value& string, PieceRun pieces);
    bool printNamedBits(const Value& bitString, const Piece& bits);
    bool printObject(VyrObjectKind kind, const std::uint8_t* object, std::uint64_t length, std::uint32_t byteOffset);

    void printStructure(const Value& structure, Start start);
    void printChoice(const Value& choice);
    void printList(const Value& list, Start start);
    void printOpenType(const Value& openType);
    void printContents(const Value& containing, Start start);

    VyrGlobal& world_;
    LineOut out_;
    std::uint64_t most_; // columns of a string
    void freeText();

    char* text_ = nullptr; // what a routine of the application is shown
};

// As vyrPrintPDU, but with a PDU number as the coders take it: VYR_API_TYPE_INDEXES holds. For worlds that are set up.
int printCodedValue(VyrGlobal* world, int pdu, const void* value);

} // namespace vyr
