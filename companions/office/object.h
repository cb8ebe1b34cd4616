// An object of the office, as scripts drive it: its members are found by the office's own introspection.

#pragma once

#include "office.h"
#include "velmorandine/automation_objects.h"

namespace office {

// By which an object that comes back as an argument is known.
class OfficeObject : public IUnknown {
public:
    static constexpr GUID id = {0x4E1B7C22, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x04}};
    virtual const Reference<uno::XInterface>& target() const = 0;
};

class Object final : public automation::CountedObject<Object, automation::Undescribed, IPersistFile, OfficeObject> {
public:
    Object(std::shared_ptr<Office> office, const Reference<uno::XInterface>& target,
           const Reference<uno::XInterface>& from = {}, sal_Int32 number = 0)
        : office_(std::move(office)), target_(target) {
        target_.from = from;
        target_.number = number;
        target_.endings = office_->endings;
    }

    HRESULT QueryInterface(const GUID& id, void** out) override;

    HRESULT GetIDsOfNames(const GUID& reserved, const char16_t* const* names, uint32_t count, LCID language,
                          DISPID* out) override;
    HRESULT Invoke(DISPID member, const GUID& reserved, LCID language, uint16_t flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) override;

    // An application becomes the document that it opens.
    HRESULT GetClassID(GUID* out) override;
    HRESULT IsDirty() override { return S_FALSE; }
    HRESULT Load(const char16_t* path, uint32_t mode) override;
    // Without a path: what a person has changed in the document's window is written to its file.
    HRESULT Save(const char16_t* path, int32_t endsTyping) override;

    const Reference<uno::XInterface>& target() const override { return target_.object; }

private:
    const std::shared_ptr<Office> office_;   // lives longer than the next one
    Target target_;
};

}   // namespace office
