// Which transformation a program wants between which systems. Each one serves its pair of systems both ways, by an
// entry for each.

#pragma once

#include <vector>

#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "projection/datum/TransformationCandidates.h"
#include "spatialref/datum/DatumShift.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

// The direction that leads from the first system to the second.
struct DirectedTransformation {
    TransformDirection direction{};
    ComPtr<IGeoTransformation> transformation;
};

class GeoTransformationOperationSet final
    : public Object<GeoTransformationOperationSet, IGeoTransformationOperationSet2> {
public:
    static constexpr ClassInfo kClass{CLSID_GeoTransformationOperationSet, u"GeoTransformationOperationSet",
                                      u"\"zeph.GeoTransformationOperationSet\"", kSpatialReferenceHelp};

    GeoTransformationOperationSet();
    ~GeoTransformationOperationSet();

    // Without a transformation when nothing was set for the systems.
    DirectedTransformation Find(const DatumEnds& systems) const;
    // The same for any systems on their datums.
    DirectedTransformation FindBetweenDatums(const DatumEnds& systems) const;

    // The same for transformations that carry heights.
    struct HeightChoice {
        TransformDirection direction{};
        ComPtr<IHVCompositeDatumTransformation> transformation;
    };
    HeightChoice Find(const projection::HeightSystem& from, const projection::HeightSystem& to) const;

    HRESULT Set(TransformDirection direction, IGeoTransformation* transformation) override;
    HRESULT Get(ISpatialReference* from, ISpatialReference* to, TransformDirection* direction,
                IGeoTransformation** transformation) override;
    HRESULT Contains(TransformDirection direction, IGeoTransformation* transformation,
                     VARIANT_BOOL* contained) override;
    HRESULT Remove(TransformDirection direction, IGeoTransformation* transformation) override;
    HRESULT RemoveByPair(ISpatialReference* from, ISpatialReference* to) override;
    HRESULT Next(TransformDirection* direction, IGeoTransformation** transformation) override;
    HRESULT Reset() override;
    HRESULT RemoveAll() override;
    HRESULT Count(int32_t* count) override { return Give(count, static_cast<int32_t>(entries_.size())); }

    HRESULT SetHV(TransformDirection direction, IHVCompositeDatumTransformation* transformation) override;
    HRESULT GetHV(ISpatialReference* from, ISpatialReference* to, TransformDirection* direction,
                  IHVCompositeDatumTransformation** transformation) override;
    HRESULT ContainsHV(TransformDirection direction, IHVCompositeDatumTransformation* transformation,
                       VARIANT_BOOL* contained) override;
    HRESULT NextHV(TransformDirection* direction, IHVCompositeDatumTransformation** transformation) override;
    HRESULT CountHV(int32_t* count) override { return Give(count, static_cast<int32_t>(heightEntries_.size())); }
    HRESULT RemoveHV(TransformDirection direction, IHVCompositeDatumTransformation* transformation) override;
    HRESULT RemoveHVByPair(ISpatialReference* from, ISpatialReference* to) override;
    HRESULT CopyTo(IGeoTransformationOperationSet2* target) override;

private:
    struct Entry {
        DirectedTransformation choice;
        DatumEnds setFor;

        // A chain that was emptied since it was set still says that nothing is to be done between its old ends.
        DatumEnds Serves() const;
    };

    static Entry EntryOf(TransformDirection direction, IGeoTransformation& transformation);
    size_t IndexOf(const DatumEnds& systems) const;  // the number of entries when there is none
    void Put(const Entry& entry);
    HRESULT Erase(const DatumEnds& systems);

    struct HeightEntry {
        HeightChoice choice;
        projection::HeightSystem from, to;

        bool Serves(const projection::HeightSystem& start, const projection::HeightSystem& end, bool inAnyUnit) const;
    };
    static HeightEntry EntryOf(TransformDirection direction, IHVCompositeDatumTransformation& transformation);
    size_t IndexOf(const projection::HeightSystem& from, const projection::HeightSystem& to,
                   bool inAnyUnit = false) const;
    void Put(const HeightEntry& entry);
    HRESULT Erase(const projection::HeightSystem& from, const projection::HeightSystem& to);

    std::vector<Entry> entries_;
    std::vector<HeightEntry> heightEntries_;
    size_t next_ = 0, nextWithHeights_ = 0;
};

}  // namespace ZEPH
