/*
 * Shows a version line in an info sheet and opens web pages from its buttons. loadView composes
 * the line, and getPlugInFormat supplies the plug-in format by way of the panel, its processor and
 * the processor's description. The panel therefore has to be set before the view is loaded, or the
 * format stays empty.
 */
#include "Orvo/UserInterface/Sheets/OVInfoPanelController.h"

#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"
#include "ZKUserInterface/Controls/ZKLabel.h"

ZK_DESCRIBE(OVInfoPanelController)
    .toOne<&OVInfoPanelController::_label>("_label", "ZKLabel")
    .method<&OVInfoPanelController::openKestrelhornWebSite>("openKestrelhornWebSite")
    .method<&OVInfoPanelController::openTarvinoxWebSite>("openTarvinoxWebSite");

void OVInfoPanelController::loadView() {
    loadViewFromUserInterface("OVInfoPanel"_zk);
    if (_label)
        _label->setTitle(
            ZKString::createWithFormat("VASPEN INSTRUMENTS %s %s%s%s", getPlugInFormat(), "1.5", ".", "1.2"));
}

const char* OVInfoPanelController::getPlugInFormat() const {
    ZKAudioProcessor* processor = getProcessorController() ? getProcessorController()->getProcessor() : nullptr;
    const ZKAudioPlugInDescription* description = processor ? processor->getPlugInDescription() : nullptr;
    // A missing panel, processor or description gives -1. The default answers with an empty string
    // and not with null, because the result goes straight into a %s.
    switch (description ? description->getKind() : -1) {
    case ZKAudioPlugInBinary::VST: return "VST";
    case ZKAudioPlugInBinary::AudioUnit: return "AU";
    case ZKAudioPlugInBinary::DirectX: return "DXi2";
    case ZKAudioPlugInBinary::RTAS: return "RTAS";
    default: return "";
    }
}

void OVInfoPanelController::openKestrelhornWebSite(ZKAction*) {
    ZKWorkspace::getSharedWorkspace()->openURL(ZKURL::createWithString("https://kestrelhorn.example"_zk));
}

void OVInfoPanelController::openTarvinoxWebSite(ZKAction*) {
    ZKWorkspace::getSharedWorkspace()->openURL(ZKURL::createWithString("https://tarvinox.example"_zk));
}
