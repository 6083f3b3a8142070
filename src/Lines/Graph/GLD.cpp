/*
 * Grows a line-division graph depth first from its first vertex, then strips it down to the paths
 * that lead somewhere. Start links that vertex and calls Develop, which builds and sorts the arcs
 * and lets Expand develop the target of each accepted one, so the recursion runs along the line. A
 * rollback travels the other way, as an exception that each Expand on the call stack may take or
 * pass on. Prune and MarkReachable settle their marks in a single walk over the vertex list, which
 * works only while arcs lead to later vertices.
 */
#include "Lines/Graph/GLD.h"

#include <Kestrel/Errors.h>

#include <exception>
#include <utility>

namespace Kestrel {

namespace {

// Travels up the development when a person takes back a cut; ordinary reading never throws it.
struct CGLDRollbackException : std::exception {
    explicit CGLDRollbackException(CGLDVertex& vertex) : origin(&vertex) {}

    const char* what() const noexcept override { return "rollback of a line-division graph"; }

    CGLDVertex* origin;
};

bool IsDeadEnd(const CGLDVertex& vertex)
{
    return !vertex.HasArcs() && !vertex.IsFinal();
}

} // namespace

std::unique_ptr<CGLDArc> CGLDArc::Clone() const
{
    VSK_FAIL();
}

CGLDArc& CGLDVertex::Adopt(std::unique_ptr<CGLDArc> arc, CGLDVertex& target)
{
    VSK_ASSERT(graph_ != nullptr && target.graph_ != nullptr && !isFinal_);
    arc->source_ = this;
    arc->target_ = &target;
    return *arcs_.emplace_back(std::move(arc));
}

std::unique_ptr<CGLDArc> CGLDVertex::ReleaseArc(int position)
{
    // A position out of range, a negative one included, throws from at() before anything has
    // changed.
    std::unique_ptr<CGLDArc> arc = std::move(arcs_.at(position));
    arcs_.erase(arcs_.begin() + position);
    arc->source_ = nullptr;
    arc->target_ = nullptr;
    return arc;
}

void CGLDVertex::SetFinal()
{
    VSK_ASSERT(arcs_.empty());
    isFinal_ = true;
}

// Each state is set only after its step returns, so an exception leaves the vertex at its last
// finished step. A vertex that several arcs lead to is expanded once, because later calls find it
// Developed.
void CGLDVertex::Develop(DevelopmentState state)
{
    if (state_ < DevelopmentState::ArcsBuilt && state >= DevelopmentState::ArcsBuilt) {
        BuildArcs();
        state_ = DevelopmentState::ArcsBuilt;
    }
    if (state_ < DevelopmentState::ArcsSorted && state >= DevelopmentState::ArcsSorted) {
        SortArcs();
        state_ = DevelopmentState::ArcsSorted;
    }
    if (state_ < DevelopmentState::Developed && state >= DevelopmentState::Developed) {
        Expand();
        state_ = DevelopmentState::Developed;
    }
}

void CGLDVertex::Expand()
{
    if (isFinal_) {
        VSK_ASSERT(arcs_.empty());
        graph_->isFinished_ = true;
        return;
    }
    try {
        if (DevelopArcs() == 0)
            ForceWayOut();
    } catch (const CGLDRollbackException& rollback) {
        if (!OnRollback(*rollback.origin)) {
            // The first vertex has nobody before it to pass the rollback to, so it has to agree.
            VSK_ASSERT(previous_ != nullptr);
            throw;
        }
        Develop();
    }
}

// A line must be readable to its end even where every candidate is poor.
void CGLDVertex::ForceWayOut()
{
    // Expand has already dealt with vertices that were final at the start, so this one became
    // final while its arcs were being offered.
    if (isFinal_) {
        graph_->isFinished_ = true;
    } else if (HasArcs()) {
        // The arcs were sorted before the expansion, so the front one ranks best. It stands
        // rejected, and Prune would remove it if it were not reopened.
        CGLDArc& best = *arcs_.front();
        best.Reopen();
        best.target_->Develop();
    } else if (CGLDArc* fallback = CreateFallbackArc()) {
        fallback->target_->Develop();
    }
}

int CGLDVertex::DevelopArcs()
{
    int accepted = 0;
    for (CGLDArc& arc : ArcsAs())
        if (arc.IsOpen() && DevelopArc(arc))
            ++accepted;
    return accepted;
}

bool CGLDVertex::DevelopArc(CGLDArc& arc)
{
    if (!AcceptArc(arc)) {
        arc.Reject();
        return false;
    }
    arc.target_->Develop();
    OnArcDeveloped(arc);
    return true;
}

void CGLDVertex::Rollback()
{
    VSK_ASSERT(previous_ != nullptr);
    // When this is called during the vertex's own expansion, its own OnRollback is asked first.
    throw CGLDRollbackException(*this);
}

bool CGLDVertex::OnRollback(CGLDVertex& /*origin*/)
{
    // A vertex that passes the rollback on keeps its arcs, but sorts and expands them again when
    // it is next developed.
    state_ = DevelopmentState::ArcsBuilt;
    return false;
}

bool CGLDVertex::HasEquivalentArc(const CGLDArc& /*arc*/, const CGLDVertex& /*target*/) const
{
    return false;
}

// The end of the line wins: if either vertex is final, the result is final and has no arcs. Copied
// arcs lead to the same targets and need a Clone override.
void CGLDVertex::MergeFrom(const CGLDVertex& other)
{
    if (other.isFinal_) {
        ClearArcs();
        isFinal_ = true;
    } else if (!isFinal_) {
        for (const CGLDArc& arc : other.ArcsAs())
            if (!HasEquivalentArc(arc, *arc.target_))
                Adopt(arc.Clone(), *arc.target_);
    }
    isDead_ = isDead_ && other.isDead_;
}

// An insertion sort: the lists are short, equal arcs keep their order, and IsWorseThan need not be a strict order.
void CGLDVertex::SortArcs()
{
    for (std::size_t next = 1; next < arcs_.size(); ++next)
        for (std::size_t i = next; i > 0 && arcs_[i - 1]->IsWorseThan(*arcs_[i]); --i)
            std::swap(arcs_[i - 1], arcs_[i]);
}

CGLD::~CGLD()
{
    Clear();
}

void CGLD::Start(std::unique_ptr<CGLDVertex> first)
{
    VSK_ASSERT(IsEmpty());
    Link(std::move(first), nullptr).Develop();
}

CGLDVertex& CGLD::Link(std::unique_ptr<CGLDVertex> owned, CGLDVertex* before)
{
    CGLDVertex& vertex = *owned.release();
    vertex.graph_ = this;
    vertex.next_ = before;
    vertex.previous_ = before != nullptr ? before->previous_ : last_;
    (vertex.previous_ != nullptr ? vertex.previous_->next_ : first_) = &vertex;
    (before != nullptr ? before->previous_ : last_) = &vertex;
    // The hook runs last, so that it finds the graph and both neighbours already set.
    vertex.OnStart();
    return vertex;
}

void CGLD::Erase(CGLDVertex& vertex)
{
    // Takes back the ownership that Link released; the vertex is destroyed on return, after its
    // neighbours have been joined.
    const std::unique_ptr<CGLDVertex> owned(&vertex);
    (vertex.previous_ != nullptr ? vertex.previous_->next_ : first_) = vertex.next_;
    (vertex.next_ != nullptr ? vertex.next_->previous_ : last_) = vertex.previous_;
}

void CGLD::Clear()
{
    while (last_ != nullptr)
        Erase(*last_);
    isFinished_ = false;
}

void CGLD::MarkReachable()
{
    for (CGLDVertex& vertex : VerticesAs())
        vertex.isReached_ = false;
    bool isFirst = true;
    // The walk starts at the first vertex that is not dead. A dead one passes nothing on, even if
    // an arc leads to it.
    for (CGLDVertex& vertex : VerticesAs()) {
        if (vertex.isDead_) {
            vertex.isReached_ = false;
        } else if (std::exchange(isFirst, false) || vertex.isReached_) {
            vertex.isReached_ = true;
            for (const CGLDArc& arc : vertex.ArcsAs())
                arc.Target()->isReached_ |= arc.IsOpen();
        }
    }
}

void CGLD::Prune()
{
    // From the end backwards, so that a vertex that loses its last arc is a dead end for the arcs into it.
    for (CGLDVertex* vertex = last_; vertex != nullptr; vertex = vertex->previous_) {
        std::erase_if(
            vertex->arcs_,
            [](const std::unique_ptr<CGLDArc>& arc) {
                return !arc->IsOpen() || arc->Target()->IsDead() || IsDeadEnd(*arc->Target());
            });
    }
    MarkReachable();
    for (CGLDVertex* next = first_; next != nullptr;) {
        CGLDVertex& vertex = *std::exchange(next, next->next_);
        // Left to right, an unreached source goes before its targets. A first vertex left without
        // arcs goes too, so the graph can end up empty.
        if (!vertex.isReached_ || IsDeadEnd(vertex))
            Erase(vertex);
    }
}

CGLDVertex& CGLD::FindLastReachable()
{
    MarkReachable();
    CGLDVertex* vertex = last_;
    while (vertex != nullptr && !vertex->isReached_)
        vertex = vertex->previous_;
    VSK_ASSERT(vertex != nullptr);
    return *vertex;
}

} // namespace Kestrel
