// "Excel.Sheet.8" and "Word.Document.8" in windows, which LibreOffice answers. The run time loads this module with the first document
// that somebody works with; until then windows show the pictures that were kept.
//
// Each document has a process of its own (within/office.cpp), and is an object here (document.h).

#include "document.h"
#include "ole/delivered.h"
#include "velmorandine/automation_objects.h"
#include "velmorandine/export.h"

using namespace documents;

extern "C" KZ_API HRESULT DllGetClassObject(const GUID& classId, const GUID& id, void** out) {
    if (classId == ole::sheet_document_class) return automation::giveFactory<Document, true>(id, out);
    if (classId == ole::letter_document_class) return automation::giveFactory<Document, false>(id, out);
    if (out) *out = nullptr;
    return out ? CLASS_E_CLASSNOTAVAILABLE : E_POINTER;
}
