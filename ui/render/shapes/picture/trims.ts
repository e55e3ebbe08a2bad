import { clamp01 } from '@/common/basics'
import type { ShapeClipProps } from '@/common/graphics'
import { measurePathLength, splitSubpaths } from '../subpaths'
import type { ShapeMoment } from './types'

export interface Trim {
  /** Shares of the outline; what passes one of its ends comes in again at the other. */
  from: number
  to: number
  isIndividual: boolean
  /** After the repeater it hides copies and leaves the outline whole. */
  isAfterRepeater: boolean
}

/** A dashed line that is drawn in keeps its dashes when it is complete: its outline begins where it is trimmed. */
export const hasTrims = ({ trimPaths, trimPathsArray }: ShapeClipProps) =>
  Boolean(trimPathsArray ? trimPathsArray.length : trimPaths)

/** What all trims together leave of an outline. Each one takes its part of what those before it have left. */
export function trimAt(
  { trimPaths, trimPathsArray, operatorOrder }: ShapeClipProps,
  moment: ShapeMoment,
): Trim {
  const isOff = trimPathsArray ? !trimPathsArray.length : trimPaths === null
  const trims = isOff ? [] : (trimPathsArray ?? [trimPaths ?? {}])
  let [from, to, shift] = [0, 100, 0]
  for (const [place, { start = 0, end = 100, offset = 0 }] of trims.entries()) {
    const name = place ? `trimPathsArray.${place}` : 'trimPaths'
    const span = to - from
    to = from + (span * moment.at(`${name}.end`, end)) / 100
    from += (span * moment.at(`${name}.start`, start)) / 100
    shift += moment.at(`${name}.offset`, offset)
  }
  // A whole outline has no end that could be moved.
  if (from === 0 && to === 100) shift = 0
  const order = operatorOrder ?? []
  return {
    from: from / 100 - shift / 360,
    to: to / 100 - shift / 360,
    isIndividual: (trims[0]?.mode ?? trimPaths?.mode) === 'individually',
    isAfterRepeater: order.includes('repeater') && order.indexOf('trimPaths') > order.indexOf('repeater'),
  }
}

/** The same as parts that lie between both ends. */
export function partsOf({ from, to }: Pick<Trim, 'from' | 'to'>): [from: number, to: number][] {
  if (to - from >= 1) return [[0, 1]]
  const begin = from - Math.floor(from)
  const end = begin + to - from
  return end > 1 + 1e-9
    ? [
        [begin, 1],
        [0, end - 1],
      ]
    : [[begin, end]]
}

/** One stroke from its start to its end, which are shares of the subpath. */
export interface Piece {
  path: string
  from: number
  to: number
  /** Where the subpath lies on the whole outline, as shares of it. */
  begins: number
  share: number
}

/** The visible strokes of an outline: of each subpath the same part, or one after another. */
export function piecesOf(path: string, trim: Pick<Trim, 'from' | 'to' | 'isIndividual'>) {
  const parts = partsOf(trim)
  const subpaths = splitSubpaths(path)
  const lengths = subpaths.map(measurePathLength)
  const total = lengths.reduce((sum, length) => sum + length, 0)
  let begun = 0
  return subpaths.flatMap((subpath, i): Piece[] => {
    const [begins, share] = [begun / total, lengths[i]! / total]
    begun += lengths[i]!
    const local = (place: number) => clamp01(trim.isIndividual ? place : (place - begins) / share)
    return parts
      .map(([from, to]) => ({ path: subpath, from: local(from), to: local(to), begins, share }))
      .filter((piece) => piece.to - piece.from > 1e-6)
  })
}
