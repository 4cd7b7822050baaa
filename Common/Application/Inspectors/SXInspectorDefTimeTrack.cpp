/*
 * Shows the signature and tempo that hold at the arrangement's current position. loadView makes
 * the three fields and fills them with 4/4 at 60, which stay until updateFromSelection finds a bar
 * definition to read. There is no sendValue here, so what happens to a typed value is decided by
 * the inherited class.
 */
#include "Common/Application/Inspectors/SXInspectorDefTimeTrack.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Formatters/SXSignatureDenomFormatter.h"
#include "Common/UserInterface/Formatters/SXSignatureNumFormatter.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

ZK_DESCRIBE(SXInspectorDefTimeTrack);

void SXInspectorDefTimeTrack::loadView() {
    Inherited::loadView();
    constexpr int32_t isCentred = 2;
    const auto getText = [](const char* text) { return ZKLocalizedString(text, "DefinitionWindow"); };
    _numeratorField =
        addField({0, 0, 35, 18}, getText("Signature"), "SXTakeSignatureNumAction", ZKNew<SXSignatureNumFormatter>());
    addLabel({41, 0, 8, 14}, "/"_zk, isCentred);
    _denominatorField = addField({55, 0, 35, 18}, getText("Signature"), "SXTakeSignatureDenomAction",
                                 ZKNew<SXSignatureDenomFormatter>());
    for (ZKTextField* field : {_numeratorField.get(), _denominatorField.get()}) {
        field->setIsContinuous(false);
        field->setDragAndEditEnabled(false);
        field->setIntValue(4);
    }
    // Shows one decimal, for tempos from 15 to 480.
    const ZKRef<ZKNumberFormatter> tempo = ZKNew<ZKNumberFormatter>();
    tempo->setPrecision(1);
    tempo->setMinValue(15);
    tempo->setMaxValue(480);
    _tempoField = addField({114, 0, 60, 18}, getText("Tempo"), "SXTakeTempoAction", tempo);
    _tempoField->setFloatValue(60);
}

void SXInspectorDefTimeTrack::updateFromSelection(bool forced) {
    SXArrangement* arrangement = getArrangement();
    // The tempo field is the last one loadView makes, so once it is there the two signature fields
    // are too.
    if (!arrangement || !_tempoField)
        return;
    SXBarTimeDefinition* bar = arrangement->getTimeTrack()->getShownBarPositionForTime(arrangement->getArrCurrentPos());
    // Without a bar for this position the fields keep what they showed before.
    if (!bar)
        return;
    _numeratorField->setIntValue(bar->getSignatureNum());
    _denominatorField->setIntValue(bar->getSignatureDenom());
    _tempoField->setFloatValue(static_cast<float>(bar->getTempo()));
}
