#pragma once

namespace platform {

/// From now on this process can have as many files open at once as the system allows to anybody.
void allowManyOpenFiles() noexcept;

/// Gives a child that was just started the usual number: some programs look at every file that they could have open.
void limitOpenFilesOfChild(int processId) noexcept;

} // namespace platform
