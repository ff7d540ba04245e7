// The messages that are measured.
#pragma once

#include <string>
#include <vector>

#include "tests/support/table_builder.hpp"

namespace vyr::bench {

struct Message
{
    std::string name;
    int pdu;
    const void* value; // lives as long as the program
};

// Makes their types PDUs of the builder.
std::vector<Message> describeMessages(test::TableBuilder& types);

} // namespace vyr::bench
