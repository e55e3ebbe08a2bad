import type { CpuEffects } from '../../types'
import { applyDeflicker } from './deflicker'
import { applyLensFlare } from './flare'
import { applyCCLightBurst, applyCCLightRays, applyFilmBurn, applyGlow, applyLightLeak } from './glows'

export const lightEffects = {
  applyGlow,
  applyCCLightRays,
  applyCCLightBurst,
  applyLightLeak,
  applyFilmBurn,
  applyLensFlare,
  applyDeflicker,
} satisfies CpuEffects
