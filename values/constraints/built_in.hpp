// What a type demands of its values without any subtype constraint: a listed enumerator, the character repertoire of a
// restricted string type, a well-formed OBJECT IDENTIFIER or OID-IRI.
#pragma once

#include "values/constraints/check.hpp"

namespace vyr {

bool hasCheckedIri(const VyrTypeEntry& type);      // not where blanks pad it
bool hasBuiltInAlphabet(const VyrTypeEntry& type); // NumericString, PrintableString, IA5String, VisibleString
bool isHeldInUtf8(const VyrTypeEntry& type);       // a UTF8String, but for one of wide characters

// True for most unconstrained leaves: no value of theirs is invalid, not even a NULL pointer to one.
bool nothingToCheck(const VyrTypeEntry& type, bool isStrict, bool userFunctionsOnly);

// The enumerators that a value may have. Without the last one of the additions, which stands for all unknown ones.
EnumTable knownEnumerators(const VyrControlTable& table, const VyrTypeEntry& type);

// Both raise a violation at once, and accept values of any type.
void checkIdentifier(Check& check, const Value& value); // encoded OBJECT IDENTIFIERs and OID-IRIs
void checkBuiltIn(Check& check, const Value& value);    // enumerators and repertoires

} // namespace vyr
