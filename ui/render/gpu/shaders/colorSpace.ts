import { MATRICES, TONE_MAPS } from './gamuts'
import { colourEffect } from './glsl'

const matrix = (way: string) => `c * mat3(${MATRICES[way]!.map((value) => value.toFixed(4)).join(', ')})`

const GAMUT_OF = `
/** 0 for Rec. 709 and sRGB, 1 for the wide ones, 2 for ACEScg; what is linear keeps its own. */
int gamutOf(float space) {
  return space < 1.5 ? 0 : space < 3.5 ? 1 : space < 4.5 ? 2 : 3;
}`

export const colorSpaceShaders = [
  colourEffect('colorSpace', { from: 0, to: 0, toneMap: 0 }, GAMUT_OF)`
  bool sameSpace = abs(u_from - u_to) < 0.5;
  if (!sameSpace || u_toneMap > 0.5) {
    if (u_from < 3.5)
      c = mix(c / 12.92, pow((c + 0.055) / 1.055, vec3(2.4)), greaterThanEqual(c, vec3(0.04045)));
    int from = gamutOf(u_from);
    int to = gamutOf(u_to);
    if (from == 1 && to == 0) c = ${matrix('wide>narrow')};
    if (from == 0 && to == 1) c = ${matrix('narrow>wide')};
    if (from == 2 && to == 0) c = ${matrix('aces>narrow')};
    if (from == 0 && to == 2) c = ${matrix('narrow>aces')};
    if (u_toneMap > 1.5) { ${TONE_MAPS.reinhard} }
    else if (u_toneMap > 0.5) { ${TONE_MAPS['aces-filmic']} }
    if (u_to < 3.5) {
      c = max(c, 0.0);
      c = mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, greaterThanEqual(c, vec3(0.0031308)));
    }
  }`,
]
