/*
 * Applies tone curves through a lookup picture: the curves are worked out once for each of 256
 * codes, and the shader reads the results from `u_tones`. Every key of `TONE_EFFECTS` gets its own
 * shader from the same code.
 */
import { effectParamsAt, getEffectDefinition, TONE_EFFECTS, type ToneEffect } from '@/common/effects'
import type { TexturePixels } from '../types'
import { colourEffect } from './glsl'

/** One texel for each code, with what becomes of it in red, green and blue. */
function curvesPicture(id: ToneEffect, params: Record<string, unknown>): TexturePixels {
  const values = effectParamsAt(getEffectDefinition(id)!, { params }, 0)
  // Clamped bytes round and keep curves that leave 0 to 1 within 0 to 255.
  const data = new Uint8ClampedArray(256 * 4)
  for (const [channel, curve] of TONE_EFFECTS[id](values as never).entries())
    for (let code = 0; code < 256; code++) data[code * 4 + channel] = 255 * curve(code / 255)
  return { width: 256, height: 1, data }
}

/**
 * Aims at texel middles: 0 reads at 0.5 / 256 and 1 at 255.5 / 256.
 */
const TONES = `
uniform sampler2D u_tones;
vec4 tonesAt(float x) { return texture(u_tones, vec2((x * 255.0 + 0.5) / 256.0, 0.5)); }`

/**
 * Curves that change nothing leave both halves of the average equal to `c`.
 */
const toneEffect = (id: ToneEffect) =>
  colourEffect(id, {}, TONES, {
    textures: [{ name: 'u_tones', make: (params) => curvesPicture(id, params) }],
  })`
  // A colour's own brightness keeps it as strong as it is, single channels keep a pale sky from turning grey.
  float tone = (max(c.r, max(c.g, c.b)) + dot(c, vec3(0.2126, 0.7152, 0.0722))) / 2.0;
  vec3 lit = vec3(tonesAt(tone).r, tonesAt(tone).g, tonesAt(tone).b) / max(tone, 0.001);
  c = (c * lit + vec3(tonesAt(c.r).r, tonesAt(c.g).g, tonesAt(c.b).b)) / 2.0;`

export const toneShaders = (Object.keys(TONE_EFFECTS) as ToneEffect[]).map(toneEffect)
