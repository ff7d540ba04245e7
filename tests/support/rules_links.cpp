/*
 * Links the coders of each family of rules into a world. The BER family needs only the world; the
 * others also hand over lists of slots and routines. For these, tables of names are kept here, and
 * a prefix and a name make a symbol that is looked up in the running program and put into a
 * RoutineList. The lists are static, so they are built on the first call and used again for later
 * worlds. The link functions at the end are what the rows in rules.cpp point to, and linkExer also
 * shares a table with linkOf through the world's block.
 */
#include "tests/support/rules_links.hpp"

#include <dlfcn.h>

#include <string>
#include <vector>

#include "tests/support/table_builder.hpp"
#include "vyrapi.h"

namespace vyr::test {
namespace {

// Routines are found by name: one column of names then serves an encoder and a decoder.
VyrRoutine routineNamed(const std::string& name)
{
    // Looks through the program and the shared libraries loaded with it. A routine that is linked
    // in statically is found only if the program exports its symbol dynamically.
    void* const routine = dlsym(RTLD_DEFAULT, name.c_str());
    // Stops at a wrong name at once, before a null pointer can get into a list and be called much
    // later by a coder.
    if (!routine) cannot("the library has no routine " + name);
    // POSIX guarantees this conversion from an object pointer to a function pointer; C++ leaves it
    // to the implementation.
    return reinterpret_cast<VyrRoutine>(routine);
}

// The two arrays that a link function takes.
class RoutineList
{
public:
    void add(std::uint32_t slot, const std::string& name)
    {
        slots_.push_back(slot);
        routines_.push_back(routineNamed(name));
    }

    // The link functions for encoders and decoders of OER, XER and the time types of PER share one
    // type, so decltype of one of them stands for all six.
    void link(VyrGlobal* world, decltype(vyrLinkEOer) function) const
    {
        function(world, count(), slots_.data(), routines_.data());
    }

    // E-XER takes its table, these routines by kind, and others by variant.
    void link(VyrGlobal* world, decltype(vyrLink_EExer) function, const VyrExerTable& table, const RoutineList& variants) const
    {
        // Each count must belong to the two arrays behind it: first the routines by kind, then
        // those by variant.
        function(world, &table, count(), slots_.data(), routines_.data(), variants.count(), variants.slots_.data(),
                 variants.routines_.data());
    }

private:
    // A list must stay below 65536 entries, or the cast cuts its count; the time settings, for
    // one, give 54.
    std::uint16_t count() const { return static_cast<std::uint16_t>(slots_.size()); }

    // Parallel arrays: routines_[i] serves slots_[i]. Only add extends them, both at once.
    std::vector<std::uint32_t> slots_;
    std::vector<VyrRoutine> routines_;
};

// ---- OER and XER: a routine for each kind ----

// Without their prefixes; nullptr: none.
struct KindRoutines
{
    std::vector<std::uint32_t> kinds;
    const char *oerEncode, *oerDecode, *xerEncode, *xerDecode;
};

// OER and XER share these rows. The compiler does not notice a wrong name; routineNamed does, when
// the first world that needs the list is linked.
const std::vector<KindRoutines>& kindRoutines()
{
    // With the prefix _vyr_eo_ the first row gives _vyr_eo_int for both of its kinds, with
    // _vyr_dx_ it gives _vyr_dx_int. Encoder and decoder may differ: VYR_KIND_CHAR_STRING_VARYING
    // is encoded by unbnd_char and decoded by nlltrm_char. VYR_KIND_ANY_VARYING has no XER
    // routine, and xmlServes in rules.cpp leaves that kind out, so the two must change together.
    static const std::vector<KindRoutines> rows = {
        {{VYR_KIND_INTEGER, VYR_KIND_INTEGER_UNSIGNED}, "int", "int", "int", "int"},
        {{VYR_KIND_HUGE_INTEGER}, "huge_int", "huge_int", "huge_int", "huge_int"},
        {{VYR_KIND_NULL}, "null", "null", nullptr, "null"},
        {{VYR_KIND_BOOLEAN}, "bool", "bool", "bool", "bool"},
        {{VYR_KIND_ENUMERATED, VYR_KIND_ENUMERATED_UNSIGNED}, "enum", "enum", "enum", "enum"},
        {{VYR_KIND_REAL}, "real", "real", "real", "real"},
        {{VYR_KIND_REAL_DECIMAL}, "char_real", "char_real", "char_real", "char_real"},
        {{VYR_KIND_REAL_MIXED}, "mixed_real", "mixed_real", "mixed_real", "mixed_real"},
        {{VYR_KIND_BIT_STRING_INT, VYR_KIND_BIT_STRING_PAD}, "pad_bit", "pad_bit", "pad_bit", "unbnd_bit"},
        {{VYR_KIND_BIT_STRING_UNBND, VYR_KIND_BIT_STRING_VARYING}, "unbnd_bit", "unbnd_bit", "unbnd_bit", "unbnd_bit"},
        {{VYR_KIND_OCTET_STRING_UNBND, VYR_KIND_OCTET_STRING_VARYING},
         "unbnd_octet",
         "unbnd_octet",
         "unbnd_octet",
         "unbnd_bit"},
        {{VYR_KIND_ANY_UNBND}, "unbnd_octet", "unbnd_octet", "unbnd_any", "opentype"},
        {{VYR_KIND_ANY_VARYING}, "unbnd_octet", "unbnd_octet", nullptr, nullptr},
        {{VYR_KIND_CHAR_STRING_PAD}, "pad_char", "pad_char", "pad_char", "pad_char"},
        {{VYR_KIND_CHAR_STRING_VARYING}, "unbnd_char", "nlltrm_char", "unbnd_char", "nlltrm_char"},
        {{VYR_KIND_CHAR_STRING_NLLTRM, VYR_KIND_TIME}, "nlltrm_char", "nlltrm_char", "nlltrm_char", "nlltrm_char"},
        {{VYR_KIND_CHAR_STRING_UNBND}, "unbnd_char", "unbnd_char", "unbnd_char", "unbnd_char"},
        {{VYR_KIND_BMP_STRING, VYR_KIND_UNIVERSAL_STRING}, "4byte_char", "4byte_char", "4byte_char", "4byte_char"},
        {{VYR_KIND_UTCTIME, VYR_KIND_GENERALIZEDTIME}, "utc_time", "utc_time", "utc_time", "utc_time"},
        {{VYR_KIND_OBJID_ARRAY}, "unbnd_objid", "array_objid", "unbnd_objid", "array_objid"},
        {{VYR_KIND_OBJID_LINK}, "link_objid", "link_objid", "link_objid", "link_objid"},
        {{VYR_KIND_OBJID_UNBND}, "unbnd_objid", "unbnd_objid", "unbnd_objid", "unbnd_objid"},
        {{VYR_KIND_OBJID_ENCODED, VYR_KIND_RELATIVE_OID_ENCODED},
         "encoded_objid",
         "encoded_objid",
         "encoded_objid",
         "encoded_objid"},
        {{VYR_KIND_SET, VYR_KIND_SEQUENCE, VYR_KIND_EMBEDDED_PDV, VYR_KIND_CHARACTER_STRING}, "seq", "seq", "seq", "seq"},
        {{VYR_KIND_CHOICE}, "choice", "choice", "choice", "choice"},
        {{VYR_KIND_SET_OF_ARRAY, VYR_KIND_SEQUENCE_OF_ARRAY}, "array_seqof", "array_seqof", "unbnd_seqof", "unbnd_seqof"},
        {{VYR_KIND_SET_OF_UNBND, VYR_KIND_SEQUENCE_OF_UNBND}, "unbnd_seqof", "unbnd_seqof", "unbnd_seqof", "unbnd_seqof"},
        {{VYR_KIND_SET_OF_LINK, VYR_KIND_SEQUENCE_OF_LINK}, "link_seqof", "link_seqof", "link_seqof", "link_seqof"},
        {{VYR_KIND_SET_OF_DLINK, VYR_KIND_SEQUENCE_OF_DLINK, VYR_KIND_SET_OF_DLINK_HDR, VYR_KIND_SEQUENCE_OF_DLINK_HDR},
         "link_seqof",
         "link_seqof",
         "dlink_seqof",
         "dlink_seqof"},
        {{VYR_KIND_OPEN_TYPE}, "opentype", "opentype", "opentype", "opentype"},
        {{VYR_KIND_OPEN_TYPE_REF_A, VYR_KIND_OPEN_TYPE_REF_B}, "opentype", "opentype", "defer", "opentype"},
        {{VYR_KIND_CONTAINING}, "containing", "containing", "containing", "containing"},
    };
    return rows;
}

// The pointer to member picks the column, so one loop makes four different lists. A kind with
// nullptr there gets no entry at all: with xerEncode the row of VYR_KIND_NULL adds nothing, with
// xerDecode it adds _vyr_dx_null.
RoutineList routinesByKind(const std::string& prefix, const char* KindRoutines::*column)
{
    RoutineList list;
    for (const KindRoutines& row : kindRoutines())
        for (const std::uint32_t kind : row.kinds)
            if (row.*column) list.add(kind, prefix + row.*column);
    return list;
}

// ---- E-XER: a routine for each kind, and one for each variant ----

struct ExerRoutines
{
    // Numbers of kinds in exerKinds, of variants in exerVariants; linkExer hands the two over in
    // separate lists.
    std::vector<std::uint32_t> slots;
    const char *encode, *decode;
};

// These are not the XER columns under another prefix. Here enumerated values are decoded by int,
// NULL has an encoder, and deferred open types are encoded by opentype instead of defer. SET has a
// row of its own because it is encoded by seq but decoded by set.
const std::vector<ExerRoutines>& exerKinds()
{
    static const std::vector<ExerRoutines> rows = {
        {{VYR_KIND_INTEGER, VYR_KIND_INTEGER_UNSIGNED}, "int", "int"},
        {{VYR_KIND_HUGE_INTEGER}, "huge_int", "huge_int"},
        {{VYR_KIND_NULL}, "null", "null"},
        {{VYR_KIND_BOOLEAN}, "bool", "bool"},
        {{VYR_KIND_ENUMERATED, VYR_KIND_ENUMERATED_UNSIGNED}, "enum", "int"},
        {{VYR_KIND_REAL}, "real", "real"},
        {{VYR_KIND_REAL_DECIMAL}, "char_real", "char_real"},
        {{VYR_KIND_REAL_MIXED}, "mixed_real", "mixed_real"},
        {{VYR_KIND_BIT_STRING_INT, VYR_KIND_BIT_STRING_PAD}, "pad_bit", "unbnd_bit"},
        {{VYR_KIND_BIT_STRING_UNBND, VYR_KIND_BIT_STRING_VARYING}, "unbnd_bit", "unbnd_bit"},
        {{VYR_KIND_OCTET_STRING_UNBND, VYR_KIND_OCTET_STRING_VARYING}, "unbnd_octet", "unbnd_octet"},
        {{VYR_KIND_ANY_UNBND}, "unbnd_any", "opentype"},
        {{VYR_KIND_CHAR_STRING_PAD}, "pad_char", "pad_char"},
        {{VYR_KIND_CHAR_STRING_VARYING, VYR_KIND_CHAR_STRING_NLLTRM, VYR_KIND_TIME}, "unbnd_char", "nlltrm_char"},
        {{VYR_KIND_CHAR_STRING_UNBND}, "unbnd_char", "unbnd_char"},
        {{VYR_KIND_BMP_STRING, VYR_KIND_UNIVERSAL_STRING}, "4byte_char", "4byte_char"},
        {{VYR_KIND_UTCTIME, VYR_KIND_GENERALIZEDTIME}, "utc_time", "utc_time"},
        {{VYR_KIND_OBJID_ARRAY}, "unbnd_objid", "array_objid"},
        {{VYR_KIND_OBJID_LINK}, "link_objid", "link_objid"},
        {{VYR_KIND_OBJID_UNBND}, "unbnd_objid", "unbnd_objid"},
        {{VYR_KIND_OBJID_ENCODED, VYR_KIND_RELATIVE_OID_ENCODED}, "encoded_objid", "encoded_objid"},
        {{VYR_KIND_SEQUENCE, VYR_KIND_EMBEDDED_PDV, VYR_KIND_CHARACTER_STRING}, "seq", "seq"},
        {{VYR_KIND_SET}, "seq", "set"},
        {{VYR_KIND_CHOICE}, "choice", "choice"},
        {{VYR_KIND_SET_OF_ARRAY, VYR_KIND_SEQUENCE_OF_ARRAY, VYR_KIND_SET_OF_UNBND, VYR_KIND_SEQUENCE_OF_UNBND},
         "unbnd_seqof",
         "unbnd_seqof"},
        {{VYR_KIND_SET_OF_LINK, VYR_KIND_SEQUENCE_OF_LINK}, "link_seqof", "link_seqof"},
        {{VYR_KIND_SET_OF_DLINK, VYR_KIND_SEQUENCE_OF_DLINK, VYR_KIND_SET_OF_DLINK_HDR, VYR_KIND_SEQUENCE_OF_DLINK_HDR},
         "dlink_seqof",
         "dlink_seqof"},
        {{VYR_KIND_OPEN_TYPE, VYR_KIND_OPEN_TYPE_REF_A, VYR_KIND_OPEN_TYPE_REF_B}, "opentype", "opentype"},
        {{VYR_KIND_CONTAINING}, "containing", "containing"},
    };
    return rows;
}

// Variants may share an encoder and still need different decoders: normal_unbnd_char encodes three
// of them, which normal_unbnd_char, normal_pad_char and normal_nlltrm_char decode. Four rows have
// a routine for one direction only, two for encoding and two for decoding, so either list gets 22
// of the 24 rows.
const std::vector<ExerRoutines>& exerVariants()
{
    static const std::vector<ExerRoutines> rows = {
        {{VYR_EXER_VARIANT_NUMBER}, "normal_int", nullptr},
        {{VYR_EXER_VARIANT_IDENTIFIER}, "normal_enum", nullptr},
        {{VYR_EXER_VARIANT_BASE64_UNBND_CHAR}, "base64_unbnd_char", "base64_unbnd_char"},
        {{VYR_EXER_VARIANT_UNBND_CHAR}, "normal_unbnd_char", "normal_unbnd_char"},
        {{VYR_EXER_VARIANT_BASE64_OCTET}, "base64_unbnd_octet", "base64_unbnd_octet"},
        {{VYR_EXER_VARIANT_OCTET}, "normal_unbnd_octet", "normal_unbnd_octet"},
        {{VYR_EXER_VARIANT_BASE64_PAD_CHAR}, "base64_unbnd_char", "base64_pad_char"},
        {{VYR_EXER_VARIANT_PAD_CHAR}, "normal_unbnd_char", "normal_pad_char"},
        {{VYR_EXER_VARIANT_BASE64_NLLTRM_CHAR}, "base64_unbnd_char", "base64_nlltrm_char"},
        {{VYR_EXER_VARIANT_NLLTRM_CHAR}, "normal_unbnd_char", "normal_nlltrm_char"},
        {{VYR_EXER_VARIANT_ANY_ELEMENT}, "anyel_nlltrm_char", "anyel_nlltrm_char"},
        {{VYR_EXER_VARIANT_BASE64_WIDE_CHAR}, "base64_4byte_char", "base64_4byte_char"},
        {{VYR_EXER_VARIANT_WIDE_CHAR}, "normal_4byte_char", "normal_4byte_char"},
        {{VYR_EXER_VARIANT_ORDERED_SEQUENCE}, nullptr, "set"},
        {{VYR_EXER_VARIANT_QNAME}, "qname_seq", "qname_seq"},
        {{VYR_EXER_VARIANT_SEQUENCE}, nullptr, "normal_seq"},
        {{VYR_EXER_VARIANT_ANY_ATTRIBUTE}, "anyattr_nlltrm_char", "anyattr_nlltrm_char"},
        {{VYR_EXER_VARIANT_BASE64_OPEN_TYPE}, "base64_unbnd_octet", "base64_opentype"},
        {{VYR_EXER_VARIANT_OPEN_TYPE}, "normal_unbnd_octet", "normal_opentype"},
        {{VYR_EXER_VARIANT_REAL}, "normal_real", "normal_real"},
        {{VYR_EXER_VARIANT_MODIFIED_REAL}, "modified_real", "modified_real"},
        {{VYR_EXER_VARIANT_CHAR_REAL}, "normal_char_real", "normal_char_real"},
        {{VYR_EXER_VARIANT_MODIFIED_CHAR_REAL}, "modified_char_real", "modified_char_real"},
        {{VYR_EXER_VARIANT_DECIMAL_CHAR_REAL}, "decimal_char_real", "decimal_char_real"},
    };
    return rows;
}

// Does for E-XER what routinesByKind does for OER and XER, with kinds and variants alike. nullptr
// leaves a slot out, so the lists for encoding and decoding may hold different slots.
RoutineList routinesBySlot(const std::vector<ExerRoutines>& rows, const std::string& prefix, const char* ExerRoutines::*column)
{
    RoutineList list;
    for (const ExerRoutines& row : rows)
        for (const std::uint32_t slot : row.slots)
            if (row.*column) list.add(slot, prefix + row.*column);
    return list;
}

// ---- PER: a routine for each setting of the time types (X.691 32) ----

constexpr const char* timeSettings[] = {"mixed",
                                        "century",
                                        "any_century",
                                        "year",
                                        "any_year",
                                        "year_month",
                                        "any_year_month",
                                        "date",
                                        "any_date",
                                        "year_day",
                                        "any_year_day",
                                        "year_week",
                                        "any_year_week",
                                        "year_week_day",
                                        "any_year_week_day",
                                        "hours",
                                        "hours_utc",
                                        "hours_and_diff",
                                        "minutes",
                                        "minutes_utc",
                                        "minutes_and_diff",
                                        "time_of_day",
                                        "time_of_day_utc",
                                        "time_of_day_and_diff",
                                        "hours_and_fraction",
                                        "hours_utc_and_fraction",
                                        "hours_and_diff_and_fraction",
                                        "minutes_and_fraction",
                                        "minutes_utc_and_fraction",
                                        "minutes_and_diff_and_fraction",
                                        "time_of_day_and_fraction",
                                        "time_of_day_utc_and_fraction",
                                        "time_of_day_and_diff_and_fraction",
                                        "date_time",
                                        "start_end_date_interval",
                                        "start_end_time_interval",
                                        "start_end_date_time_interval",
                                        "duration_interval",
                                        "start_date_duration_interval",
                                        "start_time_duration_interval",
                                        "start_date_time_duration_interval",
                                        "duration_end_date_interval",
                                        "duration_end_time_interval",
                                        "duration_end_date_time_interval"};

// The place of a setting in timeSettings is its slot, so a name put in or taken out moves all
// names behind it to other slots. Encoders and decoders have the same names behind their prefixes.
RoutineList routinesBySetting(const std::string& prefix)
{
    // Of the 44 names these are slots 34 to 43, from start_end_date_interval to
    // duration_end_date_time_interval. They must stay together at the end, and this number must
    // grow with them.
    constexpr std::uint32_t intervals = 10; // the last ones; behind them they recur
    constexpr auto count = static_cast<std::uint32_t>(std::size(timeSettings));
    RoutineList list;
    for (std::uint32_t slot = 0; slot < count; ++slot) {
        list.add(slot, prefix + timeSettings[slot]);
        // True from slot 34 = 44 - 10 on: start_end_date_interval goes into 34 and, with rec_ in
        // front, into 44; the last pair is 43 and 53. The entries thus come as 34, 44, 35, 45 and
        // so on, not in rising order.
        if (slot >= count - intervals) list.add(slot + intervals, prefix + "rec_" + timeSettings[slot]);
    }
    return list;
}

} // namespace

// Links DER and CER along with BER, so one function serves all four BER rows of rules.cpp, and
// linkOf calls it for the other rules too. It takes the builder only to fit Rules::link.
void linkBer(VyrGlobal* world, TableBuilder&)
{
    vyrLinkBer(world);
    vyrLinkDer(world);
    vyrLinkCer(world);
    vyrLinkBerReal(world);
}

// Serves aligned and unaligned PER alike. Only the time types get their routines from lists; the
// other two calls need just the world.
void linkPer(VyrGlobal* world, TableBuilder&)
{
    static const RoutineList encoders = routinesBySetting("_vyr_ept_"), decoders = routinesBySetting("_vyr_dpt_");
    vyrLinkPer(world);
    vyrLinkPerReal(world);
    encoders.link(world, vyrLink_EPerTime);
    decoders.link(world, vyrLink_DPerTime);
}

// No OER column holds nullptr, so encoders and decoders fill the same slots.
void linkOer(VyrGlobal* world, TableBuilder&)
{
    static const RoutineList encoders = routinesByKind("_vyr_eo_", &KindRoutines::oerEncode);
    static const RoutineList decoders = routinesByKind("_vyr_do_", &KindRoutines::oerDecode);
    encoders.link(world, vyrLinkEOer);
    decoders.link(world, vyrLinkDOer);
    vyrLinkOerReal(world);
}

// The encoder list is one entry shorter than the decoder list, because VYR_KIND_NULL has only a
// decoder here.
void linkXer(VyrGlobal* world, TableBuilder&)
{
    static const RoutineList encoders = routinesByKind("_vyr_ex_", &KindRoutines::xerEncode);
    static const RoutineList decoders = routinesByKind("_vyr_dx_", &KindRoutines::xerDecode);
    encoders.link(world, vyrLinkEXer);
    decoders.link(world, vyrLinkDXer);
    vyrLinkXerReal(world);
}

void linkExer(VyrGlobal* world, TableBuilder& types)
{
    static const RoutineList encoders = routinesBySlot(exerKinds(), "_vyr_eex_", &ExerRoutines::encode);
    static const RoutineList encoderVariants = routinesBySlot(exerVariants(), "_vyr_eex_", &ExerRoutines::encode);
    static const RoutineList decoders = routinesBySlot(exerKinds(), "_vyr_dex_", &ExerRoutines::decode);
    static const RoutineList decoderVariants = routinesBySlot(exerVariants(), "_vyr_dex_", &ExerRoutines::decode);
    const auto* const written = static_cast<const VyrExerTable*>(world->block->exerTable); // see linkOf
    // The builder is asked for a table only if the block holds none; linkOf has put an earlier
    // world's table there when both use the same array of types.
    const VyrExerTable& table = written ? *written : types.exerTable(*world);
    // linkOf compares this address after the call and hands it on to later worlds, so the table
    // must outlive this world.
    world->block->exerTable = &table;
    encoders.link(world, vyrLink_EExer, table, encoderVariants);
    decoders.link(world, vyrLink_DExer, table, decoderVariants);
    vyrLink_ExerReal(world);
    vyrLinkCpyValue(world);
}

} // namespace vyr::test
