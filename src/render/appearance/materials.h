#pragma once

#include <memory>

#include "render/appearance/colour.h"

namespace vortikal {

/// The surfaces of the scene. The comment gives the letter that names one in commands. Without windows they are neither
/// used nor changed.
enum MaterialIndex : int {
  kTubeMaterial,    // s; L, the left eye of anaglyph pictures
  kBeadMaterial,    // b
  kArrowMaterial,   // a
  kBoxMaterial,     // m
  kAnchorMaterial,  // h
  kFourDMaterial,   // 4
  kBlackMaterial,
  kCylinderMaterial,  // c, k
  kMarkerMaterial,    // C
  kRightEyeMaterial,  // R
  kDnaMaterial,
  kSphereMaterial,  // S
  kBrushMaterial,   // q
  kSpareMaterial,
  kMaterialCount
};
enum class MaterialPart { Diffuse, Ambient, Specular, Emission };
/// How much of a colour is seen where no light falls.
inline constexpr double kAmbientPart = 0.2;

/// Makes a material current for what is drawn next. It may be called while a display list is recorded.
void use_material(MaterialIndex index);
/// The same surface in another colour; no material is changed.
void use_material(MaterialIndex index, const Colour& colour);
/// What is drawn next is lit in this colour, with the highlights of the current material. No material is changed.
void light_with_colour(const Colour& colour, double ambient_part = kAmbientPart);
/// While it is on, the right eye's material stands for that of the tubes, unless they have the colours of their
/// components.
void use_right_eye_material(bool on);
/// The diffuse colour.
Colour material_colour(MaterialIndex index);
/// Sets the diffuse colour, and the ambient one with it.
void set_material_diffuse(MaterialIndex index, const Colour& colour);
/// Sets one colour alone.
void set_material_colour(MaterialIndex index, MaterialPart part, const Colour& colour);
/// All materials as they are now, while others take their place.
class SavedMaterials {
 public:
  SavedMaterials();
  void put_back() const;

 private:
  std::shared_ptr<const struct MaterialTable> table_;
};

void register_materials();

}  // namespace vortikal
