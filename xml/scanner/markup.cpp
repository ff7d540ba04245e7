#include "xml/scanner/markup.hpp"

namespace vyr::xml {
namespace {

// Reads up to and including the first pair of these two octets. What precedes the pair is collected when there is a buffer.
void readUpTo(Reader& reader, char first, char second, TextBuffer* buffer)
{
    for (char octet = reader.take(); octet != first || !reader.skip(second); octet = reader.take())
        if (buffer) buffer->append(octet);
}

bool isReported(const Reader& reader) { return reader.listener && reader.has(Options::reportsComments); }

} // namespace

// XML 1.0 2.5
void readComment(Reader& reader, TextBuffer& buffer)
{
    reader.expect('-', Row::xmlCommentExpected);
    buffer.clear();
    readUpTo(reader, '-', '-', isReported(reader) ? &buffer : nullptr);
    reader.expect('>', Row::xmlCommentExpected);
    if (isReported(reader)) reader.listener->comment(buffer.view());
}

// XML 1.0 2.6
void readProcessingInstruction(Reader& reader, std::string_view target, TextBuffer& buffer)
{
    if (reader.has(Options::refusesProcessingInstructions)) reader.fail(Row::xmlProcessingInstructionForbidden);
    if (!reader.has(Options::reportsComments)) return readUpTo(reader, '?', '>', nullptr);

    buffer.clear();
    buffer.append(target);
    if (!reader.skipSpace() && reader.need() != '?') reader.refuse(Row::xmlBadProcessingInstruction);
    readUpTo(reader, '?', '>', &buffer);
    const std::string_view both = buffer.view();
    if (reader.listener) reader.listener->processingInstruction(both.substr(0, target.size()), both.substr(target.size()));
}

} // namespace vyr::xml
