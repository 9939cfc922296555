// One run of a buffer construction: reads its inputs, and hands out their buffers pass by pass.

#pragma once

#include "operators/buffer/BufferConstruction.h"
#include "operators/topologybridge/TopologyJob.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH {

// The numbers after each "GeomID:" in BufferLogFile.txt, where tools that help with buffers write what they could not do.
// It lies in the folder that QUVTMPDIR names, else in that for temporary files, and is gone afterwards.
std::vector<int32_t> TakeLoggedIds();

// The greatest height of arcs over the lines that stand for them, where the caller sets none.
double ChordHeightFor(double distance);

class BufferRun {
public:
    // The list receives the IDs of inputs that make trouble.
    BufferRun(const BufferOptions& options, IGeometricBufferSourceSink& sourceSink, IIntegerList& troubled);

    // Throws FailedCall for what others refuse, and statuses of the topology engine.
    void Run();

private:
    struct Input {
        uint32_t id;
        ComPtr<IGeometry> geometry;
        GeometryDimension dimension;
        double distance;
    };
    static constexpr auto kOfSeveral = static_cast<uint32_t>(-1);

    void ReadOffsets();
    bool HasBuffer(IGeometry&) const;
    bool Read(Input&);
    void SortByDimension(GeometryDimension first);
    void FindUnits();
    void RunPass(double offset);
    void BufferOne(const Input&, double offset);
    bool IsMerePoint(const Input&, double offset) const;
    PolycurveData BufferOf(std::span<const Input> inputs, double offset);
    topology::BufferStyle StyleFor(double distance) const;
    void HandOut(uint32_t id, PolycurveData buffer, std::span<const Input> sources);

    // What the caller is told.
    void StartDimension(size_t inputs);
    bool MayGoOn();
    void FinishDimension();
    void FinishStep();

    const topology::BufferBatch batch_;
    const BufferOptions& options_;
    IGeometricBufferSourceSink& sourceSink_;
    IIntegerList& troubled_;
    std::vector<Input> inputs_;  // by dimension; those that could not be answered at once
    std::vector<size_t> ends_;   // of the dimensions
    std::vector<double> offsets_;
    ComPtr<ISpatialReference> reference_;  // of the first input, which may have none
    bool hasReference_ = false;
    double unitRatio_ = 1;      // units of the coordinates in one of the distances, or metres where these are geodesic
    double metresPerUnit_ = 1;  // of the map or globe, where distances are geodesic
    double sizeInEarths_ = 1;  // of a larger globe, whose buffers are as coarse for their size: finer ones take minutes
    bool isGeodesic_ = false;
    bool staysApart_ = false;  // two dimensions at a single offset are dissolved one by one: callers count on it
    int32_t position_ = 0, total_ = 0;  // in dimensions of all passes, and their mergers
    int32_t done_ = 0, toDo_ = 0;       // in inputs of the dimension at hand; 0 to do is not known
};

}  // namespace ZEPH
