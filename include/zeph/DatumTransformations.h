// Transformations between geographic coordinate systems on different datums, chains of them, chains that carry heights,
// and the sets in which a program keeps its choices.
//
// Coordinates are longitude and latitude in the units of their system, with the height in a chain that carries one.
// Every transformation runs either way: Forward is from its first system to its second.
//
// From XML, one comes back with its numbers, but not with the interface of its method: streams and texts keep that.

#pragma once

#include "zeph/SpatialReferences.h"
#include "zeph/Transformations.h"

namespace ZEPH {

struct IGeographicCoordinateSystem;

struct IGeoTransformation : Interface<IGeoTransformation, ITransformation> {
    static constexpr GUID Id = Uuid("9273BB60-C611-11D2-BD08-0000F875BCCE");

    virtual HRESULT GetName(BSTR* name) = 0;
    virtual HRESULT PutName(const char16_t* name) = 0;
    // Projected systems are accepted and given back; the transformation itself runs between their geographic systems.
    virtual HRESULT GetSpatialReferences(ISpatialReference** from, ISpatialReference** to) = 0;
    virtual HRESULT PutSpatialReferences(ISpatialReference* from, ISpatialReference* to) = 0;
};

// Transformations that read their shifts from a file. The file is loaded when it is first needed.
struct IGridTransformation : Interface<IGridTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("B807845E-DA8A-11D3-9F60-00C04F6BDD7F");

    virtual HRESULT PutGridDatasetName(const char16_t* name) = 0;
    virtual HRESULT GetGridDatasetName(BSTR* name) = 0;
    virtual HRESULT LoadGridConstants() = 0;
    virtual HRESULT UnloadGridConstants() = 0;
};

// The methods and their numbers: metres, arc seconds, and parts per million for the scale.

struct IGeocentricTranslation : Interface<IGeocentricTranslation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("063954B0-C1FB-11D2-BD07-0000F875BCCE");

    virtual HRESULT GetTranslation(double* dx, double* dy, double* dz) = 0;
    virtual HRESULT PutTranslation(double dx, double dy, double dz) = 0;
};

struct ICoordinateFrameTransformation : Interface<ICoordinateFrameTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("0CDF92B2-C2A0-11D2-BD08-0000F875BCCE");

    virtual HRESULT PutParameters(double dx, double dy, double dz, double rx, double ry, double rz, double scale) = 0;
    virtual HRESULT GetParameters(double* dx, double* dy, double* dz, double* rx, double* ry, double* rz,
                                  double* scale) = 0;
};

struct IPositionVectorTransformation : Interface<IPositionVectorTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("063954B1-C1FB-11D2-BD07-0000F875BCCE");

    virtual HRESULT PutParameters(double dx, double dy, double dz, double rx, double ry, double rz, double scale) = 0;
    virtual HRESULT GetParameters(double* dx, double* dy, double* dz, double* rx, double* ry, double* rz,
                                  double* scale) = 0;
};

// As the coordinate frame, but about the point (px, py, pz).
struct IMolodenskyBadekasTransformation : Interface<IMolodenskyBadekasTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("62040069-0799-422F-B2A6-1AC5B63BCAA2");

    virtual HRESULT PutParameters(double dx, double dy, double dz, double rx, double ry, double rz, double scale,
                                  double px, double py, double pz) = 0;
    virtual HRESULT GetParameters(double* dx, double* dy, double* dz, double* rx, double* ry, double* rz, double* scale,
                                  double* px, double* py, double* pz) = 0;
};

// The full and the abridged formula.
struct IMolodenskyTransformation : Interface<IMolodenskyTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("0CDF92B3-C2A0-11D2-BD08-0000F875BCCE");

    virtual HRESULT GetTranslation(double* dx, double* dy, double* dz) = 0;
    virtual HRESULT PutTranslation(double dx, double dy, double dz) = 0;
};

struct ILongitudeRotationTransformation : Interface<ILongitudeRotationTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("64C7C780-DA8B-11D3-9F60-00C04F6BDD7F");

    virtual HRESULT GetRotation(double* rotation) = 0;
};

struct IGeographic2DOffsetTransformation : Interface<IGeographic2DOffsetTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("1C5A7B93-E68E-11DE-8A39-0800200C9A66");

    virtual HRESULT PutOffsets(double longitudeOffset, double latitudeOffset) = 0;
    virtual HRESULT GetOffsets(double* longitudeOffset, double* latitudeOffset) = 0;
};

// The figures differ, the numbers stay.
struct INullTransformation : Interface<INullTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("28AAD99B-D3EE-4415-AD2D-96447C5028FA");
};

struct IUnitChangeTransformation : Interface<IUnitChangeTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("88C3C0A4-8BF1-478A-B6E0-29A6CE41A1BA");
};

struct IDatumTransformationInfo : Interface<IDatumTransformationInfo> {
    static constexpr GUID Id = Uuid("8379A0C5-3911-4A61-8DC1-F416C2381255");

    virtual HRESULT GetName(BSTR* name) = 0;
    virtual HRESULT GetSpatialReferences(ISpatialReference** from, ISpatialReference** to) = 0;
    virtual HRESULT LoadConstants() = 0;  // fails, and names the file, when one that is needed cannot be had
};

struct IGeoTransformationImpl : Interface<IGeoTransformationImpl> {
    static constexpr GUID Id = Uuid("474FEF6D-E217-4176-90D0-FE1EC383CB94");

    virtual HRESULT GetDefinition(const void** definition) = 0;  // for the library itself; lent
    virtual HRESULT GetPrimeMeridianShift(double* degrees) = 0;
    virtual HRESULT GetLibrarySpatialReferences(IGeographicCoordinateSystem** from,
                                                IGeographicCoordinateSystem** to) = 0;
};

// Answered by the library's own transformations.
struct IGeometryApartmentDetector : Interface<IGeometryApartmentDetector> {
    static constexpr GUID Id = Uuid("D12C7149-7F17-4ABD-AE2B-2742A9DC07D2");
};

// Steps that run one after the other, each in its own direction. Adding a composite adds its steps.
struct ICompositeGeoTransformation : Interface<ICompositeGeoTransformation, IGeoTransformation> {
    static constexpr GUID Id = Uuid("3BE52788-DDA4-11D3-9F61-00C04F6BDD7F");

    virtual HRESULT Add(TransformDirection direction, IGeoTransformation* transformation) = 0;
    virtual HRESULT GetTransformation(int32_t index, IGeoTransformation** transformation) = 0;
    virtual HRESULT GetDirection(int32_t index, TransformDirection* direction) = 0;
    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT ClearSteps() = 0;
};

struct IDatumTransformationImpl : Interface<IDatumTransformationImpl> {
    static constexpr GUID Id = Uuid("99A0084B-EDC4-4740-B876-C7BAAE79F705");

    // Turns steps round until each begins where the one before it ends.
    virtual HRESULT AlignStepDirections(VARIANT_BOOL* aligned) = 0;
};

// One step of a chain that carries heights: a geographic or a vertical transformation.
struct IHVDatumTransformation : Interface<IHVDatumTransformation> {
    static constexpr GUID Id = Uuid("E07305B4-DB89-4A58-9503-E22232C2309A");

    virtual HRESULT GetTransformationKind(BSTR* kind) = 0;  // "GEOID MODEL" or "ELLIPSOIDAL"
    virtual HRESULT GetText(BSTR* text) = 0;
};

struct IHVCompositeDatumTransformation : Interface<IHVCompositeDatumTransformation> {
    static constexpr GUID Id = Uuid("E599F69C-AA1A-4731-B39D-F328B064277B");

    virtual HRESULT GetName(BSTR* name) = 0;
    virtual HRESULT GetSpatialReferences(ISpatialReference** from, ISpatialReference** to) = 0;
    virtual HRESULT GetVerticalCoordinateSystems(IVerticalCoordinateSystem** from, IVerticalCoordinateSystem** to) = 0;
    virtual HRESULT GetCount(uint32_t* count) = 0;
    virtual HRESULT GetTransformation(int32_t index, IHVDatumTransformation** step) = 0;
    virtual HRESULT GetDirection(int32_t index, TransformDirection* direction) = 0;
    virtual HRESULT GetInverse(IHVCompositeDatumTransformation** inverse) = 0;
    virtual HRESULT AppliesTo(ISpatialReference* from, ISpatialReference* to, VARIANT_BOOL* applies) = 0;
    virtual HRESULT LoadConstants() = 0;
    virtual HRESULT UnloadConstants() = 0;
};

// Builds chains; each CreateTransformation hands out a new one that later edits do not touch.
struct IHVCompositeDatumTransformationEditor : Interface<IHVCompositeDatumTransformationEditor> {
    static constexpr GUID Id = Uuid("39EDCF6D-89DC-4CC5-A39D-92E31DFA3355");

    virtual HRESULT PutName(const char16_t* name) = 0;
    virtual HRESULT GetName(BSTR* name) = 0;  // made of the steps' names when none was put
    virtual HRESULT SetSpatialReferences(ISpatialReference* from, ISpatialReference* to) = 0;  // both or neither
    virtual HRESULT SetVerticalCoordinateSystems(IVerticalCoordinateSystem* from, IVerticalCoordinateSystem* to) = 0;
    virtual HRESULT GetSpatialReferences(ISpatialReference** from, ISpatialReference** to) = 0;
    virtual HRESULT GetVerticalCoordinateSystems(IVerticalCoordinateSystem** from, IVerticalCoordinateSystem** to) = 0;
    virtual HRESULT AddStep(IHVDatumTransformation* step, TransformDirection direction) = 0;
    virtual HRESULT AddComposite(IHVCompositeDatumTransformation* composite, TransformDirection direction) = 0;
    virtual HRESULT Unused11() { return E_NOTIMPL; }
    virtual HRESULT Unused12() { return E_NOTIMPL; }
    virtual HRESULT RemoveStep(int32_t index) = 0;
    virtual HRESULT GetTransformation(int32_t index, IHVDatumTransformation** step) = 0;
    virtual HRESULT GetDirection(int32_t index, TransformDirection* direction) = 0;
    virtual HRESULT GetCount(uint32_t* count) = 0;
    virtual HRESULT ClearSteps() = 0;  // the name goes too
    virtual HRESULT Assign(IHVCompositeDatumTransformation* source) = 0;
    virtual HRESULT CreateTransformation(IHVCompositeDatumTransformation** transformation) = 0;
    virtual HRESULT CreateStepFromCode(int32_t code, IHVDatumTransformation** step) = 0;
    virtual HRESULT CreateStepFromText(const char16_t* text, IHVDatumTransformation** step) = 0;
    virtual HRESULT CreateStepFromTransformation(IGeoTransformation* transformation, IHVDatumTransformation** step) = 0;
};

// Which transformation to take between two systems. One that is set serves its pair of systems both ways, so the
// direction given to Set counts for nothing.
struct IGeoTransformationOperationSet : Interface<IGeoTransformationOperationSet> {
    static constexpr GUID Id = Uuid("0049530E-E3EC-11D3-9F62-00C04F6BDD7F");

    virtual HRESULT Set(TransformDirection direction, IGeoTransformation* transformation) = 0;
    virtual HRESULT Get(ISpatialReference* from, ISpatialReference* to, TransformDirection* direction,
                        IGeoTransformation** transformation) = 0;  // S_OK and null: none for these systems
    virtual HRESULT Contains(TransformDirection direction, IGeoTransformation* transformation,
                             VARIANT_BOOL* contained) = 0;
    virtual HRESULT Remove(TransformDirection direction, IGeoTransformation* transformation) = 0;  // not both ways
    virtual HRESULT RemoveByPair(ISpatialReference* from, ISpatialReference* to) = 0;
    virtual HRESULT Next(TransformDirection* direction, IGeoTransformation** transformation) = 0;  // S_FALSE: the end
    virtual HRESULT Reset() = 0;
    virtual HRESULT RemoveAll() = 0;
    virtual HRESULT Count(int32_t* count) = 0;
};

// The same for chains that carry heights. Reset and RemoveAll serve both lists.
struct IGeoTransformationOperationSet2 : Interface<IGeoTransformationOperationSet2, IGeoTransformationOperationSet> {
    static constexpr GUID Id = Uuid("61F5A2FD-1476-4E99-AF6A-77D7F9919083");

    virtual HRESULT SetHV(TransformDirection direction, IHVCompositeDatumTransformation* transformation) = 0;
    virtual HRESULT GetHV(ISpatialReference* from, ISpatialReference* to, TransformDirection* direction,
                          IHVCompositeDatumTransformation** transformation) = 0;
    virtual HRESULT ContainsHV(TransformDirection direction, IHVCompositeDatumTransformation* transformation,
                               VARIANT_BOOL* contained) = 0;
    virtual HRESULT NextHV(TransformDirection* direction, IHVCompositeDatumTransformation** transformation) = 0;
    virtual HRESULT CountHV(int32_t* count) = 0;
    virtual HRESULT RemoveHV(TransformDirection direction, IHVCompositeDatumTransformation* transformation) = 0;
    virtual HRESULT RemoveHVByPair(ISpatialReference* from, ISpatialReference* to) = 0;
    virtual HRESULT CopyTo(IGeoTransformationOperationSet2* target) = 0;  // added to what the target holds
};

// A transformation with its direction, as an element of XML arrays.
struct ITransformationItem : Interface<ITransformationItem> {
    static constexpr GUID Id = Uuid("AF42CFB2-8FAD-4399-B8C7-C749A47B7A1E");

    virtual HRESULT GetDirection(TransformDirection* direction) = 0;
    virtual HRESULT SetDirection(TransformDirection direction) = 0;
    virtual HRESULT GetTransformation(ISpatialReferenceInfo** transformation) = 0;
    virtual HRESULT SetTransformation(ISpatialReferenceInfo* transformation) = 0;
};

}  // namespace ZEPH
