/* Where the parts of the library lie. The processor has a page table for each 2 MB, which takes as long to make as several
   pages do. So what every program needs lies in three pieces of this size.

   The first one has constants and the code that every program runs. The system may map it as one large page. */
SECTIONS { .constants : { *(.rodata .rodata.* .gnu.linkonce.r.*) } } INSERT BEFORE .init;

/* The second one has the image of the system classes and variables, the third one is in the first memory
   (src/platform/memory.h). That begins at 0x56000000, which `pieceAt` in src/foundation/memory/heap/ relies on. */
SECTIONS
{
    .system_classes system_classes_address : { *(.system_classes) }
    . = ALIGN(CONSTANT(MAXPAGESIZE));
    address_tables = .;   /* up to the addresses of other libraries' functions, which are looked up late */
}
INSERT BEFORE .tdata;
SECTIONS { .first_memory : { . = ALIGN(0x2000000); *(.sbss.first_memory) } } INSERT AFTER .lbss;
