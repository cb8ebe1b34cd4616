/* Where the parts of the library lie. The processor has a page table for each 2 MB, which takes as long to make as several
   pages do. So what every program needs lies in three pieces of this size.

   The first one has constants and the code that every program runs. The system may map it as one large page. */
SECTIONS { .constants : { *(.rodata .rodata.* .gnu.linkonce.r.*) } } INSERT BEFORE .init;

/* The second one has the first memory (src/platform/memory.h), the third one the image of the system classes and variables. */
SECTIONS
{
    .first_memory ALIGN(0x200000) : { *(.lbss.first_memory) }
    .system_classes system_classes_address : { *(.system_classes) }
    . = ALIGN(CONSTANT(MAXPAGESIZE));
}
INSERT BEFORE .tdata;
