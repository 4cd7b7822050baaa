#!/bin/sh
# Stands in for what a library calls and does not have yet: it can be linked, and ends the program where it is called.
echo 'extern "C" void SXMissing();'
echo 'void SXMissing() { __builtin_trap(); }'
nm "$1" 2>/dev/null | awk '
    $1 == "U" && $2 ~ /^_Z.*[0-9](SX|ZT)[A-Z]/ { wanted[$2] = 1 }
    $2 ~ /^[A-Z]$/ || $2 ~ /^[uvw]$/ { if (NF == 3) present[$3] = 1 }
    END {
        for (name in wanted) {
            if (name in present)
                continue
            if (name ~ /^_ZTV/)
                content = ".rept 400\\n.quad SXMissing\\n.endr"
            else if (name ~ /^_ZTI/)
                content = ".quad _ZTVN10__cxxabiv120__si_class_type_infoE + 16, 1f, _ZTI8ZKObject\\n1: .string \\\"" \
                          substr(name, 5) "\\\"\\n.balign 8"
            else if (name ~ /_classTable/)
                content = ".zero 256"
            else
                content = ""
            section = content == "" ? ".text" : ".data"
            if (content == "")
                content = "jmp SXMissing"
            printf "asm(\"%s\\n.balign 16\\n.weak %s\\n%s: %s\\n.text\\n\");\n", section, name, name, content
        }
    }'
