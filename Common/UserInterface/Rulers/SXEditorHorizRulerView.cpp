#include "Common/UserInterface/Rulers/SXEditorHorizRulerView.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(SXEditorHorizRulerView);
