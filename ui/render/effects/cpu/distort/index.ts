/*
 * Gathers the distortions of this folder into one table under their function names and wraps each
 * in onPremultiplied, so callers get the wrapped form.
 */
import { mapValues } from '@/common/basics'
import { onPremultiplied } from '../../alpha'
import type { CpuEffect, CpuEffects } from '../../types'
import * as bends from './bends'
import * as corners from './corners'
import * as liquify from './liquify'
import * as maps from './maps'
import * as pieces from './pieces'
import { applyPuppetWarp } from './puppet'
import { applyReshape } from './reshape'
import * as round from './round'
import * as spheres from './spheres'
import { applyWarpStabilizer } from './stabilizer'

/**
 * Checked with satisfies rather than annotated, so that the exact names survive as keys for those
 * who look effects up.
 */
const effects = {
  ...bends,
  ...corners,
  ...liquify,
  ...maps,
  ...pieces,
  ...round,
  ...spheres,
  applyPuppetWarp,
  applyReshape,
  applyWarpStabilizer,
} satisfies CpuEffects

export const distortEffects = mapValues<keyof typeof effects, CpuEffect, CpuEffect>(effects, onPremultiplied)
