/*
 * Writes each document to a numbered file in a new temporary folder, runs xmllint once on all of
 * them, and returns what it printed.
 */
#include "tests/xml/exer/xmllint.hpp"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

namespace vyr::test {

std::string xmllint(const std::string& options, const std::vector<std::string>& documents)
{
    // mkdtemp replaces the six X in place, so they must end the string.
    std::string folder = testing::TempDir() + "xmllint-XXXXXX";
    if (!mkdtemp(folder.data())) return "no folder: failed";
    std::string command = "cd '" + folder + "' && xmllint " + options;
    for (std::size_t i = 0; i < documents.size(); ++i) {
        const std::string name = std::to_string(i) + ".xml";
        std::ofstream{folder + "/" + name, std::ios::binary} << documents[i];
        command += " " + name;
    }

    std::string printed;
    std::FILE* const output = popen((command + " 2>&1").c_str(), "r");
    // Reads to the end before pclose waits for the exit code.
    for (int octet; output && (octet = std::fgetc(output)) != EOF;) printed += static_cast<char>(octet);
    if (!output || pclose(output) != 0) printed += "failed";
    std::filesystem::remove_all(folder);
    return printed;
}

} // namespace vyr::test
