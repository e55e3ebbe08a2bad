import { clamp, extentOf, groupedBy, hundredths, tenths } from '@/common/basics'
import { easingHandles } from '@/common/easing'
import { actionWith, type EditorAction } from '@/common/editing'
import { subCurve } from '@/common/graphics'
import { constantVelocityTimes, keyframeValueAt } from '@/common/keyframes'
import {
  type BezierHandles,
  type EasingName,
  isInClip,
  type Keyframe,
  type TimelineClip,
} from '@/common/project'
import { curvesOf, type KeyframeLists, type KeyframeRef, numberOf, TIME_REMAP } from './graph/curves'
import type { Handle, Plot } from './graph/plot'
import { handlesOfVelocity, type Velocity, velocityOf } from './tools/velocity'

type Lists = Map<string, Keyframe[]>

/** The time remap is kept apart from the other properties, and is changed as a whole. */
export const setList = (clipId: string, property: string, keyframes: Keyframe[]): EditorAction =>
  property === TIME_REMAP
    ? actionWith('SET_TIME_REMAP', { clipId, enabled: true, keyframes: keyframes as Keyframe<number>[] })
    : { type: 'SET_KEYFRAMES', payload: { clipId, property, keyframes } }

const SAME_TIME = 0.001
/** Of the graph, within which a dragged keyframe takes over the time of another. */
const SNAP = 8

export interface KeyframeDrag {
  /** As everything was when the drag began. */
  curves: KeyframeLists
  grabbed: KeyframeRef
  moving: readonly KeyframeRef[]
}

/** The time of another keyframe near the pointer. */
function snappedTime({ curves, moving }: KeyframeDrag, plot: Plot, visible: readonly string[], time: number) {
  const reach = plot.timeAt(plot.xOf(0) + SNAP)
  const isMoving = (property: string, index: number) =>
    moving.some((ref) => ref.property === property && ref.index === index)
  const near = visible.map((property) =>
    curves[property]?.find((one, index) => !isMoving(property, index) && Math.abs(one.time - time) < reach),
  )
  return near.findLast(Boolean)?.time
}

/** Moves the held keyframe to the pointer and the other selected ones with it; one in its place gives way. */
export function dragKeyframes(
  drag: KeyframeDrag,
  plot: Plot,
  visible: readonly string[],
  pointer: { time: number; value: number },
  snaps: boolean,
): { lists: Lists; moved: KeyframeRef[] } {
  const { curves, grabbed, moving } = drag
  const held = curves[grabbed.property]![grabbed.index]!
  const wanted =
    (snaps ? snappedTime(drag, plot, visible, pointer.time) : undefined) ?? hundredths(pointer.time)
  // Those that a cut has left outside go along, but hold nothing up.
  const times = moving
    .map(({ property, index }) => curves[property]![index]!)
    .filter((keyframe) => isInClip(plot, keyframe))
    .map(({ time }) => time)
  const [first, last] = extentOf(times)
  const later = clamp(wanted - held.time, -first, plot.duration - last)
  const higher = tenths(pointer.value) - numberOf(held.value)
  const lists: Lists = new Map()
  const moved: KeyframeRef[] = []
  for (const [property, refs] of groupedBy(moving, ({ property }) => property)) {
    const indices = new Set(refs.map(({ index }) => index))
    const list = curves[property]!
    // A few pixels of a place would be much for an opacity.
    const rise = property === grabbed.property ? higher : 0
    const taken = list
      .filter((_, index) => indices.has(index))
      .map((keyframe) => ({
        ...keyframe,
        time: keyframe.time + later,
        value: typeof keyframe.value === 'number' ? keyframe.value + rise : keyframe.value,
      }))
    const others = list.filter(
      (keyframe, index) =>
        !indices.has(index) && !taken.some(({ time }) => Math.abs(time - keyframe.time) < SAME_TIME),
    )
    const next = [...others, ...taken].sort((a, b) => a.time - b.time)
    lists.set(property, next)
    moved.push(...taken.map((keyframe) => ({ property, index: next.indexOf(keyframe) })))
  }
  return { lists, moved }
}

/** The curve of a segment after one of its handles went to the pointer. */
export function dragHandle(
  curves: KeyframeLists,
  { property, index, side }: Handle,
  pointer: { time: number; value: number },
): BezierHandles {
  const [from, to] = [curves[property]![index]!, curves[property]![index + 1]!]
  const [outX, outY, inX, inY] = easingHandles(from)
  const [dt, dv] = [to.time - from.time, numberOf(to.value) - numberOf(from.value)]
  const x = dt > 0 ? clamp((pointer.time - from.time) / dt, 0, 1) : side === 'out' ? 0.33 : 0.67
  const y = dv === 0 ? (side === 'out' ? 0 : 1) : (pointer.value - numberOf(from.value)) / dv
  return side === 'out' ? { outX: x, outY: y, inX, inY } : { outX, outY, inX: x, inY: y }
}

export const setEasing = (
  clipId: string,
  refs: readonly KeyframeRef[],
  easing: EasingName,
  bezierHandles?: BezierHandles,
): EditorAction[] =>
  refs.map(({ property, index }) =>
    actionWith('SET_KEYFRAME_EASING', { clipId, property, keyframeIndex: index, easing, bezierHandles }),
  )

/** Shapes the curves that meet at a keyframe: it is reached by that of the one before it. */
export function setHandles(
  clip: TimelineClip,
  { property, index }: KeyframeRef,
  { inX, inY, outX, outY }: BezierHandles,
): EditorAction[] {
  const shape = (at: number, side: BezierHandles) => {
    const keyframe = curvesOf(clip)[property]?.[at]
    if (!keyframe) return []
    const [startX, startY, endX, endY] = easingHandles(keyframe)
    const handles = { outX: startX, outY: startY, inX: endX, inY: endY, ...side }
    return setEasing(clip.id, [{ property, index: at }], 'bezier', handles)
  }
  return [
    ...(inX === undefined ? [] : shape(index - 1, { inX, inY })),
    ...(outX === undefined ? [] : shape(index, { outX, outY })),
  ]
}

/** Gives a keyframe some of a speed, each side by itself. */
export function setVelocity(clip: TimelineClip, ref: KeyframeRef, changed: Partial<Velocity>) {
  const list = curvesOf(clip)[ref.property]!
  const around = [list[ref.index]!, list[ref.index - 1], list[ref.index + 1]] as const
  const handles = handlesOfVelocity({ ...velocityOf(...around), ...changed }, ...around)
  const isMeant = ([name]: [string, number]) =>
    Object.keys(changed).some((one) => one.startsWith(name.slice(0, -1)))
  return setHandles(clip, ref, Object.fromEntries(Object.entries(handles).filter(isMeant)))
}

/** A remap keeps its ends: without them the clip has no picture there. */
export function removeKeyframes(clip: TimelineClip, refs: readonly KeyframeRef[]): EditorAction[] {
  const curves = curvesOf(clip)
  return [...groupedBy(refs, ({ property }) => property)].flatMap(([property, gone]) => {
    const list = curves[property]
    if (!list) return []
    const indices = new Set(gone.map(({ index }) => index))
    const isEnd = (index: number) => property === TIME_REMAP && (index === 0 || index === list.length - 1)
    const rest = list.filter((_, index) => !indices.has(index) || isEnd(index))
    if (rest.length === list.length) return []
    if (list.length > 1) return [setList(clip.id, property, rest)]
    // What is seen stays when the last one goes.
    return [actionWith('REMOVE_KEYFRAME', { clipId: clip.id, property, time: list[0]!.time })]
  })
}

export interface CopiedKeyframe {
  property: string
  keyframe: Keyframe
}

/** The earliest one comes to `at`, in seconds of the clip. */
export function pasteKeyframes(clip: TimelineClip, copied: readonly CopiedKeyframe[], at = 0) {
  const [first] = extentOf(copied.map(({ keyframe }) => keyframe.time))
  return copied.map(({ property, keyframe }) => {
    const pasted = { ...keyframe, time: at + keyframe.time - first, id: `kf_${crypto.randomUUID()}` }
    return { type: 'ADD_KEYFRAME' as const, payload: { clipId: clip.id, property, keyframe: pasted } }
  })
}

/** Whether the position can run along its path at one speed. */
export const canRove = ({ posX, posY }: KeyframeLists) => (posX?.length ?? 0) > 2 && (posY?.length ?? 0) > 2

/** The same curve, with a keyframe also at another time. */
function cutAt(list: Keyframe<number>[], time: number): Keyframe<number>[] {
  const at = list.findLastIndex((keyframe) => keyframe.time <= time)
  const [from, to] = [list[at], list[at + 1]]
  const cut = { time, value: keyframeValueAt({ way: list }, 'way', time), easing: from?.easing }
  if (!from || !to || !/bezier|ease/.test(from.easing ?? '')) return list.toSpliced(at + 1, 0, cut)
  const share = (time - from.time) / (to.time - from.time)
  const piece = ({ bezierPoints: _, ...rest }: Keyframe<number>, start: number, end: number) => {
    const [outX, outY, inX, inY] = subCurve(easingHandles(from), start, end) ?? []
    return { ...rest, easing: 'bezier' as const, bezierHandles: { outX, outY, inX, inY } }
  }
  return list.toSpliced(at, 1, piece(from, 0, share), piece(cut, share, 1))
}

/** Has a property change at one speed, or two of them run along their path at one. */
export function rove(clip: TimelineClip, ...properties: string[]): EditorAction[] {
  const curves = curvesOf(clip)
  const lists = properties.map((property) => curves[property] as Keyframe<number>[])
  if (!lists.flat().every((keyframe) => typeof keyframe?.value === 'number')) return []
  const ways = lists.map((list) => {
    const isOwn = (time: number) => list.some((one) => Math.abs(one.time - time) < SAME_TIME)
    return lists.flat().reduce((way, { time }) => (isOwn(time) ? way : cutAt(way, time)), list)
  })
  const newTimes = constantVelocityTimes(ways[0]!, ways[1])
  return properties.flatMap((property, i) => [
    ...(ways[i] === lists[i] ? [] : [setList(clip.id, property, ways[i]!)]),
    actionWith('SET_ROVING_KEYFRAMES', { clipId: clip.id, property, newTimes }),
  ])
}
