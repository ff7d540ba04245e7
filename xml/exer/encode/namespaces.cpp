/*
 * Picks the prefixes of a document and writes their declarations. chooseForRoot walks the value
 * before anything is written and leaves a bit for each table entry that the root start tag
 * declares; declareOnRoot then writes these. Later requests are answered from the bits or from the
 * stack of namespaces in scope, and what neither knows is pushed there as a new binding. The
 * caller has to declare a new binding before it asks for the next one, because declareNewest
 * writes the top of the stack.
 */
#include "xml/exer/encode/namespaces.hpp"

#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "xml/exer/encode/encoder.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/char_text.hpp"
#include "xml/text/fragment_check.hpp"
#include "xml/text/number_text.hpp"
#include "xml/text/reserved_namespaces.hpp"

namespace vyr::exer::encode {

// Counts what put writes before the local name: text, digits and colon. The text "ab" with number
// 12 gives 2 + 2 + 1 = 5, and no text gives 0, as the colon is then left out too.
std::size_t Prefix::length() const
{
    if (!text) return 0;
    return std::strlen(text) + (number == noNumber ? 0 : IntegerText{number}.text().size()) + 1;
}

// The prefix must have a text, since a string_view can't be made from a null pointer; put and
// putDeclaration test for it first.
void putPrefix(XmlWriter& out, Prefix prefix)
{
    out.put(std::string_view{prefix.text});
    if (prefix.number != Prefix::noNumber) writeInteger(out, prefix.number);
}

// ---- What the root element declares ----

// Walks a value as the encoder will, but ignores its errors: the encoder reports them later, with their path.
class Namespaces::Marker
{
public:
    Marker(Namespaces& namespaces, const Types& types)
        : namespaces_{namespaces},
          world_{namespaces.world_},
          types_{types},
          mayHaveDefault_{mayHaveDefaultNamespace(namespaces.table_, namespaces.entries_)}
    {
    }

    // A default namespace would capture such a QName, or an element of stored XML.
    bool hasNameWithoutNamespace = false;

    void markValue(const Type& type, const std::uint8_t* at, bool inAttribute)
    {
        // The first component of such a type is the namespace, so a value that omits it is a QName
        // without one.
        if (type.info.is(VYR_EXER_USE_QNAME) && !type.components.empty())
            hasNameWithoutNamespace |= !type.components.front().isSent(at);
        // Once set, this holds for all components and elements further down.
        inAttribute = inAttribute || type.info.is(VYR_EXER_ATTRIBUTE);
        // Elements of the default namespace need no prefix. A default namespace doesn't apply to
        // attributes, though, so within one even that namespace is marked and can get a prefix as
        // well.
        if (inAttribute || type.info->nsIndex != namespaces_.default_) mark(type.info->nsIndex);
        const Value value{world_, *type.entry, at};
        switch (type.plan->family) {
            case Family::structure: return markComponents(type, at, inAttribute);
            case Family::choice: return markAlternative(type, at, inAttribute);
            case Family::setOf:
            case Family::sequenceOf: return markElements(type, value, inAttribute);
            case Family::openType:
                if (type.info.is(VYR_EXER_BASE64) && !type.isDeferred) return; // no part of this document
                // A decoded value is walked like any other part. An encoded one is only searched
                // for elements without a namespace, which matters only if there may be a default
                // namespace.
                if (const OpenTypeParts parts = openTypeParts(value); !hasEncoding(parts))
                    markPdu(value, parts.pdu, parts.decoded);
                else if (mayHaveDefault_)
                    markXml(heldData(value, parts.encoding, parts.length).data, parts.length);
                return;
            case Family::containing:
                if (isWrittenInline(world_, type, at))
                    markPdu(value, type.entry->lenWidth, loadPointer(at + type.components[1].plan->offset));
                return;
            case Family::any: return markText(type, value);
            case Family::characterString:
                // A decoder that keeps an element as it stands relies on the default namespace around it.
                if (type.info.is(VYR_EXER_ANY_ELEMENT) && !type.info.has(VYR_EXER_RAW_COPY)) markText(type, value);
                return;
            default: return;
        }
    }

private:
    // Indexes beyond the table, such as none, are dropped here, so callers pass them unchecked.
    void mark(std::uint16_t index)
    {
        if (index < namespaces_.entries_.size()) namespaces_.setDeclared(index);
    }

    void markXml(const std::uint8_t* data, std::size_t size)
    {
        // A null pointer counts as empty text, whatever the size says.
        const std::string_view text{reinterpret_cast<const char*>(data), data ? size : 0};
        if (hasNameWithoutNamespace || !hasUnqualifiedElement(text)) return;
        // With VYR_CHECK_STORED_XML, text that isn't well-formed doesn't count and so can't cost
        // the document its default namespace.
        hasNameWithoutNamespace = !namespaces_.out_.has(VYR_CHECK_STORED_XML) || isWellFormedXml(text, Fragment::anyMarkup);
    }

    void markText(const Type& type, const Value& string)
    {
        if (!mayHaveDefault_ || !string) return;
        const Piece piece = onlyPiece(string, type.plan->form);
        const bool isChecked = checksSize(*type.entry, !namespaces_.out_.has(NOCONSTRAIN));
        // While constraints are checked, a string over its bound is left unread.
        if (isChecked && piece.length > static_cast<std::uint64_t>(type.entry->bound)) return;
        markXml(piece.data, static_cast<std::size_t>(piece.units));
    }

    // Unknown extensions: a list of texts, or the text of an alternative.
    void markKept(const Component& holder, const std::uint8_t* at)
    {
        const Value kept = valueIn(world_, *holder.type->entry, at + holder.plan->offset);
        if (!kept || holder.type->components.size() < 2) return;
        const Component& texts = holder.type->components[1];
        const Value held = valueIn(world_, *texts.type->entry, kept.at + texts.plan->offset);
        if (!texts.type->element) return markText(*texts.type, held);
        for (const Value text : Elements{held}) markText(*texts.type->element, text);
    }

    void markPlace(const Type& type, const std::uint8_t* place, bool inAttribute)
    {
        // The walk ends here for types that use no namespaces, for null places and for absent
        // values.
        if (!type.usesNamespaces || !place) return;
        if (const Value value = valueIn(world_, *type.entry, place)) markValue(type, value.at, inAttribute);
    }

    void markComponents(const Type& type, const std::uint8_t* at, bool inAttribute)
    {
        for (std::size_t i = leadingComponents(type); i < type.components.size(); ++i) {
            const Component& component = type.components[i];
            if (!component.isSent(at)) {
                // An absent component at this index is expressed by a nil attribute, which belongs
                // to the control namespace.
                if (i == type.info.nilIndex()) mark(namespaces_.table_.controlNs);
            } else if (component.plan->holdsUnknown) {
                markKept(component, at);
            } else if (i != type.info.anyAttributesIndex()) {
                markPlace(*component.type, at + component.plan->offset, inAttribute);
            }
        }
    }

    void markAlternative(const Type& type, const std::uint8_t* at, bool inAttribute)
    {
        const Component* const alternative = findAlternative(type, at);
        if (!alternative) return;
        const bool mayNameType =
            type.info.is(VYR_EXER_USE_TYPE) || (type.info.is(VYR_EXER_USE_UNION) && mayIdentify(world_, type, *alternative));
        // Naming the type takes an attribute of the control namespace; the default alternative
        // goes without it.
        if (mayNameType && !isDefaultAlternative(type, *alternative)) mark(namespaces_.table_.controlNs);
        if (alternative->plan->holdsUnknown) return markKept(*alternative, at);
        markPlace(*alternative->type, at + alternative->plan->offset, inAttribute);
    }

    void markElements(const Type& type, const Value& list, bool inAttribute)
    {
        const Type& element = *type.element;
        // Tested before the loop, so that a long list of plain numbers costs nothing and a list
        // with too many elements isn't walked.
        if (!element.usesNamespaces || excessiveCount(type, list, !namespaces_.out_.has(NOCONSTRAIN))) return;
        const Elements elements{list};
        for (auto item = elements.begin(); item != elements.end(); ++item) markPlace(element, item.place(), inAttribute);
    }

    void markPdu(const Value& holder, int pdu, const std::uint8_t* decoded)
    {
        // A number that matches no PDU is passed over. The contents are walked as elements, even
        // when the holder stands in an attribute.
        if (const VyrTypeEntry* const entry = findContentsPdu(world_, *world_.walkTable, pdu))
            markPlace(types_.ofPdu(*entry, pdu), holder.mapped(decoded, placeSize(*entry)), false);
    }

    Namespaces& namespaces_;
    VyrGlobal& world_;
    const Types& types_;
    const bool mayHaveDefault_;
};

void Namespaces::setDeclared(std::size_t index, bool isSet)
{
    // Index 10 is bit 2 of byte 1, so the mask is 4.
    const unsigned bit = 1u << index % 8;
    declared_[index / 8] = static_cast<std::uint8_t>(isSet ? declared_[index / 8] | bit : declared_[index / 8] & ~bit);
}

void Namespaces::chooseForRoot(const Types& types, const Type& root, const std::uint8_t* at, bool declaresAll)
{
    // Without a table rootIsDue_ stays false and there is nothing to choose.
    if (entries_.empty()) return;
    rootIsDue_ = true;
    // The member array has bits for 256 entries; 300 entries take a block of 300 / 8 + 1 = 38
    // bytes.
    if (entries_.size() > 8 * sizeof few_) declared_ = callBlock(world_, entries_.size() / 8 + 1);

    const std::uint16_t own = root.info->nsIndex;
    // The root's own namespace becomes the default if the program has set none, the table allows
    // it and the entry has neither of the two flags that rule it out.
    defaultComesFirst_ = !world_.block->defaultNamespace &&
                         (table_.flags & (VYR_EXER_NAMESPACE_MODE | VYR_EXER_NO_ROOT_DEFAULT)) == VYR_EXER_DEFAULT_ALLOWED &&
                         own < entries_.size() && !(entries_[own].flags & (VYR_EXER_NS_CHOSEN | VYR_EXER_NS_UNDECLARED));
    // Has to be set before the walk, which leaves elements of the default namespace unmarked.
    if (defaultComesFirst_) default_ = own;

    Marker marker{*this, types};
    const bool allowsDefault = (table_.flags & VYR_EXER_NAMESPACE_MODE) == VYR_EXER_DEFAULT_ALLOWED;
    // If all entries are declared, the loop below ignores the marks. The walk then serves only to
    // find names without a namespace, which matter where a default is allowed.
    if (!declaresAll || allowsDefault) marker.markValue(root, at, false);
    if (marker.hasNameWithoutNamespace && defaultComesFirst_) {
        // The walk didn't mark the elements of this namespace, as it was still the default. They
        // need a prefix now, so it is marked here.
        setDeclared(std::exchange(default_, none));
        defaultComesFirst_ = false;
    }
    // Without its mark, the namespace is declared by the start tag that needs it, through bind.
    if (table_.controlNs < entries_.size() && entries_[table_.controlNs].flags & VYR_EXER_NS_RARE)
        setDeclared(table_.controlNs, false);

    // Turns the marks, which are only wishes so far, into the final bits. An entry without a
    // prefix can be declared only as the default, and the first one wins: of two such entries that
    // are marked, the second loses its bit, and bind later gives it a generated prefix.
    for (std::uint16_t i = 0; i < entries_.size(); ++i) {
        const VyrExerNamespace& entry = entries_[i];
        const bool isAmongAll = !(entry.flags & VYR_EXER_NS_RARE) && i != default_;
        const bool isWanted = i == table_.rootNs || (declaresAll ? isAmongAll : isDeclared(i));
        const bool mayBeDefault = default_ == none && !marker.hasNameWithoutNamespace;
        const bool isPossible = !(entry.flags & VYR_EXER_NS_UNDECLARED) && (entry.prefix || mayBeDefault);
        setDeclared(i, isWanted && isPossible);
        if (isDeclared(i) && !entry.prefix) default_ = i;
    }
}

void Namespaces::declareOnRoot()
{
    rootIsDue_ = false;
    // The root's own namespace can appear twice: here as the default, and below with its prefix,
    // for attributes.
    if (defaultComesFirst_) putDeclaration({}, entries_[default_].name);
    for (std::size_t i = 0; i < entries_.size(); ++i)
        if (isDeclared(i)) putDeclaration({entries_[i].prefix}, entries_[i].name);
}

// ---- Prefixes ----

Binding Namespaces::bind(std::uint16_t index)
{
    const VyrExerNamespace& entry = entries_[index];
    // An entry flagged VYR_EXER_NS_UNDECLARED counts as bound: its prefix is used, but no
    // declaration is written.
    const bool isBound = entry.flags & VYR_EXER_NS_UNDECLARED || (entry.prefix && isDeclared(index));
    return isBound ? Binding{{entry.prefix}} : bindHere(entry.name, entry.prefix);
}

Binding Namespaces::ofUri(std::string_view uri, bool mayUseTable)
{
    // XML itself binds this prefix, so it needs no declaration.
    if (uri == xmlNamespace) return {{"xml"}};
    const std::uint16_t index = mayUseTable ? findNamespace(entries_, uri) : none;
    if (index == none) return bindHere(uri, nullptr);
    const VyrExerNamespace& entry = entries_[index];
    // Unlike bind, this makes no exception for VYR_EXER_NS_UNDECLARED: such an entry has no bit,
    // so it is declared like a foreign namespace.
    if (entry.prefix && isDeclared(index)) return {{entry.prefix}};
    return bindHere(uri, entry.flags & VYR_EXER_NS_RARE ? nullptr : entry.prefix);
}

Binding Namespaces::bindHere(std::string_view uri, const char* prefix)
{
    const std::uint32_t position = inScope_.find(uri);
    if (position != NameStack::notFound) return {prefixAt(position)};
    // Each entry takes a number above that of the entry below it, even if it has a prefix of its
    // own and never shows the number. Generated prefixes in scope therefore differ. If the table
    // has the base prefix with 0, the first generated one gets 1 and the next starts at 2.
    std::uint32_t number = depth() == 0 ? 0 : inScope_[depth() - 1].number + 1;
    while (!prefix && isOfTable(number)) ++number;
    // The stack keeps only a view, so the text of uri must last until leave removes the entry.
    inScope_.push({.uri = uri, .prefix = prefix, .number = number});
    return {prefixAt(depth() - 1), true};
}

Prefix Namespaces::prefixAt(std::uint32_t position) const
{
    if (const char* const own = inScope_[position].prefix) return {own};
    return {basePrefixOf(world_), inScope_[position].number};
}

bool Namespaces::isOfTable(std::uint32_t generated) const
{
    // With the base "n" and number 3 only the prefix "n3" matches, not "n" or "n03".
    const std::string_view base = basePrefixOf(world_);
    return std::ranges::any_of(entries_, [&](const VyrExerNamespace& entry) {
        const std::string_view prefix = viewOf(entry.prefix);
        return prefix.starts_with(base) && prefix.substr(base.size()) == IntegerText{generated}.text();
    });
}

void Namespaces::declareNewest() { putDeclaration(prefixAt(depth() - 1), inScope_[depth() - 1].uri); }

void Namespaces::putDeclaration(Prefix prefix, std::string_view uri)
{
    out_.put(" xmlns");
    // Without a prefix this declares the default namespace.
    if (prefix) {
        out_.put(':');
        putPrefix(out_, prefix);
    }
    out_.put("=\"");
    // The name may come from a value, so a quote in it must not end the attribute.
    writeCharacters(out_, asOctets(uri), true, {.escapesQuote = true, .isAttribute = true});
    out_.put('"');
}

} // namespace vyr::exer::encode
