// Finds prefixes, namespaces, entities and attributes in constant time, however many of them a document brings.
//
//     HashTable entities{world};
//     entities[{.text = entity.name}] = &entity;             // the key's text must last as long as the table
//     auto* found = static_cast<Entity*>(entities.find({.text = name}));
//
// An empty table has no memory. The hash is seeded with the table's address, so that a sender can't prepare names that collide.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>

#include "vyr/world.h"

namespace vyr::xml {

class HashTable
{
public:
    struct Key
    {
        const void* address = nullptr;
        std::string_view text;

        bool operator==(const Key&) const = default;
    };

    explicit HashTable(VyrGlobal& world) : world_{world} {}
    ~HashTable();
    HashTable(const HashTable&) = delete;
    HashTable& operator=(const HashTable&) = delete;

    void* find(const Key& key) const { return entries_.empty() ? nullptr : entryFor(key).value; }

    // The value of a key, nullptr for a new one. Valid until the next key is added.
    void*& operator[](const Key& key);

    bool empty() const { return taken_ == 0; }

private:
    struct Entry
    {
        Key key;
        void* value;
        bool isTaken;
    };

    Entry& entryFor(const Key& key) const;
    void grow();

    VyrGlobal& world_;
    void* handle_ = nullptr;
    std::span<Entry> entries_; // a power of two of them, at most half taken
    std::size_t taken_ = 0;
};

} // namespace vyr::xml
