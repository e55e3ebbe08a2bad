import type { EffectParams } from '@/common/effects'

/** Bare pixels with rows from the top. */
export type TexturePixels = { width: number; height: number; data: Uint8ClampedArray<ArrayBuffer> }
/** A picture for a shader. */
export type TextureSource = TexImageSource | TexturePixels

/** Feeds a parameter to a shader; entries that the shader doesn't declare are skipped. */
export interface GlEffectUniform {
  name: string
  /** Key of the value in an instance's `params` and `keyframes`. */
  paramName: string
  type: 'float' | 'int' | 'vec2' | 'vec3' | 'float[]'
  default: number | readonly number[]
}

/** What the drawn moment offers beside the picture. */
export interface GlEffectInputs {
  /** Pixels of the drawn picture for each of its full size; 1 if not given. */
  scale?: number
  /** In shares of the picture; all of it if not given. */
  inFrame?: { x: number; y: number; width: number; height: number }
  /** Only for what is no file. */
  ownFrame?: GlEffectInputs['inFrame']
  /** The clip's picture before all its effects. */
  original?: TextureSource
  /** The clip's masks, as opaque as they let an effect through. */
  coverageOf?(maskIds: readonly string[]): TextureSource | null
}

/**
 * A picture beside the clip's own. The shader reads it from the sampler `name`, which is transparent black when
 * there is none; for `u_map`, the integer `u_hasMap` says whether there is one.
 */
interface GlEffectTexture {
  name: string
  make(params: EffectParams, inputs: GlEffectInputs): TextureSource | null | undefined
}

export interface GlEffectDefinition {
  /** An id of the effect catalogue. */
  id: string
  /** GLSL ES 3.00. In a clip's stack `v_texCoord` is (0, 0) at the picture's top left. */
  fragmentShader: string
  uniforms: readonly GlEffectUniform[]
  /**
   * With `passCount`: so many passes, each over the result of the one before, numbered in `u_direction`. The sampler
   * `u_before` still has what the first one read.
   */
  multiPass?: boolean
  passCount?: number
  textures?: readonly GlEffectTexture[]
  /** A pixel's new colour depends on its old one alone, and alpha stays. */
  isColourRule?: boolean
}
