// Structured types of a line, for the documents.
#pragma once

#include "tests/support/table_builder.hpp"
#include "tests/support/table_objects.hpp"

namespace vyr::test::documents {

// P ::= SEQUENCE {a A, b B}
template <class A, class B>
struct Pair
{
    A a;
    B b;
};

template <class A, class B>
Type pair(TableBuilder& t, const Type& a, const Type& b)
{
    using P = Pair<A, B>;
    return t.sequence<P>("P", {t.field("a", a, &P::a), t.field("b", b, &P::b)});
}

// E ::= CHOICE {x [0] X, y [1] Y}
template <class X, class Y>
struct Either
{
    std::uint16_t choice;
    union
    {
        X x;
        Y y;
    };
};

template <class X, class Y>
Type either(TableBuilder& t, const Type& x, const Type& y)
{
    using E = Either<X, Y>;
    return t.choice<E>("E", {t.field("x", x.explicitTag(0), &E::x), t.field("y", y.explicitTag(1), &E::y)});
}

template <class X, class Y>
Either<X, Y> firstOf(const X& x)
{
    return {.choice = 1, .x = x};
}

template <class X, class Y>
Either<X, Y> secondOf(const Y& y)
{
    return {.choice = 2, .y = y};
}

// N ::= [USE-NIL] SEQUENCE {a [ATTRIBUTE] INTEGER, b Content OPTIONAL}
template <class Content>
using Nillable = Pair<int, Content*>;

template <class Content>
Type nillable(TableBuilder& t, const Type& content)
{
    using N = Nillable<Content>;
    return t.sequence<N>("N", {t.field("a", t.integer().attribute(), &N::a), t.field("b", content, &N::b).optional()}).useNil();
}

// C ::= CLASS {&key INTEGER UNIQUE, &Type}
struct KeyedType
{
    int key;
    std::uint16_t type;
};

// objects: KeyedTypes that outlive the table.
inline ObjectSet keyedTypes(TableBuilder& t, std::initializer_list<const void*> objects)
{
    return t.objectSet(
        t.objectClass<KeyedType>("C").fields({t.field("key", t.integer(), &KeyedType::key).with(VYR_FIELD_UNIQUE),
                                              t.field("Type", t.typeField(), &KeyedType::type)}),
        objects);
}

} // namespace vyr::test::documents
