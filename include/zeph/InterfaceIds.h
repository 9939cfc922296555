// The identifiers of interfaces that no header declares yet. Whoever declares one moves its identifier there.

#pragma once

#include "zeph/Guid.h"

namespace ZEPH {

// The geometry environment
inline constexpr GUID IID_IConstructDomainExtent = Uuid("3F419D43-5486-11D2-AAEB-00C04FA33C20");

// Projecting lines whose shape is to be kept

// Multipatches and their parts
inline constexpr GUID IID_IMultiPatch = Uuid("F3C041C8-AE4D-11D2-9C93-00C04FB17838");
inline constexpr GUID IID_IMultiPatch2 = Uuid("292B91DF-0E21-4489-9F14-CE2C96E9A777");
inline constexpr GUID IID_IMultiPatchImpl = Uuid("1700FBB1-F159-44D7-9C2D-E71870B33A2D");
inline constexpr GUID IID_IGeneralMultiPatchInfo = Uuid("69656158-701D-408C-8B6A-A0B4C012C843");
inline constexpr GUID IID_IConstructMultiPatch = Uuid("51CDE393-03B4-11D4-9F56-00C04F6BDF0D");
inline constexpr GUID IID_ITextureAware = Uuid("E433A193-CEB0-11D3-9F50-00C04F6BDF0D");
inline constexpr GUID IID_INormalAware = Uuid("E433A194-CEB0-11D3-9F50-00C04F6BDF0D");
inline constexpr GUID IID_ITriangleStrip = Uuid("A532932F-26A6-11D4-9F5E-00C04F6BDF0D");
inline constexpr GUID IID_ITriangleFan = Uuid("A5329330-26A6-11D4-9F5E-00C04F6BDF0D");
inline constexpr GUID IID_ITriangles = Uuid("5100F09F-CF23-11D5-9FA1-00C04F6BDF0D");
inline constexpr GUID IID_ILinePolygonHelper = Uuid("C7AC18FB-782E-47F1-A9BC-CF7953DDA963");
inline constexpr GUID IID_ITexturePersistenceProperties = Uuid("E46BC8FF-56CA-4F70-A4A4-70F7BE5F5B2B");

// The geometry service
inline constexpr GUID IID_IGeometryServer = Uuid("CB6DB57F-CA37-485D-B0A5-0931FA62AB84");
inline constexpr GUID IID_IGeometryServer2 = Uuid("F3B51E61-2B28-4033-9615-D93A76171A85");
inline constexpr GUID IID_IGeometryServer3 = Uuid("710B159C-A771-4BC7-BDD7-8779CCFE3821");
inline constexpr GUID IID_IObjectConstruct = Uuid("30FA4757-A2F3-4D11-B944-059AAD5C3991");
inline constexpr GUID IID_IObjectActivate = Uuid("E3B78022-143E-4E61-9099-ED319EC061E7");
inline constexpr GUID IID_IRequestHandler = Uuid("46A0E2EA-3B64-4A46-BD78-88A1660F35BB");
inline constexpr GUID IID_IRequestHandler2 = Uuid("8319E7D0-8AD1-48ED-AA99-03F9D0C93BA8");
inline constexpr GUID IID_IRESTRequestHandler = Uuid("9D66A418-D54A-48ED-88BD-043A25FA9C83");

}  // namespace ZEPH
