#pragma once

/// Prepares the calling thread as that of the user interface, and describes every class that archives and UI documents
/// may name. Called once, before the application object is made.
void registerFrameworkClasses();
