export type EasingName = 'linear' | 'ease-in' | 'ease-out' | 'ease-in-out' | 'hold' | 'bezier'

/** Of a keyframe, fractions of a segment: x of its duration, y of its change of value (may overshoot 0..1). */
export interface BezierHandles {
  outX?: number
  outY?: number
  inX?: number
  inY?: number
}

export interface Point {
  x: number
  y: number
}

export interface Rgba {
  r: number
  g: number
  b: number
  a?: number
}

export type KeyframeValue = number | string | boolean | Point | Rgba | null

/** `time` counts in seconds from the start of the clip; `easing` shapes the way to the next keyframe. */
export interface Keyframe<Value = KeyframeValue> {
  id?: string
  time: number
  value: Value
  easing?: EasingName
  bezierHandles?: BezierHandles
  /** How much of its value is a random wiggle. */
  wiggle?: number
  /** Written by older producers as [x1, y1, x2, y2]; read through the keyframe reader. */
  bezierPoints?: [number, number, number, number]
}

/** Property name → keyframes in time order. */
export type KeyframeMap = Record<string, Keyframe[]>
