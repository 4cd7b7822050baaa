#pragma once

#include "ZKUserInterface/Application/ZKActionTable.h"

class SXSonopticApplication;

/// What the application does when an action has gone through all responders. There is a table for each subject.
using SXApplicationActions = ZKActionTable<SXSonopticApplication>;

const SXApplicationActions& SXGetSettingActions();
const SXApplicationActions& SXGetMidiInputActions();
const SXApplicationActions& SXGetPlayActions();
const SXApplicationActions& SXGetSynchronisationActions();
const SXApplicationActions& SXGetTempoRecordingActions();
const SXApplicationActions& SXGetTrackActions();
const SXApplicationActions& SXGetDetectionActions();
const SXApplicationActions& SXGetPanelActions();
const SXApplicationActions& SXGetHelpActions();
const SXApplicationActions& SXGetDocumentActions();
const SXApplicationActions& SXGetViewActions();

/// Those of all subjects.
const SXApplicationActions& SXGetApplicationActions();
