/*
 * Builds the title of a control or window from up to five bound values. When a value changes,
 * subjectChanged collects them through getFormattedValue, where one name such as "value1" finds
 * both the binding and its formatter. The results go into _format, or _nullTitle is taken when all
 * are null.
 */
#include "ZKUserInterface/Bindings/ZKFormattedTitleAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <array>

ZK_DESCRIBE(ZKFormattedTitleAssoc)
    .field<&ZKFormattedTitleAssoc::_format>("_format")
    .field<&ZKFormattedTitleAssoc::_nullTitle>("_nullTitle")
    .toOne<&ZKFormattedTitleAssoc::_formatters>("_formatters", "ZKDictionary");

namespace {

// Equals the number of values passed to appendFormatWithString in subjectChanged; both have to
// change together.
constexpr int32_t mostValues = 5;

// Numbers start at 1, while subjectChanged counts its places from 0.
ZKString* getAspectName(int32_t number) { return ZKString::createWithFormat("value%i", number); }

} // namespace

void ZKFormattedTitleAssoc::initObject() {
    Inherited::initObject();
    _formatters = ZKNew<ZKDictionary>();
}

ZKString* ZKFormattedTitleAssoc::getDisplayName() { return "Formatted Title"_zk; }

bool ZKFormattedTitleAssoc::canBindObject(ZKObject* object) {
    return ZKCast<ZKControl>(object) || ZKCast<ZKWindow>(object);
}

ZKList* ZKFormattedTitleAssoc::getAspects() {
    ZKRef<ZKList> aspects = ZKNew<ZKList>();
    // Offers one aspect more than is bound, so that a free one is left: two bindings give value1,
    // value2 and value3.
    for (int32_t number = 1; number <= getBindingCount() + 1; ++number)
        aspects->addObject(getAspectName(number));
    return aspects.autorelease();
}

ZKList* ZKFormattedTitleAssoc::getAspectKinds() {
    ZKRef<ZKList> kinds = ZKNew<ZKList>();
    // Has to run as far as in getAspects, so that each aspect has its kind.
    for (int32_t number = 1; number <= getBindingCount() + 1; ++number)
        kinds->addObject("A"_zk);
    return kinds.autorelease();
}

ZKObject* ZKFormattedTitleAssoc::getFormattedValue(int32_t number) {
    ZKString* aspect = getAspectName(number);
    ZKObject* value = getValueForAspect(aspect);
    auto* formatter = _formatters ? _formatters->getObjectForKey<ZKFormatter>(aspect) : nullptr;
    // A value without a formatter goes into the title as it is.
    return value && formatter ? formatter->getStringForObjectValue(value) : value;
}

void ZKFormattedTitleAssoc::subjectChanged() {
    const int32_t count = getBindingCount();
    // Places without a binding stay null and are passed to the format all the same.
    std::array<ZKRef<ZKObject>, mostValues> values;
    bool hasValue = false;
    for (int32_t index = 0; index < std::min(count, mostValues); ++index) {
        values[static_cast<size_t>(index)] = getFormattedValue(index + 1);
        hasValue = hasValue || values[static_cast<size_t>(index)];
    }
    if (count > mostValues)
        ZKNotImplemented();
    const ZKRef<ZKString> title = ZKNew<ZKString>();
    // One value that is not null is enough for the format. If the text that applies is missing,
    // the title becomes empty.
    if (!hasValue && _nullTitle)
        title->appendString(_nullTitle);
    else if (hasValue && _format)
        title->appendFormatWithString(_format, values[0].get(), values[1].get(), values[2].get(), values[3].get(),
                                      values[4].get());
    if (auto* window = ZKCast<ZKWindow>(getObject()))
        window->setTitle(title);
    else if (auto* control = ZKCast<ZKControl>(getObject()))
        control->setTitle(title);
}
