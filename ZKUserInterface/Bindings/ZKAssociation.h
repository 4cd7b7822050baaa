#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Application/ZKResponder.h"
#include "ZKUserInterface/Bindings/ZKAssociationBinding.h"

/// Keeps one object, mostly a control or a view, in step with the objects that display groups select.
///
/// Each of its aspects may be bound to a key path: what "value" is bound to is what the control shows, and what the
/// user changes there goes back to the same place. Subclasses say which aspects a kind of object has, and what they do.
///
///     association->setObject(slider);
///     association->bindAspectToKeyOfDisplayGroup("value"_zk, "gain"_zk, displayGroup);
///     association->establishConnection();
class ZKAssociation : public ZKResponder {
    ZK_OBJECT(ZKAssociation, ZKResponder)
public:
    void releaseObjects() override;

    // -- What it is for

    virtual ZKString* getDisplayName();
    /// A new one of the same class.
    virtual ZKAssociation* createNewAssociation();
    virtual bool canBindObject(ZKObject* object) { return true; }
    virtual ZKList* getAspects();
    /// One an aspect: "A" for a value, "1" for one of several objects, "M" and "1M" for a list, and an empty text for
    /// the display group itself.
    virtual ZKList* getAspectKinds();

    // -- Binding, which ends when the connection is established

    void setObject(ZKObject* object);
    ZKObject* getObject() const { return _object; }
    /// An aspect has one place: a second one replaces the first. The key may be null.
    virtual void bindAspectToKeyOfDisplayGroup(ZKString* aspect, ZKString* key, ZKDisplayGroup* displayGroup);
    void unbindAll();
    ZKAssociationBinding* getBindingForAspect(ZKString* aspect) const;
    ZKDisplayGroup* getDisplayGroupForAspect(ZKString* aspect) const;
    ZKString* getKeyForAspect(ZKString* aspect) const;
    int32_t getBindingCount() const { return _bindings.getCount(); }
    /// Called by a display group that goes.
    void forgetDisplayGroup(ZKDisplayGroup* displayGroup);

    /// Whether it works on all selected objects, or only on a single one.
    void setMultipleSelectionSupported(bool isSupported) { _isMultipleSelectionSupported = isSupported; }
    bool isMultipleSelectionSupported() const { return _isMultipleSelectionSupported; }
    /// The method of the selected objects that the aspect "action" calls.
    void setSelector(ZKString* methodName) { _selector = methodName; }

    // -- Connecting; subclasses hook themselves into their object

    virtual void establishConnection() { _isEstablished = true; }
    virtual void breakConnection() { _isEstablished = false; }
    virtual bool isEstablished() { return _isEstablished; }
    void breakResponderChain() override;

    // -- From the model to the object

    /// Called when what is bound may have changed: shows it.
    virtual void subjectChanged() {}
    virtual bool isAffectedByKeyPath(ZKString* keyPath) { return true; }
    bool hasBindingForKeyPath(ZKString* keyPath) const;
    /// Whether some binding depends on more than one key.
    bool hasComplexBinding() const;

    // -- Values of what is selected. An aspect that is not bound has none, and takes every one.

    virtual ZKObject* getValueForAspect(ZKString* aspect);
    ZKObject* getValueForAspectAtIndex(ZKString* aspect, int32_t index) const;
    virtual void setValueForAspect(ZKObject* value, ZKString* aspect);
    void setValueForAspectAtIndex(ZKObject* value, ZKString* aspect, int32_t index) const;
    virtual bool validateValueForAspect(ZKObject* value, ZKString* aspect, ZKDictionary** errorInfo);
    bool isAspectEditable(ZKString* aspect) const;
    virtual void performActionAspect();
    /// Whether the objects at that aspect's key would take the action.
    bool canPerformActionAspect(ZKString* aspect) const;

    // -- Editing its object by the keyboard

    virtual bool isEditable() { return false; }
    virtual void beginEditing() {}

    // -- Archives. Old documents have a dictionary of bindings.

    void _setValueForKeyDirectly(ZKObject* value, ZKString* key, bool updateInverse) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

protected:
    /// Whether the user has typed something that the model doesn't have yet.
    bool hasPendingEdit() const { return _hasPendingEdit; }
    void setHasPendingEdit(bool hasPendingEdit) { _hasPendingEdit = hasPendingEdit; }
    bool isAspectBound(ZKString* aspect) const { return getDisplayGroupForAspect(aspect); }
    /// True for every value but a number that says no, and for an aspect that is not bound.
    bool isAspectTrue(ZKString* aspect);
    /// What the model says of the color of the cell that shows an object, or null.
    ZKColor* getColorForAspectAtIndex(ZKString* aspect, int32_t index) const;
    /// Whether the aspect is to be read from and written to several selected objects.
    bool worksOnSeveralObjects(ZKDisplayGroup* displayGroup) const;

private:
    ZKRef<ZKObject> _object;
    ZKListOf<ZKAssociationBinding> _bindings;
    bool _isMultipleSelectionSupported = false;
    ZKRef<ZKString> _selector;
    bool _isEstablished = false;
    bool _hasPendingEdit = false;
    ZKRef<ZKDictionary> _oldBindings;
};
