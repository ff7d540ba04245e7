// The opinion of an XML tool that knows nothing of ASN.1: xmllint of Debian's libxml2-utils.
#pragma once

#include <string>
#include <vector>

namespace vyr::test {

// What it prints for these documents, on both streams; it ends with "failed" when its exit code is not 0.
std::string xmllint(const std::string& options, const std::vector<std::string>& documents);

} // namespace vyr::test
