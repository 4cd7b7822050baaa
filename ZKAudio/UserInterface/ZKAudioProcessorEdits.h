#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <vector>

/// What the user sets in an effect is a change of the song that the effect belongs to: a step of undo with a name,
/// which works as long as the song is open, whatever window the user did it in.
///
/// Effects don't know their song: whoever shows one to the user does.
class ZKAudioProcessorEdits : public ZKObject {
    ZK_OBJECT(ZKAudioProcessorEdits, ZKObject)
public:
    /// The song is known by one of its objects, such as its mixer. Null for a processor that belongs to none.
    static ZKRef<ZKAudioProcessorEdits> newForProcessor(ZKAudioProcessor* processor, ZKModelObject* songObject);

    struct Value {
        static constexpr int32_t program = -1; ///< the index of the effect's current program, which comes first
        int32_t index;
        float value;
    };

    void setParameterValue(float value, int32_t index);
    /// For what has changed already, at one time: a knob may move others.
    void recordFormerValues(const std::vector<Value>& values);
    void setParameterState(ZKData* state);
    /// For many values that are about to change, as with another program.
    void recordParameterState();
    /// For what has changed already. Null where it is not known.
    void recordFormerState(ZKData* state);
    bool isStepOpen() const;
    /// Ends the step, where no event of ours does.
    void endStep();

private:
    void setParameterValues(ZKData* values);
    std::vector<float> getParameterValues() const;
    int32_t chooseProgram(int32_t program);
    ZKUndoManager* getUndoManager() const;
    void nameStep();

    ZKRef<ZKAudioProcessor> _processor;
    ZKRef<ZKModelObject> _songObject;
};
