// The bytes of the program that executables begin with (main.cpp), for the run time's resources.

    .section .rodata
    .balign 16
    .global applicationStub, applicationStubEnd
applicationStub:
    .incbin STUB_FILE
applicationStubEnd:
    .byte 0

    .section .note.GNU-stack, "", @progbits
