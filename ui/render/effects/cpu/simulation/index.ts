import { onPremultiplied } from '../../alpha'
import type { CpuEffects } from '../../types'
import { applyLightning } from './lightning'
import { applyCCBallAction, applyCCMrMercury, applyCCStarBurst } from './shapes'
import { applyCaustics, applyDrizzle, applyFoam, applyWaveWorld } from './water'
import { applyCCDrizzle, applyCCRainfall, applyCCSnowfall } from './weather'

export const simulationEffects = {
  applyLightning,
  applyCaustics,
  applyFoam,
  applyDrizzle: onPremultiplied(applyDrizzle),
  applyWaveWorld: onPremultiplied(applyWaveWorld),
  applyCCBallAction,
  applyCCSnowfall,
  applyCCStarBurst,
  applyCCRainfall,
  applyCCDrizzle,
  applyCCMrMercury,
} satisfies CpuEffects
