import type { ClipTaper } from '@/common/graphics'
import { pathSampler } from '@/common/graphics'
import { pair } from '../pathText'

const STEPS = 40

/** Soft at the end where an ease is set, else straight. Eases are percent. */
function easedShare(share: number, startEase: number, endEase: number): number {
  const [begin, end] = [startEase, endEase].map((ease) => Math.min(1, Math.max(0, ease / 100)))
  const soft = share * share * (3 - 2 * share)
  return share + (soft - share) * (begin! * (1 - share) + end! * share)
}

/** The outline of a stroke whose width changes on its way; `from` and `to` are the part that shows. */
export function variableWidthStrokeOutline(
  path: string,
  width: number,
  { startWidth = 1, endWidth = 0, startEase = 0, endEase = 0, wave }: ClipTaper,
  from = 0,
  to = 1,
): string {
  const { at } = pathSampler(path)
  const sides = Array.from({ length: STEPS + 1 }, (_, i) => {
    const along = from + ((to - from) * i) / STEPS
    const { x, y, angle } = at(along)
    const swing = (wave?.amplitude ?? 0) > 0
    const turn = 2 * Math.PI * along * (wave?.frequency ?? 1) + ((wave?.phase ?? 0) * Math.PI) / 180
    const base = startWidth + (endWidth - startWidth) * easedShare(along, startEase, endEase)
    const factor = Math.max(0, base + (swing ? (wave!.amplitude! / 100) * Math.sin(turn) : 0))
    const half = (width * factor) / 2
    const [nx, ny] = [-Math.sin(angle) * half, Math.cos(angle) * half]
    return { half, left: { x: x + nx, y: y + ny }, right: { x: x - nx, y: y - ny } }
  })
  const cap = (half: number, point: { x: number; y: number }) =>
    half > 0.01 ? `A${half.toFixed(2)},${half.toFixed(2)} 0 0 0 ${pair(point)}` : `L${pair(point)}`
  const [first, last] = [sides[0]!, sides.at(-1)!]
  return [
    `M${pair(first.left)}`,
    ...sides.slice(1).map(({ left }) => `L${pair(left)}`),
    cap(last.half, last.right),
    ...sides
      .slice(0, -1)
      .toReversed()
      .map(({ right }) => `L${pair(right)}`),
    `${cap(first.half, first.left)} Z`,
  ].join(' ')
}
