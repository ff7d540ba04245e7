// Component relations (X.682 clause 10): a component depends on others in the same value, which may come later. So a relation
// is queued until the enclosing value, its scope, has been walked.
//
// An element scope is one element of a list, whose components are told apart from those of the other elements.
#pragma once

#include <cstdint>
#include <vector>

#include "core/notes/paths.hpp"
#include "core/notes/references.hpp"
#include "values/constraints/check.hpp"
#include "values/object_sets/selection.hpp"

namespace vyr {

class RelationScopes
{
public:
    // Around a value whose type opens a scope. end checks the relations that waited for it.
    static void begin(Check& check, const VyrTypeEntry& type);
    static void end(Check& check, const VyrTypeEntry& type);

    // A component that relations refer to; value: its own or its DEFAULT value, nullptr when there is none.
    void note(std::uint16_t field, const void* value);

    void wait(const Check& check, const Operand& operand, const VyrConstraintNode& relation);

    // At the end of the check, so that a large value holds no memory for good.
    void clear();

private:
    struct Scope
    {
        std::uint32_t number;
        std::size_t firstElement;
        std::size_t firstLevel;
        std::size_t firstWaiting;
    };
    struct Waiting
    {
        Operand operand;
        const VyrConstraintNode* relation;
        std::uint32_t scope; // of the component that it refers to
        std::uint16_t field;
        bool isInTable; // see Check
        Paths::Path path;
    };

    static RelationScopes& of(Check& check);
    void end(Check& check);
    std::uint32_t elementNumber() const;
    std::uint32_t scopeOf(const SelectingComponent& component) const;

    std::size_t depth_ = 0; // enclosing checks that have scopes too
    std::uint32_t counter_ = 0;
    std::vector<Scope> open_;
    std::vector<std::uint32_t> elements_; // numbers of the element scopes that are open
    std::vector<std::uint32_t> levels_;   // of those among them that count as levels for relations
    std::vector<Waiting> waiting_;
    References references_;
    Paths paths_;
};

} // namespace vyr
