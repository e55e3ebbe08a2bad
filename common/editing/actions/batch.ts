import { clipAudioOf } from '@/common/audio'
import { generateId } from '@/common/basics'
import {
  type ClipAudio,
  type ClipProps,
  clipEnd,
  clipPropertiesOf,
  type EditorState,
  emptyTrack,
  inTimeOrder,
  isOpenTrack,
  type MediaItem,
  selectedClipIdsOf,
  sourceRange,
  type TimelineClip,
  type Transition,
  trackEnd,
} from '@/common/project'
import { withTexts } from '@/common/text'
import { takesEffects } from '../effects/takers'
import { pushApart } from '../ops/apart'
import { coverClips, filmTrack, findClip, mapAllClips, setClips } from '../ops/find'
import { effectsBesideGrade, gradeOf, withEffects, withGrade } from '../ops/grade'
import { isThroughEdit, joinClips } from '../ops/join'
import { joinTexts } from '../ops/joinTexts'
import { soundsOf } from '../ops/links'
import { isHeld, mapFreeClips } from '../ops/locks'
import { outerTransitions, partedFromOthers } from '../ops/looseTransitions'
import { compositionClip, tiesOf, wouldBury } from '../ops/nesting'
import { replaceByOne } from '../ops/replace'
import { overlaps } from '../ops/ripple'
import { extractSound, isSoundTrack } from '../ops/sound'
import { step } from '../reducer/definition'
import { withProps } from './props'
import { selectIds } from './selection'
import { changeSpeed } from './speed'
import { addTrack } from './tracks'

/** Whether a clip stands in space belongs to how it is turned there. */
const TRANSFORM_KEYS = ['x', 'y', 'enable3D', ...clipPropertiesOf('place', 'stretch', 'space')]

const pick = (props: ClipProps | undefined, keys: string[]): ClipProps =>
  Object.fromEntries(keys.filter((key) => props?.[key] !== undefined).map((key) => [key, props![key]]))

/** The rest of a cut fade goes on from the clip before, which another clip doesn't follow. */
const pastedAudio = ({ fadeInCut, fadeOutCut, ...audio }: ClipAudio): ClipAudio => ({
  ...structuredClone(audio),
  ...(fadeInCut && { fadeIn: 0 }),
  ...(fadeOutCut && { fadeOut: 0 }),
})

/** What each attribute group takes from the copied clip. */
const ATTRIBUTES = {
  opacity: (to, from) => withProps(to, pick(from.props, ['opacity'])),
  transform: (to, from) => ({
    ...withProps(to, pick(from.props, TRANSFORM_KEYS)),
    ...(from.enable3D !== undefined && { enable3D: from.enable3D }),
  }),
  audio: (to, from) => ({
    ...withProps(to, pick(from.props, clipPropertiesOf('sound'))),
    ...(from.audio && { audio: pastedAudio(from.audio) }),
  }),
  colorGrade: (to, from) => withGrade(to, gradeOf(from)),
  effects: (to, from) =>
    takesEffects(to)
      ? {
          ...to,
          effects: structuredClone(from.effects ?? []),
          effectInstances: withEffects(to, effectsBesideGrade(from)).effectInstances,
        }
      : to,
  keyframes: (to, from) => ({ ...to, keyframes: structuredClone(from.keyframes ?? {}) }),
  blendMode: (to, from) => ({ ...to, blendMode: from.blendMode ?? 'normal' }),
} satisfies Record<string, (to: TimelineClip, from: TimelineClip) => TimelineClip>

type AttributeFlags = Partial<Record<keyof typeof ATTRIBUTES | 'speed', boolean>>

function pasteAttributes(state: EditorState, { attributes }: { attributes: AttributeFlags }): EditorState {
  const source = state.clipboard?.[0]
  if (!source) return state
  const isMeant = (id: string) => {
    const found = findClip(state.tracks, id)
    return id !== source.id && found !== undefined && !isHeld(found.track, found.clip)
  }
  const targets = new Set(selectedClipIdsOf(state).filter(isMeant))
  if (!targets.size) return state
  const wanted = Object.entries(ATTRIBUTES).filter(([name]) => attributes[name as keyof AttributeFlags])
  const pasted = mapAllClips(state, (clip) =>
    targets.has(clip.id) ? wanted.reduce((next, [, copy]) => copy(next, source), clip) : clip,
  )
  const { speed } = source
  if (!attributes.speed || !speed) return pasted
  const retimed = [...targets].reduce(
    (next, clipId) => changeSpeed(next, { clipId, speed: structuredClone(speed) }),
    pasted,
  )
  return retimed.tracks
    .filter((track) => track.clips.some(({ id }) => targets.has(id)))
    .reduce((next, track) => pushApart(next, track.id), retimed)
}

const BATCH_TRANSITIONS: Record<string, Transition> = {
  crossDissolve: { type: 'crossfade', name: 'Kreuzblende' },
  dip: { type: 'dip-black', name: 'Schwarzblende' },
}

interface AddBatch {
  mediaItems: MediaItem[]
  placement?: 'sequential' | 'atPlayhead' | 'atMarkers'
  transition?: 'none' | 'crossDissolve' | 'dip'
  transitionDuration?: number
  clipOverlap?: number
  ignoreAudio?: boolean
}

function addBatch(state: EditorState, payload: AddBatch): EditorState {
  const { placement = 'sequential', clipOverlap = 0, transitionDuration = 0.5 } = payload
  const items = (payload.mediaItems ?? []).filter((item) => !(payload.ignoreAudio && item.type === 'audio'))
  const tracks = {
    video: filmTrack(state),
    audio: state.tracks.find((track) => isSoundTrack(track) && isOpenTrack(track)),
  }
  const startOf = (kind: 'video' | 'audio') =>
    placement === 'atPlayhead' ? (state.playheadPosition ?? 0) : tracks[kind] ? trackEnd(tracks[kind]) : 0
  const cursor = { video: startOf('video'), audio: startOf('audio') }
  const markers = state.markers
    .map(({ time }) => time)
    .filter(Number.isFinite)
    .sort((a, b) => a - b)
  const added: Record<'video' | 'audio', TimelineClip[]> = { video: [], audio: [] }
  const now = Date.now()
  items.forEach((item, n) => {
    const kind = item.type === 'audio' ? 'audio' : 'video'
    const duration = item.duration || (item.type === 'image' ? 3 : 5)
    const previous = added[kind].at(-1)
    const marked = placement === 'atMarkers' ? markers[n] : undefined
    const overlapped = previous && clipOverlap > 0
    const wanted = marked ?? (overlapped ? cursor[kind] - clipOverlap : cursor[kind])
    const start = previous && wanted <= previous.start ? cursor[kind] : wanted
    added[kind].push({
      id: `clip_${now}_${n}_${Math.random().toString(36).slice(2, 7)}`,
      mediaId: item.id,
      title: item.name || item.title,
      type: item.type,
      url: item.url,
      thumbnail: item.thumbnail,
      start,
      duration,
      ...sourceRange(0, duration),
      originalDuration: item.duration || duration,
      props: { opacity: 100, scale: 100, volume: item.type === 'image' ? 0 : 100 },
      keyframes: {},
    })
    cursor[kind] = start + duration
    // A picture ends where the next one covers it, at markers a sound too.
    if ((kind === 'video' || marked !== undefined) && previous && clipEnd(previous) > start) {
      const shown = start - previous.start
      Object.assign(previous, { duration: shown, ...sourceRange(0, shown) })
    }
  })
  const preset = BATCH_TRANSITIONS[payload.transition ?? 'none']
  if (preset) {
    const transition = { ...preset, duration: transitionDuration }
    added.video.forEach((clip, index, clips) => {
      if (index > 0) clip.transitionIn = transition
      if (index < clips.length - 1) clip.transitionOut = transition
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
    const isTaken = added[kind].some(({ start, duration }) =>
      clips.some((clip) => overlaps(clip, start, duration)),
    )
    if (!track || isTaken) {
      const count = state.tracks.filter(({ type }) => type === kind).length
      const name = `${kind === 'audio' ? 'Audio' : 'Video'} ${count + 1}`
      track = emptyTrack({ id: generateId(`track_${kind}`), name, type: kind })
      next = addTrack(next, { track })
    }
    next = setClips(next, track.id, [...track.clips, ...added[kind]])
  }
  return coverClips(selectIds(next, ids))
}

/** Clips of different sources become one that plays a nested composition; their sounds stay heard beside it. */
function nest(state: EditorState, clips: TimelineClip[]): EditorState {
  const start = clips[0]!.start
  const duration = Math.max(...clips.map(clipEnd)) - start
  const id = `comp-${Date.now()}`
  const name = clips[0]!.title || 'Zusammengefügt'
  const voiced = clips.reduce(
    (next, clip) =>
      clip.type === 'video' && !clip.audio?.muted && clipAudioOf(clip).volume !== 0
        ? extractSound(next, clip.id)
        : next,
    state,
  )
  const { track } = findClip(voiced.tracks, clips[0]!.id)!
  const inner = clips.map(({ id }) => findClip(voiced.tracks, id)!.clip)
  const ties = tiesOf([clips])
  const { composition, clip: made } = compositionClip(state, {
    id,
    name,
    tracks: [
      {
        id: `${id}-v`,
        name: 'Video 1',
        type: 'video',
        clips: partedFromOthers([track], inner).map((clip) => ({
          ...clip,
          ...ties.inside,
          start: clip.start - start,
        })),
      },
    ],
    start,
    duration,
  })
  const merged = { ...made, ...ties.whole, ...outerTransitions(track, inner) }
  const replaced = replaceByOne(voiced, inner, merged)
  return selectIds({ ...replaced, compositions: [...replaced.compositions, composition] }, [merged.id])
}

function mergeClips(state: EditorState, { clipIds }: { clipIds: string[] }): EditorState {
  // Selected with their pictures, sounds stay beside them.
  const led = new Set(clipIds.flatMap((id) => soundsOf(state, id)))
  const found = clipIds
    .filter((id) => !led.has(id))
    .map((id) => findClip(state.tracks, id))
    .filter((entry) => entry !== undefined)
  const [first] = found
  if (!first || found.length < 2 || found.some((entry) => entry.track !== first.track)) return state
  if (wouldBury(first.track, new Set(clipIds))) return state
  const clips = inTimeOrder(found.map((entry) => entry.clip))
  const joinInto = (joined: TimelineClip) => selectIds(replaceByOne(state, clips, joined), [joined.id])
  if (clips.slice(1).every((clip, index) => isThroughEdit(clips[index]!, clip)))
    return joinInto(clips.reduce(joinClips))
  if (clips.every((clip) => clip.type === 'text')) return joinInto(joinTexts(clips))
  return clips.every((clip) => clip.type !== 'audio') ? nest(state, clips) : state
}

interface ReplaceText {
  search: string
  replace: string
  caseSensitive?: boolean
  useRegex?: boolean
}

function replaceText(state: EditorState, payload: ReplaceText): EditorState {
  const { search, replace, caseSensitive, useRegex } = payload
  if (!search) return state
  let pattern: RegExp
  try {
    const source = useRegex ? search : search.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
    pattern = new RegExp(source, caseSensitive ? 'g' : 'gi')
  } catch {
    return state
  }
  const change = (text: string) =>
    useRegex ? text.replace(pattern, replace) : text.replace(pattern, () => replace)
  return mapFreeClips(state, (clip) => {
    const next = clip.type === 'text' ? withTexts(clip, change) : clip
    const title = clip.title && change(clip.title)
    return title === clip.title ? next : { ...next, title }
  })
}

export const batchActions = {
  PASTE_ATTRIBUTES: step(pasteAttributes),
  ADD_CLIPS_BATCH: step(addBatch),
  MERGE_CLIPS: step(mergeClips),
  BATCH_REPLACE_TEXT: step(replaceText),
}
