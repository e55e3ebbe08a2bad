import type { CpuEffects } from '../../types'
import { applyCCParticleSystemsII, applyCCParticleWorld, applyParticleWorld } from './emitters'

export const particleEffects = {
  applyParticleWorld,
  applyCCParticleWorld,
  applyCCParticleSystemsII,
} satisfies CpuEffects
