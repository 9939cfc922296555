// The identifiers of interfaces that no header declares yet. Whoever declares one moves its identifier there.

#pragma once

#include "zeph/Guid.h"

namespace ZEPH {

// The geometry environment
inline constexpr GUID IID_IConstructDomainExtent = Uuid("3F419D43-5486-11D2-AAEB-00C04FA33C20");

// Projecting lines whose shape is to be kept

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
