/*
 * Handles edits that touch many clips or texts at once: laying a list of media on the tracks,
 * merging selected clips, and replacing text throughout the project. Adding works out places,
 * lengths and transitions on clips of its own first, and only then writes them to the tracks.
 * Merging tries three ways in turn: rejoining the pieces of a cut, joining texts into one, and
 * wrapping pictures in a composition. Replacing runs over the open composition and then over the
 * others, with a pattern whose builder is exported as well.
 */
import {
  type EditorState,
  inTimeOrder,
  isCutBetween,
  type Marker,
  type MediaItem,
  nextTrack,
  sourceRange,
  type TimelineClip,
  type Transition,
  takesSound,
  trackEnd,
} from '@/common/project'
import { withTexts } from '@/common/text'
import { clipOfMedium } from '@/common/timeline'
import { coverClips, filmTrack, findClip, mapList, setClips } from '../ops/find'
import { inComposition } from '../ops/inComposition'
import { isThroughEdit } from '../ops/join'
import { joinTexts } from '../ops/joinTexts'
import { soundsOfAll } from '../ops/links'
import { mapFreeClips, withoutHeld } from '../ops/locks'
import { wouldBury } from '../ops/nesting'
import { replaceByOne } from '../ops/replace'
import { isFreeAmong } from '../ops/ripple'
import { markedRange } from '../ops/sourceEdit'
import { placing, step } from '../reducer/definition'
import { pasteAttributes } from './attributes'
import { joinPieces } from './cuts'
import { precompose } from './precompose'
import { laidOutIn } from './props'
import { selectIds } from './selection'
import { addTrack } from './tracks'

const BATCH_TRANSITIONS: Record<string, Transition> = {
  crossDissolve: { type: 'crossfade', name: 'Kreuzblende' },
  dip: { type: 'dip-black', name: 'Schwarzblende' },
}

/**
 * With ignoreAudio, sound files are left out and videos are added muted. Overlap and transition
 * length are in seconds.
 */
interface AddBatch {
  mediaItems: MediaItem[]
  placement?: 'sequential' | 'atPlayhead' | 'atMarkers'
  transition?: 'none' | 'crossDissolve' | 'dip'
  transitionDuration?: number
  clipOverlap?: number
  ignoreAudio?: boolean
}

/** "3", "Nr. 3", "Marker 3": it counts, and marks no place for a clip. */
const isNumbered = ({ label = '' }: Marker) => /^(\p{L}+\.?\s+|#\s?)?\d+\.?$/u.test(label.trim())

function addBatch(state: EditorState, payload: AddBatch): EditorState {
  const { placement = 'sequential', clipOverlap = 0, transitionDuration = 0.5 } = payload
  const items = (payload.mediaItems ?? []).filter((item) => !(payload.ignoreAudio && item.type === 'audio'))
  // The first sound stands for all of them when a track is looked for; without any, an empty
  // object takes its place.
  const [sound = {}] = items.filter(({ type }) => type === 'audio').map((item) => clipOfMedium(item, 0))
  const tracks = {
    video: filmTrack(state),
    audio: state.tracks.find((track) => takesSound(track, sound)),
  }
  const startOf = (kind: 'video' | 'audio') =>
    placement === 'atPlayhead' ? (state.playheadPosition ?? 0) : tracks[kind] ? trackEnd(tracks[kind]) : 0
  const hasPictures = items.some(({ type }) => type !== 'audio')
  const first = startOf('video')
  // Music that comes with pictures begins with them, and not under the film before.
  const isWithPictures = placement === 'sequential' && hasPictures
  // Pictures and sounds advance separately. If the film ends at 10 and the sound track at 4, music
  // added with pictures starts at 10; if the sound track ends at 12, it starts there.
  const cursor = { video: first, audio: Math.max(startOf('audio'), isWithPictures ? first : 0) }
  // Sorted, because the first clip takes the earliest marker, the second the next, and so on.
  const markers = state.markers
    .filter((marker) => !isNumbered(marker))
    .map(({ time }) => time)
    .filter(Number.isFinite)
    .sort((a, b) => a - b)
  const added: Record<'video' | 'audio', TimelineClip[]> = { video: [], audio: [] }
  for (const item of items) {
    const kind = item.type === 'audio' ? 'audio' : 'video'
    const { from, to } = markedRange(state, item)
    const duration = to - from
    const previous = added[kind].at(-1)
    // Music lies under the pictures, and takes none of their places.
    const isMarked = placement === 'atMarkers' && (kind === 'video' || !hasPictures)
    // Once the markers are used up this is undefined, and the clip follows the one before it.
    const marked = isMarked ? markers[added[kind].length] : undefined
    const overlapped = previous && clipOverlap > 0
    const wanted = marked ?? (overlapped ? cursor[kind] - clipOverlap : cursor[kind])
    // A gap shorter than a picture would only flash.
    const isBesideLast = Math.abs(wanted - cursor[kind]) < 1 / (state.fps || 30)
    // A clip may not start at or before the start of its predecessor, which would leave that one
    // no length. After a clip from 0 to 4, an overlap of 5 asks for -1, and the new clip starts at
    // 4 instead.
    const start = isBesideLast || (previous && wanted <= previous.start) ? cursor[kind] : wanted
    added[kind].push({
      ...clipOfMedium(item, start),
      title: item.name || item.title,
      duration,
      ...sourceRange(from, to),
      originalDuration: item.duration || to,
      keyframes: {},
      ...(payload.ignoreAudio && item.type === 'video' && { audio: { muted: true } }),
    })
    cursor[kind] = start + duration
    // A picture ends where the next one covers it, at markers a sound too; there it also lasts until then, if it can.
    if (previous && (kind === 'video' || marked !== undefined)) {
      const from = previous.inPoint!
      const isStretched = marked !== undefined && kind === 'video'
      // A still has no end to its source. A video with 8 seconds left after its in point can fill
      // a wait of 6 until the next marker; with 5 left it stops after 5, and a gap of 1 remains.
      const source = previous.type === 'image' ? Number.POSITIVE_INFINITY : previous.originalDuration! - from
      const shown = Math.min(start - previous.start, isStretched ? source : previous.duration)
      // Changing the clip in place is fine here, as it was made in this loop and is not part of
      // the state yet.
      Object.assign(previous, { duration: shown, ...sourceRange(from, from + shown) })
    }
  }
  // "none" is not in the table, so no transition is set.
  const preset = BATCH_TRANSITIONS[payload.transition ?? 'none']
  if (preset) {
    const transition = { ...preset, duration: transitionDuration }
    // Before a gap there is nothing to go over into.
    added.video.forEach((clip, index, clips) => {
      const next = clips[index + 1]
      // Has to run after the loop above, because starts and lengths decide whether two clips meet
      // at a cut.
      if (next && isCutBetween(clip, next)) {
        clip.transitionOut = transition
        next.transitionIn = transition
      }
    })
  }
  const ids = [...added.video, ...added.audio].map((clip) => clip.id)
  if (!ids.length) return state
  let next = state
  for (const kind of ['video', 'audio'] as const) {
    let track = tracks[kind]
    if (!added[kind].length) continue
    // A place that is taken would bury what lies there.
    const clips = track?.clips ?? []
    // One clip without room is enough to send all clips of its kind to a new track, so that the
    // batch stays together.
    if (!track || !added[kind].every((clip) => isFreeAmong(clips, clip))) {
      track = nextTrack(state.tracks, kind)
      next = addTrack(next, { track })
    }
    next = setClips(next, track.id, [...track.clips, ...added[kind]])
  }
  return coverClips(selectIds(next, ids))
}

function mergeClips(state: EditorState, payload: { clipIds: string[] }): EditorState {
  // Selected with their pictures, sounds follow these.
  const led = soundsOfAll(state, new Set(payload.clipIds))
  const clipIds = withoutHeld(
    state,
    payload.clipIds.filter((id) => !led.has(id)),
    2,
  )
  const found = clipIds.map((id) => findClip(state.tracks, id)).filter((entry) => entry !== undefined)
  const [first] = found
  if (!first || found.length < 2 || found.some((entry) => entry.track !== first.track)) return state
  if (wouldBury(first.track, new Set(clipIds))) return state
  // The checks below compare neighbours, and the earliest clip gives the result its id, layout or
  // name.
  const clips = inTimeOrder(found.map((entry) => entry.clip))
  // The slice shifts the index by one, so clips[index] is the left neighbour of clip.
  if (clips.slice(1).every((clip, index) => isThroughEdit(clips[index]!, clip))) {
    const [left, ...rest] = clips.map(({ id }) => id) as [string, ...string[]]
    // Joined from left to right, so that the growing left piece touches the next one each time. It
    // keeps its id.
    return selectIds(
      rest.reduce((next, id) => joinPieces(next, left, id), state),
      [left],
    )
  }
  if (clips.every((clip) => clip.type === 'text')) {
    const joined = laidOutIn(state, clips[0]!, joinTexts(clips))
    return selectIds(replaceByOne(state, clips, joined), [joined.id])
  }
  // Clips of different sources play on in a composition, with their sounds.
  const name = clips[0]!.title || 'Zusammengefügt'
  // A sound that is still among the clips here was not led by a selected picture, and then nothing
  // is merged.
  return clips.every((clip) => clip.type !== 'audio') ? precompose(state, { clipIds, name }, 2) : state
}

export interface TextSearch {
  search: string
  caseSensitive?: boolean
  useRegex?: boolean
}

/** Null where nothing is searched for, or the expression has a fault. */
export function searchPattern({ search, caseSensitive, useRegex }: TextSearch, flags = ''): RegExp | null {
  // An empty pattern would match between all characters.
  if (!search) return null
  // Plain text is escaped first. Then a single space between two words also matches a line break,
  // so "Anna Berg" finds the name on two lines. An expression that does not compile throws and
  // ends as null.
  try {
    // A name can begin on one line and end on the next.
    const source = useRegex
      ? search
      : search.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/(?<=\S) (?=\S)/g, '\\s')
    return new RegExp(source, caseSensitive ? flags : `${flags}i`)
  } catch {
    return null
  }
}

function replaceText(state: EditorState, payload: TextSearch & { replace: string }): EditorState {
  const { replace, useRegex } = payload
  const pattern = searchPattern(payload, 'g')
  if (!pattern) return state
  const inLines = (found: string) => {
    // The spaces of the replacement take over the gaps of the match in turn, and further ones stay
    // spaces. "Anna", line break, "Berg" replaced by "Eva Maria Roth" breaks after "Eva" only.
    const gaps = found.match(/\s/g)?.values()
    return replace.replace(/ /g, (gap) => gaps?.next().value ?? gap)
  }
  // In an expression, $1 in the replacement stands for a group. For plain text the result comes
  // from a function, so a dollar sign is inserted as it is.
  const change = (text: string) =>
    useRegex ? text.replace(pattern, replace) : text.replace(pattern, inLines)
  const inMarkers = (open: EditorState) =>
    mapList(open, 'markers', (marker) => {
      const label = marker.label && change(marker.label)
      return label === marker.label ? marker : { ...marker, label }
    })
  const replaceIn = (open: EditorState) =>
    mapFreeClips(inMarkers(open), (clip) => {
      // The title is only searched if the new text has not changed it already. Otherwise "Anna" to
      // "Anna Maria" would be applied twice and give "Anna Maria Maria".
      const next = clip.type === 'text' ? laidOutIn(open, clip, withTexts(clip, change)) : clip
      // A caption is called by its first words, and was renamed with these.
      const title = next.title === clip.title ? clip.title && change(clip.title) : next.title
      return title === next.title ? next : { ...next, title }
    })
  const others = state.compositions.filter(({ id }) => id !== state.activeCompositionId)
  // The open composition is changed directly in the state; the others are gone through one by one,
  // each on the result of the one before.
  return others.reduce((next, { id }) => inComposition(next, id, replaceIn), replaceIn(state))
}

export const batchActions = {
  PASTE_ATTRIBUTES: step(pasteAttributes, 'Attribute einfügen'),
  ADD_CLIPS_BATCH: step(addBatch, 'Clips hinzufügen'),
  MERGE_CLIPS: placing(step(mergeClips, 'Clips zusammenfügen')),
  BATCH_REPLACE_TEXT: step(replaceText, 'Texte ersetzen'),
}
