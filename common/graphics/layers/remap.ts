import { ticksToSeconds } from '@/common/time'
import { makeKey } from '../keys/key'
import { valuesEqual } from '../model/checks'
import { makeProperty, replaceEntry } from '../model/tree'
import type { FrameRate, GraphicCompBody, GraphicKey, GraphicLayer, GraphicLeaf } from '../model/types'
import { findTimeRemap, layerSourceFrame, layerSourceTime, TIME_REMAP } from './time'

const NAME = 'Zeitverzerrung'

/** A time remap that changes nothing yet: it says what the layer's timing says. */
export function timeRemapFromTiming(
  layer: GraphicLayer,
  [uid, firstId, lastId]: readonly string[],
): GraphicLeaf {
  const secondsAt = (t: number) => ticksToSeconds(layerSourceTime(layer, t))
  const start = secondsAt(layer.inPoint)
  return {
    ...makeProperty(TIME_REMAP, NAME, start, uid),
    keys: [
      makeKey(layer.inPoint, start, firstId),
      makeKey(layer.outPoint, secondsAt(layer.outPoint), lastId),
    ],
  }
}

/** The layer with another time remap, or without one. */
export const withTimeRemap = (layer: GraphicLayer, leaf: GraphicLeaf | null): GraphicLayer =>
  replaceEntry(layer, findTimeRemap(layer), leaf)

const isHeldKey = ({ inInterp, outInterp }: GraphicKey) => inInterp === 'hold' && outInterp === 'hold'

/** Holds the picture that a layer shows at a time; none when it already does just that. */
export function freezeFrameRemap(
  layer: GraphicLayer,
  t: number,
  sourceComp: GraphicCompBody | null,
  [uid, keyId]: readonly string[],
  fps?: FrameRate,
): GraphicLeaf | null {
  const seconds = ticksToSeconds(layerSourceFrame(layer, t, sourceComp, fps))
  const old = findTimeRemap(layer)
  const [key, ...more] = old?.keys ?? []
  const isFrozen =
    key &&
    more.length === 0 &&
    key.t === t &&
    isHeldKey(key) &&
    valuesEqual([key.v, old!.value], [seconds, seconds])
  if (isFrozen) return null
  const leaf = makeProperty(TIME_REMAP, old?.name ?? NAME, seconds, old?.uid ?? uid)
  return { ...leaf, keys: [{ ...makeKey(t, seconds, keyId), inInterp: 'hold', outInterp: 'hold' }] }
}
