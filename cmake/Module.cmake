# How every target of this project is compiled.
function(zk_compile target)
    target_compile_features(${target} PUBLIC cxx_std_20)
    set_target_properties(${target} PROPERTIES CXX_EXTENSIONS OFF POSITION_INDEPENDENT_CODE ON)
    target_compile_options(${target} PRIVATE
        -ffp-contract=off # the same results on every processor
        -Wall -Wextra -Wpedantic -Wshadow=local -Wnon-virtual-dtor -Woverloaded-virtual
        -Wno-unused-parameter # a default implementation names what its overrides are given
        -Wno-missing-field-initializers # what a designated initializer leaves out has its default
    )
endfunction()

# The compiler takes most of its time for headers, so what nearly every source reads is compiled once, with the foundation.
# Sources still include what they need: other projects build them without this.
function(zk_precompile_headers name)
    if(NOT PROJECT_IS_TOP_LEVEL OR name MATCHES "^Platform")
        return()
    endif()
    if(name STREQUAL ZKFoundation)
        target_precompile_headers(ZKFoundation PRIVATE <algorithm> <array> <cmath> <functional> <map> <memory> <string>
            <vector> <ZKFoundation/ZKFoundation.h>)
    else()
        target_precompile_headers(${name} REUSE_FROM ZKFoundation)
    endif()
endfunction()

# A module is a static library of every source below its folder, built when a program needs it:
#   zk_module(NAME [DEPENDS modules...] [LIBRARIES system libraries...])
function(zk_module name)
    cmake_parse_arguments(PARSE_ARGV 1 module "" "" "DEPENDS;LIBRARIES")
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp)
    list(FILTER sources EXCLUDE REGEX "^(UserInterface|Sound)/") # modules of their own
    add_library(${name} STATIC EXCLUDE_FROM_ALL ${sources})
    zk_compile(${name})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR})
    if(NOT PROJECT_IS_TOP_LEVEL)
        set_target_properties(${name} PROPERTIES SYSTEM ON) # other projects have their own idea of warnings
    endif()
    target_link_libraries(${name} PUBLIC ${module_DEPENDS} PRIVATE ${module_LIBRARIES})
    zk_precompile_headers(${name})
    # Classes are found by their names, also those that no code mentions: a program gets the whole module.
    target_link_options(${name} INTERFACE LINKER:--whole-archive,$<TARGET_FILE:${name}>,--no-whole-archive)
endfunction()
