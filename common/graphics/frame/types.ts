import type { LayerEffect } from '../effects/instances'
import type { EvaluatedMask, Mat3, ShapeDraw } from '../evaluate'
import type { GraphicLayer, TrackMatte } from '../model/types'
import type { AppliedStyle } from '../styles/styles'
import type { TextAnimator } from '../text/animators'
import type { TextStyle } from '../text/style'

export interface SolidSource {
  kind: 'solid'
  color: string
  size: readonly [number, number]
  /** Address of a picture that fills it. */
  image?: string
  radius?: number
}

export interface ShapeSource {
  kind: 'shape'
  readonly draws: readonly ShapeDraw[]
  /** The same for everything that looks the same. */
  key: string
}

export interface TextLayerSource {
  kind: 'text'
  doc: TextStyle
  animators?: readonly TextAnimator[]
}

interface PrecompSource {
  kind: 'precomp'
  frame: CompFrame
}

export type FrameSource =
  SolidSource | ShapeSource | TextLayerSource | PrecompSource | { kind: 'adjustment' } | { kind: 'null' }

/** One layer at one moment, with everything that is needed to draw it. */
export interface FrameLayer extends Pick<GraphicLayer, 'id' | 'name' | 'kind' | 'blendMode'> {
  /** From the layer's space to the pixels of the frame. */
  world: Mat3
  /** 0 to 1. */
  opacity: number
  matte: TrackMatte | null
  /** Hides or shows another layer and is not drawn for itself. */
  isMatteSource: boolean
  masks: readonly EvaluatedMask[]
  effects: readonly Omit<LayerEffect, 'enabled'>[]
  styles: readonly AppliedStyle[]
  source: FrameSource
  motionBlur?: true
  /** Passes by between two frames and is in none of them. */
  motionOnly?: true
  /** The precomposition that gave its layers to this frame. */
  collapsedFrom?: { id: string; world: Mat3; width: number; height: number }
  /** Of an adjustment layer that came out of a precomposition: where that one lies. */
  compSize?: readonly [number, number]
  compPlace?: Mat3
}

/** A composition at one moment. Nothing that draws it looks at the document again. */
export interface CompFrame {
  width: number
  height: number
  background: string
  /** The lowest first. */
  layers: readonly FrameLayer[]
  /** Output pixels for one pixel of the composition. */
  outputScale?: number
  motionTimes?: readonly number[]
  /** The same composition at each of these times. */
  motionSamples?: readonly CompFrame[]
}
