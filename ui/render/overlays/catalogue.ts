/*
 * Gathers the looks into one ordered list and finds them by id. The layer draws whatever findLook
 * returns for a clip's effect, so a look missing from the list is not drawn. The categories are
 * labels for choosing among the looks.
 */
import { filmGrain, retroFilm } from './looks/film'
import { lightLeak, lightSweep, neonGlow, rainbowFlash } from './looks/light'
import { bokehBlur, cameraShake, edgeGlow, motionBlur, zoom3d } from './looks/motion'
import { particleLooks } from './looks/particles'
import {
  flashShake,
  glitchBurst,
  glitchTransition,
  invertPulse,
  negativeStrobe,
  strobeDark,
  whiteFlash,
} from './looks/pulses'
import { chromaticAberration, vhsGlitch } from './looks/tape'
import type { Look, LookCategory } from './types'

/** In the order in which they are offered. */
export const OVERLAY_EFFECTS: readonly Look[] = [
  rainbowFlash,
  vhsGlitch,
  edgeGlow,
  motionBlur,
  cameraShake,
  chromaticAberration,
  neonGlow,
  lightSweep,
  filmGrain,
  bokehBlur,
  retroFilm,
  zoom3d,
  lightLeak,
  whiteFlash,
  negativeStrobe,
  glitchBurst,
  glitchTransition,
  flashShake,
  invertPulse,
  ...particleLooks,
  strobeDark,
]

/**
 * Built once, when the module loads. If two looks shared an id, the later one would win.
 */
const looks = new Map(OVERLAY_EFFECTS.map((look) => [look.id, look]))
/**
 * Gives undefined for a missing or empty id as well as for an unknown one.
 */
export const findLook = (id: string | undefined) => (id ? looks.get(id) : undefined)

export const OVERLAY_CATEGORIES: readonly { id: LookCategory | 'all'; label: string }[] = [
  { id: 'all', label: 'Alle' },
  { id: 'flash', label: 'Blitz' },
  { id: 'glitch', label: 'Glitch' },
  { id: 'motion', label: 'Dynamisch' },
  { id: 'atmosphere', label: 'Atmosphäre' },
]
