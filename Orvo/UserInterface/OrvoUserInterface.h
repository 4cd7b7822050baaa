#pragma once

// The instrument's editor: the panel that a host shows, its phrase browser and keys, its sheets and its note editor.

#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
