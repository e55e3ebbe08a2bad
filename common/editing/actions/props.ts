import { type ClipProps, type EditorState, sourceRange, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { parentIdOf } from '@/common/timeline'
import { clipTitle, labelled } from '../history/names'
import { propertyChangeLabel } from '../history/properties'
import { findClip, mapAllClips, updateClipById } from '../ops/find'
import { setKeyframeAt } from '../ops/keyframes'
import { merging, step } from '../reducer/definition'

/** Readers look for these on the clip itself. */
const MIRRORED = ['locked', 'title', 'text', 'notes', 'blendMode'] as const

export function withProps(clip: TimelineClip, patch: ClipProps): TimelineClip {
  const props = { ...clip.props, ...patch }
  for (const key of Object.keys(patch)) if (patch[key] === undefined) delete props[key]
  const next: TimelineClip = { ...clip, props }
  for (const key of MIRRORED) if (key in patch) Object.assign(next, { [key]: patch[key] })
  return next
}

interface PropsChange {
  clipId: string
  property?: string
  value?: unknown
  props?: ClipProps
}

const patchOf = ({ property, value, props }: PropsChange): ClipProps =>
  props ?? (property ? { [property]: value } : {})

function propsLabel(payload: PropsChange, after?: EditorState, before?: EditorState) {
  const title = clipTitle(payload.clipId, after, before)
  for (const [key, value] of Object.entries(patchOf(payload))) {
    const change = propertyChangeLabel(key, value)
    if (change) return labelled(change.label, title, change.value)
  }
  return labelled('Clip-Eigenschaft', title)
}

const changeProps = (state: EditorState, payload: PropsChange) =>
  updateClipById(state, payload.clipId, (clip) => withProps(clip, patchOf(payload)))

/** What auto-keyframe also keys when it is changed on the canvas. */
const PLACEMENT = new Set(['posX', 'posY', 'scale', 'rotation'])

/** A drag on the canvas: what is animated gets a keyframe at that time, or the drag would not show. */
function changeOnCanvas(
  state: EditorState,
  { clipId, props, currentTime }: { clipId: string; props: ClipProps; currentTime?: number },
): EditorState {
  return updateClipById(state, clipId, (clip) => {
    if (currentTime === undefined) return withProps(clip, props)
    const time = Math.min(clip.duration, Math.max(0, currentTime - clip.start))
    const frame = 1 / (state.fps || 30)
    const keyframes = { ...clip.keyframes }
    const fixed: ClipProps = {}
    for (const [key, value] of Object.entries(props)) {
      const isKeyed = keyframes[key]?.length || (state.autoKeyframe && PLACEMENT.has(key))
      // A keyframe of this picture keeps its easing.
      const near = keyframes[key]?.find((keyframe) => Math.abs(keyframe.time - time) < frame / 2)
      if (isKeyed && typeof value === 'number')
        keyframes[key] = setKeyframeAt(keyframes[key], { time, easing: 'ease-in-out', ...near, value })
      else fixed[key] = value
    }
    return withProps({ ...clip, keyframes }, fixed)
  })
}

const flip =
  (field: 'disabled' | 'shy') =>
  (state: EditorState, { clipId }: { clipId: string }) =>
    updateClipById(state, clipId, (clip) => ({ ...clip, [field]: !clip[field] }))

type AlignType = 'left' | 'centerH' | 'right' | 'top' | 'centerV' | 'bottom' | 'distributeH' | 'distributeV'

interface Align {
  clipIds: string[]
  alignType: AlignType
  canvasWidth?: number
  canvasHeight?: number
}

/** Where the clip's box lies on the canvas: its place and size along one axis. */
function boxOf(state: EditorState, clip: TimelineClip, axis: 'x' | 'y', canvas: { x: number; y: number }) {
  const medium = state.media.find((item) => item.id === clip.mediaId)
  const size = { x: medium?.width || canvas.x, y: medium?.height || canvas.y }
  const fit = Math.min(canvas.x / size.x, canvas.y / size.y)
  const scale = (clip.props?.scale || 100) / 100
  return {
    at: clip.props?.[axis === 'x' ? 'posX' : 'posY'] ?? 0,
    half: (size[axis] * fit * scale) / 2,
  }
}

function align(state: EditorState, payload: Align): EditorState {
  const { alignType, clipIds } = payload
  const axis = ['left', 'centerH', 'right', 'distributeH'].includes(alignType) ? 'x' : 'y'
  const canvas = { x: payload.canvasWidth || 1920, y: payload.canvasHeight || 1080 }
  const clips = clipIds.map((id) => findClip(state.tracks, id)?.clip).filter((clip) => clip !== undefined)
  if (clips.length < 2) return state
  const boxes = new Map(clips.map((clip) => [clip.id, boxOf(state, clip, axis, canvas)]))
  const places = new Map<string, number>()
  if (alignType.startsWith('distribute')) {
    const ordered = [...boxes].sort(([, a], [, b]) => a.at - b.at)
    const first = ordered[0]![1].at
    const gap = (ordered.at(-1)![1].at - first) / (ordered.length - 1)
    ordered.forEach(([id], index) => {
      places.set(id, first + gap * index)
    })
  } else {
    const low = Math.min(...[...boxes.values()].map(({ at, half }) => at - half))
    const high = Math.max(...[...boxes.values()].map(({ at, half }) => at + half))
    for (const [id, { half }] of boxes)
      places.set(
        id,
        alignType === 'left' || alignType === 'top'
          ? low + half
          : alignType === 'right' || alignType === 'bottom'
            ? high - half
            : (low + high) / 2,
      )
  }
  const property = axis === 'x' ? 'posX' : 'posY'
  return mapAllClips(state, (clip) =>
    places.has(clip.id) && places.get(clip.id) !== clip.props?.[property]
      ? withProps(clip, { [property]: places.get(clip.id) })
      : clip,
  )
}

const setField =
  <Key extends keyof TimelineClip>(key: Key) =>
  (state: EditorState, clipId: string, value: TimelineClip[Key]) =>
    updateClipById(state, clipId, { [key]: value })

const setParent = (state: EditorState, clipId: string, parentClipId: string | null) =>
  updateClipById(state, clipId, (clip) => {
    if ((parentIdOf(clip) ?? null) === parentClipId) return clip
    return { ...(clip.props?.parentId ? withProps(clip, { parentId: undefined }) : clip), parentClipId }
  })

/** A piece of a clip that ran backwards shows the same stretch of its medium when it runs forwards again. */
function forwardRange(clip: TimelineClip): Partial<TimelineClip> {
  const { isReversed, reversedMediaPath, reversedSourceIn: from, reversedSourceOut: to } = clip
  if (!isReversed || !reversedMediaPath || from === undefined || to === undefined) return {}
  const range = sourceRangeOf(clip)
  return sourceRange(from + to - range.out, from + to - range.in)
}

export const propsActions = {
  UPDATE_CLIP_PROPS: merging(changeProps, propsLabel),
  UPDATE_CLIP_PROPS_BATCH: step(changeOnCanvas),
  UPDATE_CLIP_REVERSED: step(
    (
      state,
      {
        clipId,
        isReversed,
        reversedMediaPath,
        reversedSourceIn,
        reversedSourceOut,
      }: {
        clipId: string
        isReversed: boolean
        reversedMediaPath?: string | null
        /** The stretch of the source that the copy holds. */
        reversedSourceIn?: number
        reversedSourceOut?: number
      },
    ) =>
      updateClipById(state, clipId, (clip) => ({
        ...clip,
        ...(!isReversed && forwardRange(clip)),
        isReversed,
        reversedMediaPath: reversedMediaPath ?? null,
        reversedSourceIn,
        reversedSourceOut,
      })),
  ),
  SET_CLIP_LABEL_COLOR: step((state, { clipId, color }: { clipId: string; color: string | null }) =>
    setField('labelColor')(state, clipId, color),
  ),
  SET_PARENT_CLIP: step((state, { clipId, parentClipId }: { clipId: string; parentClipId: string | null }) =>
    isAncestor(state, clipId, parentClipId) ? state : setParent(state, clipId, parentClipId),
  ),
  TOGGLE_CLIP_VISIBILITY: step(flip('disabled')),
  TOGGLE_CLIP_SHY: step(flip('shy')),
  TOGGLE_CLIP_SOLO: step((state, { clipId }: { clipId: string }) =>
    findClip(state.tracks, clipId)
      ? { ...state, soloClipId: state.soloClipId === clipId ? null : clipId }
      : state,
  ),
  ALIGN_CLIPS: step(align),
}

/** A clip that followed itself would send every reader of transforms round in circles. */
function isAncestor(state: EditorState, clipId: string, parentId: string | null): boolean {
  for (let id: string | null | undefined = parentId, steps = 0; id && steps < 100; steps++) {
    if (id === clipId) return true
    const parent: TimelineClip | undefined = findClip(state.tracks, id)?.clip
    id = parent && parentIdOf(parent)
  }
  return false
}
