import { extentOf, getOrMake, hundredths, numberOr } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { isFree } from '@/common/layout'
import { clipEnd, type TimelineClip } from '@/common/project'
import type { TextMeasure } from '@/common/text'
import { titleHeight, titleWidth } from '@/common/titles'
import type { Laid } from './looks'
import { titleAsFine, titleInside } from './titleInside'

/** Between two lines of a block, in shares of the smaller one's height. */
const GAP = 0.5
/** Share of a frame's height that a block takes at most: lines over all of a picture part with it. */
const HIGHEST = 0.6

interface Line {
  clip: TimelineClip
  x: number
  y: number
  width: number
  height: number
}

/** Whether they stand closely below each other, such as a name and its line. */
const isBeside = (one: Line, other: Line) =>
  2 * Math.abs(one.x - other.x) < one.width + other.width &&
  Math.abs(one.y - other.y) - (one.height + other.height) / 2 < GAP * Math.min(one.height, other.height)

function blocksOf(clips: readonly TimelineClip[], measure: TextMeasure): Set<Line[]> {
  const lines = clips
    .filter((clip) => clip.type === 'text' && isFree(clip))
    .map((clip): Line => {
      const { posX, posY } = clip.props ?? {}
      const size = { width: titleWidth(clip, measure), height: titleHeight(clip, measure) }
      return { clip, x: numberOr(posX), y: numberOr(posY), ...size }
    })
    .filter(({ height }) => height > 0)
    .sort((a, b) => a.clip.start - b.clip.start)
  const blocks = new Map<Line, Line[]>()
  for (const [i, one] of lines.entries())
    for (let at = i + 1; lines[at] && lines[at]!.clip.start < clipEnd(one.clip); at++) {
      if (!isBeside(one, lines[at]!)) continue
      const all = [one, lines[at]!].flatMap((line) => getOrMake(blocks, line, () => [line]))
      const block = [...new Set(all)]
      for (const line of block) blocks.set(line, block)
    }
  return new Set(blocks.values())
}

/** Lines that stand closely below each other do so in a frame of another shape, too, unless they break anew there. */
export function titleBlocks(
  clips: readonly TimelineClip[],
  { frame, size, finer }: { frame: Size; size: Size; finer: number },
  measure: TextMeasure,
): Map<string, Laid> {
  const isAsHigh = ({ clip, height }: Line) => {
    const fine = titleAsFine(clip, finer)
    const inside = titleInside(fine, Math.round(frame.width * finer), size.width, measure)
    return (
      Math.abs(titleHeight({ ...fine, props: { ...fine.props, ...inside } }, measure) - finer * height) < 1
    )
  }
  const laid = [...blocksOf(clips, measure)].flatMap((block) => {
    const [top, bottom] = extentOf(block.flatMap(({ y, height }) => [y - height / 2, y + height / 2]))
    const middle = (top + bottom) / 2
    const isWhole = bottom - top < HIGHEST * Math.min(frame.height, size.height / finer)
    if (!isWhole || !block.every(isAsHigh)) return []
    return block.map(({ clip, y }): [string, Laid] => {
      const posY = hundredths((middle * size.height) / frame.height + (y - middle) * finer)
      return [clip.id, { props: { posY }, keyframes: {} }]
    })
  })
  return new Map(laid)
}
