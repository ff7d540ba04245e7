/*
 * Prints a value of any kind by recursion. print() raises the world's depth, offers the value to a
 * routine of the application, and otherwise chooses a member by the kind's family. Simple values
 * continue the current line, while structures and lists break lines with breakLine(), which takes
 * the indentation from the depth, and call print() again for their parts. Output gathers in out_,
 * which has to be flushed before foreign code prints. Long strings are cut by most_.
 */
#include "values/print/value_printer.hpp"

#include <array>
#include <utility>

#include "core/base/globals.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/model/elements.hpp"
#include "core/print/print.hpp"
#include "values/contents.hpp"
#include "values/print/leaf_text.hpp"
#include "values/print/octet_text.hpp"
#include "values/print/simple_text.hpp"
#include "values/print/value_names.hpp"
#include "vyr/link.h"
#include "vyr/memory.h"
#include "vyr/print_value.h"

namespace vyr {
namespace {

// An attribute of a type's name string: a routine of the application prints the type's values.
constexpr std::int16_t printedByApplication = 4;

constexpr std::string_view noValue = "<<<<<<NULL>>>>>>";

// Counts one level of nesting for as long as it lives, so that every way out of print() restores
// the depth. It refers to the world's own counter; a copy would count down twice.
class Deeper
{
public:
    explicit Deeper(std::uint32_t& depth) : depth_{depth} { ++depth_; }
    ~Deeper() { --depth_; }
    Deeper(const Deeper&) = delete;
    Deeper& operator=(const Deeper&) = delete;

private:
    std::uint32_t& depth_;
};

const char* nameOf(const VyrControlTable& table, const VyrFieldEntry& field)
{
    const char* const name = fieldName(table, field);
    return name ? name : name_of(nullptr);
}

// In a file or elsewhere outside of memory.
bool isElsewhere(const Piece& piece) { return piece.object == VYR_FILE || piece.object == VYR_SOCKET; }

// A piece with an address counts even if it has no units, so an empty string that is there differs
// from one that is not.
bool hasOctets(const Value& string)
{
    for (const Piece piece : Pieces{string})
        if (piece.held || piece.units != 0) return true;
    return false;
}

} // namespace

// A trace limit of 0 means that strings are not cut.
ValuePrinter::ValuePrinter(VyrGlobal& world) : world_{world}, out_{world}, most_{world.traceLimit ? world.traceLimit : noLimit}
{
}

// text_ is still set here only if printByApplication() was left early, for example by an exception
// from the application's routine.
ValuePrinter::~ValuePrinter() { freeText(); }

// An allocator of the program's need not take NULL.
void ValuePrinter::freeText()
{
    // The member is cleared as its block is handed over, so a second call frees nothing.
    if (text_) vyrFree(&world_, std::exchange(text_, nullptr));
}

void ValuePrinter::breakLine(Level level)
{
    out_.endLine();
    // print() has already counted the value itself, so its braces stand one step further left than
    // its parts. For an outermost value that starts from depth 0, the depth is 1: braces get no
    // indentation and parts get two blanks.
    for (std::uint32_t i = level == Level::value ? 1 : 0; i < world_.printDepth; ++i) out_ << "  ";
}

void ValuePrinter::printNamed(const Value& value)
{
    // With this flag type.name is not used as the name, and vyr_typename() supplies one from the
    // type.
    out_ << (value.type.flags & VYR_TYPE_NO_NAME ? vyr_typename(&value.type) : name_of(value.type.name)) << " : ";
    print(value, Start::newLine);
}

// Its callees are kept out of line, so that each level of a nested value takes little stack.
void ValuePrinter::print(const Value& value, Start start)
{
    const Deeper level{world_.printDepth};
    // The application's routine comes before the test for a missing value, so it is called for
    // those too. When none is found, printing goes on as usual.
    if (vyrIsSetFlag(value.type.name, printedByApplication) && printByApplication(value)) return;
    if (!value) {
        out_ << noValue;
        return;
    }
    switch (value.kind().family) {
        case Family::none:
        case Family::classField: return;
        case Family::null: out_ << "NULL"; return;
        case Family::boolean: out_ << (value.load<std::uint8_t>() ? "TRUE" : "FALSE"); return;
        case Family::integer:
        case Family::enumerated: return printNumber(value);
        case Family::real: return printReal(value);
        case Family::hugeInteger:
        case Family::bitString:
        case Family::octetString:
        case Family::any:
        case Family::characterString:
        case Family::timeText: return printString(value);
        case Family::timeStruct: return printTime(value);
        case Family::objectIdentifier:
        case Family::encodedOid: return printIdentifier(value);
        case Family::structure: return printStructure(value, start);
        case Family::choice: return printChoice(value);
        case Family::setOf:
        case Family::sequenceOf: return printList(value, start);
        case Family::openType: return printOpenType(value);
        case Family::containing: return printContents(value, start);
    }
}

[[gnu::noinline]] bool ValuePrinter::printByApplication(const Value& value)
{
    const VyrRoutine routine = vyrGetUserFunction(&world_, value.type.name, printedByApplication);
    if (!routine) return false;
    // The routine may print by its own means, so what was printed so far must go out first to keep
    // the order.
    out_.flush();
    // This is a null pointer for values without a simple text, such as structures, and the routine
    // is called all the same.
    text_ = allocateSimpleText(value);
    reinterpret_cast<VyrValueRoutine>(routine)(&world_, text_);
    freeText();
    return true;
}

// ---- Simple values ----

void ValuePrinter::printNumber(const Value& number)
{
    const int width = number.type.lenWidth;
    const bool isSigned = number.kind().isSigned;
    // Signed and unsigned numbers share 64 bits, because valueName() takes one type for both.
    // Without a name, the same bits are printed again by the signedness of the kind.
    const std::uint64_t bits = isSigned ? static_cast<std::uint64_t>(number.signedAt(0, width)) : number.unsignedAt(0, width);
    if (const char* const name = valueName(number.table(), number.type, static_cast<std::int64_t>(bits)))
        out_ << name;
    else if (number.kind().family == Family::enumerated)
        out_ << "vyr-unknown-enumerator";
    else if (isSigned)
        out_ << static_cast<std::int64_t>(bits);
    else
        out_ << bits;
}

void ValuePrinter::printReal(const Value& real)
{
    // The routine for REAL is reached through a table of pointers, and a program that does not
    // link it still has to print the other values.
    if (!published(pointerTbl.printReal)) {
        out_ << "<REAL code not linked>";
        return;
    }
    std::array<char, 128> room;
    TextOut text{room};
    {
        // While target exists, what the routine prints is collected in text. The block ends before
        // text goes to out_, so that this output is not caught as well.
        const PrintInto target{world_, text};
        pointerTbl.printReal(&world_, &real.type, real.at);
    }
    out_ << text.text();
}

void ValuePrinter::printIdentifier(const Value& identifier)
{
    writeIdentifier(out_, identifier, most_);
    if (const char* const name = identifierName(identifier)) out_ << "  -- " << name << " --";
}

void ValuePrinter::printTime(const Value& time)
{
    const auto numbers = time.load<VyrTimeStruct>();
    const bool isUtcTime = time.type.kind == VYR_KIND_UTCTIME;
    // A UTCTime with a time difference of 0 is treated as UTC even if its utc member is not set.
    writeTime(out_, time.type, numbers, numbers.utc || (isUtcTime && numbers.mindiff == 0));
}

// ---- Strings ----

// All segments make one text, but for those in files: their names stand in between.
[[gnu::noinline]] void ValuePrinter::printString(const Value& string)
{
    const Pieces pieces{string};
    auto piece = pieces.begin();
    // Each round prints a run of pieces in memory, then the files and sockets behind it. Two
    // segments in memory, a file and another segment give a run of two, the file's name and a run
    // of one.
    do {
        std::ptrdiff_t count = 0;
        auto last = piece;
        for (; last != pieces.end() && !isElsewhere(*last); ++last) ++count;
        // A string without any pieces still needs an empty run to show its quotes or other marks.
        // A string that begins with a file gets no such run in front.
        if (count != 0 || last == pieces.end()) printRun(string, {std::counted_iterator{piece, count}});
        piece = last;
        for (; piece != pieces.end() && isElsewhere(*piece); ++piece)
            printObject((*piece).object, (*piece).held, (*piece).length, 0);
    } while (piece != pieces.end());
}

void ValuePrinter::printRun(const Value& string, PieceRun pieces)
{
    const bool isSegmented = string.kind().isSegmented();
    const Family family = string.kind().family;
    if (family == Family::characterString || family == Family::timeText)
        return writeCharacters(out_, {pieces, codingOf(string.type)}, {.most = most_});

    if (family == Family::bitString) {
        // Names are looked up for unsegmented strings only, as printNamedBits() sees a single
        // piece.
        if (!isSegmented && printNamedBits(string, *pieces.begin())) return;
        // With segments, a ninth of the columns is set aside for blanks: a limit of 90 leaves 80
        // bits.
        BitText text{out_, isSegmented ? most_ - most_ / 9 : most_}; // blanks count only among segments
        for (const Piece piece : pieces) text.add(piece.data, piece.units);
        return text.end();
    }
    // An even limit keeps the two digits of an octet together: 81 columns become 80.
    HexText text{out_, isSegmented ? most_ : most_ / 2 * 2};
    for (const Piece piece : pieces) text.add(piece.octets());
    text.end();
}

// Only when all bits that are set have names.
bool ValuePrinter::printNamedBits(const Value& bitString, const Piece& bits)
{
    if (bitString.type.index == 0 || !(bitString.table().flags & VYR_TABLE_ENUM_NAMES)) return false;
    const auto forEachName = [&](auto&& action) {
        for (std::uint64_t bit = 0; bit < bits.units; ++bit)
            if (bitAt(bits.data, bit) && !action(valueName(bitString.table(), bitString.type, static_cast<std::int64_t>(bit))))
                return false;
        return true;
    };
    // This first pass prints nothing, so the caller can still fall back to the plain bits. It also
    // ensures that the second pass never makes a string_view from a null pointer.
    if (!forEachName([](const char* name) { return name != nullptr; })) return false;

    out_ << "{ ";
    std::uint64_t column = 0;
    const bool isComplete = forEachName([&](std::string_view name) {
        if (column != 0) {
            out_ << ", ";
            column += 2;
        }
        column += name.size();
        // The name is counted before it is written, so none is cut in the middle. With a limit of
        // 10, "read" and "write" need 4 + 2 + 5 = 11 columns and give "{ read, ... }".
        if (column > most_) return false;
        out_ << name;
        return true;
    });
    out_ << (isComplete ? " }" : "... }");
    return true;
}

// False for an object whose octets are in memory.
bool ValuePrinter::printObject(VyrObjectKind kind, const std::uint8_t* object, std::uint64_t length, std::uint32_t byteOffset)
{
    if (kind == VYR_FILE)
        out_ << '"' << fileName(world_, object) << "\" -- OBJHANDLE-file: length = " << length
             << ", byteOffset = " << byteOffset << " --";
    else if (kind == VYR_SOCKET)
        out_ << '"' << socketNumber(world_, object) << "\" -- TCPIP-socket id --";
    else
        return false;
    return true;
}

// ---- Structured values ----

[[gnu::noinline]] void ValuePrinter::printStructure(const Value& structure, Start start)
{
    if (start == Start::newLine) breakLine(Level::value);
    // The first component that is present takes the opening brace and later ones a comma. If the
    // brace is still here after the loop, nothing was printed and it has to be written then.
    char separator = '{';
    for (const Component component : Components{structure}) {
        if (!component.present()) continue;
        out_ << std::exchange(separator, ',');
        breakLine(Level::parts);
        out_ << nameOf(structure.table(), *component.field) << ' ';
        // A structured component begins on a line of its own below its name; a simple one stays
        // beside the name.
        print(component.value(), Start::newLine);
    }
    if (separator == '{') out_ << separator;
    breakLine(Level::value);
    out_ << '}';
}

[[gnu::noinline]] void ValuePrinter::printChoice(const Value& choice)
{
    const Component alternative = chosenAlternative(choice);
    // Without a field there is no name to print, so this must come before nameOf(). Number 0 is
    // told apart from a number that fits no alternative.
    if (!alternative.field) {
        out_ << (alternative.number == 0 ? "<unknown>" : "<bad choice>");
        return;
    }
    if (alternative.state == Component::State::unknown) {
        out_ << "<unknown>";
        return;
    }
    out_ << nameOf(choice.table(), *alternative.field) << " : ";
    if (alternative.present())
        print(alternative.value(), Start::newLine);
    else
        out_ << "<removed>";
}

[[gnu::noinline]] void ValuePrinter::printList(const Value& list, Start start)
{
    if (start == Start::newLine) breakLine(Level::value);
    // The field that names the elements is counted from 1; 0 means that they have no name.
    const std::uint32_t nameField = list.type.subKind;
    const char* const name = nameField != 0 ? nameOf(list.table(), list.table().fields[nameField - 1]) : nullptr;
    char separator = '{';
    for (const Value element : Elements{list}) {
        out_ << std::exchange(separator, ',');
        breakLine(Level::parts);
        if (name) out_ << name << ' ';
        // The line is already broken and indented for the element. Its own closing brace lands in
        // the same column, because print() adds one level and Level::value takes it off again.
        print(element, Start::sameLine);
    }
    if (separator == '{') out_ << separator;
    breakLine(Level::value);
    out_ << '}';
}

// ---- Encodings and what they hold ----

[[gnu::noinline]] void ValuePrinter::printOpenType(const Value& openType)
{
    const VyrTypeEntry& type = openType.type;
    const OpenTypeParts parts = openTypeParts(openType);
    // The decoded value is preferred; the encoding is shown only when there is none or its PDU is
    // not known.
    if (parts.decoded && parts.pdu != 0) {
        const VyrTypeEntry* const contents = findContentsPdu(world_, openType.table(), parts.pdu);
        if (!contents) {
            out_ << "<error>";
            return;
        }
        // print() will count a level for the contents. Taking one off first puts them at the level
        // of the open type itself.
        const Restore sameLevel{world_.printDepth, world_.printDepth - 1};
        return printNamed(valueIn(world_, *contents, openType.mapped(parts.decoded, placeSize(*contents))));
    }
    if (!parts.encoding) {
        out_ << "<unknown>";
        return;
    }
    // A borrowed encoding may begin inside of an object.
    const std::uint32_t offsetAt = openTypeLayout(type).decoded + static_cast<std::uint32_t>(sizeof(void*));
    // The offset lies behind the pointer to the decoded value. Types too small to have it must not
    // be read there, and use 0.
    const bool hasOffset = type.kind == VYR_KIND_OPEN_TYPE_REF_B && type.size >= offsetAt + sizeof(std::uint32_t);
    const HeldData held = heldData(openType, parts.encoding, parts.length);
    if (printObject(held.object, parts.encoding, parts.length, hasOffset ? openType.load<std::uint32_t>(offsetAt) : 0)) return;
    // If the octets cannot be reached, held.data is null and the length must be 0 as well.
    writeHex(out_, {held.data, held.data ? parts.length : 0}, most_);
}

[[gnu::noinline]] void ValuePrinter::printContents(const Value& containing, Start start)
{
    const VyrControlTable& table = containing.table();
    const ContainedParts parts = containedParts(table, containing.type);
    const Value encoded = valueIn(world_, table.types[parts.encoded->type], containing.at + parts.encoded->offset);
    const VyrTypeEntry* const type = parts.decoded ? &table.types[parts.decoded->type] : nullptr;
    const std::uint8_t* const decoded = type ? containing.follow(parts.decoded->offset, placeSize(*type)) : nullptr;
    const bool isEncoded = hasOctets(encoded);

    if (start == Start::newLine) breakLine(Level::value);
    out_ << "  ";
    // If both forms are there, the encoding becomes a comment in front of the decoded value. With
    // neither, the empty encoding is printed as it is.
    if (decoded && isEncoded) out_ << "-- ";
    if (isEncoded || !decoded) print(encoded, Start::newLine);
    if (!decoded) return;
    // The line break ends the comment; without it, CONTAINING would be part of the comment.
    if (isEncoded) breakLine(Level::parts);
    out_ << "CONTAINING";
    breakLine(Level::parts);
    const InContents contents{world_, parts};
    print(valueIn(world_, *type, decoded), Start::sameLine);
}

} // namespace vyr
