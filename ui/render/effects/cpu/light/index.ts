import type { CpuEffects } from '../../types'
import { applyDeflicker } from './deflicker'
import { applyLensFlare } from './flare'
import { applyCCLightBurst, applyFilmBurn, applyLightLeak } from './glows'
import { applyCCLightRays, applyGlow } from './halo'

export const lightEffects = {
  applyGlow,
  applyCCLightRays,
  applyCCLightBurst,
  applyLightLeak,
  applyFilmBurn,
  applyLensFlare,
  applyDeflicker,
} satisfies CpuEffects
