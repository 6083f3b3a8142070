/*
 * Finds a store by kind and mapped name, or creates, initializes and loads it, and writes stores
 * back under the same path rule.
 */
#include "Patterns/Stores/PatternsManager.h"

#include "Platform/Vsk/Files.h"

namespace Kestrel {

void CPatternsManager::Save(const CPatterns& store) const
{
    // The store is written to memory first, so a failure in its Save leaves the file untouched.
    Vsk::CArchive archive;
    store.Save(archive);
    Vsk::SaveFile(GetPath(store), archive.Bytes());
}

std::shared_ptr<CPatterns> CPatternsManager::Share(const CPatternsTypeRegistration& type, std::string_view dataName,
                                                   const CPatList* filter)
{
    const std::optional<std::string_view> name = MapPatternsDataName(type.kind, dataName);
    VSK_ASSERT(name);
    // Comparing mapped names lets raster requests for "Bold" and "Normal" share one store.
    for (const std::shared_ptr<CPatterns>& store : stores_)
        if (store->GetKind() == type.kind && store->Name() == *name)
            return store;

    std::shared_ptr<CPatterns> store = type.create(std::string(*name));
    // Only the large store of ideographs is worth leaving in its file.
    constexpr size_t MaxCopiedSize = 8 << 20;
    const auto file =
        std::make_shared<const Vsk::CMappedFile>(GetPath(*store), DisablesFileMapping() ? SIZE_MAX : MaxCopiedSize);
    // The archive also receives the shared file, so the bytes can outlive this call.
    Vsk::CArchive archive(file->Bytes(), file->Path(), file);
    store->Initialize(*this, filter);
    store->Load(archive, filter);
    // Only a loaded store is added; if Initialize or Load throws, a later request starts afresh.
    return stores_.emplace_back(std::move(store));
}

std::string CPatternsManager::GetPath(const CPatterns& store) const
{
    return folder_ + '/' + GetPatternsFileName(store.GetKind(), store.Name());
}

} // namespace Kestrel
