import type { GLRenderer } from './renderer'

type ColorSpace = 'srgb' | 'rec709' | 'rec2020' | 'dci-p3' | 'acescg' | 'linear'
type ToneMap = 'none' | 'aces-filmic' | 'reinhard'

type Gamut = 'narrow' | 'wide' | 'aces'

const GAMUTS: Partial<Record<ColorSpace, Gamut>> = {
  srgb: 'narrow',
  rec709: 'narrow',
  rec2020: 'wide',
  'dci-p3': 'wide',
  acescg: 'aces',
}

/** Rows of red, green and blue, for linear light. */
export const MATRICES: Record<string, number[]> = {
  'wide>narrow': [1.6605, -0.5877, -0.0728, -0.1246, 1.133, -0.0084, -0.0182, -0.1006, 1.1187],
  'narrow>wide': [0.6274, 0.3293, 0.0433, 0.0691, 0.9195, 0.0114, 0.0164, 0.088, 0.8956],
  'aces>narrow': [1.7051, -0.6218, -0.0833, -0.1302, 1.1408, -0.0106, -0.024, -0.1286, 1.1526],
  'narrow>aces': [0.6131, 0.3395, 0.0474, 0.0701, 0.9164, 0.0135, 0.0206, 0.1096, 0.8698],
}

export const TONE_MAPS: Partial<Record<ToneMap, string>> = {
  'aces-filmic': 'c = clamp(c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14), 0.0, 1.0);',
  reinhard: 'c = c / (c + 1.0);',
}

const isLinear = (space: ColorSpace) => space === 'linear' || space === 'acescg'

function buildColorSpaceShader(from: ColorSpace, to: ColorSpace, toneMap: ToneMap): string {
  const matrix = MATRICES[`${GAMUTS[from]}>${GAMUTS[to]}`]
  const steps = [
    isLinear(from)
      ? ''
      : 'c = mix(c / 12.92, pow((c + 0.055) / 1.055, vec3(2.4)), greaterThanEqual(c, vec3(0.04045)));',
    matrix ? `c = c * mat3(${matrix.map((value) => value.toFixed(4)).join(', ')});` : '',
    TONE_MAPS[toneMap] ?? '',
    isLinear(to)
      ? ''
      : `c = max(c, 0.0);
  c = mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, greaterThanEqual(c, vec3(0.0031308)));`,
  ]
  return `#version 300 es
precision highp float;
in vec2 v_texCoord;
out vec4 fragColor;
uniform sampler2D u_texture;
void main() {
  vec4 pixel = texture(u_texture, v_texCoord);
  vec3 c = pixel.rgb;
  ${steps.filter(Boolean).join('\n  ')}
  fragColor = vec4(c, pixel.a);
}`
}

/** Converts the renderer's last result; a conversion that changes nothing costs nothing. */
export function applyColorSpaceConversion(
  renderer: GLRenderer,
  from: ColorSpace,
  to: ColorSpace,
  toneMap: ToneMap = 'none',
) {
  if (from === to && toneMap === 'none') return
  const shader = buildColorSpaceShader(from, to, toneMap)
  const program = renderer.getOrCompileProgram(`colorspace_${from}_${to}_${toneMap}`, shader)
  if (program) renderer.keepingRows(() => renderer.renderPass(program))
}
