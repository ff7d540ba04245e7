// Table and component relation constraints (X.682 10) on class fields other than a UNIQUE key and its type, and on components
// that lie further away from each other.
#include "tests/values/constraints/verdict.hpp"

namespace vyr::test {
namespace {

// ERROR ::= CLASS { &Parameter }
struct Error
{
    // A type field is held as the number of a PDU, here one of ClassFields::Pdu.
    std::uint16_t parameter;
};

// OPERATION ::= CLASS { &code UNIQUE, &group, &Argument, &example &Argument, &usual ERROR OPTIONAL, &Errors ERROR OPTIONAL }
struct Operation
{
    Int code;
    Int group;
    std::uint16_t argument;
    VyrOpenTypeValue example;
    Error* usual;
    Error* errors; // really the first VyrInfoObject of a list
};

// The sequence under test: key picks the objects, and selected must agree with a field of one of
// them.
template <class Selected>
struct Keyed
{
    Int key;
    Selected selected;
};

class ClassFields : public testing::Test
{
protected:
    // These numbers follow the order of the pdu() calls in the constructor, counted from 1, so the
    // two have to change together.
    enum Pdu : std::uint16_t
    {
        numberPdu = 1,
        digitPdu,
        flagPdu,
        nullPdu
    };

    ClassFields()
    {
        t.flags(VYR_TABLE_CONSTRAINTS).withoutPduTags().automaticTags();
        t.pdu(integer.as<Int>()).pdu(integer.as<Int>().range(0, 9)).pdu(t.boolean().as<bool>()).pdu(t.null().as<char>());
        errorClass.fields({t.field("Parameter", t.typeField(), &Error::parameter)});
        operationClass.fields({
            t.field("code", integer, &Operation::code).with(VYR_FIELD_UNIQUE),
            t.field("group", integer, &Operation::group),
            t.field("Argument", t.typeField(), &Operation::argument),
            t.field("example", t.openType(), &Operation::example),
            t.field("usual", t.objectField(errorClass), &Operation::usual).optional(),
            t.field("Errors", t.objectField(errorClass), &Operation::errors).optional().with(VYR_FIELD_GROUP),
        });
        // Set up last, since the set is built from the class whose fields have just been defined.
        // The objects are private members, already initialized when this body runs.
        operations = t.objectSet(operationClass, {&first_, &second_, &third_});
    }

    static VyrOpenTypeValue holding(int pdu, void* value) { return {.pduNumber = pdu, .decoded = value}; }

    // SEQUENCE { key, selected OPERATION.&field ({Operations}{@key}) }
    template <class Selected>
    Type keyed(const Type& type, const char* field, const char* key, ConstraintKind kind = ConstraintKind::reference)
    {
        using K = Keyed<Selected>;
        // The sequence is made without fields at first, because the relation on its second field
        // has to name the sequence that contains the key.
        const Type around = t.sequence<K>("Keyed");
        const Constraint relation = selectedBy(operations, field, {{around, "key", key, kind}});
        return around.fields({t.field("key", integer, &K::key), t.field("selected", type.constrained(relation), &K::selected)});
    }

    template <class T>
    int check(const Type& type, const T& value, std::uint16_t setFlags = 0)
    {
        const int pdu = t.requirePdu(type.as<T>());
        World world(t, vyrLinkConstraint);
        // One word of flags is handed over for the one object set of the fixture. With 0 the set
        // is closed; VYR_SET_EXTENSIBLE admits objects that it does not list.
        vyrInitObjectSetInfo(&world, &setFlags);
        return vyrCheckConstraints(&world, pdu, &value);
    }

    Int five = 5, fifty = 50;
    bool yes = true;
    // Has to stay ahead of the types below: members are initialized in order of declaration, and
    // their initializers call t.
    TableBuilder t;
    const Type integer = t.integer();
    const Type errorClass = t.objectClass<Error>("ERROR"), operationClass = t.objectClass<Operation>("OPERATION");
    ObjectSet operations{0, operationClass};

private:
    Error numberError_{numberPdu}, digitError_{digitPdu}, flagError_{flagPdu};
    // A list of two errors, digitError_ and then flagError_. The order of the links lets a test
    // ask for one that is not at the head.
    VyrInfoObject lastError_{.object = &flagError_}, firstError_{.next = &lastError_, .object = &digitError_};
    Operation first_{1, 10, numberPdu, holding(numberPdu, &fifty), &numberError_};
    // The field is a group, so its pointer leads to the first VyrInfoObject of the list and not to
    // an Error. The cast only satisfies the member's declared type.
    Operation second_{2, 10, digitPdu, holding(digitPdu, &five), nullptr, reinterpret_cast<Error*>(&firstError_)};
    Operation third_{3, 20, flagPdu, holding(flagPdu, &yes)};
};

TEST_F(ClassFields, AKeyThatIsNotUniqueAllowsEachOfItsObjects)
{
    // Here the group is the key and the code is selected. Group 10 belongs to the operations 1 and
    // 2, so either code will do, while code 3 belongs to group 20.
    const Type byGroup = keyed<Int>(integer, "code", "group");
    EXPECT_EQ(check(byGroup, Keyed<Int>{10, 1}), 0);
    EXPECT_EQ(check(byGroup, Keyed<Int>{10, 2}), 0);
    EXPECT_EQ(check(byGroup, Keyed<Int>{10, 3}), VYR_RC_RELATION_CONSTRAINT);

    // An object that is added later may have this group, but not a UNIQUE code that is taken.
    EXPECT_EQ(check(byGroup, Keyed<Int>{10, 4}, VYR_SET_EXTENSIBLE), 0);
    EXPECT_EQ(check(byGroup, Keyed<Int>{10, 3}, VYR_SET_EXTENSIBLE), VYR_RC_RELATION_CONSTRAINT);
}

TEST_F(ClassFields, AnOpenTypeWithoutAKeyHoldsTheTypeOfAnyObject)
{
    const Type argument = t.openType().constrained(memberOf(operations, "Argument"));
    EXPECT_EQ(check(argument, holding(flagPdu, &yes)), 0);
    // The three objects have numberPdu, digitPdu and flagPdu as their arguments, so nullPdu is the
    // type of none.
    EXPECT_EQ(check(argument, holding(nullPdu, &yes)), VYR_RC_TABLE_CONSTRAINT);
    // The type is one of the set, but 50 lies outside its range of 0 to 9: the value inside the
    // open type is checked by its own constraints too.
    EXPECT_EQ(check(argument, holding(digitPdu, &fifty)), VYR_RC_RANGE_SIGNED);
}

// OPERATION.&usual.&Parameter and OPERATION.&Errors.&Parameter
TEST_F(ClassFields, MayBelongToObjectsInsideTheObjects)
{
    using Report = Keyed<VyrOpenTypeValue>;
    const Type report = keyed<VyrOpenTypeValue>(t.openType(), "Errors.Parameter", "code");
    EXPECT_EQ(check(report, Report{1, holding(numberPdu, &five)}), 0);
    EXPECT_EQ(check(report, Report{2, holding(digitPdu, &five)}), 0);
    EXPECT_EQ(check(report, Report{2, holding(flagPdu, &yes)}), 0) << "not the first of its set";
    // Operation 2 lists errors with digitPdu and flagPdu, and 5 would fit both number types, so it
    // is the PDU number that decides and not the value.
    EXPECT_EQ(check(report, Report{2, holding(numberPdu, &five)}), VYR_RC_RELATION_CONSTRAINT);
    EXPECT_EQ(check(report, Report{3, holding(numberPdu, &five)}), VYR_RC_RELATION_CONSTRAINT);
}

TEST_F(ClassFields, ValuesOfVariableTypeAreComparedOnceTheyAreDecoded)
{
    // Has octets but no decoded value, so there is nothing to compare with the examples and the
    // checks below let it pass. The address of yes merely supplies an octet.
    const VyrOpenTypeValue encoded{.length = 1, .encoding = &yes};
    const Type anyExample = t.openType().constrained(memberOf(operations, "example"));
    EXPECT_EQ(check(anyExample, holding(digitPdu, &five)), 0);
    // The same 5 is the example of operation 2, but as digitPdu. Type and value have to match
    // together.
    EXPECT_EQ(check(anyExample, holding(numberPdu, &five)), VYR_RC_TABLE_CONSTRAINT);
    EXPECT_EQ(check(anyExample, encoded), 0);

    using Example = Keyed<VyrOpenTypeValue>;
    const Type example = keyed<VyrOpenTypeValue>(t.openType(), "example", "code");
    EXPECT_EQ(check(example, Example{1, holding(numberPdu, &fifty)}), 0);
    EXPECT_EQ(check(example, Example{1, holding(numberPdu, &five)}), VYR_RC_RELATION_CONSTRAINT);
    // This is a valid example of the set, but it belongs to code 2. With the key 1, just the
    // number 50 is accepted.
    EXPECT_EQ(check(example, Example{1, holding(digitPdu, &five)}), VYR_RC_RELATION_CONSTRAINT);
    EXPECT_EQ(check(example, Example{1, encoded}), 0);
}

// @.key in the elements of a list, with the scope around the list.
TEST_F(ClassFields, AKeyInAnElementServesThatElementOnly)
{
    struct Batch
    {
        Counted<Keyed<Int>> items;
    };
    // Both kinds of reference have to find the key in the element itself, although the scope is
    // the batch around the list.
    for (const ConstraintKind kind : {ConstraintKind::elementReference, ConstraintKind::outerReference}) {
        const Type items = t.sequenceOf(keyed<Int>(integer, "group", "code", kind));
        const Type batch = t.sequence<Batch>("Batch", {t.field("items", items, &Batch::items)}).with(VYR_TYPE_SCOPE);
        Keyed<Int> three[] = {{1, 10}, {3, 20}, {2, 10}};
        EXPECT_EQ(check(batch, Batch{{3, three}}), 0);
        // Operation 3 has group 20. The value 10 would suit the keys of both neighbours, so a
        // check that used the key of another element would miss this.
        three[1].selected = 10;
        EXPECT_EQ(check(batch, Batch{{3, three}}), VYR_RC_RELATION_CONSTRAINT);
    }
}

} // namespace
} // namespace vyr::test
