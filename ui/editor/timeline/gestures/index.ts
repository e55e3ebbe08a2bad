import type { GestureDefinition } from './drag'
import { rateStretchEnd, rateStretchStart, rollLeft, rollRight, slide, slip } from './sourceGestures'
import * as trims from './trimGestures'

/** Every drag of a clip but the move, which needs to know the panel's rows. */
export const GESTURES = {
  ...trims,
  slip,
  slide,
  rateStretch_start: rateStretchStart,
  rateStretch_end: rateStretchEnd,
  rollLeft,
  rollRight,
} satisfies Record<string, GestureDefinition>
