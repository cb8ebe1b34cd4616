// The image of the system classes. It is written to, so that its pages are the process's own once they change.

    .section .system_classes, "aw", @progbits
    .balign 4096
    .global systemClasses, systemClassesEnd
    .hidden systemClasses, systemClassesEnd
systemClasses:
    .incbin IMAGE_FILE
systemClassesEnd:

    .section .note.GNU-stack, "", @progbits
