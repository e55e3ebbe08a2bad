import { actionWith, type EditorAction } from '@/common/editing'
import { computeTracksDuration, type EssentialSoundType, emptyTrack, type MediaItem } from '@/common/project'
import type { Draft, Effect } from './draft'
import { adding, isOver, planClip } from './lay'
import { makingRoom } from './old'
import { placeIn, secondsOf } from './place'
import type { PlanLine } from './read'
import { Unfit, unreadable } from './unfit'

const VOICE_TRACK = 'Voice'
const DUCKING = { duckAmount: -10.5, attack: 0.1, release: 0.3, holdTime: 0.3 }

/** The narration, marked as speech. */
export function layVoice(
  draft: Draft,
  medium: MediaItem,
  name: string,
  start: number,
  wished?: number,
): Effect {
  const track = draft.track(name)
  const length = Math.min(wished ?? Number.POSITIVE_INFINITY, medium.duration || (wished ?? 0))
  const place = { start, duration: length }
  const room = makingRoom(draft, track, place)
  if (track?.clips.some((other) => !draft.isOld(other) && isOver(other, place)))
    throw new Unfit(`auf „${track.name}“ ist dort kein Platz`)
  const props = { isSpeech: true, isDuckable: false }
  const clip = planClip({ id: draft.newId('clip'), medium, title: medium.name, start, length, props })
  if (track) return { actions: [...room, adding(track.id, clip)] }
  const fresh = emptyTrack({ id: draft.newId('track_audio'), name, type: 'audio' })
  const position = draft.state.tracks.length
  return { actions: [actionWith('ADD_TRACK', { track: fresh, position }), adding(fresh.id, clip)] }
}

export function voiceLine({ names: [name = ''], rest }: PlanLine, draft: Draft): Effect {
  const { track, at = 0, length } = placeIn(rest)
  const medium = draft.medium(name, ({ type }) => type === 'audio')
  return layVoice(draft, medium, track || VOICE_TRACK, at, length)
}

/** Lays a narration that the plan says nothing about. */
export const unsaidVoice = (draft: Draft, medium: MediaItem) => layVoice(draft, medium, VOICE_TRACK, 0)

const split = (text: string) =>
  text
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean)

export function musicLine({ names: [clipName = ''], rest }: PlanLine, draft: Draft): Effect {
  const { track: name, at: startS = 0, length, text } = placeIn(rest)
  const quoted = [...text.matchAll(/["„“]([^"„“”]*)["“”]/g)].map(([, words]) => words!.trim()).filter(Boolean)
  const words = split(text.replace(/["„“][^"„“”]*["“”]/g, ''))
  const number = (unit: string) => {
    const found = words.find((word) => new RegExp(`^\\d+(\\.\\d+)?\\s*${unit}$`, 'i').test(word))
    return found === undefined ? undefined : Number.parseFloat(found)
  }
  const [bpm, underDb] = [number('bpm'), number('dB')]
  const isInstrumental = words.some((word) => /^instrumental$/i.test(word))
  const moods = words.filter((word) => !/^instrumental$|^\d+(\.\d+)?\s*(bpm|dB)$/i.test(word))
  const [search = moods.join(' '), ...searches] = quoted
  const track = name || 'Music'
  const duration = length ?? Math.max(0, computeTracksDuration(draft.state.tracks) - startS)
  return {
    actions: makingRoom(draft, draft.track(track), { start: startS, duration }),
    music: {
      search,
      ...(searches.length > 0 && { searches }),
      moods,
      ...(bpm !== undefined && { bpm }),
      ...(isInstrumental && { instrumental: true }),
      startS,
      ...(length !== undefined && { endS: startS + length }),
      track,
      clipName: clipName || 'Music 1',
      ...(underDb !== undefined && { underDb }),
    },
  }
}

export function soundLine({ names: [sfx = ''], rest }: PlanLine, draft: Draft): Effect {
  const [, clip, time, gain] =
    /^at\s+(?:\[([^\]]*)\]|(\d[\d:.]*))(?:\s*,\s*([+-]?\d+(?:\.\d+)?)\s*dB)?$/i.exec(rest.trim()) ?? []
  if (!sfx || (clip === undefined && time === undefined)) throw unreadable()
  const place = time === undefined ? { clipId: draft.clip(clip).clip.id } : { atS: secondsOf(time) }
  return { requests: { sfxRequests: [{ sfx, ...place, ...(gain && { gainDb: Number(gain) }) }] } }
}

const TYPES: Readonly<Record<string, EssentialSoundType>> = {
  musik: 'music',
  dialog: 'dialogue',
  sfx: 'sfx',
  atmo: 'ambience',
}

export function soundTypeLine({ names: [name], rest }: PlanLine, draft: Draft): Effect {
  const soundType = TYPES[rest.trim().toLowerCase()]
  if (!soundType) throw unreadable()
  const clipId = draft.clip(name).clip.id
  const props = { isSpeech: soundType === 'dialogue', isDuckable: soundType === 'music' }
  return {
    actions: [
      actionWith('SET_ESSENTIAL_SOUND_TYPE', { clipId, soundType, effects: [] }),
      actionWith('UPDATE_CLIP_PROPS', { clipId, props }),
    ],
  }
}

const MUTED: Readonly<Record<string, boolean>> = { stumm: true, hörbar: false }

export function trackLine({ names: [name = ''], rest }: PlanLine, draft: Draft): Effect {
  const word = rest.trim().toLowerCase()
  const track = draft.track(name)
  const muted = MUTED[word]
  if (muted !== undefined)
    return track
      ? { actions: [actionWith('UPDATE_TRACK', { trackId: track.id, updates: { muted } })] }
      : { requests: { trackRequests: [{ track: name, muted }] } }
  const [, amount, unit] = /^([+-]?\d+(?:\.\d+)?)\s*(db|%)$/.exec(word) ?? []
  if (!name || amount === undefined) throw unreadable()
  const now = (track && draft.state.trackControls[track.id]?.volume) ?? 100
  const wished = unit === '%' ? Number(amount) : now * 10 ** (Number(amount) / 20)
  const volume = Math.min(200, Math.max(0, Math.round(wished)))
  return track
    ? { actions: [actionWith('SET_TRACK_VOLUME', { trackId: track.id, volume }) as EditorAction] }
    : { requests: { trackRequests: [{ track: name, volume }] } }
}

export function duckingLine({ names: [musicTrack, dialogTrack], rest }: PlanLine): Effect {
  const [, amount] = /^-?(\d+(?:\.\d+)?)\s*dB$/i.exec(rest.trim()) ?? []
  if (!musicTrack || !dialogTrack || (rest.trim() && !amount)) throw unreadable()
  const params = { ...DUCKING, ...(amount && { duckAmount: -Number(amount) }) }
  return { requests: { duckingRequest: [{ musicTrack, dialogTrack, params }] } }
}
