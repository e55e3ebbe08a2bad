import type { CpuEffects } from '../../types'
import { applyBrightnessContrast } from './tone'

export const colorEffects: CpuEffects = { applyBrightnessContrast }
