// The order of examples/, whose tables are written by hand, in documents as people and other programs write them.
#include <gtest/gtest.h>

#include <string>

#include "vyrapi.h"

extern "C" {
#include "examples/order_table.h"
}

namespace {

constexpr const char* documents[] = {
    R"(<?xml version="1.0" encoding="utf-8" standalone="yes"?>
<!-- A default namespace, and a second one that takes its place for a while. -->
<order xmlns="urn:example:order" urgent="1" id="+0007">
  <customer xmlns="urn:example:party" country="N&#79;"><![CDATA[Berg & ]]>Dahl</customer>
  <item article='shirt "Oslo"'>
    <sizes>
      38 40
    </sizes>
    <quantity> 12 </quantity>
  </item>
  <?checked yes?>
  <item article="buttons"><sizes/><quantity>all</quantity></item>
  <delivery xmlns:i="http://www.w3.org/2001/XMLSchema-instance" i:nil="false">2024-02-29</delivery>
</order>)",

    "\xEF\xBB\xBF"
    R"(<!DOCTYPE a:order [
  <!ENTITY firm "Berg &#38;#38; Dahl">
  <!ENTITY buttons "<a:item article='buttons'><a:sizes></a:sizes><a:quantity>&#x61;ll</a:quantity></a:item>">
]>
<a:order xmlns:a="urn:example:order" xmlns:o="urn:example:party" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"
    xsi:schemaLocation="urn:example:order order.xsd" id = '7' urgent="true" ><o:customer country="NO">&firm;</o:customer
  ><b:item xmlns:b="urn:example:order" article="shirt
&quot;Oslo&quot;"><a:sizes>3<!-- -->8&#9;40</a:sizes><b:quantity>12</b:quantity></b:item>&buttons;
<a:delivery>2024-02-29</a:delivery></a:order>)",
};

char* text(const char* literal) { return const_cast<char*>(literal); }

TEST(ExerDecodeOrder, HoweverItIsSpelt)
{
    std::int32_t sizes[] = {38, 40};
    Item items[] = {{text("shirt \"Oslo\""), {2, sizes}, {Quantity_number_chosen, {.number = 12}}},
                    {text("buttons"), {}, {Quantity_word_chosen, {.word = Quantity_all}}}};
    const Order expected{Order_urgent_present, 7, 1, {text("NO"), text("Berg & Dahl")}, {2, items}, {text("2024-02-29")}};

    VyrGlobal world;
    ASSERT_EQ(vyrinit(&world, &orderTable), 0);
    for (std::string document : documents) {
        VyrBuf input{static_cast<std::uint32_t>(document.size()), reinterpret_cast<unsigned char*>(document.data())};
        int pdu = 0;
        void* order = nullptr;
        EXPECT_EQ(vyrDecode(&world, &pdu, &input, &order), 0) << vyrGetErrMsg(&world);
        EXPECT_EQ(vyrCmpValue(&world, Order_PDU, &expected, order), 0) << document;
        vyrFreePDU(&world, pdu, order);
    }
    vyrterm(&world);
}

} // namespace
