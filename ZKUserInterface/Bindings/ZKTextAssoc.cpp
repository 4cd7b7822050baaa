#include "ZKUserInterface/Bindings/ZKTextAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Text/ZKTextView.h"

ZK_DESCRIBE(ZKTextAssoc).field<&ZKTextAssoc::_takeValuesContinuously>("_takeValuesContinuously");

ZKTextView* ZKTextAssoc::getTextView() const { return ZKCast<ZKTextView>(getObject()); }

ZKString* ZKTextAssoc::getDisplayName() { return "Text"_zk; }

bool ZKTextAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKTextView>(object); }

ZKList* ZKTextAssoc::getAspects() { return ZKList::createWithObjects("value"_zk, "enabled"_zk); }

ZKList* ZKTextAssoc::getAspectKinds() { return ZKList::createWithObjects("A"_zk, "A"_zk); }

void ZKTextAssoc::establishConnection() {
    if (ZKTextView* textView = getTextView()) {
        _wasEditable = textView->isEditable();
        if (isAspectBound("value"_zk))
            textView->setDelegate(this);
    }
    Inherited::establishConnection();
}

void ZKTextAssoc::breakConnection() {
    Inherited::breakConnection();
    ZKTextView* textView = getTextView();
    if (textView && isAspectBound("value"_zk))
        textView->setDelegate(nullptr);
}

// -- From the model to the text view

// Answers whether there is something to edit.
bool ZKTextAssoc::showText(ZKTextView* textView) {
    ZKDisplayGroup* group = getDisplayGroupForAspect("value"_zk);
    const ZKRef<ZKObject> value = getValueForAspect("value"_zk);
    if (hasPendingEdit()) {
        // The user's typing stays.
    } else if (worksOnSeveralObjects(group)) {
        textView->setObjectValue(value ? value.get() : ZKLocalizedString("<multiple selection>", "UserInterface"));
    } else if (!group->getSelectedObject()) {
        textView->setObjectValue(nullptr);
        return false;
    } else if (!value || !value->isEqual(textView->getStringCopy())) {
        textView->setObjectValue(value);
    }
    return isAspectEditable("value"_zk);
}

void ZKTextAssoc::subjectChanged() {
    const ZKRef<ZKTextView> textView = getTextView();
    if (!textView)
        return;
    bool isEditable = isAspectBound("enabled"_zk) ? isAspectTrue("enabled"_zk) : _wasEditable;
    if (isAspectBound("value"_zk))
        isEditable = showText(textView) && isEditable;
    textView->setEditable(isEditable);
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    textView->setForegroundColor(appearance->getTextColor(ZKAppearance::TextField, true, false));
    textView->setBackgroundColor(appearance->getControlBackgroundColor(ZKAppearance::TextField, isEditable, false));
    validateText();
    textView->setNeedsDisplay();
}

void ZKTextAssoc::validateText() {
    ZKTextView* textView = getTextView();
    if (!textView)
        return;
    ZKDictionary* errorInfo = nullptr;
    const bool isValid = validateValueForAspect(textView->getString(), "value"_zk, &errorInfo);
    textView->setMarked(!isValid, isValid ? nullptr : errorInfo);
}

// -- From the text view to the model

void ZKTextAssoc::writeText(ZKTextView* textView) { setValueForAspect(textView->getStringCopy(), "value"_zk); }

void ZKTextAssoc::textDidChange(ZKTextView* view) {
    if (!_takeValuesContinuously) {
        setHasPendingEdit(true);
        return validateText();
    }
    ZKDictionary* errorInfo = nullptr;
    if (validateValueForAspect(view->getString(), "value"_zk, &errorInfo))
        writeText(view);
}

bool ZKTextAssoc::textShouldEndEditing(ZKTextView* view, ZKDictionary** errorInfo) {
    if (!hasPendingEdit())
        return true;
    if (!validateValueForAspect(view->getString(), "value"_zk, errorInfo))
        return false;
    setHasPendingEdit(false); // so that the view shows what the model makes of it
    writeText(view);
    return true;
}

bool ZKTextAssoc::isEditable() {
    ZKTextView* textView = getTextView();
    return textView && textView->isEditable();
}

void ZKTextAssoc::beginEditing() {
    if (isEditable())
        getTextView()->beginEditing(nullptr);
}
