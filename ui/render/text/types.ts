import type { CSSProperties } from 'react'

export type UnitBase = 'characters' | 'words' | 'lines'

export interface TextUnit {
  text: string
  /** Place in the split list. */
  index: number
  isSpace: boolean
}

type SelectorShape = 'square' | 'smooth' | 'rampUp' | 'rampDown' | 'triangle' | 'round'

export interface TextRangeSelector {
  basedOn?: UnitBase
  /** Percent along the units. */
  start?: number
  end?: number
  shape?: SelectorShape
  /** Uncovers the text: units behind the range are fully animated, those before it not at all. */
  uncovers?: boolean
  randomOrder?: boolean
  seed?: number
  type?: string
  /** Code whose result is the amount, for the type "expression". */
  expression?: string
  enabled?: boolean
  /** How an additional selector joins the ones before it. */
  mode?: string
  offset?: number
  ease?: { high: number; low: number }
}

/** Values reached where the selector's amount is 1. Percent, pixels and degrees. */
export interface AnimatorProperties {
  opacity?: number
  posX?: number
  posY?: number
  posZ?: number
  scale?: number
  scaleX?: number
  scaleY?: number
  rotation?: number
  rotationX?: number
  rotationY?: number
  rotationZ?: number
  tracking?: number
  blur?: number
  baselineShift?: number
  skew?: number
  fillColor?: string
  strokeColor?: string
  strokeWidth?: number
  lineSpacing?: number
}

export interface OffsetKeyframe {
  /** Share of the clip, 0 to 1. */
  time: number
  /** Percent. */
  value: number
  easing?: string
}

export interface WigglySelector {
  frequency?: number
  spatial?: number
  maxAmount?: number
  minAmount?: number
  [key: string]: unknown
}

export interface TextAnimator {
  id?: string
  name?: string
  enabled?: boolean
  rangeSelector?: TextRangeSelector
  properties?: AnimatorProperties
  offset?: number
  offsetKeyframes?: readonly OffsetKeyframe[]
  additionalSelectors?: readonly TextRangeSelector[]
  wigglySelector?: WigglySelector | null
  /** Seconds that it had run before a cut; it goes on from there. */
  headStart?: number
  /** Seconds of the whole title, in a piece of one that was cut. */
  length?: number

  /** The short form that the inspector writes. */
  rangeStart?: number
  rangeEnd?: number
  rangeShape?: SelectorShape
  rangeType?: 'character' | 'word' | 'line'
  randomOrder?: boolean
  seed?: number
  property?: keyof AnimatorProperties | 'color'
  targetValue?: number | string
  /** With a start value the pieces go from it to the target, one after the other. */
  baseValue?: number | string
  /** Seconds between the starts of two pieces. */
  stagger?: number
  ease?: string
  /** Goes to and fro for ever. */
  loop?: boolean
  /** Times a second. */
  waveFreq?: number
}

export interface UnitTransforms
  extends Omit<AnimatorProperties, 'opacity' | 'posX' | 'posY' | 'posZ' | 'scale' | 'baselineShift'> {
  translateX?: number
  translateY?: number
  translateZ?: number
}

/** One piece of a text as it looks at a time: as style for a page, as numbers for a drawing surface. */
export interface AnimatedTextUnit {
  text: string
  style: CSSProperties
  transforms: UnitTransforms
  /** Set by word styles. */
  outlineColor?: string
  outlineWidth?: number
}
