import { LOUDNESS_TARGETS } from '@/common/audio'
import type { LoudnessTarget } from '@/common/project'
import type { AgentTool } from '../../types'
import { clampToRange, isGiven, listed, refuse, withWarnings } from '../input'

const IDS = LOUDNESS_TARGETS.map(({ id }) => id)

export const setLoudnessTarget: AgentTool = {
  name: 'set_loudness_target',
  description: `Project loudness target for export normalisation, which the user switches on when exporting ("Ton auf das Lautheitsziel bringen"); the film itself gets no louder by it: see set_track_audio. Either a preset (${listed(IDS.filter((id) => id !== 'custom'))}) or custom lufs (-40..0) / true_peak (dBTP, -10..0); custom values override the preset's.`,
  input: {
    preset: { type: 'string', enum: IDS },
    lufs: { type: 'number' },
    true_peak: { type: 'number' },
  },
  changes: true,
  run(project, { preset, lufs, true_peak: peak }) {
    if (![preset, lufs, peak].some(isGiven)) refuse('give preset, or lufs and/or true_peak')
    const notes: string[] = []
    const target: Partial<LoudnessTarget> = {}
    if (isGiven(preset)) {
      const { id: presetId, targetLUFS, truePeakLimit } = LOUDNESS_TARGETS.find(({ id }) => id === preset)!
      Object.assign(target, { presetId, ...(presetId !== 'custom' && { targetLUFS, truePeakLimit }) })
    }
    if (isGiven(lufs)) {
      if (lufs > 0) notes.push(`loudness lies below 0 — using -${lufs}`)
      target.targetLUFS = clampToRange(-Math.abs(lufs), 'lufs', { min: -40, max: 0 }, notes)
      target.presetId = 'custom'
    }
    if (isGiven(peak)) {
      target.truePeakLimit = clampToRange(-Math.abs(peak), 'true_peak', { min: -10, max: 0 }, notes)
      target.presetId = 'custom'
    }
    project.apply([{ type: 'SET_LOUDNESS_TARGET', payload: target }])
    const now = { ...project.state().loudnessTarget, ...target }
    return {
      preset: now.presetId ?? null,
      lufs: now.targetLUFS ?? null,
      true_peak: now.truePeakLimit ?? null,
      ...withWarnings(notes),
    }
  },
}
