#pragma once

/// Tells the action pool of everything that the user can do by keys and controllers, and gives the keys their first
/// meanings. What he has chosen himself stays.
void SXRegisterActions();
