// Entries, for the library's own files. These throw a LibraryError.
//
// A record is stored under a name, new or not; what its old data occupied becomes free. All changes come about
// together with `commit`.

#pragma once

#include "objmgr/library/library.h"

namespace library {

EntryRecord newRecord(const char* name);
void putEntry(LMI_LIBRARY& library, const EntryRecord& entry, const char* name);
void releaseData(LMI_LIBRARY& library, uint32_t firstBlock, uint32_t length);

void startReading(LMI_LIBRARY& library, const EntryRecord& entry, const char* name);
void startWriting(LMI_LIBRARY& library, const char* name, const std::string& comment);
void endEntry(LMI_LIBRARY& library);
void abandonEntry(LMI_LIBRARY& library);   // what was written to it is lost

// Writes a whole entry with the content that is left to be read. Returns a code and does not throw.
int32_t storeEntry(LMI_LIBRARY& library, const char* name, const std::string& comment, uint32_t modified,
                   DataReader& content);
// A whole entry from one open library into another. Returns a code and does not throw.
int32_t copyEntry(LMI_LIBRARY& source, LMI_LIBRARY& target, const char* name);

std::string commentOf(LMI_LIBRARY& library, const EntryRecord& entry);
std::string readComment(DataReader& data, const EntryRecord& entry);   // leaves the content to be read

uint32_t contentSize(const EntryRecord& entry);
bool isEmpty(const char* text);   // or null

}   // namespace library
