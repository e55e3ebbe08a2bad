import type { Point } from '@/common/project'
import type { EffectCategory } from './categories'

export type EffectParamValue = number | string | boolean | readonly number[] | readonly Point[] | Point | null

interface ParameterBase<Name extends string> {
  /** Key of the value in an instance's `params` and `keyframes`. */
  name: Name
  displayName: string
  keyframeable: boolean
  description: string
}

export interface SliderParameter<Name extends string = string> extends ParameterBase<Name> {
  type: 'slider' | 'number' | 'angle'
  default: number
  min: number
  max: number
  step: number
  /** "px" marks a distance on the full-size picture by which the effect may reach beyond a layer's edges. */
  unit?: string
  /**
   * A speed, or what flying things get on their way: its earlier values count as well. The effect gets a `Course`
   * instead of a number, and a cut leaves all its keyframes.
   */
  hasPast?: boolean
}

export interface SelectParameter<Name extends string = string> extends ParameterBase<Name> {
  type: 'select' | 'dropdown'
  default: string
  options: { value: string; label: string }[]
}

export interface ToggleParameter<Name extends string = string> extends ParameterBase<Name> {
  type: 'toggle' | 'checkbox'
  default: boolean
}

export interface TextParameter<Name extends string = string> extends ParameterBase<Name> {
  type: 'color' | 'clip-reference' | 'file'
  default: string
}

export interface CurveParameter<Name extends string = string> extends ParameterBase<Name> {
  type: 'curve'
  /** Evenly spread values, points of a tone curve, or the three numbers of a colour. */
  default: readonly number[] | readonly Point[]
  /** What three numbers mean: red, green and blue unless it says otherwise. */
  parts?: 'hsl'
}

export interface PointParameter<Name extends string = string> extends ParameterBase<Name> {
  type: 'point'
  default: Point
  /** "px" for distances; otherwise fractions of the picture. */
  unit?: 'px'
}

/** Parameters without a control of their own. */
export interface SilentParameter<Name extends string = string> extends ParameterBase<Name> {
  type: 'button' | 'hidden'
  default: EffectParamValue
}

export type EffectParameter =
  | SliderParameter
  | SelectParameter
  | ToggleParameter
  | TextParameter
  | CurveParameter
  | PointParameter
  | SilentParameter

export interface EffectDefinition<
  Id extends string = string,
  Parameter extends EffectParameter = EffectParameter,
> {
  /** What an `EffectInstance` names as its `effectId`. */
  id: Id
  displayName: string
  category: EffectCategory['id']
  description: string
  /** CSS gradient behind the effect's swatch. */
  thumbnail: string
  tags: string[]
  /** Name of the CPU routine that draws it; empty for effects that only the GPU draws. */
  renderFn: string
  gpuAccelerated: boolean
  /** How many of the clip's pictures before the present one it may read. */
  earlierFrames?: number
  /** Looks at how far away each pixel is, where the clip is not flat. */
  readsDepth?: boolean
  isOverlay?: boolean
  /** Reaches beyond the edges of what is seen: a shadow, an outline, a halo. */
  isAround?: boolean
  /** Carries controls only and draws nothing. */
  isVirtual?: boolean
  parameters: Parameter[]
}

/** Values for one effect; a user's saved effect stack is the project's `EffectPreset`. */
export interface EffectParamPreset {
  id: string
  name: string
  effectId: string
  params: Record<string, EffectParamValue>
  isBuiltIn?: boolean
}
