// The line-division graph: vertices are cut positions kept from left to right, arcs are the stretches between two of
// them. The graph of a line fragment (cuts and character cells) and the graph of its words both build on it.
#pragma once

#include <cstddef>
#include <iterator>
#include <memory>
#include <vector>

namespace Kestrel {

class CGLD;
class CGLDVertex;

// A stretch between two vertices. Its source vertex owns it.
class CGLDArc {
public:
    virtual ~CGLDArc() = default;
    CGLDArc& operator=(const CGLDArc&) = delete;

    // Both are null until the arc is added to a vertex.
    CGLDVertex* Source() const { return source_; }
    CGLDVertex* Target() const { return target_; }

    // A rejected arc is not developed, and pruning removes it.
    bool IsOpen() const { return !isRejected_; }
    void Reject() { isRejected_ = true; }
    void Reopen() { isRejected_ = false; }

    // The order of the arcs of one vertex: true when this one ranks after the other.
    virtual bool IsWorseThan(const CGLDArc& other) const = 0;
    // A copy without source and target. Needed only in graphs whose vertices merge.
    virtual std::unique_ptr<CGLDArc> Clone() const;

protected:
    CGLDArc() = default;
    CGLDArc(const CGLDArc& other) : isRejected_(other.isRejected_) {}

private:
    friend class CGLDVertex;

    CGLDVertex* source_ = nullptr;
    CGLDVertex* target_ = nullptr;
    bool isRejected_ = false;
};

// The arcs of a vertex as their real type. A loop over them also visits the arcs that are added meanwhile.
template <class TArc>
class CArcRange {
public:
    using TOwners = std::vector<std::unique_ptr<CGLDArc>>;

    struct CIterator {
        const TOwners* arcs;
        std::size_t index;

        TArc& operator*() const { return static_cast<TArc&>(*(*arcs)[index]); }
        void operator++() { ++index; }
        bool operator==(std::default_sentinel_t) const { return index >= arcs->size(); }
    };

    explicit CArcRange(const TOwners& arcs) : arcs_(arcs) {}

    CIterator begin() const { return { &arcs_, 0 }; }
    std::default_sentinel_t end() const { return {}; }
    TArc& operator[](int index) const { return static_cast<TArc&>(*arcs_[index]); }

    // The first arc that satisfies the predicate, or null.
    template <class TPredicate>
    TArc* Find(TPredicate predicate) const
    {
        for (TArc& arc : *this)
            if (predicate(arc))
                return &arc;
        return nullptr;
    }

private:
    const TOwners& arcs_;
};

enum class DevelopmentState { New, ArcsBuilt, ArcsSorted, Developed };

// A cut position. The graph grows depth first: a vertex builds its arcs, sorts them best first and develops the
// target of every arc that it accepts.
class CGLDVertex {
public:
    virtual ~CGLDVertex() = default;
    CGLDVertex(const CGLDVertex&) = delete;
    CGLDVertex& operator=(const CGLDVertex&) = delete;

    CGLD* Graph() const { return graph_; }
    CGLDVertex* Previous() const { return previous_; }
    CGLDVertex* Next() const { return next_; }

    int ArcCount() const { return static_cast<int>(arcs_.size()); }
    bool HasArcs() const { return !arcs_.empty(); }
    template <class TArc = CGLDArc>
    CArcRange<TArc> ArcsAs() const
    {
        return CArcRange<TArc>(arcs_);
    }

    // Both vertices must be in a graph, and this one must not be final.
    template <class TArc>
    TArc& AddArc(std::unique_ptr<TArc> arc, CGLDVertex& target)
    {
        return static_cast<TArc&>(Adopt(std::move(arc), target));
    }
    // Hands an arc back to the caller, without source and target.
    std::unique_ptr<CGLDArc> ReleaseArc(int position);
    void ClearArcs() { arcs_.clear(); }

    // A final vertex ends the line and has no arcs.
    bool IsFinal() const { return isFinal_; }
    void SetFinal();
    void ClearFinal() { isFinal_ = false; }
    // Pruning removes a dead vertex with the arcs into it.
    bool IsDead() const { return isDead_; }
    void MarkDead() { isDead_ = true; }

    DevelopmentState State() const { return state_; }
    // Runs the steps up to the given state that have not run yet.
    void Develop(DevelopmentState state = DevelopmentState::Developed);
    // Unwinds the development to the nearest earlier vertex whose OnRollback agrees to start again.
    [[noreturn]] void Rollback();

    // Makes this vertex stand for the other one as well, by copying the arcs that it lacks.
    void MergeFrom(const CGLDVertex& other);
    virtual bool HasEquivalentArc(const CGLDArc& arc, const CGLDVertex& target) const;
    virtual void SortArcs();

protected:
    CGLDVertex() = default;

    // Called once, when the vertex joins a graph.
    virtual void OnStart() {}
    virtual void BuildArcs() = 0;
    // True when the arc's target is worth developing.
    virtual bool AcceptArc(CGLDArc& arc) = 0;
    // Called after the target of an accepted arc has been developed.
    virtual void OnArcDeveloped(CGLDArc& /*arc*/) {}
    // The last resort of a vertex without arcs: an arc already added to it, or null.
    virtual CGLDArc* CreateFallbackArc() { return nullptr; }
    // True to take the rollback that the given vertex asked for and develop again.
    virtual bool OnRollback(CGLDVertex& origin);
    // Offers every open arc to DevelopArc; returns how many were accepted.
    virtual int DevelopArcs();
    bool DevelopArc(CGLDArc& arc);

private:
    friend class CGLD;

    CGLDArc& Adopt(std::unique_ptr<CGLDArc> arc, CGLDVertex& target);
    void Expand();
    void ForceWayOut();

    CGLD* graph_ = nullptr;
    CGLDVertex* previous_ = nullptr;
    CGLDVertex* next_ = nullptr;
    std::vector<std::unique_ptr<CGLDArc>> arcs_;
    DevelopmentState state_ = DevelopmentState::New;
    bool isFinal_ = false;
    bool isDead_ = false;
    bool isReached_ = false;
};

// The vertices from one to the end of its graph, as their real type.
template <class TVertex>
class CVertexRange {
public:
    struct CIterator {
        CGLDVertex* vertex;

        TVertex& operator*() const { return static_cast<TVertex&>(*vertex); }
        void operator++() { vertex = vertex->Next(); }
        bool operator==(const CIterator&) const = default;
    };

    explicit CVertexRange(CGLDVertex* first, CGLDVertex* end = nullptr) : first_(first), end_(end) {}

    CIterator begin() const { return { first_ }; }
    CIterator end() const { return { end_ }; }

private:
    CGLDVertex* first_;
    CGLDVertex* end_;
};

// The graph owns its vertices and keeps them in left-to-right order.
class CGLD {
public:
    CGLD() = default;
    virtual ~CGLD();
    CGLD(const CGLD&) = delete;
    CGLD& operator=(const CGLD&) = delete;

    bool IsEmpty() const { return first_ == nullptr; }
    CGLDVertex* FirstVertex() const { return first_; }
    CGLDVertex* LastVertex() const { return last_; }
    template <class TVertex = CGLDVertex>
    CVertexRange<TVertex> VerticesAs() const
    {
        return CVertexRange<TVertex>(first_);
    }
    // At least one path has reached the end of the line.
    bool IsFinished() const { return isFinished_; }

    // Takes the first vertex of an empty graph and develops the whole graph from it.
    void Start(std::unique_ptr<CGLDVertex> first);
    // Links a vertex in before another one, or at the end for null, and calls its OnStart.
    template <class TVertex>
    TVertex& Insert(std::unique_ptr<TVertex> vertex, CGLDVertex* before)
    {
        return static_cast<TVertex&>(Link(std::move(vertex), before));
    }
    // No arc of another vertex may still lead to it.
    void Erase(CGLDVertex& vertex);
    void Clear();

    // Removes rejected arcs, dead ends and whatever cannot be reached from the first vertex.
    void Prune();
    // The rightmost vertex that open arcs reach from the first one. The graph must not be empty.
    CGLDVertex& FindLastReachable();

private:
    friend class CGLDVertex;

    CGLDVertex& Link(std::unique_ptr<CGLDVertex> vertex, CGLDVertex* before);
    void MarkReachable();

    CGLDVertex* first_ = nullptr;
    CGLDVertex* last_ = nullptr;
    bool isFinished_ = false;
};

} // namespace Kestrel
