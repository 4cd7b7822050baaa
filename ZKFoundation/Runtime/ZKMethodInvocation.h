#pragma once

#include "ZKFoundation/Runtime/ZKUndoMethod.h"

#include <initializer_list>
#include <memory>
#include <span>
#include <string>

/// A call that can be kept and made later: the target, the method and its arguments.
///
/// The name and the signature are not copied: they are literals, or live as long as the invocation.
class ZKMethodInvocation : public ZKObject {
    ZK_OBJECT(ZKMethodInvocation, ZKObject)
public:
    /// Values stand in the order of the signature. A value for the result comes first, or is left out.
    template <class... Values>
    static ZKMethodInvocation* createInvocation(ZKObject* target, const char* methodName, const char* signature,
                                                const Values&... values) {
        return newInvocation(target, methodName, signature, {ZKArgument(values)...}).autorelease();
    }
    static ZKRef<ZKMethodInvocation> newInvocation(ZKObject* target, const char* methodName, const char* signature,
                                                   std::initializer_list<ZKArgument> values);
    /// Checked by the compiler: `newInvocation<&SXTrack::setTitle>(track, title)`.
    template <auto Method, class Target, class... Values>
    static ZKRef<ZKMethodInvocation> newInvocation(const Target& target, const Values&... values);

    void setMethodName(const char* methodName);
    const char* getMethodName() const { return _methodName; }
    void setTarget(ZKObject* target);
    ZKObject* getTarget() const { return _target; }
    /// Once only.
    void setMethodSignature(const char* signature);
    const char* getMethodSignature() const { return _signature; }
    /// Index -1 is the result, 0 the first argument.
    void setArgumentAtIndex(const ZKArgument& value, int32_t index);
    const ZKArgument& getArgumentAtIndex(int32_t index) const;
    const ZKMethodArguments& getArguments() const { return _arguments; }

    /// Makes the call and answers the result when it is an object; `getResult` has results of every kind.
    ZKObject* invoke();
    template <class T>
    T getResult() const {
        return _arguments.get<T>(0);
    }

    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;

private:
    static ZKRef<ZKMethodInvocation> newInvocation(ZKObject* target, const ZKUndoMethod& method,
                                                   std::span<const ZKArgument> values);
    void setValues(std::span<const ZKArgument> values);
    const ZKUndoMethod* findUndoMethod() const;

    /// Null where only the name is known.
    const ZKUndoMethod* _method = nullptr;
    const char* _methodName = nullptr;
    const char* _signature = nullptr;
    ZKRef<ZKObject> _target;
    ZKMethodArguments _arguments;
    /// What came from an archive: names without a literal behind them, and arguments to be read when the graph is
    /// whole.
    struct Archived {
        std::string methodName;
        std::string signature;
        ZKRef<ZKStorage> arguments;
        ZKRef<ZKList> objects;
    };
    std::unique_ptr<Archived> _archived;
};

template <auto Method, class Target, class... Values>
ZKRef<ZKMethodInvocation> ZKMethodInvocation::newInvocation(const Target& target, const Values&... values) {
    using Caller = ZKClassMembers::Caller<decltype(Method)>;
    typename Caller::Class* const object = target;
    return newInvocation(object, ZKUndoMethod::of<Method>(), Caller::getArguments(values...));
}

template <auto Method, class Target, class... Arguments>
void ZKObject::registerUndoOn(const Target& target, const Arguments&... arguments) {
    registerUndoInvocation(ZKMethodInvocation::newInvocation<Method>(target, arguments...));
}

template <auto Method, class Target, class... Arguments>
void ZKObject::registerUndoOnceOn(const Target& target, const Arguments&... arguments) {
    registerUndoInvocationOnce(ZKMethodInvocation::newInvocation<Method>(target, arguments...));
}

template <class... Arguments>
void ZKObject::registerUndoWithTarget(ZKObject* target, const char* methodName, const char* signature,
                                      Arguments... arguments) {
    registerUndoInvocation(
        ZKMethodInvocation::newInvocation(target, methodName, signature, {ZKArgument(arguments)...}));
}

template <class... Arguments>
void ZKObject::registerUndoOnceWithTarget(ZKObject* target, const char* methodName, const char* signature,
                                          Arguments... arguments) {
    registerUndoInvocationOnce(
        ZKMethodInvocation::newInvocation(target, methodName, signature, {ZKArgument(arguments)...}));
}
