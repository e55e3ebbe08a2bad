import { isNumber, listIn } from '@/common/basics'
import { frameToTicks, TICKS_PER_SECOND, ticksToSeconds } from '@/common/time'
import { asGraphicDocument } from '../model/document'
import type { FrameRate, GraphicComp } from '../model/types'

/** What a film of a graphic, or a clip of it, shows. */
export interface GraphicExportMeta {
  compId: string
  width: number
  height: number
  fps: FrameRate
  fpsValue: number
  startTick: number
  endTick: number
  startSec: number
  durationSec: number
}

/** The composition that stands for a document, whatever the editor shows of it. */
function shownComp(document: unknown, wanted?: string | null): GraphicComp | null {
  const doc = asGraphicDocument(document)
  const comps = (doc?.items ?? []).filter((item) => item?.kind === 'comp' && item.comp)
  const main = wanted ?? doc?.settings?.mainCompId
  return comps.find(({ id }) => id === main) ?? comps[0] ?? null
}

const positiveOr = (value: unknown, fallback: number) => (isNumber(value) && value > 0 ? value : fallback)

export function getGraphicExportMeta(document: unknown, compId?: string | null): GraphicExportMeta | null {
  const item = shownComp(document, compId)
  if (!item) return null
  const { width, height, fps, duration, workArea } = item.comp
  const rate = { num: positiveOr(fps?.num, 30), den: positiveOr(fps?.den, 1) }
  const length = positiveOr(duration, 0)
  const [from, to] = listIn(workArea)
  const area = isNumber(from) && isNumber(to) ? [Math.max(0, from), Math.min(length, to)] : [0, 0]
  const [startTick, endTick] = area[1]! > area[0]! ? (area as [number, number]) : [0, length]
  return {
    compId: item.id,
    width,
    height,
    fps: rate,
    fpsValue: rate.num / rate.den,
    startTick,
    endTick,
    startSec: ticksToSeconds(startTick),
    durationSec: ticksToSeconds(endTick - startTick),
  }
}

/** The time that a frame of a film shows, also when the film has another rate than the graphic. */
export function exportFrameTick(meta: GraphicExportMeta, frame: number, fps: number): number {
  const n = Number.isFinite(frame) ? Math.max(0, frame) : 0
  const isOther = fps > 0 && Math.abs(fps - meta.fpsValue) > 1e-9
  const offset = isOther ? Math.round((n * TICKS_PER_SECOND) / fps) : frameToTicks(n, meta.fps)
  return Math.min(meta.endTick, meta.startTick + offset)
}
