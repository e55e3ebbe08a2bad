import { keyframeValueAt } from '@/common/keyframes'
import { isLed, isPinned } from '@/common/motion'
import {
  type ClipProps,
  canvasOf,
  clipPropertiesOf,
  type EditorState,
  isInClip,
  isOfClip,
  isOwnField,
  type KeyframeMap,
  mediumOf,
  OWN_FIELDS,
  type PropsPatch,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { playedPiece, sourceRangeOf } from '@/common/speed'
import { defaultTextMeasure, textsOf, withText } from '@/common/text'
import { follows } from '@/common/timeline'
import { centredOnPath, laidOutAnew, titleHeight, widthsOf } from '@/common/titles'
import { clipTitle, labelled } from '../history/names'
import { propertyChangeLabel } from '../history/properties'
import { align } from '../ops/align'
import { boxWithPicture } from '../ops/boxWithPicture'
import { isDuckedOnly } from '../ops/ducking'
import {
  allClips,
  changeEntry,
  findClip,
  mapAllClips,
  mapClipsEverywhere,
  updateClipById,
  updateTrack,
} from '../ops/find'
import { setKeyframeAt, withKeyframes } from '../ops/keyframes'
import { onSamePictures } from '../ops/moments'
import { splitSide } from '../ops/splitSide'
import { withSyncLock } from '../ops/syncLock'
import { merging, silent, step } from '../reducer/definition'
import { clipStep, flipping, onClip, putting } from './clipField'
import { withoutHidden } from './selection'

/** The clip with other values; `time` is that after its start at which it says them. */
export function withProps(clip: TimelineClip, { text, ...given }: PropsPatch, time?: number): TimelineClip {
  // What no longer gives way is as loud as ever, and music hears who speaks once nothing is drawn for it.
  const isUndrawn = clip.props?.duckAmount === 0 && !clip.keyframes?.volume?.length
  const isOver = isUndrawn ? given.isDuckable !== undefined : given.isDuckable === false && isDuckedOnly(clip)
  const others = isOver ? { duckAmount: undefined, ...given } : given
  const isWritten = clip.type === 'text' && typeof text === 'string'
  // What hears by itself who speaks would go down twice.
  const isFreed = 'duckAmount' in others && others.duckAmount !== 0 && isDuckedOnly(clip)
  const said = isWritten ? withText(clip, text, time) : isFreed ? withKeyframes(clip, 'volume', []) : clip
  const patch = isWritten || text === undefined ? others : { ...others, text }
  const props: ClipProps = { ...said.props, ...splitSide(said.props, patch) }
  const next: TimelineClip = { ...said, props }
  for (const [name, value] of Object.entries(patch)) {
    if (isOwnField(name)) Object.assign(next, { [OWN_FIELDS[name]]: value })
    else if (value === undefined) delete props[name]
    else props[name] = value
  }
  return next
}

/** How large a title is that stays at a side of the frame by its own width. */
const sizeBeside = (clip: TimelineClip) =>
  clip.props?.responsive?.isFitted && !isPinned(clip)
    ? `${widthsOf(clip, defaultTextMeasure()).line * (clip.props.scale ?? 100)} ${titleHeight(clip)}`
    : undefined

/** A title with other words or letters has its lines and its place anew, but for what came with them. */
export function laidOutIn(
  state: EditorState,
  old: TimelineClip,
  clip: TimelineClip,
  given: PropsPatch = {},
): TimelineClip {
  const said = (one: TimelineClip) => JSON.stringify(textsOf(one))
  if (clip.type !== 'text') return clip
  if (said(old) === said(clip) && sizeBeside(old) === sizeBeside(clip))
    return withProps(clip, centredOnPath(old, clip))
  const laid = Object.entries(laidOutAnew(old, clip, canvasOf(state))).filter(([name]) => !(name in given))
  return withProps(clip, Object.fromEntries(laid))
}

interface PropsChange {
  clipId: string
  /** Where the clip lies, when that isn't the open composition. */
  compositionId?: string
  property?: string
  value?: unknown
  props?: PropsPatch
  /** What a tool notes among its settings of the quality, which others may change meanwhile; null takes it away. */
  notes?: Record<string, unknown>
  /** Seconds after its start at which a text is written that changes over time. */
  time?: number
  /** Whether the box of the frame that a small picture is limited to goes along with its place. */
  withBox?: boolean
  /** What other clips of the same composition get with it, in one pass over the film. */
  others?: readonly { clipId: string; props: PropsPatch }[]
}

interface LaidClip {
  clipId: string
  props: PropsPatch
  keyframes: KeyframeMap
}

/** Another format lays all clips anew, wherever they are, also those that are locked. */
function layClips(state: EditorState, laid: readonly LaidClip[]): EditorState {
  const known = new Map(laid.map((one) => [one.clipId, one]))
  return mapClipsEverywhere(state, (clip) => {
    const { props, keyframes } = known.get(clip.id) ?? {}
    return props ? { ...withProps(clip, props), keyframes: { ...clip.keyframes, ...keyframes } } : clip
  })
}

const patchOf = ({ property, value, props }: PropsChange): PropsPatch =>
  props ?? (property ? { [property]: value } : {})

function propsLabel(payload: PropsChange, after?: EditorState, before?: EditorState) {
  const title = clipTitle(payload.clipId, after, before)
  for (const [key, value] of Object.entries(patchOf(payload))) {
    const change = propertyChangeLabel(key, value)
    if (change) return labelled(change.label, title, change.value)
  }
  return labelled('Clip-Eigenschaft', title)
}

function withOthers(state: EditorState, others: PropsChange['others']): EditorState {
  if (!others) return state
  const patches = new Map(others.map(({ clipId, props }) => [clipId, props]))
  return mapAllClips(state, (clip) => {
    const props = patches.get(clip.id)
    return props ? laidOutIn(state, clip, withProps(clip, props), props) : clip
  })
}

/** Whether music was drawn low in the middle of a clip. */
function isLowUnder(music: TimelineClip, voice: TimelineClip) {
  const [time, levels] = [voice.start + voice.duration / 2 - music.start, music.keyframes!.volume!]
  const lowest = Math.min(...levels.map(({ value }) => Number(value)))
  return isInClip(music, { time }) && Number(keyframeValueAt(music.keyframes, 'volume', time)) <= lowest
}

/** Music that was drawn low for all of a film hears by itself who speaks, once that is said of some clips alone. */
function hearingSpeech(state: EditorState, given: NonNullable<PropsChange['others']>): EditorState {
  const isSaid = given.some(({ props }) => props.isSpeech === true)
  const music = given.filter(({ props }) => props.isDuckable === true && !('duckAmount' in props))
  if (!isSaid && music.length === 0) return state
  const voices = allClips(state.tracks).filter(({ props }) => props?.isSpeech)
  if (voices.length === 0) return state
  return mapAllClips(state, (clip) => {
    const isMeant = music.some(({ clipId }) => clipId === clip.id)
    if (!clip.props?.isDuckable || !isDuckedOnly(clip) || !(isMeant || isSaid)) return clip
    // It stays low for those of whom nobody has said that they speak.
    return isMeant || voices.some((voice) => isLowUnder(clip, voice))
      ? withProps(clip, { duckAmount: undefined })
      : { ...clip, props: { ...clip.props, duckAmount: undefined } }
  })
}

function changeProps(state: EditorState, payload: PropsChange): EditorState {
  const { clipId, compositionId, notes } = payload
  const given = patchOf(payload)
  const change = (clip: TimelineClip) => {
    const noted =
      notes &&
      Object.entries({ ...(clip.props?.quality as object), ...notes }).filter(([, value]) => value !== null)
    const patch = noted ? { ...given, quality: Object.fromEntries(noted) } : given
    const along = payload.withBox && boxWithPicture(clip, patch, state)
    return laidOutIn(state, clip, withProps(clip, { ...patch, ...along }, payload.time), patch)
  }
  const changed = (open: EditorState) => {
    const all = [{ clipId, props: given }, ...(payload.others ?? [])]
    const next = hearingSpeech(withOthers(updateClipById(open, clipId, change), payload.others), all)
    return all
      .filter(({ props }) => props.isSpeech !== undefined)
      .flatMap((sound) => findClip(next.tracks, sound.clipId)?.track.id ?? [])
      .reduce((state, trackId) => updateTrack(state, trackId, withSyncLock), next)
  }
  if (!compositionId || compositionId === state.activeCompositionId) return changed(state)
  return changeEntry(state, 'compositions', compositionId, (composition) => {
    const { tracks } = changed({ ...state, tracks: composition.tracks })
    return tracks === composition.tracks ? composition : { ...composition, tracks }
  })
}

/** What auto-keyframe also keys when it is changed on the canvas. */
const PLACEMENT = new Set<string>(clipPropertiesOf('place', 'stretch', 'space'))

/** The clip with other values at a time of the timeline: what is animated gets a keyframe there, or they would not show. */
export function withPropsAt(
  state: Pick<
    EditorState,
    'autoKeyframe' | 'fps' | 'media' | 'canvasSettings' | 'canvasWidth' | 'canvasHeight'
  >,
  clip: TimelineClip,
  props: PropsPatch,
  currentTime: number,
): TimelineClip {
  const { autoKeyframe, fps } = state
  const time = Math.min(clip.duration, Math.max(0, currentTime - clip.start))
  const frame = 1 / (fps || 30)
  const keyframes = { ...clip.keyframes }
  const fixed: PropsPatch = {}
  for (const [key, value] of Object.entries(props)) {
    const isKeyed = keyframes[key]?.length || (autoKeyframe && PLACEMENT.has(key))
    // A keyframe of this picture keeps its easing.
    const near = keyframes[key]?.find((keyframe) => Math.abs(keyframe.time - time) < frame / 2)
    if (!isKeyed || typeof value !== 'number') fixed[key] = value
    else if (isLed(clip) && key.startsWith('pos') && !autoKeyframe) {
      // What follows something goes on beside it.
      const by = value - keyframeValueAt(clip.keyframes, key, time)
      keyframes[key] = keyframes[key]!.map((one) => ({ ...one, value: Number(one.value) + by }))
    } else keyframes[key] = setKeyframeAt(keyframes[key], { time, easing: 'ease-in-out', ...near, value })
  }
  const moved = { ...clip, keyframes }
  return withProps(moved, { ...fixed, ...boxWithPicture(moved, props, state) })
}

const changeOnCanvas = onClip(
  (clip, { props, currentTime }: { props: PropsPatch; currentTime?: number }, state) =>
    currentTime === undefined ? withProps(clip, props) : withPropsAt(state, clip, props, currentTime),
)

const runsBack = ({ isReversed, reversedMediaPath }: TimelineClip) => Boolean(isReversed && reversedMediaPath)

/** With the copy that runs backwards, and the stretch of the source that it holds. */
type Direction = { isReversed: boolean } & Pick<
  TimelineClip,
  'reversedMediaPath' | 'reversedSourceIn' | 'reversedSourceOut'
>

/** A piece of a clip that ran backwards shows the same stretch of its medium when it runs forwards again. */
function forwardRange(clip: TimelineClip): Partial<TimelineClip> {
  const { isReversed, reversedMediaPath, reversedSourceIn: from, reversedSourceOut: to } = clip
  if (!isReversed || !reversedMediaPath || from === undefined || to === undefined) return {}
  const [range, piece] = [sourceRangeOf(clip), playedPiece(clip)]
  const by = from + to - piece.out - piece.in
  return sourceRange(range.in + by, range.out + by)
}

export const propsActions = {
  UPDATE_CLIP_PROPS: merging(changeProps, propsLabel),
  LAY_CLIPS: silent(layClips),
  UPDATE_CLIP_PROPS_BATCH: step(changeOnCanvas, propsLabel),
  UPDATE_CLIP_REVERSED: clipStep((clip, payload: Direction, { media }) => {
    const now = {
      ...clip,
      ...(!payload.isReversed && forwardRange(clip)),
      isReversed: payload.isReversed,
      reversedMediaPath: payload.reversedMediaPath ?? null,
      reversedSourceIn: payload.reversedSourceIn,
      reversedSourceOut: payload.reversedSourceOut,
    }
    // A picture that ended at a time begins there.
    const picture = 1 / (mediumOf(clip, media)?.fps || 30) / (clip.speed?.rate || 1)
    return runsBack(clip) === runsBack(now) ? now : onSamePictures(clip, now, -picture)
  }),
  SET_CLIP_LABEL_COLOR: step(putting('labelColor', 'color'), 'Label-Farbe'),
  SET_PARENT_CLIP: clipStep((clip, { parentClipId }: { parentClipId: string | null }, state) =>
    (clip.parentClipId || null) === parentClipId || isAncestor(state, clip.id, parentClipId)
      ? clip
      : { ...clip, parentClipId, parentPieces: undefined },
  ),
  TOGGLE_CLIP_VISIBILITY: step(flipping('disabled'), 'Clip ein-/ausblenden'),
  TOGGLE_CLIP_SHY: step(
    (state, clip: { clipId: string }) => withoutHidden(flipping('shy')(state, clip)),
    'Clip zurückhaltend',
  ),
  TOGGLE_CLIP_SOLO: step((state, { clipId }: { clipId: string }) =>
    findClip(state.tracks, clipId)
      ? { ...state, soloClipId: isOfClip(clipId, state.soloClipId) ? null : clipId }
      : state,
  ),
  ALIGN_CLIPS: step(align, 'Clips ausrichten'),
}

/** A clip that followed itself would send every reader of transforms round in circles. */
function isAncestor({ tracks }: EditorState, clipId: string, parentId: string | null): boolean {
  const find = (id: string | null) => findClip(tracks, id)?.clip
  const parent = find(parentId)
  return parentId === clipId || (parent !== undefined && follows(parent, clipId, find))
}
