/*
 * Gives the answers that hold while no application has installed its own services: questions get
 * the first answer, progress goes nowhere, and there are no MIDI outputs or undo managers. Only
 * the free memory is really asked of the platform, and the pasteboard really works, within the
 * process.
 */
#include "Common/Model/SXModelServices.h"

#include "Common/Model/SXPasteboard.h"
#include "Platform/Memory.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

/// Holds the objects themselves.
class ProcessPasteboard : public SXPasteboard {
public:
    void clearContents() override { _objects->removeAllObjects(); }
    // Null takes the type away instead of storing it, so hasType() is true only where there is an
    // object.
    void setObjectForType(ZKObject* object, ZKString* type) override {
        if (object)
            _objects->setObjectForKey(object, type);
        else
            _objects->removeObjectForKey(type);
    }
    ZKObject* getObjectForType(ZKString* type) override { return _objects->getObjectForKey(type); }
    bool hasType(ZKString* type) override { return _objects->containsKey(type); }

private:
    ZKRef<ZKDictionary> _objects = ZKNew<ZKDictionary>();
};

} // namespace

// Index 0 is the first title, so the order in which a caller lists its buttons decides what
// happens when nobody answers.
int32_t SXModelServices::ask(ZKString* title, ZKString* message, ZKList* buttonTitles) { return 0; }
ZKList* SXModelServices::chooseFiles(ZKList* fileTypes) { return nullptr; }
int32_t SXModelServices::askToOpenNewerSXDFile(ZKFilePath* path) { return 0; }
uint64_t SXModelServices::getFreeMemory() { return platform::freeMemorySize(); }
void SXModelServices::beginProgress(ZKString* title) {}
void SXModelServices::showProgress(ZKString* text) {}
void SXModelServices::endProgress() {}
ZKString* SXModelServices::getFirstMidiOutputName() { return nullptr; }
ZKMidiComponent* SXModelServices::getMidiOutput(ZKString* name) { return nullptr; }
ZKMidiComponent* SXModelServices::getReWireMidiOutput(ZKString* name) { return nullptr; }
ZKUndoManager* SXModelServices::getUndoManagerOfSourceWave(SXSourceWave*) { return nullptr; }
void SXModelServices::analysisOfDocumentsDidChange(SXSourceWave*, ZKUndoManager*) {}
// Leaves both outputs untouched, so callers must look at the result before they use them.
bool SXModelServices::getScoreGrid(SXSourceWave* sourceWave, SXTimeTrack** timeTrack, int32_t* gridQuanta) {
    return false;
}
bool SXModelServices::isNoteEditorInFront() { return false; }
// An eighth note, which makes 3072 quanta for a quarter.
int32_t SXModelServices::getQuantizeGrid(SXArrangement* arrangement) { return 1536; }
int32_t SXModelServices::getMaximumTrackCount() { return 999999; }
float SXModelServices::getTestValue(int32_t index) { return 0; }
SXPasteboard* SXModelServices::getPasteboard() {
    // Made at the first call and the same for all callers.
    static ProcessPasteboard pasteboard;
    return &pasteboard;
}
