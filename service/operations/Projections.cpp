// Geometries from one spatial reference to another, and the datum transformations that can take them there.

#include "math/base/Envelopes.h"
#include "runtime/GeometryAccess.h"
#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "spatialref/datum/DatumStep.h"
#include "zeph/DatumTransformations.h"
#include "zeph/Envelopes.h"

namespace ZEPH {

// Raised when a composite transformation with heights is given but the order is not vertical.
static constexpr Failure kNeedsVertical = InvalidArgument(537);
static constexpr Failure kNoVerticalSystem = InvalidArgument(536);
// One that says nothing: in its place, the default one would move the coordinates elsewhere.
static constexpr Failure kNoTransformation = InvalidArgument(407);

// GeometryServer::Project fills this by position, with from, to, direction, transformation and
// extent. Moving a field or putting a new one between them would change what those values mean.
struct ProjectionOrder {
    ComPtr<ISpatialReference> from, to;
    TransformDirection direction = TransformDirection::Forward;
    ComPtr<ITransformation> transformation;  // null: the default one
    ComPtr<IEnvelope> extent;                // helps to choose it
    // Set by the REST request only; orders from GeometryServer::Project leave it false.
    bool vertical = false;
};

// A reference fails here in two cases: it does not offer ISpatialReference3 at all, or it does but
// has no vertical system.
static void RequireVerticalSystem(ISpatialReference* reference) {
    ComPtr<IVerticalCoordinateSystem> system;
    if (const auto withHeights = Query<ISpatialReference3>(reference)) {
        Check(withHeights->GetVerticalCoordinateSystem(system.Receive()));
    }
    if (!system) Fail(kNoVerticalSystem);
}

// A grid file may be missing. Projections under way tell of that once, but each request has to hear of it.
static void CheckDataFiles(IUnknown* transformation) {
    // Loading the constants now brings a failure to light before any geometry has been moved.
    if (const auto info = Query<IDatumTransformationInfo>(transformation)) Check(info->LoadConstants());
}

// Settles which transformation is taken, and in which direction.
static DatumStep ChooseTransformation(const ProjectionOrder& order) {
    const DatumEnds systems = SystemsBelow(order.from.Get(), order.to.Get());
    // A transformation that was given goes before everything else. If it yields no step between
    // the two systems, the order fails and does not fall back to a default.
    if (order.transformation) {
        auto given = StepGiven(order.transformation.Get(), order.direction, systems);
        if (!given) Fail(kNoTransformation);
        return std::move(*given);
    }
    const auto source = Query<ISpatialReference3>(order.from);
    // The extent helps only if the source offers ISpatialReference3 and the extent is not empty.
    // Otherwise the choice rests on the two systems alone, in StepBetween.
    if (source && order.extent && !IsEmpty(RectOf(order.extent.Get()))) {
        DatumStep step;
        uint32_t hint = ProjectionHintDefaultTransformation;
        // Direction and transformation come back together and belong together: the one used
        // without the other could shift coordinates the wrong way.
        Check(source->CheckProjection(Query<IGeometry>(order.extent).Get(), order.to.Get(), &step.direction,
                                      step.transformation.Receive(), &hint));
        return step;
    }
    return StepBetween(systems);
}

// In place.
static void Project(GeometryServer& server, const Geometries& geometries, ProjectionOrder order) {
    // The order was passed by value, so replacing its references here does not reach the caller's.
    order.from = PreparedReference(order.from.Get());
    order.to = PreparedReference(order.to.Get());
    // Coordinates in an unknown system have no known place on the earth, so there is nothing to
    // project from or to.
    if (Query<IUnknownCoordinateSystem>(order.from) || Query<IUnknownCoordinateSystem>(order.to)) Fail(kUnknownSystem);
    // Vertical work needs heights defined at both ends. Without it, a composite transformation is
    // refused, since its part for heights could not be honoured.
    if (order.vertical) {
        RequireVerticalSystem(order.from.Get());
        RequireVerticalSystem(order.to.Get());
    } else if (Query<IHVCompositeDatumTransformation>(order.transformation)) {
        Fail(kNeedsVertical);
    }

    ISpatialReferenceFactory5& environment = server.Environment();
    // Where nobody has chosen how heights go, that depends on the place, and each point finds its own way.
    const bool findsWays = order.vertical && !order.transformation;
    // When each point finds its own way, the step stays empty and the hint for the default
    // transformation is set below instead. The two must go together.
    const DatumStep step = findsWays ? DatumStep() : ChooseTransformation(order);
    CheckDataFiles(step.transformation.Get());
    const auto pending = Query<ISpatialReferenceFactoryImpl>(&environment);
    // Called twice on purpose. This first call takes away what earlier projections have left, and
    // its outcome is ignored. The second, after the loop, is checked, so that an error found there
    // belongs to this request.
    if (pending) pending->ReportPendingTransformationError(VARIANT_TRUE);
    SetErrorInfo(0, nullptr);  // what another projection has left behind

    // Clip and normalize are set for each projection. A vertical order with its own transformation
    // has three hints, one without has all four, and an order without heights has just the first
    // two.
    const uint32_t hint = ProjectionHintClip | ProjectionHintNormalize |
                          (order.vertical ? uint32_t{ProjectionHintVertical} : 0) |
                          (findsWays ? uint32_t{ProjectionHintDefaultTransformation} : 0);
    ForEach(geometries, order.from.Get(), [&](IGeometry& geometry) {
        Check(Require<IGeometry5>(&geometry, kWrongGeometryKind)
                  ->ProjectEx(order.to.Get(), step.direction, step.transformation.Get(), VARIANT_FALSE, 0, 0, hint));
    });
    // Must come after the last geometry: errors that were held back while projecting show up only
    // here.
    if (pending) Check(pending->ReportPendingTransformationError(VARIANT_TRUE));
    PutReference(geometries, nullptr);
}

HRESULT GeometryServer::Project(ISpatialReference* from, ISpatialReference* to, TransformDirection direction,
                                ITransformation* transformation, IEnvelope* extent, IGeometryArray* geometries,
                                IGeometryArray** projected) {
    if (!from || !to || !geometries || !projected) return E_POINTER;
    return AtBoundary([&] {
        // The projection works in place, so it is given copies and the caller's list keeps its old
        // coordinates.
        const Geometries copies = CopiesOf(ElementsOf(*geometries));
        // The qualified name is needed, because inside this method a plain Project would find the
        // member and not the function above.
        ZEPH::Project(*this, copies, {from, to, direction, transformation, extent});
        *projected = ListOf<IGeometryArray>(copies).Detach();
        return S_OK;
    });
}

// A transformation that joins the two systems in one direction only runs in that one. Any other runs forward.
static void FindDirection(ISpatialReferenceFactory5& environment, ProjectionOrder& order) {
    ITransformation* step = order.transformation.Get();
    if (!step) return;
    ComPtr<ITransformation> path;
    // The outcome of this call is deliberately not checked. If no path is found, the order stays
    // as it was and runs forward. If one is found, it takes the place of the transformation, and
    // the direction remains forward because the path itself carries it.
    Query<ISpatialReferenceFactoryImpl>(&environment)
        ->CreateTransformationPath(order.from.Get(), order.to.Get(), 1, &step, path.Receive(), nullptr);
    if (path) order.transformation = std::move(path);
}

void RestProject(RestRequest& request) {
    Geometries geometries;
    ProjectionOrder order;
    // Kept optional to tell a missing transformForward from one that is false: only when it is
    // missing is the direction looked for.
    std::optional<bool> isForward;
    const auto readTransformation = [&] {
        // The value comes in two forms: a bare number is the code of a predefined transformation,
        // and an object describes one in full.
        if (!request.Reader().IsObjectStart()) {
            int32_t code = 0;
            request.ReadValue(code);
            Check(request.Server().Environment().CreateGeoTransformation(code, order.transformation.Receive()));
            return;
        }
        const auto object = ComPtr<JSONObject>::Adopt(new JSONObject);
        request.Expect(object->Inside().Read(request.Reader()));
        const auto converter = Query<IJSONConverterGeometryImpl>(&request.Server().Converter());
        Check(converter->ReadTransformationFromObject(object.Get(), order.transformation.Receive()));
        // The converter can succeed and still deliver nothing. Without this test the null would
        // later be taken as a wish for the default transformation.
        if (!order.transformation) Fail(kNoTransformation, IRESTRequestHandler::Id);
    };
    request.Read({{"geometries", geometries, kRequired},
                  {"inSR", order.from, kRequired},
                  {"outSR", order.to, kRequired},
                  {"transformation", readTransformation},
                  {"transformForward", isForward},
                  {"vertical", order.vertical}});
    // Has to wait until the whole request is read, as FindDirection needs both references and the
    // parameters may come in any order.
    if (isForward) order.direction = DirectionOf(*isForward);
    else FindDirection(request.Server().Environment(), order);
    // Simplified under the source reference, as the coordinates still belong to it at this point.
    Simplify(geometries, order.from.Get());
    Project(request.Server(), geometries, order);
    request.Write("geometries", geometries);
}

// Which transformations there are

void RestFindTransformations(RestRequest& request) {
    ComPtr<ISpatialReference> from, to;
    ComPtr<IEnvelope> extent;
    int32_t most = 1;
    bool vertical = false;
    const auto readExtent = [&] {
        Check(request.Server().Converter().ReadEnvelope(request.ReaderObject(), extent.Receive()));
    };
    request.Read({{"inSR", from, kRequired},
                  {"outSR", to, kRequired},
                  {"extentOfInterest", readExtent},
                  {"numOfResults", most},
                  {"vertical", vertical}});
    if (vertical) {
        RequireVerticalSystem(from.Get());
        RequireVerticalSystem(to.Get());
    }

    ComPtr<IObjectArray> found;
    int32_t count = 0;
    // Zero results asks for nothing, so the search is skipped and the answer is an empty array.
    // Any other number is passed on as it came.
    if (most != 0) {
        ComPtr<ISpatialReference> extentReference;
        if (extent) Check(extent->GetSpatialReference(extentReference.Receive()));
        // An extent that names no reference is taken to be in coordinates of inSR.
        if (extent && !extentReference) Check(extent->PutSpatialReference(from.Get()));
        const auto environment = Query<ISpatialReferenceFactory6>(&request.Server().Environment());
        Check(environment->GetCandidateTransformations(ToVariantBool(vertical), from.Get(), to.Get(),
                                                       Query<IGeometry>(extent).Get(), most, found.Receive()));
        Check(found->GetCount(&count));
    }
    request.Writer().StartArray("transformations");
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IUnknown> transformation;
        Check(found->GetElement(i, transformation.Receive()));
        // Candidates without heights are dropped after the search has applied its limit, so the
        // answer can be shorter than asked: of five found with two lacking heights, three are
        // written.
        if (vertical && !Query<IHVCompositeDatumTransformation>(transformation)) continue;
        if (!Query<ITransformation>(transformation)) continue;
        Check(request.Server().Converter().WriteTransformations(request.WriterObject(), nullptr, transformation.Get()));
    }
    request.Writer().EndArray();
}

}  // namespace ZEPH
