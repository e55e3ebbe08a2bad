/*
 * Puts an animation preset on layers, from a given tick on.
 */
import { readPreset } from '../presets/read'
import type { UserGraphicPreset } from '../presets/types'
import { applyPreset } from './applyPreset'
import { layersCommand } from './define'

/** `at` in ticks. */
const apply = layersCommand<{ preset: UserGraphicPreset; at: number }>({
  id: 'preset.apply',
  label: 'Animationsvorgabe anwenden',
  // The preset arrives raw and is read here and again in `change`, whose `!` relies on this check.
  needs: ({ preset, at }) => readPreset(preset) !== null && Number.isInteger(at) && (at as number) >= 0,
  change: (layer, { preset, at }) => applyPreset(layer, readPreset(preset)!, at),
})

export const presetCommands = [apply]
