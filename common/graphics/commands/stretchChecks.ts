import { isNumber, isRecord } from '@/common/basics'
import { layerWithoutTiming } from '../layers/stretch'
import { valuesEqual } from '../model/checks'
import { leavesOf } from '../model/tree'
import type { GraphicLayer } from '../model/types'
import type { Needs } from './registry'

type Span = Pick<GraphicLayer, 'inPoint' | 'outPoint'>

/** What stays where it is while a layer gets longer or shorter. */
export const STRETCH_ANCHORS = {
  in: { label: 'In-Punkt', tickOf: ({ inPoint }: Span) => inPoint },
  time: { label: 'Abspielposition', tickOf: (_layer: Span, time: number) => time },
  out: { label: 'Out-Punkt', tickOf: ({ outPoint }: Span) => outPoint },
} as const satisfies Record<string, { label: string; tickOf: (layer: Span, time: number) => number }>

export type StretchAnchor = keyof typeof STRETCH_ANCHORS

const hasFiniteTimes = (layer: GraphicLayer) =>
  [layer.inPoint, layer.outPoint, layer.startTime, layer.stretch ?? 100].every(isNumber) &&
  leavesOf(layer.root).every(({ keys }) =>
    keys.every(({ t, easeIn, easeOut }) => [t, easeIn.speed, easeOut.speed].every(isNumber)),
  )

/** Whether a layer, as it was when a drag began, still is the layer of now. */
export function isSameButForTiming(from: unknown, layer: GraphicLayer): Needs {
  if (!isRecord(from) || from.id !== layer.id || !isRecord(from.root)) return false
  const old = from as unknown as GraphicLayer
  if (!valuesEqual(layerWithoutTiming(old), layerWithoutTiming(layer)))
    return 'Die Ebene wurde inzwischen geändert'
  return hasFiniteTimes(old)
}
