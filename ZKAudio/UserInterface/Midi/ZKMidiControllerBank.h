/*
 * Keeps a title and an ordered list of mappings, and stores both in archives. The order matters:
 * ZKMidiControllerDevice takes mappings at the same index in all its banks for one row, so a
 * change here must be made in its other banks too.
 */
#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"

class ZKMidiControllerMapping;

/// What all knobs and keys of a MIDI controller do together, one row for each.
class ZKMidiControllerBank : public ZKObject {
    ZK_OBJECT(ZKMidiControllerBank, ZKObject)
public:
    void setTitle(ZKString* title) { _title = title; }
    ZKString* getTitle() const { return _title; }

    const ZKListOf<ZKMidiControllerMapping>& getMappings() const { return _mappings; }
    void insertMapping(ZKMidiControllerMapping* mapping, int32_t index) { _mappings.insert(mapping, index); }
    void addMapping(ZKMidiControllerMapping* mapping) { _mappings.add(mapping); }
    void removeMapping(ZKMidiControllerMapping* mapping) { _mappings.remove(mapping); }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKListOf<ZKMidiControllerMapping> _mappings;
    ZKRef<ZKString> _title;
};
