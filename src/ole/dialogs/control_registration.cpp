#include "ole/dialogs/control_registration.h"

#include "ole/dialogs/file_choice.h"
#include "platform/components.h"
#include "platform/module.h"
#include "platform/path.h"
#include "platform/resources.h"
#include "platform/within_memory.h"
#include "toolkit/user.h"

using platform::findString;

namespace {

constexpr uint32_t register_caption = 8036, unregister_caption = 8037;

class Module {
public:
    explicit Module(const std::string& file) : module_(LoadLibraryA(file.c_str())) {}
    ~Module() {
        if (module_) FreeLibrary(module_);
    }
    Module& operator=(Module&&) = delete;

    explicit operator bool() const { return module_ != nullptr; }
    bool isMarked() const { return GetProcAddress(module_, "OLESelfRegister") != nullptr; }
    // Calls one of the two functions. False when there is none.
    bool call(const char* function, HRESULT* result) const {
        const auto work = reinterpret_cast<HRESULT (*)()>(GetProcAddress(module_, function));
        if (work) *result = platform::callOutside(E_UNEXPECTED, work);
        return work != nullptr;
    }
    bool has(const char* function) const { return GetProcAddress(module_, function) != nullptr; }

private:
    const HMODULE module_;
};

enum class Outcome { done, given_up, another_file };

Outcome registerModule(HWND owner, const std::string& file) {
    constexpr uint32_t not_loaded = 32319, not_found = 32317, no_control = 32315, not_marked = 32314, refused = 32312;
    constexpr char function[] = "DllRegisterServer";
    const auto complain = [&](const std::string& text) {
        ole::tell(owner, platform::hostPath(file) + text, findString(register_caption));
    };
    const Module module(file);
    if (!module) return complain(findString(not_loaded)), Outcome::given_up;
    if (!module.has(function)) {
        complain(findString(module.isMarked() ? not_found : no_control));
        return Outcome::another_file;
    }
    if (!module.isMarked() && MessageBoxA(owner, (platform::hostPath(file) + findString(not_marked)).c_str(),
                                          findString(register_caption), MB_OKCANCEL | MB_TASKMODAL) != IDOK)
        return Outcome::another_file;
    HRESULT result = S_OK;
    module.call(function, &result);
    if (result >= 0) return Outcome::done;
    complain(" <SCODE=" + std::to_string(result) + ">" + findString(refused));
    return Outcome::another_file;
}

}   // namespace

int32_t KZROI_SupportsSelfRegister(const char* file) {
    return withinMemory(0, [&] {
        const Module module(file);
        return int32_t{module && module.isMarked()};
    });
}

bool ole::registerControl(HWND owner) {
    constexpr uint32_t controls = 32323;
    std::string file;
    while (KZOLE_BrowseForFile(owner, "", controls, &file)) {
        const Outcome outcome = registerModule(owner, file);
        if (outcome != Outcome::another_file) return outcome == Outcome::done;
    }
    return false;
}

bool ole::unregisterControl(HWND owner, const std::string& name, const std::string& file) {
    constexpr uint32_t not_loaded = 32319, not_found = 32318, no_control = 32316, refused = 32313;
    const auto complain = [&](uint32_t text) {
        tell(owner, name + findString(text), findString(unregister_caption));
        return false;
    };
    const Module module(file);
    if (!module) return complain(not_loaded);
    HRESULT result = S_OK;
    if (!module.call("DllUnregisterServer", &result)) return complain(module.isMarked() ? not_found : no_control);
    return result >= 0 || complain(refused);
}
