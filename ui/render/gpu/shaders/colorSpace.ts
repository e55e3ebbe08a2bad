/*
 * Converts colours between spaces in linear light: numbers below 3.5 are decoded with the sRGB
 * curve, a matrix changes the gamut, an optional tone curve follows, and targets below 3.5 are
 * encoded again.
 */
import { colourEffect } from './glsl'

/**
 * GLSL fills a `mat3` by columns, so the rows written here become columns; `c * M` therefore gives
 * the right sums, and `M * c` would not.
 */
const GAMUTS = `
/** 0 for Rec. 709 and sRGB, 1 for the wide ones, 2 for ACEScg; what is linear keeps its own. */
int gamutOf(float space) {
  return space < 1.5 ? 0 : space < 3.5 ? 1 : space < 4.5 ? 2 : 3;
}
// Rows of red, green and blue, for linear light.
const mat3 WIDE_TO_NARROW = mat3(1.6605, -0.5877, -0.0728, -0.1246, 1.133, -0.0084, -0.0182, -0.1006, 1.1187);
const mat3 NARROW_TO_WIDE = mat3(0.6274, 0.3293, 0.0433, 0.0691, 0.9195, 0.0114, 0.0164, 0.088, 0.8956);
const mat3 ACES_TO_NARROW = mat3(1.7051, -0.6218, -0.0833, -0.1302, 1.1408, -0.0106, -0.024, -0.1286, 1.1526);
const mat3 NARROW_TO_ACES = mat3(0.6131, 0.3395, 0.0474, 0.0701, 0.9164, 0.0135, 0.0206, 0.1096, 0.8698);`

/**
 * Equal spaces without a tone curve skip everything, which spares the colour both rounding curves.
 * Negative values, which the matrices can produce, are cut before `pow`.
 */
export const colorSpaceShaders = [
  colourEffect('colorSpace', { from: 0, to: 0, toneMap: 0 }, GAMUTS)`
  bool sameSpace = abs(u_from - u_to) < 0.5;
  if (!sameSpace || u_toneMap > 0.5) {
    if (u_from < 3.5)
      c = mix(c / 12.92, pow((c + 0.055) / 1.055, vec3(2.4)), greaterThanEqual(c, vec3(0.04045)));
    int from = gamutOf(u_from);
    int to = gamutOf(u_to);
    if (from == 1 && to == 0) c = c * WIDE_TO_NARROW;
    if (from == 0 && to == 1) c = c * NARROW_TO_WIDE;
    if (from == 2 && to == 0) c = c * ACES_TO_NARROW;
    if (from == 0 && to == 2) c = c * NARROW_TO_ACES;
    if (u_toneMap > 1.5) c = c / (c + 1.0);
    else if (u_toneMap > 0.5) c = clamp(c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14), 0.0, 1.0);
    if (u_to < 3.5) {
      c = max(c, 0.0);
      c = mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, greaterThanEqual(c, vec3(0.0031308)));
    }
  }`,
]
