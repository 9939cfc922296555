// The object base, the factories and error information, as any one class shows them.

#include "runtime/Object.h"

#include <gtest/gtest.h>

#include "platform/com/Holders.h"
#include "runtime/LiveObjects.h"
#include "zeph/ClassIds.h"
#include "zeph/Containers.h"
#include "zeph/Library.h"
#include "zeph/Vectors.h"

namespace ZEPH {

static ComPtr<IClassFactory> FactoryOf(const GUID& classId) {
    void* factory = nullptr;
    DllGetClassObject(classId, IClassFactory::Id, &factory);
    return ComPtr<IClassFactory>::Adopt(static_cast<IClassFactory*>(factory));
}

TEST(Factories, RefuseWhatCannotBeMade) {
    const auto outer = CreateObject<IUnknown>(CLSID_ObjectSet);
    const struct {
        const char* name;
        GUID classId;
        IUnknown* outer;
        GUID id;
        HRESULT result;
    } cases[] = {
        {"no such class", NameUuid("Nothing"), outer.Get(), IUnknown::Id, REGDB_E_CLASSNOTREG},
        {"no such interface", CLSID_Vector3D, nullptr, IObjectSet::Id, E_NOINTERFACE},
        {"an outer object needs the identity", CLSID_Vector3D, outer.Get(), IVector3D::Id, CLASS_E_NOAGGREGATION},
        {"a thread's own object", CLSID_SpatialReferenceEnvironment, outer.Get(), IUnknown::Id, CLASS_E_NOAGGREGATION},
        {"a step with heights", CLSID_HVDatumTransformation, outer.Get(), IUnknown::Id, CLASS_E_NOAGGREGATION},
        {"an object of the platform", CLSID_ObjectSet, outer.Get(), IUnknown::Id, CLASS_E_NOAGGREGATION},
    };
    const int32_t before = liveObjects;
    for (const auto& c : cases) {
        void* object = outer.Get();
        EXPECT_EQ(CoCreateInstance(c.classId, c.outer, c.id, &object), c.result) << c.name;
        EXPECT_EQ(object, nullptr) << c.name;
    }
    EXPECT_EQ(liveObjects, before);
    void* factory = nullptr;
    EXPECT_EQ(DllGetClassObject(CLSID_ObjectSet, IClassFactory::Id, &factory), CLASS_E_CLASSNOTAVAILABLE);
}

TEST(Factories, AreOnePerClassAndCanHoldTheLibrary) {
    const auto factory = FactoryOf(CLSID_Vector3D);
    EXPECT_EQ(factory, FactoryOf(CLSID_Vector3D));
    EXPECT_FALSE(Query<ISingleton>(factory));
    EXPECT_TRUE(Query<ISingleton>(FactoryOf(CLSID_SpatialReferenceEnvironment)));

    const int32_t before = liveObjects;
    factory->LockServer(true);
    EXPECT_EQ(DllCanUnloadNow(), S_FALSE);
    factory->LockServer(false);
    EXPECT_LE(liveObjects, before);
}

TEST(Objects, LiveAsLongAsWhatTheyHaveHandedOut) {
    const int32_t before = liveObjects;
    auto support = Query<ISupportErrorInfo>(CreateObject<IVector3D>(CLSID_Vector3D));
    ASSERT_TRUE(support);
    EXPECT_EQ(support->InterfaceSupportsErrorInfo(IObjectSet::Id), S_OK);
    EXPECT_NE(Query<ISupportErrorInfo>(support), support);
    TextHolder progId;
    EXPECT_EQ(Query<IClassID>(support)->GetProgID(progId.Receive()), S_OK);
    EXPECT_EQ(progId.View(), u"zephGeometry.Vector3D.1");
    support = nullptr;
    EXPECT_EQ(liveObjects, before);

    EXPECT_FALSE(Query<ISupportErrorInfo>(CreateObject<IUnknown>(CLSID_PointArray)));  // it has nothing to say
}

TEST(ErrorReporter, SaysWhoFailedAndWhy) {
    EXPECT_EQ(PostOperatorError(IVector::Id, kPropertyUndefined), GEOMETRY_S_UNDEFINED);
    // Failures without a text leave that as it is.
    for (const uint16_t text : {0, 199, 294, 538}) EXPECT_EQ(PostOperatorError({}, GeneralFailure(text)), E_FAIL);

    ComPtr<IErrorInfo> error;
    ASSERT_EQ(GetErrorInfo(0, error.Receive()), S_OK);
    GUID id;
    TextHolder source, help, description;
    error->GetGUID(&id);
    error->GetSource(source.Receive());
    error->GetHelpFile(help.Receive());
    error->GetDescription(description.Receive());
    EXPECT_EQ(id, IVector::Id);
    EXPECT_EQ(source.View(), u"zephGeometry.GeometryEnvironment");
    EXPECT_EQ(help.View(), u"geometry.hlp");
    EXPECT_EQ(description.View(), u"The geometry is legal but certain of its properties cannot be computed.");
}

}  // namespace ZEPH
