#pragma once

/// Finds the devices that sound can leave by, for all who list them. Once, when an application starts.
void ZKAudioRegisterClasses();
