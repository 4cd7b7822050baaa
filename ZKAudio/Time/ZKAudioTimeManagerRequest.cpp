/*
 * Expands ZK_DESCRIBE for the request class, outside its header.
 */
#include "ZKAudio/Time/ZKAudioTimeManagerRequest.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKAudioTimeManagerRequest);
