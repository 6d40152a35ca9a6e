// Links a file written by draw.cpp into a module. RESOURCES is its path.
asm(".section .rodata\n"
    ".balign 16\n"
    ".globl linkedResources\n"
    ".hidden linkedResources\n"
    "linkedResources:\n"
    ".incbin \"" RESOURCES "\"\n"
    ".previous\n");
