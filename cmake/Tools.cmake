# Quicker tools, where they are installed. A project that includes this one chooses its own.
if(NOT PROJECT_IS_TOP_LEVEL)
    return()
endif()

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    # Paths are taken relative to the checkout, so that several checkouts share what one has compiled. The compiler's own
    # list of headers spares each source a run of the preprocessor, and a file that
    # was not written since is not read again: the precompiled headers have 110 MB.
    set(CMAKE_CXX_COMPILER_LAUNCHER
        ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
        CCACHE_INODECACHE=1 CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

find_program(LLD ld.lld)
if(LLD)
    add_link_options(-fuse-ld=lld)
endif()
