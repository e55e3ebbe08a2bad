import type { GestureDefinition } from './drag'
import type { DragMode } from './press'
import { rateStretchEnd, rateStretchStart, rollLeft, rollRight, slide, slip } from './sourceGestures'
import { rippleTrimEnd, rippleTrimStart, trimEnd, trimStart } from './trimGestures'

/** Every drag of a clip but the move, which needs to know the panel's rows. */
export const GESTURES: Record<Exclude<DragMode, 'move'>, GestureDefinition> = {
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
}
