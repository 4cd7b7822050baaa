#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <functional>
#include <vector>

namespace {

class BenchmarkKnob : public ZKModelObject {
    ZK_OBJECT(BenchmarkKnob, ZKModelObject)
public:
    virtual float getPosition() { return _level; }
    void setPosition(float position) {
        registerUndo<&BenchmarkKnob::setPosition>(_level);
        _level = position;
    }
    ZKUndoManager* getUndoManager() override { return _undoManager; }

    float _level = 0.5f;
    ZKRef<ZKUndoManager> _undoManager;
};

ZK_DESCRIBE(BenchmarkKnob).field<&BenchmarkKnob::_level>("_level").method<&BenchmarkKnob::setPosition>("setPosition");

// Undo as one would write it for a single program: the inverse of each edit as a function.
class FunctionUndo {
public:
    using Inverses = std::vector<std::function<void()>>;

    void record(std::function<void()> inverse) { _inverses.push_back(std::move(inverse)); }
    void perform() {
        Inverses inverses;
        inverses.swap(_inverses);
        for (auto inverse = inverses.rbegin(); inverse != inverses.rend(); ++inverse)
            (*inverse)();
    }
    void clear() { _inverses.clear(); }

private:
    Inverses _inverses;
};

struct FunctionKnob : std::enable_shared_from_this<FunctionKnob> {
    explicit FunctionKnob(FunctionUndo& undo) : undo(undo) {}
    void setPosition(float newPosition) {
        // An undo stack keeps what it edits.
        undo.record([self = shared_from_this(), old = position] { self->setPosition(old); });
        position = newPosition;
    }
    FunctionUndo& undo;
    float position = 0;
};

} // namespace

ZK_COMPARE("read 1000 floats by key", 3.0) {
    ZKPoolScope pool;
    ZKRef<BenchmarkKnob> knob = ZKNew<BenchmarkKnob>();
    ZKString* key = "level"_zk;
    compare(
        [&] {
            ZKPoolScope roundPool;
            for (int count = 0; count < 1000; ++count)
                benchmark::DoNotOptimize(knob->getValueForKey(key));
        },
        [&] {
            ZKPoolScope roundPool;
            for (int count = 0; count < 1000; ++count)
                benchmark::DoNotOptimize(ZKNumber::createWithFloat(knob->getPosition()));
        });
}

ZK_COMPARE("undo and redo 100,000 edits in one step", 4.0) {
    constexpr int editCount = 100000;
    ZKPoolScope pool;
    ZKRef<BenchmarkKnob> knob = ZKNew<BenchmarkKnob>();
    ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
    knob->_undoManager = undoManager;
    FunctionUndo functionUndo;
    auto functionKnob = std::make_shared<FunctionKnob>(functionUndo);
    compare(
        [&] {
            ZKPoolScope roundPool;
            for (int edit = 0; edit < editCount; ++edit)
                knob->setPosition(static_cast<float>(edit));
            undoManager->closeCurrentFrame();
            undoManager->undo();
            undoManager->redo();
            undoManager->removeAllActions();
        },
        [&] {
            for (int edit = 0; edit < editCount; ++edit)
                functionKnob->setPosition(static_cast<float>(edit));
            functionUndo.perform();
            functionUndo.perform();
            functionUndo.clear();
        });
    knob->_undoManager = nullptr;
}
