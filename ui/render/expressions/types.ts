/*
 * Describes the data that can be handed to an expression: the clip itself, its composition with
 * layers and markers, sound levels, pixels and times. Each field of the two interfaces is
 * optional, so code that reads them has to cope with any of them being absent.
 */
import type { EffectInstance, KeyframeMap } from '@/common/project'

/** What an expression may read of a clip. */
export interface ExpressionLayer {
  id?: string
  name?: string
  title?: string
  props?: Record<string, unknown>
  keyframes?: KeyframeMap
  effectInstances?: EffectInstance[]
  expressionControls?: { id: string; name: string; value: unknown }[]
  sourceWidth?: number
  sourceHeight?: number
  start?: number
  duration?: number
  index?: number
}

export interface ExpressionContext {
  thisProperty?: string
  thisLayer?: ExpressionLayer
  comp?: {
    layers?: readonly ExpressionLayer[]
    markers?: readonly { time?: number; label?: string; duration?: number }[]
    width?: number
    height?: number
    frameDuration?: number
  }
  fps?: number
  /** A property of the same clip at another of its times. */
  valueAtTime?: (property: string, time: number) => number
  audioLevels?: readonly [number, number]
  /**
   * Null is allowed besides absence, so a check for undefined alone is not enough.
   */
  frequencyData?: Uint8Array | null
  allCompositions?: readonly {
    id: string
    name: string
    width?: number
    height?: number
    duration?: number
    layers?: readonly ExpressionLayer[]
  }[]
  compositedImageData?: ImageData | null
  time?: number
  clipDuration?: number
}

/**
 * The values are unknown, so each has to be narrowed before it is used.
 */
export type ExpressionParams = Record<string, unknown>
