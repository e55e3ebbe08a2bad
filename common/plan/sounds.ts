import { AUDIO_ROLES } from '@/common/audio'
import { clamp } from '@/common/basics'
import { actionWith, clipsWithSounds, soundsMeant, soundTypeActions } from '@/common/editing'
import {
  clipIs,
  computeTracksDuration,
  emptyTrack,
  holdsSounds,
  inTimeOrder,
  isMainTrack,
  isOpenTrack,
  type MediaItem,
  SAME_TIME_S,
  type TimelineTrack,
  takeOf,
  trackKind,
} from '@/common/project'
import { SFX_LIBRARY, type SfxEntry } from '@/common/sfx'
import { sourceRangeOf } from '@/common/speed'
import { asMadeBefore, SAME_MOMENT_S } from './again'
import type { Draft, Effect } from './draft'
import { adding, isOver, planClip } from './lay'
import { seconds } from './look'
import { allNamed, clipsNamed, looseName } from './names'
import { isYes, UNSUNG } from './nothing'
import { makingRoom, removing } from './old'
import { partOfTrack, usualTrack } from './parts'
import { beginningIn, isTrackName, momentOf, placeOf, tempoIn } from './pictures'
import type { Place } from './place'
import type { PlanLine } from './read'
import { Unfit, unreadable } from './unfit'
import { decibelsIn, numberIn, shareIn, TIME } from './values'

const VOICE_TRACK = 'Voice'
const DUCKING = { duckAmount: -10.5, attack: 0.1, release: 0.3, holdTime: 0.3 }

/** A track for sounds by the name that a plan gives it; "Main Track" and words that are no name mean the usual one. */
function soundTrack(draft: Draft, name: string, usual: string, isSure = true): string {
  const track = name ? draft.track(name) : null
  if (track) return holdsSounds(track) ? track.name : usual
  return usualTrack(name) ?? (name && isSure ? name : usual)
}

/** A voice keeps the pauses that somebody has made, and lacks the words that they have cut, from another time on, too. */
function cutByHand(draft: Draft, { id }: MediaItem, start: number): Effect | null {
  const old = draft.partsOf('voice').filter(({ clip, track }) => draft.isOfRuns(clip) && isOpenTrack(track))
  const said = inTimeOrder(old.flatMap(({ clip }) => (clip.mediaId === id ? clip : [])))
  const [first] = said
  if (!first || said.every(({ runId }) => runId !== undefined)) return null
  const by = start - first.start + sourceRangeOf(first).in / (first.speed?.rate || 1)
  const moves = said.map((clip) => ({ clipId: clip.id, newStart: Math.max(0, clip.start + by) }))
  for (const clip of said) draft.again.set(clip.id, clip)
  return {
    actions: [
      ...removing(old.filter(({ clip }) => !said.includes(clip))),
      ...(Math.abs(by) > SAME_TIME_S ? [actionWith('MOVE_ALONG', { moves })] : []),
    ],
  }
}

/** The narration, marked as speech, where it is heard. */
export function layVoice(
  draft: Draft,
  medium: MediaItem,
  name = VOICE_TRACK,
  start = 0,
  { from = 0, length: wished }: Pick<Place, 'from' | 'length'> = {},
): Effect {
  const made = from || wished ? null : cutByHand(draft, medium, start)
  if (made) return made
  const left = medium.duration ? medium.duration - from : (wished ?? 0)
  const length = Math.min(wished ?? Number.POSITIVE_INFINITY, left)
  const place = { start, duration: length }
  const named = draft.track(name)
  const room = makingRoom(draft, 'voice', { track: named, place })
  const isFree = (track: TimelineTrack | null) =>
    track?.type === 'audio' &&
    isOpenTrack(track) &&
    !track.clips.some((other) => draft.isUsers(other) && !draft.isOfRuns(other) && isOver(other, place))
  if (named?.clips.some((other) => draft.isNew(other) && isOver(other, place)))
    throw new Unfit(`auf „${named.name}“ ist dort kein Platz`)
  const props = { isSpeech: true, isDuckable: false }
  const fresh = planClip({ id: draft.newId('clip'), medium, title: medium.name, start, from, length, props })
  const old = draft.partsOf('voice').flatMap(({ clip }) => (draft.isOfRuns(clip) ? clip : []))
  const { clip, actions } = asMadeBefore(draft, fresh, false, old)
  const layOn = (trackId: string) => [adding(trackId, clip), ...actions]
  if (named && isFree(named)) return { actions: [...room, ...layOn(named.id)] }
  const names = new Set(draft.state.tracks.map((track) => track.name))
  const title = [name, ...[2, 3, 4, 5].map((count) => `${name} ${count}`)].find((one) => !names.has(one))
  const other = emptyTrack({ id: draft.newId('track_audio'), name: title ?? name, type: 'audio' })
  const position = draft.state.tracks.length
  return { actions: [...room, actionWith('ADD_TRACK', { track: other, position }), ...layOn(other.id)] }
}

/** Whatever else the line says, a film that has a voice gets it. */
export function voiceLine({ names: [name = ''], rest }: PlanLine, draft: Draft): Effect {
  const place = placeOf(draft, rest)
  const own = draft.state.media.find(({ id }) => id === draft.narration)
  const isSound = ({ type }: MediaItem) => type === 'audio'
  const medium = own ?? draft.medium(name || place.text || place.track, isSound)
  const isSure = place.at !== undefined && !place.unread
  const track = soundTrack(draft, place.track, VOICE_TRACK, isSure)
  const { length, unread } = place
  const isLost = unread && !/start|anfang|beginn/iu.test(unread)
  const left = tempoIn(place.text)
  return {
    ...layVoice(draft, medium, track, momentOf(draft, place) ?? 0, {
      from: beginningIn(medium, place),
      length,
    }),
    ...(left && { left }),
    ...(isLost && { note: `„${unread}“ ist nicht lesbar: die Stimme beginnt mit dem Film` }),
  }
}

const WITHOUT_WORDS = new RegExp(
  String.raw`(?:(?:nur|rein|ganz|komplett|bitte|only|purely|100\s?%)\s+)*(?:instrumental\p{L}*(?:\s+(?:only|version))?|${UNSUNG})(?!\p{L})`,
  'giu',
)
const BPM =
  /(?:(?:bpm|tempo)\s*(\d+))|(?:(?:ca\.?|~)\s*)?(\d+)(?:[.,]\d+)?(?:\s*-\s*(\d+))?\s*(?:bpm|schläge)/iu

/** "Lautstärke 40 %": of the voice's. */
const SHARE =
  /(?:(?<!\p{L})(?:lautstärke|volume|auf|bei|at)\s*)*(\d+(?:[.,]\d+)?)\s?(?:%|prozent|percent)(?:\s*(?:(?:der|of)\s+(?:the\s+)?)?(?:lautstärke|volume|stimme|voice))?(?=\s*(?:$|[,;.(]))/iu

function musicIn(text: string) {
  const level = decibelsIn(text)
  const quoted: string[] = []
  let left = (level?.rest ?? text).replace(/"([^"]*)"/g, (_, words: string) => {
    if (words.trim()) quoted.push(words.trim())
    return ','
  })
  const [tempo = '', single, from, to] = BPM.exec(left) ?? []
  const [share = '', percent] = SHARE.exec(left) ?? []
  const sung = left.replace(WITHOUT_WORDS, '')
  const isInstrumental = sung !== left
  left = sung.replace(tempo, '').replace(share, '')
  left = left.replace(/(?:unter|under|below) (?:der |the )?(?:stimme|voice)/i, '')
  const moods = left
    .replace(/\([^)]*\)/g, '')
    .split(/[,;/]/)
    .map((word) => word.replace(/^(?:\s*(?:und|and)\b)?[\s.]*|[\s.(]+$/gi, ''))
    .filter(Boolean)
  const low = Number(single ?? from)
  return {
    quoted,
    moods,
    isInstrumental,
    bpm: tempo ? Math.round(to ? (low + Number(to)) / 2 : low) : undefined,
    underDb: level
      ? Math.abs(level.value)
      : percent
        ? 20 * Math.log10(100 / clamp(numberIn(percent), 1, 100))
        : undefined,
  }
}

/** Music that names no end has the film's. */
const TO_THE_END =
  /(?<!\p{L})(?:(?:(?:bis|until|to)\s+(?:zum\s+|the\s+)?(?:ende|end|schluss)(?: des films| of the film)?|throughout|durchgehend|durchgängig)(?!\p{L})|(?:suche|search)\s*:)/giu

/** `"jazz", at 12 for 5 s`: when it plays may also stand behind the words. */
const LATE = new RegExp(
  String.raw`(?<=")[\s,;—]*((?:(?:at|from|bei|von|ab)\s+${TIME}|\d+:\d\d(?=\s*(?:-|to|bis)))(?:\s*(?:-|to|bis|for|für)\s*${TIME})?)(?=\s*(?:$|[,;(]))`,
  'iu',
)

/** Search words begin what is said of the music, also without a dash before them. */
function withDash(rest: string): string {
  const [opened, before = ''] =
    /^([^"]*?)[\s:—-]*(?="[^"]+"\s*(?:[,;/"—]|und\b|and\b|(?:at|ab|bei|from|von)\b(?!.*—)|$))/.exec(rest) ??
    []
  if (opened === undefined || before.includes('—')) return rest
  const words = rest.slice(opened.length)
  const [late = '', when = ''] = (before === '' && LATE.exec(words)) || []
  return `${before}${when} — ${words.replace(late, '')}`
}

/** When it plays, in words: "at the end", "die ersten 5 Sekunden", "ab 2. Halbzeit". Fades have lengths of their own. */
const SOMETIME =
  /\d:\d\d|(?<!\p{L})(?:\d+\s+s|\d+\s?(?:sek|sec|min)\p{L}*|ende?|schluss|halfway|half|hälfte|middle|mitte|(?:from|for|after|für|ab|nach|bis|until|bei) (?:\d{1,2}(?:\.|½)|\[)|(?:from|after|ab|nach|bis|until|bei)(?: \p{L}+)? (?:intro|refrain|chorus|clip|szene|scene)|sekunden?|seconds?|clip|letzte\p{L}*|last)(?!\p{L})/iu
const FADE = /fade|blend|kling/i
const SONG_FILE = /\.(?:mp3|wav|m4a|aac|flac|ogg|opus|aiff?)$/i

export function musicLine({ names: [clipName = ''], rest }: PlanLine, draft: Draft): Effect {
  const place = placeOf(draft, withDash(rest.replace(TO_THE_END, ' ')))
  const isTrack = isTrackName(draft, place.track, false)
  const hasPlace = [place.at, place.from, place.length].some((field) => field !== undefined)
  const isName = isTrack || ((hasPlace || rest.includes(' — ')) && !place.track.includes(','))
  const wish = musicIn(isName ? place.text : [place.track, place.text].filter(Boolean).join(', '))
  const said = [isTrack ? '' : place.track, place.unread ?? '', ...wish.moods]
  const isOpen = (words: string) => SOMETIME.test(words) && !FADE.test(words)
  // "20 % leiser" than what?
  if (said.some(isOpen) || wish.moods.some((words) => words.includes('%'))) throw unreadable()
  // Clips of an earlier cut that stay in front of the new ones had music, too.
  const stays = draft.state.tracks.find(isMainTrack)?.clips.some(({ planName }) => planName !== undefined)
  const isFromStart = !place.atClip && !(place.at ?? place.from) && stays
  const startS = isFromStart ? 0 : (momentOf(draft, place) ?? 0)
  const endS = place.length && (isFromStart ? draft.clock.filmTime(place.length) : startS + place.length)
  const track = soundTrack(draft, isName ? place.track : '', 'Music')
  const duration = Math.max(0, (endS ?? computeTracksDuration(draft.state.tracks)) - startS)
  const [search = wish.moods.join(' '), ...searches] = wish.quoted
  // The library has other songs than the user's disk.
  const own = search || clipName
  if (SONG_FILE.test(own))
    throw new Unfit(
      `Musik wird in der Bibliothek gesucht: „${own}“ lässt sich selbst auf die Timeline ziehen`,
    )
  if (!search) throw unreadable()
  const isBefore = draft.partsOf('music').some(({ clip }) => clip.start < startS && draft.isOfRuns(clip))
  return {
    actions: makingRoom(draft, 'music', { track: draft.track(track), place: { start: startS, duration } }),
    ...(isBefore && { note: `vor ${seconds(startS)} s spielt keine Musik mehr` }),
    music: {
      search,
      ...(searches.length > 0 && { searches }),
      moods: wish.moods,
      ...(wish.bpm !== undefined && { bpm: wish.bpm }),
      ...(wish.isInstrumental && { instrumental: true }),
      startS,
      ...(endS !== undefined && { endS }),
      track,
      clipName: clipName || 'Music 1',
      ...(wish.underDb !== undefined && { underDb: wish.underDb }),
    },
  }
}

/** A track was turned up or down for the music of before; what comes next has its own volume. */
export function usualMusicVolume(draft: Draft): Effect {
  const tracks = new Set(draft.partsOf('music').map(({ track }) => track))
  const isOfRuns = ({ clips, locked }: TimelineTrack) => !locked && clips.every(draft.isOfRuns)
  const isTurned = ({ id }: TimelineTrack) => (draft.state.trackControls[id]?.volume ?? 100) !== 100
  return {
    actions: [...tracks]
      .filter((track) => isOfRuns(track) && isTurned(track))
      .map(({ id: trackId }) => actionWith('SET_TRACK_VOLUME', { trackId, volume: 100 })),
  }
}

/** By what the library calls it, or people. */
export const soundNamed = (name: string): SfxEntry | undefined =>
  allNamed(SFX_LIBRARY, ({ id }) => id, name)[0] ?? allNamed(SFX_LIBRARY, ({ nameDe }) => nameDe, name)[0]

export function soundLine({ names: [named], rest }: PlanLine, draft: Draft): Effect {
  const level = decibelsIn(rest)
  const { factor } = shareIn(rest) ?? {}
  const gainDb = level?.value ?? (factor ? Math.round(20 * Math.log10(factor)) : undefined)
  const place = placeOf(draft, level?.rest ?? rest)
  // "at Mitte"; "at every cut" names none.
  if (place.unread && (place.atClip || clipsNamed(draft.placed, place.unread).length === 0))
    throw unreadable()
  const wanted = named ?? place.track
  const { id: sfx, peakS: peak } = soundNamed(wanted) ?? { id: wanted, peakS: 0 }
  const name = place.atClip?.name ?? place.unread
  const clip = name ? draft.clip(name).clip : null
  const atS = momentOf(draft, place) ?? clip?.start
  if (!sfx || atS === undefined) throw unreadable()
  const isAtClip = clip !== null && !place.atClip?.offset
  const old = draft
    .partsOf('sound')
    .filter(({ clip: one }) => draft.isOfRuns(one) && one.sfxId === sfx)
    .filter(({ clip: one }) => Math.abs(one.start + peak - (one.inPoint ?? 0) - atS) < SAME_MOMENT_S)
  const request = {
    sfx,
    ...(isAtClip ? { clipId: clip.id } : { atS }),
    ...(gainDb !== undefined && { gainDb }),
  }
  return { actions: removing(old), requests: { sfxRequests: [request] } }
}

export function soundTypeLine({ names: [name], rest }: PlanLine, draft: Draft): Effect {
  const word = rest.replace(/^"/, '')
  const role = AUDIO_ROLES.find(({ words }) => words.test(word))?.value ?? null
  if (!role && !/^(?:kein|nein|none?\b|nichts|ohne|aus\b|off\b|[—-]$)/i.test(word)) throw unreadable()
  // The music of that name is still to come.
  if (role === 'music' && allNamed(draft.awaitedMusic, (one) => one, name).length > 0)
    throw new Unfit('kein Clip heißt so')
  const sounds = draft
    .clips(name, takeOf)
    .flatMap(({ clip }) => soundsMeant(draft.state, clip))
    .filter((clip) => clipIs(clip, 'heard'))
  if (sounds.length === 0) throw new Unfit('er hat keinen Ton')
  return { actions: soundTypeActions(new Set(sounds), role) }
}

/** Told of films whose sounds lie on tracks of their own. */
function heardElsewhere({ state }: Draft, track: TimelineTrack): Pick<Effect, 'note'> {
  const sounds = new Set(clipsWithSounds(state, track))
  const others = state.tracks.filter(
    (other) => other !== track && other.clips.some((clip) => sounds.has(clip)),
  )
  const names = others.map(({ name }) => `„${name}“`).join(' und ')
  return names ? { note: `der Ton dieser Clips liegt auf ${names} und bleibt, wie er ist` } : {}
}

const HEARD = /^"?(?:hörbar|hoerbar|unmute|nicht stumm|laut\b|ton an\b)/iu
const MUTED = /^"?(?:stumm|mute|(?:ton )?aus\b|off\b|(?:ohne|kein) ton\b)/i

/** Whether the song is meant that this plan brings. */
const isNewSong = ({ awaitedMusic }: Draft, name: string) =>
  awaitedMusic.length > 0 &&
  (usualTrack(name) === 'Music' || allNamed(awaitedMusic, (one) => one, name).length > 0)

/** Songs have names of their own, and a new one lies where there was one before. */
const mixedTrack = (draft: Draft, name: string): string =>
  (isNewSong(draft, name) && draft.music[0]?.track) ||
  (draft.track(name) ?? clipsNamed(draft.partsOf('music', 'voice'), name)[0]?.track)?.name ||
  (usualTrack(name) ?? name)

/** The tracks so called that are there: "SFX 2" is another one for what has no room on "SFX", as for two songs. */
function mixedTracks(draft: Draft, name: string): TimelineTrack[] {
  const called = mixedTrack(draft, name)
  const found = draft.track(called)
  // New music is laid beside what nobody hears.
  if (!found || (isNewSong(draft, name) && !isOpenTrack(found))) return []
  const part = usualTrack(name)
  const isMore = (track: TimelineTrack) =>
    looseName(track.name).replace(/ \d+$/, '') === looseName(called) ||
    (part &&
      track.clips.length > 0 &&
      track.clips.every((clip) => draft.partIn({ clip, track }) === partOfTrack(part)))
  return draft.state.tracks.filter(
    (track) => track === found || (holdsSounds(found) && holdsSounds(track) && isMore(track)),
  )
}

export function trackLine({ names: [name], rest }: PlanLine, draft: Draft): Effect {
  if (!name) throw unreadable()
  const [level, share] = [decibelsIn(rest), shareIn(rest)]
  const muted = MUTED.test(rest) ? true : HEARD.test(rest) || isYes(rest) ? false : undefined
  // "3 oder 4 dB leiser", "-3 dB ab 12:05"
  if (level ? /\d/.test(level.rest) : !share && muted === undefined) throw unreadable()
  const isChange = level ? !/\b(?:auf|to|bei|at) \W?\d/i.test(rest) : share?.isChange
  const factor = level ? 10 ** (level.value / 20) : (share?.factor ?? 1)
  const volumeFrom = (now = 100) =>
    clamp(Math.round((isChange && !draft.isNewCut ? now : 100) * factor), 0, 200)
  const isVolume = level !== null || share !== null
  const called = draft.track(name)
  if (called && !trackKind(called).heard) throw new Unfit('dort ist nichts zu hören')
  // A new song would be laid beside its muted track.
  const tracks = muted && isNewSong(draft, name) ? [] : mixedTracks(draft, name)
  if (tracks.length === 0) {
    const wish = isVolume ? { volume: volumeFrom() } : { muted }
    return { requests: { trackRequests: [{ track: mixedTrack(draft, name), ...wish }] } }
  }
  return {
    actions: tracks.map(({ id: trackId }) =>
      isVolume
        ? actionWith('SET_TRACK_VOLUME', {
            trackId,
            volume: volumeFrom(draft.state.trackControls[trackId]?.volume),
          })
        : actionWith('UPDATE_TRACK', { trackId, updates: { muted } }),
    ),
    ...heardElsewhere(draft, tracks[0]!),
  }
}

export function duckingLine({ names, rest }: PlanLine, draft: Draft): Effect {
  const level = decibelsIn(rest)
  const [, plain] = /^[-−]?([\d.,]+)$/.exec(rest) ?? []
  if (rest && !level && !plain && !isYes(rest)) throw unreadable()
  const said = names.flatMap((name) => name.split(/\s*(?:\/|→)\s*/))
  const [first = '', second = 'Music'] = said
  const film = draft.track(first)
  // Nobody means that the film gives way to its music.
  const isTurned = film && isMainTrack(film) && usualTrack(second) === 'Music'
  const [music = 'Music', dialog = 'Main Track'] = isTurned ? [second, first] : said
  const [songs, voices] = [music, dialog].map((name) => [
    ...new Set([mixedTrack(draft, name), ...mixedTracks(draft, name).map((track) => track.name)]),
  ]) as [string[], string[]]
  const amount = level?.value ?? (plain ? numberIn(plain) : undefined)
  const params = { ...DUCKING, ...(amount !== undefined && { duckAmount: -Math.abs(amount) }) }
  const duckingRequest = songs.flatMap((musicTrack) =>
    voices.map((dialogTrack) => ({ musicTrack, dialogTrack, params })),
  )
  return { requests: { duckingRequest } }
}
