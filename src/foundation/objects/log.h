// The developer trace switch, logs of numbered categories, and the logs of the process by name.

#pragma once

#include "foundation/objects/string.h"

inline constexpr GUID IID_ILog = {0x7c1f4a30, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x03}};
inline constexpr GUID IID_ILogManager = {0x7c1f4a31, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x03}};

class ILog : public IUnknown {
public:
    static constexpr GUID id = IID_ILog;
    virtual HRESULT Log(uint32_t category, const char* event, const char* function, const char* context,
                        const char* message) = 0;
    virtual HRESULT Indent() = 0;
    virtual HRESULT Outdent() = 0;
    virtual HRESULT SetIndent(uint32_t level, uint32_t* old) = 0;
    virtual HRESULT Enable(uint32_t category) = 0;
    virtual HRESULT Disable(uint32_t category) = 0;
    virtual HRESULT IsEnabled(uint32_t category, int32_t* out) = 0;
    virtual HRESULT ClearCategories() = 0;
};

class ILogManager : public IUnknown {
public:
    static constexpr GUID id = IID_ILogManager;
    virtual HRESULT AddLog(IString* name, ILog* log) = 0;
    virtual HRESULT RemoveLog(IString* name) = 0;
    virtual HRESULT GetLog(IString* name, ILog** out) = 0;
};

KZ_API uintptr_t SetKZDevDebugTrace(uintptr_t value);
KZ_API uintptr_t KZDevDbgTraceActive();
KZ_API HRESULT CreateDebugLog(const char* path, ILog** out);
KZ_API HRESULT CreateNTEventLog(const char* source, ILog** out);
KZ_API HRESULT CreateLogManager(ILogManager** out);
KZ_API HRESULT GetGlobalLM(ILogManager** out);   // adds no reference; callers release none
