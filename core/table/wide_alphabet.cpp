// A node of the tree:
//
//     position   of its first character in the alphabet. Trees that begin with 0xFFFFFFFF leave these words out
//     header     bits 31-30  0 a character, 1 a range, 2 a list of up to five characters
//                bits 28-26  a list: the number of its characters + 2
//                bit 25      what comes before this node follows it at once
//                bits 15-0   how many words further on stands what comes after this node; 0: nothing
//     characters one; first and last; all of the list, and one more word after them
#include "core/table/wide_alphabet.hpp"

#include <algorithm>
#include <optional>
#include <span>

#include "vyr/alphabets.h"

namespace vyr {
namespace {

constexpr std::uint32_t withoutPositions = 0xFFFFFFFF;

class Node
{
public:
    explicit Node(const std::uint32_t* words, bool hasPosition = true) : words_{words}, header_{words + hasPosition} {}

    std::uint32_t position() const { return *words_; }
    std::uint32_t count() const { return isRange() ? last() - first() + 1 : static_cast<std::uint32_t>(characters().size()); }
    std::uint32_t first() const { return characters().front(); }
    std::uint32_t last() const { return characters().back(); }
    std::uint32_t at(std::uint32_t number) const { return isRange() ? first() + number : characters()[number]; }

    // Where a character stands among those of this node.
    std::optional<std::uint32_t> find(std::uint32_t character) const
    {
        if (isRange()) return character <= last() ? std::optional{character - first()} : std::nullopt;
        const auto found = std::ranges::find(characters(), character);
        if (found == characters().end()) return std::nullopt;
        return static_cast<std::uint32_t>(found - characters().begin());
    }

    bool isRange() const { return *header_ >> 30 == 1; }

    std::optional<Node> before() const
    {
        if (!(*header_ >> 25 & 1)) return std::nullopt;
        const bool isList = *header_ >> 30 == 2;
        return Node{characters().data() + characters().size() + isList, words_ != header_};
    }
    std::optional<Node> after() const
    {
        const std::uint32_t distance = *header_ & 0xFFFF;
        return distance != 0 ? std::optional{Node{words_ + distance, words_ != header_}} : std::nullopt;
    }

private:
    std::span<const std::uint32_t> characters() const
    {
        const std::uint32_t type = *header_ >> 30;
        return {header_ + 1, type == 0 ? 1 : type == 1 ? 2 : (*header_ >> 26 & 7) - 2};
    }

    const std::uint32_t* words_;
    const std::uint32_t* header_;
};

struct Found
{
    Node node;
    std::uint32_t number; // of the character in the node
};

std::optional<Found> findCharacter(std::optional<Node> node, std::uint32_t character)
{
    while (node) {
        if (character < node->first()) {
            node = node->before();
        } else if (const auto number = node->find(character)) {
            return Found{*node, *number};
        } else {
            node = node->after();
        }
    }
    return std::nullopt;
}

// Visits the nodes from a position on, in order.
template <class Visit>
void walkNodes(std::optional<Node> node, std::uint32_t& position, const Visit& visit)
{
    for (; node; node = node->after()) {
        if (position < node->position()) walkNodes(node->before(), position, visit);
        if (position < node->position()) return;
        if (position - node->position() >= node->count()) continue;
        visit(*node, position - node->position());
        position = node->position() + node->count();
    }
}

} // namespace

bool alphabetContains(const std::uint32_t* alphabet, std::uint32_t character)
{
    const bool hasPositions = *alphabet != withoutPositions;
    return findCharacter(Node{hasPositions ? alphabet : alphabet + 1, hasPositions}, character).has_value();
}

} // namespace vyr

using namespace vyr;

std::uint32_t vyrCharByIndex(const std::uint32_t* alphabet, std::uint32_t position)
{
    std::optional<Node> node{alphabet};
    while (node) {
        if (position < node->position()) {
            node = node->before();
        } else if (position - node->position() < node->count()) {
            return node->at(position - node->position());
        } else {
            node = node->after();
        }
    }
    return VYR_NO_CHARACTER;
}

std::uint32_t vyrIndexByChar(const std::uint32_t* alphabet, std::uint32_t character)
{
    const std::optional<Found> found = findCharacter(Node{alphabet}, character);
    return found ? found->node.position() + found->number : VYR_NO_POSITION;
}

void vyrMaxChar(std::uint32_t* character, const std::uint32_t* alphabet)
{
    Node node{alphabet};
    while (const auto next = node.after()) node = *next;
    *character = node.last();
}

void vyrMultiPlaneAlphabetLength(const std::uint32_t* alphabet, std::uint32_t* position, std::uint32_t* count)
{
    constexpr std::uint32_t wordsOfRange = 4; // first . . last
    walkNodes(Node{alphabet}, *position,
              [&](const Node& node, std::uint32_t number) { *count += node.isRange() ? wordsOfRange : node.count() - number; });
}

void vyrMultiPlaneAlphabet(const std::uint32_t* alphabet, std::uint32_t* position, std::uint32_t** cursor)
{
    const auto put = [cursor](std::uint32_t word) { *(*cursor)++ = word; };
    walkNodes(Node{alphabet}, *position, [&](const Node& node, std::uint32_t number) {
        if (!node.isRange()) {
            for (; number < node.count(); ++number) put(node.at(number));
            return;
        }
        put(node.at(number));
        put('.');
        put('.');
        put(node.last());
    });
}
