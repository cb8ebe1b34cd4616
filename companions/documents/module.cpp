// "Excel.Sheet.8" and "Word.Document.8" in windows, which LibreOffice answers. The run time loads this module with the first document
// that somebody works with; until then windows show the pictures that were kept.
//
// Each document has a process of its own (within/office.cpp), and is an object here (document.h).

#include "document.h"
#include "ole/delivered.h"
#include "velmorandine/export.h"

using namespace documents;

namespace {

class Factory final : public automation::CountedObject<Factory, IClassFactory> {
public:
    explicit Factory(bool isSheet) : isSheet_(isSheet) {}

    HRESULT CreateInstance(IUnknown* outer, const GUID& id, void** out) override {
        if (!out) return E_POINTER;
        *out = nullptr;
        if (outer) return CLASS_E_NOAGGREGATION;
        Counted<Document> made;
        *made.out() = new (std::nothrow) Document(isSheet_);
        return made ? made->QueryInterface(id, out) : E_OUTOFMEMORY;
    }
    HRESULT LockServer(int32_t) override { return S_OK; }

private:
    const bool isSheet_;
};

}   // namespace

extern "C" KZ_API HRESULT DllGetClassObject(const GUID& classId, const GUID& id, void** out) {
    if (!out) return E_POINTER;
    *out = nullptr;
    const bool isSheet = classId == ole::sheet_document_class;
    if (!isSheet && classId != ole::letter_document_class) return CLASS_E_CLASSNOTAVAILABLE;
    Counted<IClassFactory> factory;
    *factory.out() = new (std::nothrow) Factory(isSheet);
    return factory ? factory->QueryInterface(id, out) : E_OUTOFMEMORY;
}
