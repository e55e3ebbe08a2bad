/*
 * Turns a part of a stroke into an outline to be filled, since its width differs from place to
 * place. widthAt blends the start and end widths by the eased share and adds the wave;
 * taperedStrokeOutline asks it for each subpath.
 */
import {
  type ClipStroke,
  type LinePaint,
  parseSvgPathData,
  svgPathData,
  taperedStrokeOutline,
} from '@/common/graphics'
import { dashesOf } from './dashes'
import type { Piece } from './trims'

const TOLERANCE = 0.1

/** Soft at the end where an ease is set, else straight. Eases are percent. */
function easedShare(share: number, startEase: number, endEase: number): number {
  const [begin, end] = [startEase, endEase].map((ease) => Math.min(1, Math.max(0, ease / 100)))
  const soft = share * share * (3 - 2 * share)
  // Each ease weighs most at its own end: a share of 0.25 with a start ease of 100 gives 0.25 +
  // (0.156 - 0.25) * 0.75 = 0.18.
  return share + (soft - share) * (begin! * (1 - share) + end! * share)
}

/** The outline of a part of a stroke whose width changes on its way. */
export function variableWidthStrokeOutline(
  { path, from, to }: Pick<Piece, 'path' | 'from' | 'to'>,
  width: number,
  stroke: ClipStroke,
  dashOffset = 0,
): string {
  const { startWidth = 1, endWidth = 0, startEase = 0, endEase = 0, wave } = stroke.taper ?? {}
  const { amplitude = 0, frequency = 1, phase = 0 } = wave ?? {}
  const widthAt = (along: number) => {
    const base = startWidth + (endWidth - startWidth) * easedShare(along, startEase, endEase)
    const turn = 2 * Math.PI * along * frequency + (phase * Math.PI) / 180
    // The wave is in percent of the full width; a trough below 0 is cut off at no width.
    return width * Math.max(0, base + (Math.max(0, amplitude) / 100) * Math.sin(turn))
  }
  const { lineCap: cap = 'round', lineJoin: join = 'round' } = stroke
  const paint = { cap, join, miterLimit: 4, dashes: dashesOf(stroke), dashOffset } as LinePaint
  return (parseSvgPathData(path) ?? [])
    .flatMap((line) => taperedStrokeOutline(line, widthAt, TOLERANCE, paint, from, to))
    .map(svgPathData)
    .join(' ')
}
