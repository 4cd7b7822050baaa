#pragma once

#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKListOf.h"

/// What a user can choose for a tone scale: how the octave is tuned, and which of its steps are used. Whoever edits a
/// tone scale carries the choice over into it, which can be undone there.
class ZTToneScaleCatalogue : public ZKObject {
    ZK_OBJECT(ZTToneScaleCatalogue, ZKObject)
public:
    /// The one of the process.
    static ZTToneScaleCatalogue* getSharedCatalogue();
    void initObject() override;

    // -- Tunings: tone scales of which only the cents count. The user's own come after the built-in ones.

    ZKList* getTunings() const { return _tunings; }
    bool hasTuningNamed(ZKString* name) const;
    /// The name itself, or the first of "name_1", "name_2" and so on that is free.
    ZKString* makeUniqueTuningName(ZKString* name) const;
    /// Answers the new tuning, a copy, which has another name where its own was taken. Null when the same tuning is
    /// there already under whatever name.
    ZTToneScale* addTuning(ZTToneScale* toneScale);
    /// Only to a tone scale of as many notes. `appliesAll` carries over the steps, the key and the offset as well.
    static void applyTuning(ZTToneScale* tuning, ZTToneScale* toneScale, bool appliesAll);
    /// Does nothing where neighbouring steps would come closer than 10 cents.
    static void setScaleStepCents(ZTToneScale* toneScale, int32_t step, float cents);

    // -- Scales: tone scales of which only the used steps count

    ZKList* getScaleTemplates() const { return _scaleTemplates; }
    static void applyScaleTemplate(ZTToneScale* scaleTemplate, ZTToneScale* toneScale);
    /// The first one with these steps, or null.
    ZTToneScale* findMatchingTemplate(ZTToneScale* toneScale) const;
    /// The same as an index. Of several with these steps the chosen one stays; -1 for none.
    int32_t findTemplateIndex(ZTToneScale* toneScale, int32_t chosenIndex) const;

private:
    void buildTunings();
    void buildScaleTemplates();

    ZKListOf<ZTToneScale> _tunings;
    ZKListOf<ZTToneScale> _scaleTemplates;
};
