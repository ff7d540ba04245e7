// The memory forms of values as C++ types, to build the structs of a test from, and what the table builder reads off a type.
//
//     struct Person
//     {
//         static constexpr std::uint8_t agePresent = 0x80;
//
//         std::uint8_t present;         // presence map: always called so, always first
//         Counted<char> name;           // {length, pointer}
//         std::uint16_t age;
//         Node<Varying<char, 8>>* tags; // linked list
//     };
//
//     struct Figure
//     {
//         std::uint16_t choice; // selector: always called so, always first; 1 is the first alternative
//         union
//         {
//             std::int32_t radius;
//             Rectangle* rectangle;
//         };
//     };
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>

#include "vyr/values.h"

namespace vyr::test {

// ---- Forms ----

// {count, pointer}: strings, lists of elements, arcs. A BIT STRING counts bits.
template <class T, class Length = std::uint32_t>
struct Counted
{
    Length count;
    T* elements;
};

// {count, room for N in place}.
template <class T, std::size_t N, class Length = std::uint32_t>
struct Varying
{
    Length count;
    T elements[N];
};

// {count, as many elements as it says}: a block of its own, so always behind a pointer.
template <class T, class Length = std::uint32_t>
struct Trailing
{
    Length count;
    T elements[1];
};

// Linked lists are held as Node<T>*, DoubleNode<T>* or ListHeader<T>. Segmented strings are lists of Counted, Varying or
// char[N].
template <class T>
struct Node
{
    Node* next;
    T element;
};

template <class T>
struct DoubleNode
{
    DoubleNode* next;
    DoubleNode* previous;
    T element;
};

template <class T>
struct ListHeader
{
    DoubleNode<T>* first;
    DoubleNode<T>* last;
    std::uint32_t count;
};

// REAL in two forms; selector 1 is the text.
struct MixedReal
{
    std::uint16_t selector;
    union alignas(8)
    {
        double number;
        char* text;
    };
};

// An open type whose layout the control table describes. The other layout is VyrOpenTypeValue.
template <class Pdu = std::uint16_t>
struct DescribedOpenType
{
    Pdu pduNumber;
    VyrBuf contents;
    void* decoded;
};

// CONTAINING: the encoded form and the decoded value.
template <class T, class String = Counted<std::uint8_t>>
struct Contained
{
    String encoded;
    T* decoded;
};

// What a decoder keeps of a newer version's additions: in a SET or SEQUENCE, and in a CHOICE.
struct UnknownAdditions
{
    Counted<std::uint8_t> presence;
    Counted<Counted<std::uint8_t>> additions;
};

struct UnknownAlternative
{
    std::uint32_t tag;
    Counted<std::uint8_t> encoding;
};

// ---- Filling and comparing them ----

// A string that points to a text.
template <class T = char, class Length = std::uint32_t>
Counted<T, Length> pointingTo(std::string_view text)
{
    return {static_cast<Length>(text.size()), reinterpret_cast<T*>(const_cast<char*>(text.data()))};
}

// EXPECT_EQ(textOf(person->name), "Ann"); EXPECT_THAT(elementsOf(list), ElementsAre(1, 2));
template <class String>
std::string_view textOf(const String& string)
{
    static_assert(sizeof *string.elements == 1);
    return {reinterpret_cast<const char*>(string.elements), static_cast<std::size_t>(string.count)};
}

template <class List>
auto elementsOf(const List& list)
{
    const auto* const first = list.elements;
    return std::span{first, static_cast<std::size_t>(list.count)};
}

// ---- What the builder reads off a type ----

enum class Form : std::uint8_t
{
    signedNumber,
    unsignedNumber,
    floating,
    array,
    counted,
    varying,
    trailing,
    list,
    doubleList,
    headedList,
    pointer,
    structure,
    time,
    openType,
    describedOpenType,
    contained,
    mixedReal
};

struct Shape
{
    Form form;
    std::uint32_t size;
    std::uint16_t lengthWidth = 0; // of the length, count, selector or presence map at the start
    std::uint16_t dataOffset = 0;
    std::uint32_t capacity = 0;     // elements that fit in place
    const Shape* element = nullptr; // of an array or list, or what a pointer points to
};

template <class T>
constexpr Shape plainShape()
{
    if constexpr (std::is_enum_v<T>) {
        return plainShape<std::underlying_type_t<T>>();
    } else if constexpr (std::is_floating_point_v<T>) {
        return {Form::floating, sizeof(T)};
    } else if constexpr (std::is_integral_v<T>) {
        return {std::is_signed_v<T> ? Form::signedNumber : Form::unsignedNumber, sizeof(T)};
    } else if constexpr (requires(T value) { value.present; }) {
        static_assert(offsetof(T, present) == 0, "the presence map comes first");
        return {Form::structure, sizeof(T), sizeof(T::present)};
    } else if constexpr (requires(T value) { value.choice; }) {
        static_assert(offsetof(T, choice) == 0, "the selector comes first");
        return {Form::structure, sizeof(T), sizeof(T::choice)};
    } else {
        return {Form::structure, sizeof(T)};
    }
}

// One object a type, so its address names the type.
template <class T>
inline constexpr Shape shapeOf = plainShape<T>();

template <class T>
inline constexpr const Shape& shapeOf<const T> = shapeOf<T>;

template <class T>
inline constexpr Shape shapeOf<T*> = {Form::pointer, sizeof(T*), 0, 0, 0, &shapeOf<std::remove_const_t<T>>};

template <class T, std::size_t N>
inline constexpr Shape shapeOf<T[N]> = {Form::array, sizeof(T[N]), 0, 0, N, &shapeOf<std::remove_const_t<T>>};

template <class Value>
constexpr Shape shapeWithLength(Form form, const Shape& element, std::uint32_t capacity = 0)
{
    return {form, sizeof(Value), sizeof(Value::count), offsetof(Value, elements), capacity, &element};
}

template <class T, class Length>
inline constexpr Shape shapeOf<Counted<T, Length>> = shapeWithLength<Counted<T, Length>>(Form::counted,
                                                                                         shapeOf<std::remove_const_t<T>>);

template <class T, std::size_t N, class Length>
inline constexpr Shape shapeOf<Varying<T, N, Length>> = shapeWithLength<Varying<T, N, Length>>(Form::varying, shapeOf<T>, N);

template <class T, class Length>
inline constexpr Shape shapeOf<Trailing<T, Length>> = shapeWithLength<Trailing<T, Length>>(Form::trailing, shapeOf<T>);

template <class T>
inline constexpr Shape shapeOf<Node<T>*> = {Form::list, sizeof(void*), 0, offsetof(Node<T>, element), 0, &shapeOf<T>};

template <class T>
inline constexpr Shape shapeOf<DoubleNode<T>*> = {Form::doubleList, sizeof(void*), 0, offsetof(DoubleNode<T>, element), 0,
                                                  &shapeOf<T>};

template <class T>
inline constexpr Shape shapeOf<ListHeader<T>> = {
    Form::headedList, sizeof(ListHeader<T>), sizeof(std::uint32_t), offsetof(DoubleNode<T>, element), 0, &shapeOf<T>};

template <>
inline constexpr Shape shapeOf<VyrTimeStruct> = {Form::time, sizeof(VyrTimeStruct)};

template <>
inline constexpr Shape shapeOf<VyrOpenTypeValue> = {Form::openType, sizeof(VyrOpenTypeValue), sizeof(std::int32_t)};

// dataOffset: of the encoding; capacity: the offset of the decoded value.
template <class Pdu>
inline constexpr Shape shapeOf<DescribedOpenType<Pdu>> = {Form::describedOpenType, sizeof(DescribedOpenType<Pdu>), sizeof(Pdu),
                                                          offsetof(DescribedOpenType<Pdu>, contents),
                                                          offsetof(DescribedOpenType<Pdu>, decoded)};

template <class Value>
constexpr Shape shapeOfContained(const Shape& string)
{
    return {Form::contained, sizeof(Value), 0, offsetof(Value, decoded), 0, &string};
}

// dataOffset: of the decoded value.
template <class T, class String>
inline constexpr Shape shapeOf<Contained<T, String>> = shapeOfContained<Contained<T, String>>(shapeOf<String>);

template <>
inline constexpr Shape shapeOf<MixedReal> = {Form::mixedReal, sizeof(MixedReal), sizeof(MixedReal::selector),
                                             offsetof(MixedReal, number)};

} // namespace vyr::test
