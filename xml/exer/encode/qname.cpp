// USE-QNAME (X.693 36): a SEQUENCE {uri OPTIONAL, name} as prefix:name. The start tag declares the prefix before the content or
// the attribute uses it.
#include "xml/exer/encode/encoder.hpp"
#include "xml/text/reserved_namespaces.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::exer::encode {
namespace {

std::string_view textOf(const ValueFrame& qname, Frame& part, std::size_t index)
{
    const Component& component = qname.type.components[index];
    // The caller owns part, so the frame still names this component when a later check of the text
    // fails.
    part.enter(*component.plan);
    return dataOf({qname, *component.type, qname.at + component.plan->offset, 0}).text();
}

Binding bindUri(const ValueFrame& qname, Frame& part)
{
    if (qname.type.components.size() < 2) qname.encoder.fail(Row::notImplementedYet);
    // Without a uri the binding is empty, and the name is written without a prefix.
    if (!qname.type.components.front().isSent(qname.at)) return {};
    const std::string_view uri = textOf(qname, part, 0);
    const Binding binding = qname.encoder.namespaces.ofUri(uri);
    // Only a prefix made up during encoding requires a check of the URI's syntax. An empty URI and
    // the xmlns namespace are refused in either case, since no prefix can be declared for them.
    const bool isGenerated = binding.prefix.number != Prefix::noNumber;
    if (uri.empty() || uri == xmlnsNamespace || (isGenerated && !isValidUri(uri)))
        qname.encoder.failWith(Row::exerWrongUri, uri);
    return binding;
}

void declareInPart(const ValueFrame& whole, Frame& part, const Component& component)
{
    if (!component.type->holdsQNames) return;
    part.enter(*component.plan);
    declareQNames({whole, *component.type, whole.at + component.plan->offset, 0});
}

} // namespace

void declareQNames(const ValueFrame& frame)
{
    const Type& type = frame.type;
    // The count has to be checked before the loop below walks the elements.
    if (type.element) checkCount(frame);
    const Component* const alternative = type.plan->family == Family::choice ? &alternativeOf(frame) : nullptr;
    Frame part{frame.encoder.world, type.element ? VYR_FRAME_ELEMENT : VYR_FRAME_FIELD};
    if (type.info.is(VYR_EXER_USE_QNAME)) {
        frame.encoder.namespaces.declare(bindUri(frame, part));
    } else if (type.element) {
        part.enter(nullptr, 0, *type.element->entry);
        const Elements elements{frame.value()};
        for (auto element = elements.begin(); element != elements.end(); ++element) {
            part.enterNextElement();
            declareQNames({frame, *type.element, element.place(), 0});
        }
    } else if (alternative) {
        // An alternative with an element of its own has a start tag for its declarations. One
        // without a name, or one named by a type attribute, shares this start tag, so its prefixes
        // belong here.
        if (namesByType(type) || alternative->elementName.empty()) declareInPart(frame, part, *alternative);
    } else {
        // Components with their own elements are skipped for the same reason, and absent ones have
        // no value to look into.
        for (std::size_t i = 0; i < type.components.size(); ++i)
            if (isInParentsElement(type, i) && type.components[i].isSent(frame.at))
                declareInPart(frame, part, type.components[i]);
    }
}

} // namespace vyr::exer::encode

using namespace vyr;
using namespace vyr::exer::encode;

void _vyr_eex_qname_seq(VyrExerEncFrame* frame)
{
    Encoder& encoder = frame->encoder;
    Frame part{encoder.world, VYR_FRAME_FIELD};
    // By now declareQNames has normally declared the prefix, so this finds the existing binding. A
    // new one means that the start tag is already past.
    const Binding binding = bindUri(*frame, part);
    if (binding.isNew) encoder.failWith(Row::exerWrongUri, textOf(*frame, part, 0)); // no start tag could declare it
    const std::string_view localName = textOf(*frame, part, 1);
    // A colon in the local name would be read as the end of a prefix, so a:b is refused even if no
    // prefix is written.
    if (checkXmlName(localName, Colon::never)) encoder.failWith(Row::exerWrongUnprefixedName, localName);
    put(encoder.out, binding.prefix, localName);
}
