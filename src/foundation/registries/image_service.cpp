// Icons as numbers in the host's list of images (tool_services.h). The host is asked once for each.

#include <map>
#include <string>
#include <utility>

#include "foundation/registries/registry_values.h"
#include "foundation/registries/tool_services.h"
#include "foundation/text/multibyte.h"
#include "toolkit/pictures.h"

using namespace registries;

namespace {

template <class Service>
Counted<Service> serviceOf(IServiceContext* services) {
    Counted<IUnknown> found;
    if (services) services->GetService(Service::id, found.out());
    return objects::query<Service>(found.get());
}

class ImageService final : public objects::CountedObject<ImageService, IImageService> {
public:
    explicit ImageService(IServiceContext* services) noexcept
        : images_(serviceOf<IImageListService>(services)), systemImages_(serviceOf<ISystemImageService>(services)) {}

    HRESULT GetImageIndex(IString* file, int32_t icon, int32_t* index) override {
        const char* name = nameOf(file);
        if (!name || !index) return E_INVALIDARG;
        return withinMemory([&] {
            auto& known = known_[{name, icon}];
            if (!known.second) {
                const HRESULT result = find(name, icon, &known.first);
                if (result < 0) return result;
                known.second = true;
            }
            *index = known.first;
            return S_OK;
        });
    }

private:
    HRESULT find(const char* file, int32_t icon, int32_t* index) {
        if (text::compareTextNoCase(file, "system") == 0 && systemImages_ &&
            systemImages_->GetImageIndex(icon, index) >= 0)
            return S_OK;
        HICON large = 0, small = 0;
        ExtractIconExA(file, icon, &large, &small);
        const bool isAdded = large && images_ && images_->AddIcons(large, small, index) >= 0;
        if (!isAdded && large) DestroyIcon(large);
        if (!isAdded && small) DestroyIcon(small);
        return isAdded ? S_OK : E_FAIL;
    }

    const Counted<IImageListService> images_;
    const Counted<ISystemImageService> systemImages_;
    std::map<std::pair<std::string, int32_t>, std::pair<int32_t, bool>>
        known_;   // the second tells whether it was found
};

}   // namespace

HRESULT KZ_CreateRegistryImageService(IServiceContext* services, IImageService** out) {
    return objects::createObject<ImageService>(out, services);
}
