import { isNumber } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import { CUT_TOLERANCE_S, clipEnd, inTimeOrder, isMainTrack, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import type { AgentTool } from '../../types'
import { clipNamed, isText, refuse } from '../input'
import { lineBreaks } from './text'

/** Small models write numbers as texts, and line breaks as two characters. */
function plain(clip: TimelineClip, property: string, value: unknown): unknown {
  if (!isText(value)) return value
  if (property === 'text' && clip.type === 'text') return lineBreaks(value)
  const isNumeric = isNumber(clip.props?.[property]) && value.trim() !== '' && isNumber(Number(value))
  return isNumeric ? Number(value) : value
}

/** Facts of a clip that other tools change: written among its properties nothing would read them. */
const OTHER_TOOLS: Readonly<Record<string, string>> = {
  start: 'move_clip',
  trackId: 'move_clip',
  duration: 'trim_clip',
  inPoint: 'trim_clip',
  outPoint: 'trim_clip',
  speed: 'set_speed',
  rate: 'set_speed',
  x: '"posX"',
  y: '"posY"',
  position: '"posX" and "posY"',
  effects: 'apply_effect',
  transition: 'set_transition',
  transitionIn: 'set_transition',
  transitionOut: 'set_transition',
}

const updateClipProp: AgentTool = {
  name: 'update_clip_prop',
  description:
    'Set one property of a clip to a fixed value: opacity, scale, volume (percent), posX, posY (pixels from the centre), rotation (degrees), text, title, color, fontSize and the like. See props in list_state.',
  input: { clipId: { type: 'string' }, property: { type: 'string' }, value: {} },
  required: ['clipId', 'property', 'value'],
  changes: true,
  run(project, { clipId, property, value }) {
    if (!clipId || !property) refuse('clipId and property are required')
    const { clip } = clipNamed(project.state(), clipId)
    const other = OTHER_TOOLS[property as string]
    if (other) refuse(`${property} is no property to be set here: use ${other}`)
    project.apply([
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId, property, value: plain(clip, property, value) } },
    ])
    return { clipId, property }
  },
}

const splitClip: AgentTool = {
  name: 'split_clip',
  description:
    'Cut a clip in two at a time on the timeline (seconds). splitTime lies inside of the clip: start < splitTime < start + duration.',
  input: { clipId: { type: 'string' }, splitTime: { type: 'number' } },
  required: ['clipId', 'splitTime'],
  changes: true,
  run(project, { clipId, splitTime }) {
    if (!clipId || !isNumber(splitTime)) refuse('clipId and splitTime (number) are required')
    const { clip } = clipNamed(project.state(), clipId)
    if (splitTime <= clip.start || splitTime >= clipEnd(clip))
      refuse(`splitTime ${splitTime} is outside clip range [${clip.start}, ${clipEnd(clip)}]`)
    project.apply([{ type: 'SPLIT_CLIP', payload: { clipId, splitTime } }])
    return { clipId, splitTime }
  },
}

const TRIM_FIELDS = ['newStart', 'newDuration', 'newInPoint', 'newOutPoint'] as const

/** As by mouse on the main track: first the beginning, then the end, and what lies behind follows. */
function rippledTrim(
  clip: TimelineClip,
  ends: { newDuration: number; newInPoint: number; newOutPoint: number },
): EditorAction[] {
  const { id: clipId, duration } = clip
  const range = sourceRangeOf(clip)
  const pace = (range.out - range.in) / duration || 1
  const cutOff = (ends.newInPoint - range.in) / pace
  const isStartKept = Math.abs(cutOff) < CUT_TOLERANCE_S || cutOff >= duration
  const rest = isStartKept ? duration : duration - cutOff
  const start = { clipId, newDuration: rest, newInPoint: ends.newInPoint, newOutPoint: range.out }
  const isEndKept = !isStartKept && Math.abs(rest - ends.newDuration) < CUT_TOLERANCE_S
  return [
    ...(isStartKept ? [] : [{ type: 'RIPPLE_TRIM_START', payload: start } as const]),
    ...(isEndKept ? [] : [{ type: 'RIPPLE_TRIM_CLIP', payload: { clipId, ...ends } } as const]),
  ]
}

const trimClip: AgentTool = {
  name: 'trim_clip',
  description:
    'Give a clip a new start and duration on the timeline and a new in and out point in its source, all in seconds. To cut 1 s off the beginning: newInPoint = inPoint + 1, newDuration = duration - 1. Must not reach into its neighbours, except on the main track, where the clips behind it follow by themselves.',
  input: {
    clipId: { type: 'string' },
    newStart: { type: 'number' },
    newDuration: { type: 'number' },
    newInPoint: { type: 'number' },
    newOutPoint: { type: 'number' },
  },
  required: ['clipId', ...TRIM_FIELDS],
  changes: true,
  run(project, { clipId, newStart, newDuration, newInPoint, newOutPoint }) {
    if (!clipId) refuse('clipId is required')
    const times = [newStart, newDuration, newInPoint, newOutPoint]
    if (!times.every(isNumber)) refuse(`${TRIM_FIELDS.join(', ')} must all be numbers`)
    const { clip, track } = clipNamed(project.state(), clipId)
    if (isMainTrack(track)) {
      project.apply(rippledTrim(clip, { newDuration, newInPoint, newOutPoint }))
      const note = 'the clips behind it on the main track follow, so it leaves no gap'
      return { clipId, start: clip.start, note }
    }
    const payload = { clipId, newStart, newDuration, newInPoint, newOutPoint }
    project.apply([{ type: 'TRIM_CLIP_FULL', payload }])
    return { clipId }
  },
}

const deleteClip: AgentTool = {
  name: 'delete_clip',
  description: 'Delete a clip. With forceRipple the clips behind it close the gap.',
  input: { clipId: { type: 'string' }, forceRipple: { type: 'boolean' } },
  required: ['clipId'],
  changes: true,
  run(project, { clipId, forceRipple }) {
    if (!clipId) refuse('clipId is required')
    const { clip } = clipNamed(project.state(), clipId)
    if (clip.locked) refuse(`clip ${clipId} is locked`)
    project.apply([{ type: 'DELETE_CLIP', payload: { clipId, forceRipple: Boolean(forceRipple) } }])
    return { clipId }
  },
}

const moveClip: AgentTool = {
  name: 'move_clip',
  description:
    'Move a clip to another start (seconds), also to another track of the same kind. On the main track the others make room, so clips change places.',
  input: { clipId: { type: 'string' }, start: { type: 'number' }, trackId: { type: 'string' } },
  required: ['clipId', 'start'],
  changes: true,
  run(project, { clipId, start, trackId }) {
    if (!clipId || !isNumber(start)) refuse('clipId and start (number) are required')
    const { track } = clipNamed(project.state(), clipId)
    const newStart = Math.max(0, start)
    if (trackId && trackId !== track.id) {
      if (!project.state().tracks.some(({ id }) => id === trackId)) refuse(`track ${trackId} not found`)
      project.apply([
        {
          type: 'MOVE_CLIP_BETWEEN_TRACKS',
          payload: { clipId, sourceTrackId: track.id, targetTrackId: trackId, newStart },
        },
      ])
    } else {
      // The main track has no free places: the clip goes before the first one that the time doesn't pass.
      const next = inTimeOrder(track.clips).find(
        (other) => other.id !== clipId && newStart < other.start + other.duration / 2,
      )
      const order = isMainTrack(track) && { beforeClipId: next?.id ?? null }
      project.apply([{ type: 'MOVE_CLIP', payload: { clipId, newStart, ...order } }])
    }
    return { clipId, trackId: trackId || track.id }
  },
}

const setTransition: AgentTool = {
  name: 'set_transition',
  description:
    'Set the transition at an edge of a clip. direction "in" is its beginning (with the clip before it), "out" its end (with the clip after it). kind is a transition such as fade, crossfade, dip-black, wipe-left, push-left, zoom-in, iris or flash; duration in seconds. kind "none" takes the transition away. The two clips must touch.',
  input: {
    clipId: { type: 'string' },
    direction: { type: 'string', enum: ['in', 'out'] },
    kind: { type: 'string' },
    duration: { type: 'number' },
  },
  required: ['clipId', 'direction', 'kind', 'duration'],
  changes: true,
  run(project, { clipId, direction, kind, duration }) {
    if (!clipId || !direction || !kind || !isNumber(duration))
      refuse('clipId, direction, kind, duration are required')
    if (direction !== 'in' && direction !== 'out') refuse(`direction must be in|out, got ${direction}`)
    const { clip, track } = clipNamed(project.state(), clipId)
    const isIn = direction === 'in'
    const clips = inTimeOrder(track.clips)
    const neighbour = clips[clips.indexOf(clip) + (isIn ? -1 : 1)]
    // A record without a length would be drawn as the usual one.
    const isGone = kind === 'none' || kind === 'cut' || duration <= 0
    const transition = isGone ? null : { type: kind, duration }
    const [first, second] = isIn ? [neighbour, clip] : [clip, neighbour]
    const overlap = first && second ? clipEnd(first) - second.start : 0
    const other = neighbour && overlap >= -CUT_TOLERANCE_S ? neighbour.id : null
    const [clipAId, clipBId] = isIn ? [other, clipId] : [clipId, other]
    project.apply([{ type: 'ADD_TRANSITION', payload: { clipAId, clipBId, transition } }])
    const side = isIn ? 'preceding' : 'following'
    const gap = Math.abs(overlap).toFixed(3)
    let note: string | undefined
    if (!neighbour) note = `no ${side} clip on this track — the transition is stored but nothing will render`
    else if (overlap < -CUT_TOLERANCE_S)
      note = `the clips do not touch (gap ${gap}s) — the transition is stored but renders as a hard cut; move them together to see it`
    return { clipId, direction, kind, duration, overlap, ...(note && { note }) }
  },
}

export const clipTools = [updateClipProp, splitClip, trimClip, deleteClip, moveClip, setTransition]
