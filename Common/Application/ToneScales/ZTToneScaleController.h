#pragma once

#include "Common/Model/Time/ZTToneScaleCatalogue.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

#include <array>

class ZKButton;
class ZKPopUpButton;
class ZTToneScaleKeyView;
template <class Object>
class ZKNotificationTable;

/// Edits a tone scale, that of the phrase which the user works on: its key and scale, and in a wider panel how each of
/// its steps is tuned. There is one for the whole process, with or without a window.
class ZTToneScaleController : public ZKWindowController {
    ZK_OBJECT(ZTToneScaleController, ZKWindowController)
public:
    static ZTToneScaleController* getSharedController();
    void initObject() override;
    void releaseObjects() override;

    /// Null stands for a new one that belongs to nobody.
    void setToneScale(ZTToneScale* toneScale);
    ZTToneScale* getToneScale() const { return _toneScale; }
    /// After somebody else has changed the tone scale.
    void updateDisplay();

    /// The index of the chosen template, -1 while no template has these steps.
    int32_t getTemplateIndex() const { return _templateIndex; }
    void updateTemplateIndex();
    void takeScaleTemplateAtIndex(int32_t index);
    /// Lets the user choose the tuning of a document. Answers its new name where another one has that already, or null.
    ZKString* addToneScale(ZTToneScale* toneScale);

    // -- What clicks in the columns do. Notes and steps go from 0 to 11.

    /// The note becomes the tonic, of the other mode when Shift is held.
    void takeKeyFromKeyView(int32_t note, bool isShiftDown);
    /// The last used step stays.
    void toggleScaleStep(int32_t step);
    void takeTuningRoot(int32_t note);
    /// The intervals that the panel shows are counted from here.
    void takeReferenceNote(int32_t note);
    int32_t getReferenceNote() const { return _referenceNote; }

    void openWindow() override;
    void performAction(ZKAction* action) override;
    void handleNotification(ZKNotification* notification) override;

private:
    static const ZKActionTable<ZTToneScaleController>& getActions();
    static constexpr int32_t noteCount = 12;
    static const ZKNotificationTable<ZTToneScaleController>& getNotifications();

    ZTToneScaleCatalogue* getCatalogue() const { return ZTToneScaleCatalogue::getSharedCatalogue(); }
    void finishEdit();
    void finishTuningEdit();
    void nameStep();
    void applyTuning(ZTToneScale* tuning, bool appliesAll);
    void setStepCents(int32_t step, float cents);

    // The panel.
    void buildControls();
    void buildEditControls();
    void removeEditControls();
    void forgetControls();
    void forgetEditControls();
    void setEditing(bool isEditing);
    template <class Control>
    ZKRef<Control> addControl(ZKRect frame, const char* actionName);
    ZKRef<ZKButton> addButton(ZKRect frame, const char* title, const char* actionName);
    ZKRef<ZTToneScaleKeyView> addKeyView(float x, float width, int32_t kind);
    void addFields(ZKListOf<ZKTextField>& fields, float x, float width, const char* actionName, ZKFormatter* formatter);
    void fillTuningPopUp();
    void selectTuning();
    void showEditedSteps();

    // What its controls do.
    void takeTuning();
    void takeNoteRelation(int32_t note);
    void takeName();
    void addCustomTuning();
    void openToneScales();
    void addTuning(ZTToneScale* toneScale);
    void saveToneScale();

    ZKRef<ZTToneScale> _toneScale;
    bool _isEditing = false;
    std::array<float, noteCount> _noteRelationCents{};
    int32_t _referenceNote = 0;
    int32_t _templateIndex = -1;

    ZKRef<ZTToneScaleKeyView> _keyView;
    ZKListOf<ZKTextField> _frequencyFields;
    ZKRef<ZKTextField> _offsetField;
    ZKRef<ZKPopUpButton> _templatePopUp;
    ZKRef<ZKButton> _editButton;

    // Only while the tuning is edited.
    ZKListOf<ZKView> _editViews; ///< all of them
    ZKListOf<ZTToneScaleKeyView> _editKeyViews;
    ZKListOf<ZKTextField> _stepCentFields;
    ZKListOf<ZKTextField> _noteRelationFields;
    ZKRef<ZKTextField> _nameField;
    ZKRef<ZKPopUpButton> _tuningPopUp;
    ZKRef<ZKButton> _tuningOnlySwitch;
};
