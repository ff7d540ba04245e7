// What the start-up of generated code does to link a coder with all its type routines. Tests take these through rules.hpp.
#pragma once

#include "vyr/base.h"

namespace vyr::test {

class TableBuilder;

void linkBer(VyrGlobal* world, TableBuilder& types); // with DER and CER
void linkPer(VyrGlobal* world, TableBuilder& types);
void linkOer(VyrGlobal* world, TableBuilder& types);
void linkXer(VyrGlobal* world, TableBuilder& types);
void linkExer(VyrGlobal* world, TableBuilder& types); // with the copier

} // namespace vyr::test
