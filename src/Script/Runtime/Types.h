// The 31 types of the script language as C++ types. Several share a representation, yet each is a type of its own, so
// that the signature of a library function says which script types it takes and yields.
#pragma once

#include "Images/Geometry/ImageRect.h"
#include <Kestrel/Object.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

namespace Kestrel {

class CCalligraphAnalyzerContext;
class CConnectedContour;
class CContourPixel;
class CDiffFeaturesVector;
struct CImageArc;
class CImageContourPart;
struct CImageStick;
class CMultipleContourParts;
class CRecognizerImage;
struct CRecVariant;
class CSingleContourPart;
struct CStickExtractionParams;
class CStructFirstLevelDecision;
class CStructPatternsProbableGraphemes;

} // namespace Kestrel

namespace Kestrel::Qel {

// A plain value under another name. It converts freely from and to the plain type.
template <class Value, class Tag>
struct CTagged {
    Value value;

    constexpr CTagged(Value plain) : value(plain) {}
    constexpr operator Value() const { return value; }
};

// An object that the caller of a procedure owns and keeps alive during the call.
template <class Object, class Tag = void>
class CBorrowed {
public:
    CBorrowed(Object* object) : object_(object) {}
    CBorrowed(Object& object) : object_(&object) {}

    Object& operator*() const { return *operator->(); }
    Object* operator->() const
    {
        VSK_ASSERT(object_);
        return object_;
    }

private:
    Object* object_;
};

using Statement = void;
using String = std::u16string;
inline constexpr int MaxStringLength = 1000;
using Integer = int;
using Boolean = bool;
using Number = CFixedNumber;
// In pixels.
struct Length : CFixedNumber {
    constexpr Length(CFixedNumber pixels) : CFixedNumber(pixels) {}
};
// A turn in whole degrees.
using Angle = CTagged<int, struct AngleTag>;
using XCoordinate = CTagged<int, struct XCoordinateTag>;
using YCoordinate = CTagged<int, struct YCoordinateTag>;
// In whole degrees, or UndefinedAngle.
using Direction = CTagged<int, struct DirectionTag>;
using Point = CImagePoint;
using Line = CImageLine;
using Segment = CImageSegment;
using Vector = CImageVector;
using Rect = CImageRect;
using ContourPixel = CContourPixel;
using FirstLevelDecision = CBorrowed<CStructFirstLevelDecision>;
using FirstLevelDecisionResult = CBorrowed<CStructFirstLevelDecision, struct ResultTag>;
using RecVariant = CBorrowed<CRecVariant>;
using ContourPart = Vsk::CPtr<CImageContourPart>;
using SingleContourPart = Vsk::CPtr<CSingleContourPart>;
using ConnectedContour = Vsk::CPtr<CConnectedContour>;
using MultipleContourParts = Vsk::CPtr<CMultipleContourParts>;
using FeatureVector = CBorrowed<CDiffFeaturesVector>;
using ResultFeatureVector = CBorrowed<CDiffFeaturesVector, struct ResultTag>;
// What a decision action yields: false, or true for no action.
using Verdict = CTagged<bool, struct VerdictTag>;
using CalligraphContext = CBorrowed<CCalligraphAnalyzerContext>;
using RecognizerImage = Vsk::CPtr<CRecognizerImage>;
using Arc = CImageArc;
using Stick = CImageStick;
using StickExtractionParams = Vsk::CPtr<CStickExtractionParams>;
using ProbableGraphemes = CBorrowed<CStructPatternsProbableGraphemes>;

constexpr double ToDouble(Number number)
{
    return static_cast<double>(number.Raw()) / Number::One;
}

// A type by its number in the byte code, which is also the number of its table of functions.
enum class Type : std::uint8_t {};

template <class... Types>
struct CTypeList {
    static constexpr int Count = sizeof...(Types);

    template <class T>
    static constexpr bool Contains = (std::is_same_v<T, Types> || ...);

    template <class T>
    static constexpr Type Find()
    {
        static_assert(Contains<T>, "not a script type");
        int number = 0;
        (void)((std::is_same_v<T, Types> || (++number, false)) || ...);
        return static_cast<Type>(number);
    }
};

// In the order of their numbers.
using CScriptTypes = CTypeList<Statement, String, Integer, Boolean, Number, Length, Angle, XCoordinate, YCoordinate,
                               Direction, Point, Line, Segment, Vector, Rect, ContourPixel, FirstLevelDecision,
                               FirstLevelDecisionResult, RecVariant, ContourPart, SingleContourPart, ConnectedContour,
                               MultipleContourParts, FeatureVector, ResultFeatureVector, Verdict, CalligraphContext,
                               RecognizerImage, Arc, Stick, StickExtractionParams, ProbableGraphemes>;

inline constexpr int TypeCount = CScriptTypes::Count;

template <class T>
inline constexpr Type TypeOf = CScriptTypes::Find<T>();

// The same in scripts as here.
constexpr std::string_view GetTypeName(Type type)
{
    // clang-format off
    constexpr const char* Names[TypeCount] = {
        "Statement", "String", "Integer", "Boolean", "Number", "Length", "Angle", "XCoordinate", "YCoordinate",
        "Direction", "Point", "Line", "Segment", "Vector", "Rect", "ContourPixel", "FirstLevelDecision",
        "FirstLevelDecisionResult", "RecVariant", "ContourPart", "SingleContourPart", "ConnectedContour",
        "MultipleContourParts", "FeatureVector", "ResultFeatureVector", "Verdict", "CalligraphContext",
        "RecognizerImage", "Arc", "Stick", "StickExtractionParams", "ProbableGraphemes",
    };
    // clang-format on
    return Names[static_cast<int>(type)];
}

} // namespace Kestrel::Qel
