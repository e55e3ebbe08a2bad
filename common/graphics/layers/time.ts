/*
 * Translates a time of the composition into a layer's own time, and from there into the frame
 * shown of a nested composition. A time remap property takes precedence over start time and
 * stretch. Playing backwards needs care at frame boundaries, so the remapped path first finds out
 * which way time runs, while the stretched path shifts by a frame.
 */
import { clamp } from '@/common/basics'
import {
  frameToTicks,
  quantizeTicks,
  secondsToTicks,
  snapTicksToFrame,
  TICK_SNAP_TOLERANCE,
  TICKS_PER_SECOND,
  ticksToFrame,
} from '@/common/time'
import { propertyValueAt } from '../keys/value'
import { findLeafProperty, hasActiveExpression } from '../model/tree'
import type { FrameRate, GraphicCompBody, GraphicLayer, GraphicLeaf } from '../model/types'

export const TIME_REMAP = 'timeRemap'
export const TIME_REMAP_FIELD_SPEC = { unit: 's', step: 0.01 }

type TimedLayer = Pick<GraphicLayer, 'root' | 'startTime' | 'stretch'>
type TimedComp = Pick<GraphicCompBody, 'duration' | 'fps'>

/**
 * A missing stretch means 100, the normal speed.
 */
export const layerStretch = ({ stretch }: Pick<GraphicLayer, 'stretch'>): number => stretch ?? 100

export const findTimeRemap = ({ root }: Pick<GraphicLayer, 'root'>): GraphicLeaf | null =>
  findLeafProperty(root, TIME_REMAP)

const remappedSeconds = (leaf: GraphicLeaf, t: number) => Number(propertyValueAt(leaf, t))

/** The layer's own time, in ticks, at a time of the composition. */
export function layerSourceTime(layer: TimedLayer, t: number): number {
  const remap = findTimeRemap(layer)
  if (remap) return secondsToTicks(remappedSeconds(remap, t))
  const stretch = layerStretch(layer)
  // At 200 percent, 100 ticks after the start are 50 ticks of the layer's own time; a negative
  // stretch makes it run down.
  return stretch === 100 ? t - layer.startTime : ((t - layer.startTime) * 100) / stretch
}

/** 1 forwards, -1 backwards, 0 when the picture stands still. */
function sourceTimeDirection(layer: TimedLayer, t: number): number {
  const remap = findTimeRemap(layer)
  if (!remap) return Math.sign(layerStretch(layer))
  const isDriven = hasActiveExpression(remap)
  // A single key without an expression holds one value.
  if (remap.keys.length < 2 && !isDriven) return 0
  const step = TICKS_PER_SECOND / 1000
  // From the last key on, the step is taken backwards, so that the direction of arrival counts
  // there. An expression may go on changing after the keys and is always probed forwards.
  const end = isDriven ? Infinity : Math.max(...remap.keys.map((key) => key.t))
  const at = (time: number) => remappedSeconds(remap, time)
  return Math.sign(t + step <= end ? at(t + step) - at(t) : at(t) - at(t - step))
}

/**
 * The end is exclusive, so the tick before it lies in the last frame.
 */
export const lastFrameTick = ({ duration, fps }: TimedComp): number =>
  duration > 0 ? Math.max(0, frameToTicks(ticksToFrame(duration - 1, fps), fps)) : 0

function remappedFrame(layer: TimedLayer, t: number, { fps }: TimedComp): number {
  const time = layerSourceTime(layer, t)
  if (sourceTimeDirection(layer, t) < 0) {
    const boundary = snapTicksToFrame(time, fps)
    // Backwards, a boundary belongs to the frame before it.
    if (Math.abs(boundary - time) <= TICK_SNAP_TOLERANCE)
      return frameToTicks(ticksToFrame(boundary, fps) - 1, fps)
  }
  return quantizeTicks(time, fps)
}

/** What a layer shows of the composition in it; `fps` belongs to the composition around it. */
export function layerSourceFrame(
  layer: TimedLayer,
  t: number,
  sourceComp: TimedComp | null,
  fps?: FrameRate,
): number {
  if (!sourceComp) return Math.round(layerSourceTime(layer, t))
  let frame: number
  if (findTimeRemap(layer)) frame = remappedFrame(layer, t, sourceComp)
  else {
    // A frame played backwards ends where its source frame begins. With stretch -100 and a start
    // time of 10 frames, composition frame 0 gives 9 instead of 10, the last of ten.
    const shift = fps && layerStretch(layer) < 0 ? frameToTicks(1, fps) : 0
    frame = Math.round(layerSourceTime(layer, t + shift))
  }
  // Times outside the source hold its first or last frame.
  return clamp(frame, 0, lastFrameTick(sourceComp))
}
