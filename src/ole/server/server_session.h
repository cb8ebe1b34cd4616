// "Velmorandine.Application": what a program creates to drive classes of scripts.
//
//     automation::Object velmorandine = automation::Object::create("Velmorandine.Application");
//     velmorandine.set("LibraryList", "built/bank.kzd");
//     automation::Object account = velmorandine.call("CreateObject", "n_account").as<automation::Object>();
//
// Its session starts with the first object, and library list and kind of code count until then. Each object keeps it alive.
//
// A class of scripts that is registered by itself (class_description.h) has such a session behind it, too, which nobody sees.

#pragma once

#include <string>

#include "native/cells.h"
#include "velmorandine/automation_objects.h"

namespace ole {

class ServerSession final : public automation::Automated<ServerSession, ISupportErrorInfo> {
public:
    ServerSession();
    ~ServerSession();

    static std::span<const automation::Member> members();
    HRESULT Invoke(DISPID member, const GUID& reserved, LCID language, uint16_t flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) override;
    HRESULT InterfaceSupportsErrorInfo(const GUID&) override { return S_OK; }

    // The object of a class that the registry describes.
    HRESULT createRegistered(const GUID& classId, platform::Counted<IDispatch>* out);

    // ---- members

    const std::string& libraryList() const { return libraries_; }
    void setLibraryList(const std::string& libraries) { libraries_ = libraries; }
    int32_t machineCode() const { return isMachineCode_; }
    void setMachineCode(int32_t isMachineCode) { isMachineCode_ = isMachineCode != 0; }
    automation::Object createObject(const std::string& className);   // none when that fails
    int32_t makeGuid(std::string& id);
    int32_t writeRegistryScript(const std::string& id, const std::string& className, const std::string& programName,
                                int32_t major, int32_t minor, const std::string& description, const std::string& path);
    int32_t writeTypeLibrary(const std::string& id, const std::string& className, const automation::Value& unused,
                             int32_t language, int32_t major, int32_t minor, const std::string& description,
                             int32_t helpContext, const std::string& helpFile, const std::string& libraryId,
                             const std::string& path, const std::string& registryScript);
    int32_t versionNumber(float& version);
    int32_t versionParts(int32_t& major, int32_t& minor, int32_t& fix, int32_t& build, int32_t& edition);

private:
    obThis* start();   // the run time; null when it can't be made
    platform::Counted<IDispatch> create(const std::string& className, const GUID& classId);

    std::string libraries_;
    bool isMachineCode_ = false;
    platform::Counted<IKZISession> session_;
    int32_t raised_ = 0;   // the number of an error that no script has caught, in this call; 0 for none
};

}   // namespace ole
