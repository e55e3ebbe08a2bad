import { evaluateShapeContents } from '../evaluate/contents'
import { shapePrimitivePath } from '../evaluate/primitives'
import { isAnimated } from '../keys/value'
import { findLeafProperty, leavesOf, makePropertyGroup } from '../model/tree'
import type { BezierPath, GraphicGroup } from '../model/types'
import { dashesFromJson } from '../path/lists'
import { startingAt, withPoints } from '../path/segments'
import { itemKind, itemName, KIND_LEAF, makeShapeItem } from '../shapes/item'
import { PATH_CONVERTIBLE_KINDS, SHAPE_KINDS, type ShapeItemKind } from '../shapes/kinds'
import type { LottieShape } from './types'

/** Whether it is seen where the outlines in a group begin: dashes and trims count from there. */
export const showsStarts = (container: GraphicGroup): boolean =>
  leavesOf(container).some(
    ({ matchName, value }) =>
      (matchName === KIND_LEAF && value === 'trim') ||
      (matchName === 'dashes' && dashesFromJson(value).length > 0),
  )

/** The same for shapes as they are stored. */
export const showStarts = (shapes: readonly LottieShape[]): boolean =>
  shapes.some(({ ty, d, it }) => ty === 'tm' || Array.isArray(d) || showStarts(it ?? []))

const isStill = (item: GraphicGroup) => !leavesOf(item).some(isAnimated)

/** Rectangles begin at another corner there; as a free path they keep theirs. */
export const writtenOutline = (item: GraphicGroup, kind: ShapeItemKind): BezierPath | null =>
  kind === 'rect' && isStill(item) ? shapePrimitivePath(item, kind, 0) : null

export const isPaint = (item: GraphicGroup) => SHAPE_KINDS[itemKind(item)!]?.family === 'paint'

const DRAWN_OTHERWISE = new Set<ShapeItemKind | null>(['twist', 'zigzag', 'offset'])
const NESTED = new Set<ShapeItemKind | null>(['group', 'repeater', 'merge'])

/**
 * What an operator makes of the still shapes before it, where players know it not at all or turn corners otherwise; null
 * for all others.
 */
export function bentOutlines(before: readonly GraphicGroup[], operator: GraphicGroup): BezierPath[] | null {
  const shapes = before.filter((item) => !isPaint(item))
  const isPlain = [...shapes, operator].every((item) => isStill(item) && !NESTED.has(itemKind(item)))
  const paintsAll = before.slice(0, shapes.length).every((item) => shapes.includes(item))
  if (!DRAWN_OTHERWISE.has(itemKind(operator)) || !isPlain || !paintsAll) return null
  const contents = makePropertyGroup('contents', '', [...shapes, operator, makeShapeItem('fill')])
  return [...(evaluateShapeContents(contents, 0)[0]?.paths ?? [])]
}

const reversed = (path: BezierPath) =>
  withPoints({ ...path, inTangents: path.outTangents, outTangents: path.inTangents }, ([first, ...rest]) => [
    first!,
    ...rest.toReversed(),
  ])

const BACKWARDS = 3

/** A shape that begins or runs otherwise than the same one here, as a free path that does so too. */
export function readOutline(item: GraphicGroup, kind: ShapeItemKind, { d }: LottieShape): GraphicGroup {
  const runsBack = d === BACKWARDS
  if (!PATH_CONVERTIBLE_KINDS.includes(kind) || !isStill(item) || (kind !== 'rect' && !runsBack)) return item
  const own = shapePrimitivePath(item, kind, 0)
  const isRound = Number(findLeafProperty(item, 'roundness')?.value) > 0
  const started = kind === 'rect' ? startingAt(own, isRound ? 2 : 1) : own
  const path = runsBack ? reversed(started) : started
  return makeShapeItem('path', { name: itemName(item), params: { path } })
}
