// Bags in streams, XML and buffers. Members write themselves; the bag adds how many there are.

#include "geometry/bag/GeometryBag.h"
#include "geometry/formats/AnyGeometry.h"
#include "geometry/formats/ShapeBytes.h"
#include "geometry/formats/XmlLayer.h"
#include "platform/com/DepthLimit.h"
#include "platform/foundation/Persistence.h"
#include "runtime/Creation.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

static constexpr Failure kMemberNotPersistent = GeneralFailure(462);
static constexpr int16_t kStreamVersion = 1;

// IPersistStream

HRESULT GeometryBag::Save(IStream* stream, int32_t clearDirty) {
    return SaveWhole(stream, [&] {
        const int16_t version = SaveVersion(*stream, {-1, kStreamVersion});
        if (version < 0) return E_FAIL;  // a document that old holds no bags
        // All members are asked before the first byte is written, so that one which cannot be
        // saved does not leave half a bag in the stream.
        for (const ComPtr<IGeometry>& member : members_) {
            if (!Query<IPersistStream>(member)) return Report<IPersistStream>(kMemberNotPersistent);
        }
        // Load reads in exactly this order: version, number of members, the slot for an extent,
        // members, reference, and the byte for indexing. A change here needs the same change
        // there.
        Write(*stream, version);
        Write(*stream, static_cast<int32_t>(members_.size()));
        SaveObject(*stream, nullptr);  // readers may find an extent here, and need none
        for (const ComPtr<IGeometry>& member : members_) SaveObject(*stream, InReference(member).Get(), true);
        SaveObject(*stream, reference_.Get(), clearDirty != 0);
        Write(*stream, static_cast<uint8_t>(allowsIndexing_));
        return S_OK;
    });
}

// Everything is read into locals and handed over by Become at the end, so a stream that breaks off
// leaves the bag as it was.
HRESULT GeometryBag::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        if (Read<int16_t>(*stream) > kStreamVersion) return Report<IPersistStream>(kStreamTooNew);
        const auto count = Read<int32_t>(*stream);
        // Reads past the slot of the extent. The object is not used, but without this call the
        // first member would be looked for in the wrong place.
        LoadObject(*stream);
        Members members;
        // No room is reserved, as the count comes from the stream: a wrong one fails at the first
        // member that is missing, not with a huge allocation.
        for (int32_t i = 0; i < count; ++i) {
            members.push_back(LoadObject<IGeometry>(*stream));
            if (!members.back()) return E_FAIL;
        }
        auto reference = LoadObject<ISpatialReference>(*stream);
        const bool allowsIndexing = Read<uint8_t>(*stream) != 0;
        Become(std::move(members), std::move(reference), allowsIndexing);
        return S_OK;
    });
}

// IXMLSerialize

static bool HasXmlForm(IGeometry& member) {
    const GeometryTypeCode type = GeometryTypeOf(member);
    // Relies on the order of the codes: whatever is numbered between Point and Envelope passes, so
    // a kind added there would pass too.
    return (type >= GeometryTypeCode::Point && type <= GeometryTypeCode::Envelope) ||
           type == GeometryTypeCode::MultiPatch;
}

HRESULT GeometryBag::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        // Asked for all members before anything is put into the data, so a refused bag leaves no
        // half element.
        for (const ComPtr<IGeometry>& member : members_) {
            if (!HasXmlForm(*member)) return Report<IXMLSerialize>(InvalidArgument(kWrongGeometryKind.text));
        }
        // The option can already be set by whoever writes an object around this bag and gives the
        // reference there. The bag then leaves it out as well.
        const bool hasReference = reference_ && !IsSet(*data, kXmlNoSpatialReferenceOption);
        Check(data->PutTypeNamespace(kXmlNamespace));
        Check(data->PutTypeName(u"GeometryBagN"));
        // The members need not repeat the reference. Without one of the bag, they bring their own.
        if (hasReference) Check(data->PutProperty(kXmlNoSpatialReferenceOption, VARIANT_TRUE));
        // The members go into one array object, which becomes a single element. Deserialize looks
        // for it under the same name.
        const auto array = NewObject<IGeometryArray>(CLSID_GeometryArray);
        if (!array) return E_FAIL;
        for (const ComPtr<IGeometry>& member : members_) Check(array->Add(InReference(member).Get()));
        Check(data->AddObject(u"ArrayOfGeometry", array.Get()));
        return hasReference ? data->AddObject(kXmlSpatialReference, reference_.Get()) : S_OK;
    });
}

// Both elements may be absent. Without the array the bag ends up with no members, and without the
// reference it keeps the one it has. The bag changes only in Become, after all has been read.
HRESULT GeometryBag::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        Members members;
        if (const auto found = FindNested(*data, u"ArrayOfGeometry", u"ArrayOfGeometry")) {
            const auto array = RequiredInterface<IGeometryArray>(*found);
            int32_t count = 0;
            Check(array->Count(&count));
            for (int32_t i = 0; i < count; ++i) {
                ComPtr<IGeometry> member;
                Check(array->Element(i, member.Receive()));
                if (!member) return E_INVALIDARG;
                members.push_back(std::move(member));
            }
        }
        const auto reference = FindNested(*data, kXmlSpatialReference, kXmlSpatialReference);
        Become(std::move(members), reference ? Query<ISpatialReference>(*reference) : reference_, allowsIndexing_);
        return S_OK;
    });
}

HRESULT GeometryBag::GetMinimumNamespace(BSTR* xmlNamespace) { return GiveText(xmlNamespace, kXmlNamespace); }

// IWkb

static constexpr uint32_t kWkbCollection = 7, kWkbHeaderBytes = kWkbHeadBytes + sizeof(uint32_t);

HRESULT GeometryBag::QueryWkbSize(uint32_t* size) {
    if (!size) return E_POINTER;
    return AtBoundary([&] {
        // Summed in 64 bits, as the members together may need more than the 32 bits of the result
        // can tell. That is then a failure, not a size that has wrapped around. Two flat points
        // take 9 + 21 + 21 = 51 bytes.
        uint64_t total = kWkbHeaderBytes;
        for (const ComPtr<IGeometry>& member : members_) {
            uint32_t one = 0;
            Check(RequiredInterface<IWkb>(InReference(member))->QueryWkbSize(&one));
            total += one;
        }
        return total > UINT32_MAX ? E_FAIL : Give(size, static_cast<uint32_t>(total));
    });
}

// On entry the size is the room in the buffer, on return the number of bytes written. Too little
// room is refused before the first byte is written.
HRESULT GeometryBag::WriteWkb(uint32_t* size, uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    return AtBoundary([&] {
        uint32_t needed = 0;
        Check(QueryWkbSize(&needed));
        if (*size < needed) return E_INVALIDARG;
        ByteWriter writer(buffer);
        PutWkbHead(writer, WkbType{kWkbCollection});
        writer.Put(static_cast<uint32_t>(members_.size()));
        uint32_t written = kWkbHeaderBytes;
        for (const ComPtr<IGeometry>& member : members_) {
            // Each member is offered all the room that is left and replaces it by what it has
            // used, which is where the next one starts.
            uint32_t one = *size - written;
            Check(RequiredInterface<IWkb>(InReference(member))->WriteWkb(&one, buffer + written));
            written += one;
        }
        return Give(size, written);
    });
}

// The caller does not say how long the buffer is. So only the header is taken for granted, and
// each member tells by the bytes it used where the next begins. The bag keeps its former members
// if one of them cannot be read.
HRESULT GeometryBag::ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) {
    if (!bytesRead || !buffer) return E_POINTER;
    return AtBoundary([&] {
        ByteReader head({buffer, kWkbHeaderBytes});
        const auto type = static_cast<uint32_t>(TakeWkbHead(head));
        // In well-known binary, 4 to 6 are the lists of points, lines and polygons, and 7 is the
        // mixed collection. A plain point, line or polygon has no count at this place and is
        // refused.
        if (type < 4 || type > kWkbCollection) return E_INVALIDARG;  // lists of several geometries lie in bytes alike
        const auto count = head.Take<uint32_t>();
        uint32_t read = kWkbHeaderBytes;
        Members members;
        for (uint32_t i = 0; i < count; ++i) {
            uint32_t one = 0;
            ComPtr<IGeometry> member;
            Check(GiveGeometryFromWkb(buffer + read, &one, member.Receive()));
            read += one;
            members.push_back(std::move(member));
        }
        // These bytes name no spatial reference, so the bag keeps its own.
        Become(std::move(members), reference_, allowsIndexing_);
        return Give(bytesRead, read);
    });
}

// IGeometryBagImpl: the number of the kind, the attributes of all members, how many they are; then for each the length of
// its shape buffer and the buffer

static constexpr uint32_t kBagShape = 17;
// Three numbers of 4 bytes each: kind, attributes and count.
static constexpr int64_t kBagHeaderBytes = 12;

// The member itself, or a copy where it is not aware of just these.
static ComPtr<IGeometry> AwareOf(uint32_t attributes, IGeometry& member) {
    // Starts as the wanted value, so a member that has no awareness to ask for counts as fitting
    // and is passed on as it is.
    uint32_t own = attributes;
    if (const auto aware = Query<IAttributeAwareness>(&member)) Check(aware->GetAttributeAwareness(&own));
    if (own == attributes) return ComPtr(&member);
    // Changed in a copy, because an export must not alter the members of the bag.
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&member)->Clone(copy.Receive()));
    Check(RequiredInterface<IAttributeAwareness>(copy)->PutAttributeAwareness(attributes));
    return RequiredInterface<IGeometry>(copy);
}

// Without a buffer this only measures: it gives the size needed and succeeds. With one, each
// member that fits is written and the rest are merely counted. If the whole does not fit, the call
// fails and the written size stays 0.
HRESULT GeometryBag::ExportBagShape(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) {
    if (!written) return E_POINTER;
    *written = 0;
    if (length < 0 || (!buffer && length > 0)) return E_INVALIDARG;
    return AtBoundary([&] {
        uint32_t attributes = 0;
        for (const ComPtr<IGeometry>& member : members_) {
            uint32_t own = 0;
            if (const auto aware = Query<IAttributeAwareness>(member)) Check(aware->GetAttributeAwareness(&own));
            // One member with heights and another with measures make all of them be written with
            // both.
            attributes |= own;
        }
        if (length >= kBagHeaderBytes) {
            ByteWriter header(buffer);
            header.Put(kBagShape);
            header.Put(attributes);
            header.Put(static_cast<uint32_t>(members_.size()));
        }
        int64_t total = kBagHeaderBytes;
        for (const ComPtr<IGeometry>& member : members_) {
            // All buffers carry the same attributes, as readers expect.
            const auto exported = AwareOf(attributes, *InReference(member));
            const auto shape = RequiredInterface<IZEPHShape3>(exported);
            int64_t size = 0;
            // The first call has no buffer and only asks for the size, which decides whether the
            // member is written at all.
            Check(shape->WriteShapeEx(exportFlags, 0, nullptr, &size));
            // The member's length comes before its bytes. A first member of 20 bytes has its
            // length at 12 and its bytes from 16 on, and the next one's length stands at 36.
            const int64_t start = total + int64_t{sizeof(uint32_t)};
            if (length >= start + size) {
                Check(shape->WriteShapeEx(exportFlags, length - start, buffer + start, &size));
                // Put after the member, so that it is the size which the writing call has
                // reported.
                ByteWriter(buffer + total).Put(static_cast<uint32_t>(size));
            }
            total = start + size;
        }
        const bool fits = length >= total;
        if (!fits && length >= 4) ByteWriter(buffer).Put(uint32_t{0});  // no reader takes this for a bag
        if (fits || !buffer) *written = total;
        return fits || !buffer ? S_OK : E_INVALIDARG;
    });
}

HRESULT GeometryBag::ImportBagShape(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    if (!bytesRead) return E_POINTER;
    *bytesRead = 0;
    // Comes before the other checks, so a failure from here on leaves the bag empty. Members are
    // inserted only when the whole buffer has been read.
    SetEmpty();
    if (length < 0 || (!buffer && length > 0)) return E_INVALIDARG;
    if (length == 0) return S_OK;
    return AtBoundary([&] {
        ByteReader reader({buffer, static_cast<size_t>(length)});
        const bool isBag = reader.Take<uint32_t>() == kBagShape;
        *bytesRead = static_cast<int64_t>(reader.Position());
        if (!isBag) return E_INVALIDARG;
        // The common attributes are read past, as each member is made from its own buffer.
        reader.Take<uint32_t>();
        const auto count = reader.Take<uint32_t>();
        Members members;
        // The count is not trusted with an allocation, and the loop ends as soon as the buffer
        // does.
        for (uint32_t i = 0; i < count && reader.Good(); ++i) {
            const std::span<const uint8_t> bytes = reader.Skip(reader.Take<uint32_t>());
            ComPtr<IGeometry> member;
            // A length that reaches past the end of the buffer shows here, before the bytes are
            // used.
            if (!reader.Good()) return E_INVALIDARG;
            const HRESULT made = GiveGeometryFromShape(kClass, importFlags, static_cast<int64_t>(bytes.size()),
                                                       bytes.data(), nullptr, member.Receive());
            // Running out of memory says nothing about the buffer and keeps its own code. Every
            // other failure is told as a bad argument.
            if (Failed(made)) return made == E_OUTOFMEMORY ? made : E_INVALIDARG;
            members.push_back(std::move(member));
        }
        *bytesRead = static_cast<int64_t>(reader.Position());
        if (!reader.Good()) return E_INVALIDARG;
        Insert(0, std::move(members));
        return S_OK;
    });
}

// IZEPHShape to IZEPHShape3

// A single member stands for itself. The kind alone can be told without uniting anything.
template <class I, class Call>
HRESULT GeometryBag::OnUnion(UnionContent content, Call&& call) {
    return AtBoundary([&] {
        if (members_.size() == 1) return call(*RequiredInterface<I>(members_.front()));
        // Compares by order, so the enumerators must run from the least content to the most: a
        // full union also serves a call that needs just the kind.
        if (unionContent_ < content) {
            const GeometryDimension dimension = HighestDimension();
            // No kind can be chosen, so there is nothing to make the call on.
            if (dimension == GeometryDimension::Unknown) return E_FAIL;
            auto united = NewGeometry(dimension == GeometryDimension::Points   ? CLSID_Multipoint
                                      : dimension == GeometryDimension::Curves ? CLSID_Polyline
                                                                               : CLSID_Polygon,
                                      reference_.Get());
            if (content == UnionContent::Members) {
                // The bag hands itself over as the list to be united. It is set back to its start
                // first, or members that someone has already stepped over could be left out.
                Reset();
                Check(RequiredInterface<ITopologicalOperator>(united)->ConstructUnion(this));
            }
            // Both are set only after uniting has succeeded, so a failure is not kept as if it
            // were a result.
            union_ = std::move(united);
            unionContent_ = content;
        }
        return call(*RequiredInterface<I>(union_));
    });
}

// An empty geometry of the right kind can answer this, which spares the costly union.
HRESULT GeometryBag::QueryShapeType(uint32_t* type, uint32_t* modifiers) {
    return OnUnion<IZEPHShape>(UnionContent::AnyOfItsKind,
                               [&](IZEPHShape& shape) { return shape.QueryShapeType(type, modifiers); });
}
// Asking for the size does the uniting. A WriteShape that follows on the unchanged bag finds the
// result kept and writes just that.
HRESULT GeometryBag::QueryShapeSize(uint32_t* size) {
    return OnUnion<IZEPHShape>(UnionContent::Members, [&](IZEPHShape& shape) { return shape.QueryShapeSize(size); });
}
HRESULT GeometryBag::QueryShapeSizeForType(uint32_t typeWord, uint32_t* size) {
    return OnUnion<IZEPHShape>(UnionContent::Members,
                               [&](IZEPHShape& shape) { return shape.QueryShapeSizeForType(typeWord, size); });
}
HRESULT GeometryBag::WriteShape(uint32_t* size, uint8_t* buffer) {
    return OnUnion<IZEPHShape>(UnionContent::Members,
                               [&](IZEPHShape& shape) { return shape.WriteShape(size, buffer); });
}
HRESULT GeometryBag::WriteShapeForType(uint32_t typeWord, VARIANT_BOOL replaceNaN, uint32_t* size, uint8_t* buffer) {
    return OnUnion<IZEPHShape>(UnionContent::Members, [&](IZEPHShape& shape) {
        return shape.WriteShapeForType(typeWord, replaceNaN, size, buffer);
    });
}
HRESULT GeometryBag::QueryModifierOffset(uint32_t modifier, int32_t* offset) {
    return OnUnion<IZEPHShape>(UnionContent::Members,
                               [&](IZEPHShape& shape) { return shape.QueryModifierOffset(modifier, offset); });
}
HRESULT GeometryBag::QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) {
    return OnUnion<IZEPHShape2>(UnionContent::Members,
                                [&](IZEPHShape2& shape) { return shape.QueryShapeSizeWithFlags(exportFlags, size); });
}
HRESULT GeometryBag::WriteShapeWithFlags(uint32_t exportFlags, uint32_t* size, uint8_t* buffer) {
    return OnUnion<IZEPHShape2>(UnionContent::Members, [&](IZEPHShape2& shape) {
        return shape.WriteShapeWithFlags(exportFlags, size, buffer);
    });
}
HRESULT GeometryBag::ReadShapeWithFlags(uint32_t importFlags, uint32_t* bytesRead, const uint8_t* buffer) {
    // Reading replaces what the target holds, so an empty geometry of the kind will do. The buffer
    // goes into the united geometry and members_ is not touched, but a single member is read into
    // directly.
    const HRESULT result = OnUnion<IZEPHShape2>(UnionContent::AnyOfItsKind, [&](IZEPHShape2& shape) {
        return shape.ReadShapeWithFlags(importFlags, bytesRead, buffer);
    });
    if (union_) unionContent_ = UnionContent::Members;  // what was read stands for them until the next change
    return result;
}
HRESULT GeometryBag::WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) {
    return OnUnion<IZEPHShape3>(UnionContent::Members, [&](IZEPHShape3& shape) {
        return shape.WriteShapeEx(exportFlags, length, buffer, written);
    });
}
HRESULT GeometryBag::ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    const HRESULT result = OnUnion<IZEPHShape3>(UnionContent::AnyOfItsKind, [&](IZEPHShape3& shape) {
        return shape.ReadShapeEx(importFlags, length, buffer, bytesRead);
    });
    // As in ReadShapeWithFlags: without this, a WriteShapeEx right after would unite the members
    // and overwrite what was read.
    if (union_) unionContent_ = UnionContent::Members;
    return result;
}

}  // namespace ZEPH
