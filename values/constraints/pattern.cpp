// PATTERN constraints. They are not in every program: vyrLinkPatternConstraint brings the matcher.
#include "values/constraints/check.hpp"
#include "values/constraints/kept.hpp"
#include "vyr/constraints.h"

namespace vyr {
namespace {

// Takes its own copy of the text, so walking it to the end leaves the caller's text at the start
// for the matcher.
bool isMalformed(Characters text)
{
    if (isAscii(text.octetsLeft())) return false;
    while (text.next()) continue;
    return text.malformed();
}

} // namespace

bool checkPattern(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const Value& string = operand.value;
    if (!hasCharacters(string.type)) return check.notCompared();
    // The block keeps the matcher as a plain VyrRoutine, so it is cast back before the call. The
    // decltype names matchesPattern without evaluating it, which leaves vyrLinkPatternConstraint
    // as the one place here that needs its definition.
    const auto matches = reinterpret_cast<decltype(&matchesPattern)>(check.world.block->patternMatcher);
    if (!matches) raise(check.world, Row::patternNotLinked);

    const Characters text{string};
    // Malformed UTF-8 must be answered before the matcher walks the text.
    if (text.isUtf8() && isMalformed(text)) return check.answer(check.negated, Row::badUtf8);
    const auto* const program = reinterpret_cast<const std::uint32_t*>(addressIn(node));
    const bool isMatch = matches(keptByChecker(check.world).pattern, program, text);
    if (!check.breaks(isMatch)) return isMatch;

    if (text.width() != 1) return check.answer(isMatch, Row::pattern);
    const auto octets = text.octetsLeft();
    check.leave(Row::patternText, shownText(check, asText(octets)));
    return isMatch;
}

} // namespace vyr

void vyrLinkPatternConstraint(VyrGlobal* world)
{
    if (world && world->block) world->block->patternMatcher = reinterpret_cast<VyrRoutine>(vyr::matchesPattern);
}
