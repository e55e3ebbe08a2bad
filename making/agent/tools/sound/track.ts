import { isTrackMuted, isTrackSolo } from '@/common/audio'
import type { EditorAction } from '@/common/editing'
import type { AgentTool } from '../../types'
import { clampToRange, listed, refuse, withWarnings } from '../input'

/** The mixer and the track's head both mute; the toggles set both. */
const SWITCHES = [
  ['muted', isTrackMuted, 'TOGGLE_MUTE'],
  ['solo', isTrackSolo, 'TOGGLE_SOLO'],
] as const

export const setTrackAudio: AgentTool = {
  name: 'set_track_audio',
  description:
    'Mixer settings of a track: fader volume in percent (100 = unchanged, 0..200), muted, solo. Only the values given change. Solo on any track silences every track that is not soloed.',
  input: {
    track_id: { type: 'string' },
    volume: { type: 'number' },
    muted: { type: 'boolean' },
    solo: { type: 'boolean' },
  },
  required: ['track_id'],
  changes: true,
  run(project, { track_id: trackId, volume: wanted, ...input }) {
    if (!trackId) refuse('track_id is required')
    const { tracks, trackControls } = project.state()
    const known = listed(tracks.map(({ id, name }) => `${id} "${name}"`))
    const track =
      tracks.find(({ id }) => id === trackId) ??
      refuse(`track ${trackId} not found — tracks: ${known || 'none'}`)
    const notes: string[] = []
    const actions: EditorAction[] = []
    const set: Record<string, unknown> = {}
    if (wanted !== undefined && wanted !== null) {
      const volume = clampToRange(wanted, 'volume', { min: 0, max: 200 }, notes)
      actions.push({ type: 'SET_TRACK_VOLUME', payload: { trackId, volume } })
      set.volume = volume
    }
    for (const [key, isOn, type] of SWITCHES) {
      if (input[key] === undefined || input[key] === null) continue
      if (typeof input[key] !== 'boolean') refuse(`${key} must be true or false`)
      set[key] = input[key]
      if (isOn(track, trackControls) !== input[key]) actions.push({ type, payload: { trackId } })
    }
    if (Object.keys(set).length === 0) refuse('nothing to change — give volume, muted and/or solo')
    project.apply(actions)
    return { track_id: trackId, ...set, ...withWarnings(notes) }
  },
}
