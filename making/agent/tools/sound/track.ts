import { isTrackSolo } from '@/common/audio'
import { tenths } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import { clipIs } from '@/common/project'
import type { AgentTool } from '../../types'
import { clampToRange, listed, refuse, trackNamed, withWarnings } from '../input'

/** The mixer and the track's head both mute; the toggles set both. */
const SWITCHES = [
  ['muted', 'TOGGLE_MUTE'],
  ['solo', 'TOGGLE_SOLO'],
] as const

export const setTrackAudio: AgentTool = {
  name: 'set_track_audio',
  description:
    'Mixer settings of a track: fader volume in percent (100 = unchanged, 0..200), muted, solo. Only the values given change. Solo on any track silences every track that is not soloed, in the exported film too; pictures and titles stay.',
  input: {
    track_id: { type: 'string' },
    volume: { type: 'number', percentUpTo: 200 },
    muted: { type: 'boolean' },
    solo: { type: 'boolean' },
  },
  required: ['track_id'],
  changes: true,
  run(project, { track_id: wantedTrack, volume: wanted, ...input }) {
    const { tracks, linkedPairs, trackControls } = project.state()
    const { id: trackId, isMainAudioTrack, clips } = trackNamed({ tracks }, wantedTrack)
    const notes: string[] = []
    if (isMainAudioTrack) notes.push(`track ${trackId} is the films' own sound; music lies on other tracks`)
    if (clips.length > 0 && !clips.some((clip) => clipIs(clip, 'heard')))
      notes.push(`nothing on track ${trackId} is heard`)
    const films = new Set(clips.map(({ id }) => id))
    const taken = linkedPairs.filter(({ videoClipId }) => isMainAudioTrack || films.has(videoClipId))
    const apart = new Set(taken.map(({ audioClipId }) => audioClipId))
    const others = tracks.filter(
      (track) =>
        track.id !== trackId &&
        track.clips.some(({ id }) => apart.has(id)) &&
        !(input.solo && isTrackSolo(track, trackControls)),
    )
    if (others.length > 0)
      notes.push(
        `its films are heard by track ${listed(others.map(({ id }) => id))}, which ${input.solo ? 'is silent now: set solo there, too' : 'stays as it is: set that, too, if it is meant'}`,
      )
    const actions: EditorAction[] = []
    const set: Record<string, unknown> = {}
    if (wanted !== undefined && wanted !== null) {
      // Below silence only decibels make sense.
      const percent = wanted < 0 ? tenths(100 * 10 ** (wanted / 20)) : wanted
      if (percent !== wanted) notes.push(`volume ${wanted} was read as decibels: ${percent} percent`)
      const volume = clampToRange(percent, 'volume', { min: 0, max: 200 }, notes)
      actions.push({ type: 'SET_TRACK_VOLUME', payload: { trackId, volume } })
      set.volume = volume
    }
    for (const [key, type] of SWITCHES) {
      const on = input[key]
      if (typeof on !== 'boolean') continue
      set[key] = on
      actions.push({ type, payload: { trackId, on } })
    }
    if (Object.keys(set).length === 0) refuse('nothing to change — give volume, muted and/or solo')
    project.apply(actions)
    return { track_id: trackId, ...set, ...withWarnings(notes) }
  },
}
