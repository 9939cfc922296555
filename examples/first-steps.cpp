// Makes an object, asks it something, and lets it go.

#include <iostream>

#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/Vectors.h"

int main() {
    using namespace ZEPH;

    const ComPtr<IVector3D> vector = CreateObject<IVector3D>(CLSID_Vector3D);
    vector->PutComponents(3, 4, 0);
    double length;
    vector->GetMagnitude(&length);
    std::cout << "(3, 4, 0) is " << length << " long\n";
}
