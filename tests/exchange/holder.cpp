// A window with a place for an object, which takes what is dropped there and gives away what is dragged out of it. The keys c and v copy
// and paste, and l asks whether the clipboard's could be linked. It writes what the place holds whenever that changes.
//
// Its class of documents keeps any file as it is, in the stream where LibreOffice's documents lie.

#include <cstdio>
#include <cstring>

#include "../embedding/control_site.h"
#include "../embedding/sample_object.h"
#include "ole/application.h"
#include "platform/near_stack.h"
#include "platform/path.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "velmorandine/automation_objects.h"

namespace {

using platform::Counted;

constexpr GUID file_class = {0x5A3D1F01, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 8}};

class KeptFile final : public platform::CountedObject<KeptFile, IPersistStorage, IPersistFile> {
public:
    HRESULT GetClassID(GUID* out) override { return *out = file_class, S_OK; }
    HRESULT IsDirty() override { return S_FALSE; }
    HRESULT InitNew(IStorage*) override { return S_OK; }
    HRESULT Load(IStorage*) override { return E_NOTIMPL; }
    HRESULT Save(IStorage* storage, int32_t) override {
        Counted<IStream> stream;
        const HRESULT result =
            storage->CreateStream(u"EmbeddedOdf", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
        return result < 0 ? result : stream->Write(bytes_.data(), static_cast<uint32_t>(bytes_.size()), nullptr);
    }
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }
    HRESULT Load(const char16_t* path, uint32_t) override {
        std::FILE* const file = std::fopen(platform::hostPath(platform::takeUtf8(SysAllocString(path))).c_str(), "rb");
        if (!file) return E_FAIL;
        for (int each; (each = std::fgetc(file)) != EOF;) bytes_ += static_cast<char>(each);
        std::fclose(file);
        return S_OK;
    }
    HRESULT Save(const char16_t*, int32_t) override { return E_NOTIMPL; }

private:
    std::string bytes_;
};

class KeptFiles final : public platform::CountedObject<KeptFiles, IClassFactory> {
public:
    HRESULT CreateInstance(IUnknown*, const GUID& id, void** out) override {
        Counted<IPersistStorage> made;
        *made.out() = new KeptFile;
        return made->QueryInterface(id, out);
    }
    HRESULT LockServer(int32_t) override { return S_OK; }
};

void enter(const std::string& path, const std::string& value) {
    HKEY key = nullptr;
    RegCreateKeyA(HKEY_CLASSES_ROOT, path.c_str(), &key);
    RegSetValueExA(key, nullptr, REG_SZ, value.c_str(), static_cast<uint32_t>(value.size()) + 1);
    RegCloseKey(key);
}

PlacedControl* placed;

void tell(const char* what, int32_t status) {
    uint64_t size = 0;
    Counted<IStream> stream;
    const bool isKept =
        (*placed)->objectStorage &&
        (*placed)->objectStorage->OpenStream(u"EmbeddedOdf", STGM_READ | STGM_SHARE_EXCLUSIVE, stream.out()) >= 0;
    if (isKept) stream->GetSize(&size);
    std::printf("%s %d: %llu bytes\n", what, ole::numberOf(status), static_cast<unsigned long long>(size));
    std::fflush(stdout);
}

intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_CHAR:
        if (word == 'c') tell("copied", KZROI_ControlClipboardCopy(placed->get()));
        if (word == 'v') tell("pasted", KZROI_ControlClipboardPaste(placed->get()));
        if (int32_t can = 0; word == 'l')
            tell(!KZROI_ControlCanPasteLink(placed->get(), &can) && can ? "can link" : "can't link", 0);
        return 0;
    case WM_LBUTTONDOWN: tell("dragged", KZROI_ControlDoDragDrop(placed->get())); return 0;
    case WM_TIMER:
        if (placed->place->wasTold("ObjectReplaced")) tell("holds", 0);
        placed->place->told.clear();
        return 0;
    case WM_CLOSE: PostQuitMessage(0); return 0;
    default: return DefWindowProcA(window, message, word, value);
    }
}

void run() {
    enter("Sample.File\\CLSID", platform::idText(file_class));
    enter("CLSID\\" + platform::idText(file_class), "Kept File");
    enter("CLSID\\" + platform::idText(file_class) + "\\Insertable", "");
    for (const char* ending : {".ods", ".odt", ".txt"}) enter(ending, "Sample.File");
    enter(".ods\\Embedded", "Sample.File");
    Counted<IClassFactory> factory;
    *factory.out() = new KeptFiles;
    uint32_t registration = 0;
    CoRegisterClassObject(file_class, factory.get(), &registration);
    KZROI_Init();
    const WNDCLASSA look{.name = "Holder", .procedure = procedure, .background = COLOR_WINDOW + 1};
    RegisterClassA(&look);
    const HWND window =
        CreateWindowExA(0, "Holder", "Holder", WS_OVERLAPPEDWINDOW, 50, 50, 300, 200, 0, 0, nullptr, nullptr);
    {
        PlacedControl control;
        placed = &control;
        control.place->window = window;
        KZROI_ControlSetIsDropTarget(control.get(), 1);
        ShowWindow(window, SW_SHOW);
        SetTimer(window, 1, 100, nullptr);
        for (MSG message; GetMessageA(&message, 0, 0, 0);) {
            TranslateMessage(&message);
            DispatchMessageA(&message);
        }
    }
    DestroyWindow(window);
    KZROI_Term();
    CoRevokeClassObject(registration);
}

}   // namespace

int main() {
    onNearStack([] { run(); });
}
