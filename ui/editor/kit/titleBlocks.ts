import { extentOf, hundredths, numberOr, tenths } from '@/common/basics'
import { propsAt } from '@/common/keyframes'
import { isInFrame } from '@/common/layout'
import { type ClipProps, clipEnd, type TimelineClip, type TimelineTrack } from '@/common/project'
import { parentIdOf } from '@/common/timeline'
import { titleHeight, titleWidth, WIDEST } from '@/common/titles'
import type { NewFormat } from './newFormat'
import { titleInside } from './titleInside'

/** Between two lines of a block, in shares of the smaller one's height. */
const GAP = 0.5
/** Share of a frame's height that a block takes at most: lines over all of a picture part with it. */
const HIGHEST = 0.6

/** Lines that stand closely below each other, as a name and its own, do so in another frame, too, unless they break anew there. */
export function titleBlocks(
  tracks: readonly TimelineTrack[],
  format: NewFormat,
): [id: string, place: ClipProps][] {
  const { from, to, finer, measure } = format
  const lineOf = (own: TimelineClip) => {
    const clip = { ...own, keyframes: {}, props: propsAt(own, own.duration / 2) }
    const [x, y] = [numberOr(clip.props?.posX), numberOr(clip.props?.posY)]
    return { clip, x, y, width: titleWidth(clip, measure), height: titleHeight(clip, measure) }
  }
  type Line = ReturnType<typeof lineOf>
  const titles = tracks.flatMap(({ clips }) =>
    clips.filter((clip) => clip.type === 'text' && isInFrame(clip) && !parentIdOf(clip)),
  )
  const lines = titles
    .map(lineOf)
    .filter(({ height }) => height > 0)
    .toSorted((one, other) => one.clip.start - other.clip.start)
  const isBeside = (one: Line, other: Line) =>
    one.clip.start < clipEnd(other.clip) &&
    2 * Math.abs(one.x - other.x) < one.width + other.width &&
    Math.abs(one.y - other.y) - (one.height + other.height) / 2 < GAP * Math.min(one.height, other.height)
  const left = new Set(lines)
  const blocks = lines.map((line) => {
    const block = left.delete(line) ? [line] : []
    for (const one of block)
      for (const other of left) {
        if (other.clip.start >= clipEnd(one.clip)) break
        if (isBeside(one, other) && left.delete(other)) block.push(other)
      }
    return block
  })
  const insideOf = ({ clip }: Line) => titleInside(clip, format)
  const isAsHigh = (line: Line) => {
    const scale = numberOr(line.clip.props?.scale, 100) * finer
    const there = { ...line.clip, props: { ...line.clip.props, scale, ...insideOf(line) } }
    return Math.abs(titleHeight(there, measure) - finer * line.height) < 1
  }
  return blocks.flatMap((block): [string, ClipProps][] => {
    const [top, bottom] = extentOf(block.flatMap(({ y, height }) => [y - height / 2, y + height / 2]))
    const isLow = bottom - top < HIGHEST * Math.min(from.height, to.height / finer)
    if (block.length < 2 || !isLow || !block.every(isAsHigh)) return []
    const middle = (top + bottom) / 2
    const posY = ({ y }: Line) => hundredths((middle * to.height) / from.height + (y - middle) * finer)
    // The longest one has the least room.
    const longest = block.reduce((one, other) => (other.width > one.width ? other : one))
    const across = (line: Line) => {
      const posX = tenths(Number(insideOf(longest).posX) + (line.x - longest.x) * finer)
      const isInside = 2 * Math.abs(posX) + line.width * finer < WIDEST * to.width + 1
      return isInside ? { posX } : {}
    }
    return block.map((line) => [line.clip.id, { ...across(line), posY: posY(line) }])
  })
}
