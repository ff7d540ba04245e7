#include "core/table/constraint_nodes.hpp"

namespace vyr {

std::size_t skipMarkers(const VyrControlTable& table, std::size_t first)
{
    while (operatorOf(table.constraints[first]) == ConstraintOperator::marker) ++first;
    return first;
}

} // namespace vyr
