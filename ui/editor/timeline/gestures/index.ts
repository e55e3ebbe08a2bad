import type { GestureDefinition } from './drag'
import { rateStretchEnd, rateStretchStart, rollLeft, rollRight, slide, slip } from './sourceGestures'
import { rippleTrimEnd, rippleTrimStart, trimEnd, trimStart } from './trimGestures'

/** Every drag of a clip but the move, which needs to know the panel's rows. */
export const GESTURES = {
  trimStart,
  trimEnd,
  slip,
  slide,
  rateStretch_start: rateStretchStart,
  rateStretch_end: rateStretchEnd,
  rollLeft,
  rollRight,
  rippleTrimStart,
  rippleTrimEnd,
} satisfies Record<string, GestureDefinition>
