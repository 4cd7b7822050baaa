#pragma once

#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInChanges.h"
#include "ZKAudio/UserInterface/ZKGenericAudioProcessorCtrl.h"

#include <optional>
#include <vector>

class ZKAudioProcessorEdits;
class ZKAudioVSTPlugIn;
class ZKVstPlugInView;

/// The editor of somebody else's effect: its own where it has one, else a row for each parameter. Below it the user
/// chooses, names, loads and saves its programs.
class ZKAudioProcessorVSTController : public ZKGenericAudioProcessorCtrl {
    ZK_OBJECT(ZKAudioProcessorVSTController, ZKGenericAudioProcessorCtrl)
public:
    void setProcessor(ZKAudioProcessor* processor) override;
    void loadView() override;
    void installViewInView(ZKView* superview, ZKRect rect) override;
    void viewWillBeRemoved() override;
    void windowDidClose() override;
    void performAction(ZKAction* action) override;
    void idle() override;
    void parameterDidChange(int32_t index) override;
    void updateFromProcessor() override;
    void handleNotification(ZKNotification* notification) override;

private:
    static const ZKActionTable<ZKAudioProcessorVSTController>& getActions();
    ZKAudioVSTPlugIn* getPlugIn();
    ZKRef<ZKAudioProcessorEdits> getEdits();
    void addProgramControls();
    ZKMenu* createFileMenu();
    void fillProgramMenu(ZKList* names);
    void markProgram(int32_t index);

    void expectAnswer();
    void recordChanges(bool mustKnowNow);
    void recordFormer(const ZKVstPlugInChanges::Settings& settings);
    void recordUntilNow();
    void beginSetting();
    void endStep();

    void showPrograms();
    void renameProgram();
    void chooseProgram(int32_t index);
    void toggleReplacingMode(ZKMenuItem* item);
    void save(bool isBank);
    void load(bool isBank);
    void reloadProgramNames();

    ZKRef<ZKVstPlugInView> _plugInView; ///< while the effect's own editor is shown
    ZKRef<ZKTextField> _programNameField;
    ZKRef<ZKPullDownButton> _programButton;
    int32_t _markedProgram = 0;
    ZKVstPlugInChanges _changes;
    std::optional<double> _endOfStep; ///< of undo, that the user makes in the effect's own editor, unless he goes on
};
