// What an operation of the topology engine is asked about.

#pragma once

#include "topology/curves/Operand.h"

namespace ZEPH::operators {

using TopologyOperand = topology::Operand;

}  // namespace ZEPH::operators
