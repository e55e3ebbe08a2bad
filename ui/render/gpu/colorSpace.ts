/*
 * Writes a fragment shader for a pair of colour spaces and a tone map, and runs it over the
 * renderer's last result. Colours are made linear, moved between gamuts, tone mapped and encoded
 * again, with steps that aren't needed left out.
 */
import { FRAGMENT_HEAD } from './programs'
import type { GLRenderer } from './renderer'
import { MATRICES, TONE_MAPS } from './shaders/gamuts'

type ColorSpace = 'srgb' | 'rec709' | 'rec2020' | 'dci-p3' | 'acescg' | 'linear'
type ToneMap = 'none' | 'aces-filmic' | 'reinhard'

const GAMUTS: Partial<Record<ColorSpace, 'narrow' | 'wide' | 'aces'>> = {
  srgb: 'narrow',
  rec709: 'narrow',
  rec2020: 'wide',
  'dci-p3': 'wide',
  acescg: 'aces',
}

const isLinear = (space: ColorSpace) => space === 'linear' || space === 'acescg'

function buildColorSpaceShader(from: ColorSpace, to: ColorSpace, toneMap: ToneMap): string {
  const matrix = MATRICES[`${GAMUTS[from]}>${GAMUTS[to]}`]
  // The order matters: the matrix and the tone map work on linear values, so decoding comes first
  // and encoding last. An encoded 0.5 becomes about 0.214. Negative values are cut off before
  // encoding, since pow is undefined for them in GLSL.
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
  return `${FRAGMENT_HEAD}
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
  // The key names all three choices that shape the shader, so no two conversions share a program.
  const program = renderer.getOrCompileProgram(`colorspace_${from}_${to}_${toneMap}`, shader)
  if (program) renderer.keepingRows(() => renderer.renderPass(program))
}
