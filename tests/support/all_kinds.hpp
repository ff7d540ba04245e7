// A value of every kind, in every representation: for tests of what must work on all of them.
//
//     TableBuilder types;
//     const AllKinds kinds(types);
//     World world(types);
//     for (const KindSample& sample : kinds.samples()) {
//         SCOPED_TRACE(sample.name);
//         EXPECT_EQ(vyrCmpValue(&world, sample.pdu, sample.value, sample.others[0]), 1);
//     }
#pragma once

#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <list>
#include <string>
#include <vector>

#include "tests/support/table_builder.hpp"

namespace vyr::test {

struct KindSample
{
    std::string name;
    Type type;
    int pdu;
    const void* value;
    std::vector<const void*> equals; // the same value, held otherwise
    std::vector<const void*> others; // differ from value in one thing each
};

class AllKinds
{
public:
    // The types become PDUs. Each type is there alone, and once more as the element of a SET OF with two elements.
    explicit AllKinds(TableBuilder& types);
    AllKinds(const AllKinds&) = delete;
    AllKinds& operator=(const AllKinds&) = delete;

    const std::vector<KindSample>& samples() const { return samples_; }

private:
    // An array can't be copied, a struct with one can.
    template <class T>
    struct Held
    {
        T value;
    };

    void addNumbers();
    void addBitStrings();
    void addOctetStrings();
    void addCharacterStrings();
    void addIdentifiers();
    void addTimes();
    void addStructures();
    void addLists();
    void addEncodings();

    // The first value is the sample's.
    template <class T>
    void add(const std::string& name, const Type& type, const std::vector<Held<T>>& values,
             const std::vector<Held<T>>& equals = {})
    {
        const Type held = type.as<T>();
        const Held<T>& value = values[0];
        addSample(name, held, keep(value), keepAll(equals), keepAll(std::vector(values.begin() + 1, values.end())));

        using Set = Counted<Held<T>>;
        const auto set = [&](const Held<T>& a, const Held<T>& b) { return keep(Set{2, array({a, b})}); };
        const bool hasOther = values.size() > 1;
        const Held<T>& other = hasOther ? values[1] : value;
        std::vector<const void*> sameSets = {set(other, value)};
        for (const Held<T>& same : equals) sameSets.push_back(set(other, same));
        std::vector<const void*> otherSets = {keep(Set{1, array({value})}), keep(Set{0, nullptr})};
        if (hasOther) otherSets.push_back(set(value, value));
        addSample("SET OF " + name, types_.setOf(type).template as<Counted<T>>(), set(value, other), sameSets, otherSets);
    }
    void addSample(const std::string& name, const Type& type, const void* value, std::vector<const void*> equals,
                   std::vector<const void*> others);

    // ---- Memory that lives as long as this object ----

    void* keepOctets(const void* octets, std::size_t count);
    template <class T>
    T* keep(const T& value)
    {
        return static_cast<T*>(keepOctets(&value, sizeof value));
    }
    template <class T>
    std::vector<const void*> keepAll(const std::vector<T>& values)
    {
        std::vector<const void*> kept;
        for (const T& value : values) kept.push_back(keep(value));
        return kept;
    }
    template <class T>
    T* array(std::initializer_list<T> values)
    {
        return static_cast<T*>(keepOctets(std::data(values), values.size() * sizeof(T)));
    }
    template <class T>
    Node<T>* linked(const std::vector<T>& elements)
    {
        Node<T>* first = nullptr;
        for (auto element = elements.rbegin(); element != elements.rend(); ++element) first = keep(Node<T>{first, *element});
        return first;
    }
    template <class T>
    DoubleNode<T>* doublyLinked(const std::vector<T>& elements)
    {
        DoubleNode<T>* first = nullptr;
        for (auto element = elements.rbegin(); element != elements.rend(); ++element) {
            DoubleNode<T>* const node = keep(DoubleNode<T>{first, nullptr, *element});
            if (first) first->previous = node;
            first = node;
        }
        return first;
    }
    template <class T>
    ListHeader<T> headed(const std::vector<T>& elements)
    {
        DoubleNode<T>* const first = doublyLinked(elements);
        DoubleNode<T>* last = first;
        while (last && last->next) last = last->next;
        return {first, last, static_cast<std::uint32_t>(elements.size())};
    }

    TableBuilder& types_;
    std::vector<KindSample> samples_;
    std::list<std::vector<std::max_align_t>> memory_;
};

} // namespace vyr::test
