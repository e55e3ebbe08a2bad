import { getOrMake } from '@/common/basics'
import { type EditorState, isMainTrack, isOpenTrack, type TimelineTrack } from '@/common/project'
import { isAudibleClip } from '../ops/ducking'
import { clipsWithSounds } from '../ops/links'
import { actionWith, type EditorAction } from '../reducer/table'

const plain = (name: unknown) =>
  String(name ?? '')
    .trim()
    .toLowerCase()

/** Plans call the main track by its usual name, whatever it is called here. */
export function trackByPlanName(
  { tracks }: Pick<EditorState, 'tracks'>,
  name: string | undefined,
): TimelineTrack | null {
  if (plain(name) === 'main track')
    return tracks.find(isMainTrack) ?? tracks.find(({ type }) => type === 'video') ?? null
  const called = tracks.filter((track) => plain(track.name) === plain(name))
  // Beside a song that somebody has muted, the new one lies on a track of the same name.
  return called.find(isOpenTrack) ?? called[0] ?? null
}

interface MixerRequests {
  state: Pick<EditorState, 'tracks' | 'linkedPairs'>
  trackRequests?: readonly { track: string; muted?: unknown; volume?: unknown }[]
  duckingRequest?: readonly { musicTrack?: string; dialogTrack?: string; params?: object }[]
}

/** What an editing plan wants of the mixer, and what of it has no track here. */
export function mixerRequestActions({ state, trackRequests = [], duckingRequest = [] }: MixerRequests): {
  actions: EditorAction[]
  missed: string[]
} {
  const actions: EditorAction[] = []
  const missed: string[] = []
  const speaking = new Map<string, string[]>()
  for (const { track: name, muted, volume } of trackRequests) {
    const track = trackByPlanName(state, name)
    if (!track) {
      missed.push(`Spur [${name}] — kein Track mit diesem Namen auf der Timeline`)
      continue
    }
    const trackId = track.id
    if (typeof muted === 'boolean') actions.push(actionWith('UPDATE_TRACK', { trackId, updates: { muted } }))
    if (typeof volume === 'number') actions.push(actionWith('SET_TRACK_VOLUME', { trackId, volume }))
  }
  for (const { musicTrack = 'Music', dialogTrack = 'Main Track', params = {} } of duckingRequest) {
    const [music, dialog] = [musicTrack, dialogTrack].map((name) => trackByPlanName(state, name))
    if (!music || !dialog)
      missed.push(`Auto-Ducking [${musicTrack}] [${dialogTrack}] — Spur nicht auf der Timeline`)
    else if (music.locked) missed.push(`Auto-Ducking [${musicTrack}] — die Spur ist gesperrt`)
    else if (!clipsWithSounds(state, dialog).some(isAudibleClip))
      missed.push(`Auto-Ducking [${musicTrack}] [${dialogTrack}] — dort ist niemand zu hören`)
    else {
      const others = getOrMake(speaking, music.id, () => [])
      // One song gives way to all who are named, not to the last one alone.
      const dialogTrackId = others.push(dialog.id) > 1 ? [...others] : dialog.id
      const payload = { dialogTrackId, musicTrackId: music.id, params: params as never }
      actions.push(actionWith('APPLY_AUDIO_DUCKING', payload))
    }
  }
  return { actions, missed }
}
