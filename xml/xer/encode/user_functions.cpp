// Types whose content the application writes, and the contexts that its functions get. vyr/xer_encoder.h has the contract.
#include "core/table/fields.hpp"
#include "xml/xer/encode/encoder.hpp"

namespace vyr::xer::encode {
namespace {

void* allocateText(VyrGlobal* world, VyrXerUserText* text)
{
    text->handle = memory::allocHandle(*world, std::max<std::uint32_t>(text->length, 1));
    return memory::lockHandle(*world, text->handle);
}

void setContext(Encoder& out, const Type& type, const void* value)
{
    const auto number = typeAttribute(out.world(), type.entry(), TypeAttribute::isContext);
    if (const void** const context = number ? out.context(*number) : nullptr) *context = value;
}

VyrXerUserText runUserFunction(const Element& element, VyrRoutine function)
{
    VyrGlobal& world = element.out.world();
    if (!function) raise(world, Row::nullFunction);
    VyrXerUserText text{};
    if (const auto number = typeAttribute(world, element.type->entry(), TypeAttribute::usesContext)) {
        const void** const context = element.out.context(*number);
        const auto encode = reinterpret_cast<VyrXerUserEncoderInContext>(function);
        text.status = encode(&world, element.at, context ? *context : nullptr, &text, allocateText);
    } else {
        text.status = reinterpret_cast<VyrXerUserEncoder>(function)(&world, element.at, &text, allocateText);
    }
    if (text.status > 0) raise(world, Row::applicationError, text.status);
    if (text.length != 0 && !text.handle) raise(world, Row::nullInInput);
    return text;
}

} // namespace

const void** Encoder::context(std::uintptr_t number)
{
    constexpr int firstVersionWithContexts = 15;
    const VyrExtParms* const parms = world_.block->extParms;
    if (!parms || parms->version < firstVersionWithContexts || number >= parms->userFunctionCount) return nullptr;
    if (!contexts_) contexts_ = reinterpret_cast<const void**>(callBlock(world_, parms->userFunctionCount * sizeof(void*)));
    return contexts_ + number;
}

void noteAbsent(Encoder& out, const Component& component)
{
    const std::uintptr_t* const slot = defaultSlot(*out.world().walkTable, *component.plan->field);
    setContext(out, *component.type, slot ? loadPointer(slot) : nullptr);
}

void writeWithAttributes(Element* element)
{
    Encoder& out = element->out;
    VyrGlobal& world = out.world();
    setContext(out, *element->type, element->at);
    const auto function = typeAttribute(world, element->type->entry(), TypeAttribute::userFunction);
    if (!function) return element->type->writeByKind(element);

    const VyrXerUserText made = runUserFunction(*element, reinterpret_cast<VyrRoutine>(*function));
    const std::string_view text{made.handle ? static_cast<const char*>(memory::lockHandle(world, made.handle)) : "",
                                made.length};
    text.empty() ? element->writeEmpty() : element->writeElement([&] { out.put(text); });
    if (out.isTracing) traceText(*element, TraceRecord::About::userLength, text);
    if (made.handle && made.status == 0) memory::freeHandle(world, made.handle);
}

} // namespace vyr::xer::encode
