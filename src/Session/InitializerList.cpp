/*
 * Keeps the records sorted by order, with doneCount_ as the border between the steps that have run
 * and those that have not. Initialization moves the border forward and deinitialization moves it
 * back, each from where it stands, so a repeated call runs nothing twice.
 */
#include "Session/InitializerList.h"

#include "Platform/Vsk/ProcessorExceptions.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <cstdio>

namespace Kestrel {
namespace {

void RunInitializerCallback(void (*callback)())
{
    if (callback)
        Vsk::RunGuarded(callback);
}

} // namespace

void CInitializerList::AddInitializer(const CInitializerRecord& record)
{
    const auto place = std::ranges::lower_bound(records_, record.order, {}, &CInitializerRecord::order);
    VSK_ASSERT(doneCount_ == 0 && (place == records_.end() || place->order != record.order));
    records_.insert(place, record);
}

void CInitializerList::RemoveInitializer(int order)
{
    const auto record = std::ranges::find(records_, order, &CInitializerRecord::order);
    VSK_ASSERT(record != records_.end());
    // The border moves with the records: with orders 1, 2, 3 and two done, taking out 2 leaves one
    // done, while taking out 3 leaves two.
    if (static_cast<size_t>(record - records_.begin()) < doneCount_)
        --doneCount_;
    records_.erase(record);
}

void CInitializerList::DoInitialization()
{
    try {
        // Counted only after the callback returns, so a step that fails is not undone itself.
        for (; doneCount_ < records_.size(); ++doneCount_)
            RunInitializerCallback(records_[doneCount_].initialize);
    } catch (...) {
        UndoTheRest("DoInitialization");
        throw;
    }
}

void CInitializerList::DoDeinitialization()
{
    try {
        // Counted down before the call, so an undo step that throws is not run again when
        // UndoTheRest goes on with those before it.
        while (doneCount_ > 0)
            RunInitializerCallback(records_[--doneCount_].deinitialize);
    } catch (...) {
        UndoTheRest("DoDeinitialization");
        throw;
    }
}

void CInitializerList::UndoTheRest(const char* operation)
{
    try {
        DoDeinitialization();
    } catch (const std::exception& nested) {
        std::fprintf(stderr, "CInitializerList::%s(): Nested exception: %s.\n", operation, nested.what());
    }
}

} // namespace Kestrel
