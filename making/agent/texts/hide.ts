import { hundredths, isNumber } from '@/common/basics'

type Fields = Readonly<Record<string, unknown>>

export const HIDE_NAMES = ['hide_below', 'hide_above', 'hide_right', 'hide_left'] as const

/** The part of the picture in which a text shows, in percent; null when nothing hides it. */
export function clipRectOf(sources: readonly Fields[], { width, height }: { width: number; height: number }) {
  const [below, above, right, left] = HIDE_NAMES.map((name) =>
    sources.map((source) => source[name]).filter(isNumber),
  )
  if ([below, above, right, left].every((lines) => lines!.length === 0)) return null
  const share = (side: number) => (line: number) => (line / side) * 100
  const bottom = Math.min(100, ...below!.map(share(height)))
  const top = Math.max(0, ...above!.map(share(height)))
  const end = Math.min(100, ...right!.map(share(width)))
  const start = Math.max(0, ...left!.map(share(width)))
  return {
    x: hundredths(start),
    y: hundredths(top),
    w: hundredths(Math.max(0, end - start)),
    h: hundredths(Math.max(0, bottom - top)),
  }
}
