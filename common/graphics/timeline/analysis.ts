/*
 * Decides which features of a timeline shape clip can go into a graphic unchanged, and prepares
 * those that can. Trims are judged first, because dashes, the repeater and a moving roundness all
 * depend on whether the path is trimmed. Gradients, dashes and paint lists are converted on the
 * way, with null where that fails. The hasLost flags then tell a feature that couldn't be taken
 * over from one that the clip never had.
 */
import { isNumber } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import type { GraphicValue } from '../model/types'
import {
  dashesOf,
  type GraphicGradient,
  type GraphicPaint,
  squareShapeSize,
  strokeGradientOf,
  timelineGradientToGraphic,
  timelinePaintsToGraphic,
} from './paints'
import { timelineRepeaterToGraphic } from './repeater'
import { type ClipTrim, isKeyed, type ShapeClipProps, shapeOf, shapePropsOf } from './shapeProps'

/**
 * The first trim is keyed under trimPaths even when it comes from the array; from the second on,
 * the place in the array is part of the key.
 */
const trimKeys = (index: number) =>
  index === 0
    ? (['trimPaths.start', 'trimPaths.end'] as const)
    : ([`trimPathsArray.${index}.start`, `trimPathsArray.${index}.end`] as const)

/** Every value that a trim's end of a path ever has. */
function valuesOf(clip: TimelineClip, key: string, value: number | undefined, fallback: number): unknown[] {
  // Keyframes replace the fixed value altogether; an empty list counts as no keyframes.
  const keyframes = clip.keyframes?.[key]
  return keyframes?.length ? keyframes.map((keyframe) => keyframe.value) : [value ?? fallback]
}

const isPercent = (value: unknown): value is number => isNumber(value) && value >= 0 && value <= 100

/**
 * A keyed start or end counts as active even if its keys leave the path whole. Without keys, 0 to
 * 100 is the whole path, and the offset isn't looked at here.
 */
function isTrimActive(clip: TimelineClip, trim: ClipTrim | null | undefined, index: number): boolean {
  const [start, end] = trimKeys(index)
  return isKeyed(clip, start) || isKeyed(clip, end) || (trim?.start ?? 0) !== 0 || (trim?.end ?? 100) !== 100
}

/**
 * With any other mode the result is false even for an empty list, while an empty list in this mode
 * passes.
 */
const areExtraTrimsSimple = (clip: TimelineClip, extra: readonly ClipTrim[], mode: string): boolean =>
  mode === 'simultaneously' &&
  extra.every((trim, place) => {
    // The first trim was cut off the list, so place 0 here is entry 1 of trimPathsArray.
    const [startKey, endKey] = trimKeys(place + 1)
    const starts = valuesOf(clip, startKey, trim.start, 0)
    const ends = valuesOf(clip, endKey, trim.end, 100)
    if ((trim.offset ?? 0) !== 0 || isKeyed(clip, `trimPathsArray.${place + 1}.offset`)) return false
    // The largest start is held against the smallest end, whatever their times. Starts of 0 and 40
    // with ends of 50 and 100 pass, as 40 ≤ 50; a start that reaches 60 fails even if the end is
    // at 100 by then.
    return (
      starts.every(isPercent) &&
      ends.every(isPercent) &&
      Math.max(...(starts as number[])) <= Math.min(...(ends as number[]))
    )
  })

export interface ShapeAnalysis {
  /**
   * Null unless the shape is a rectangle or ellipse with a square box of fixed size; without it no
   * gradient can be converted.
   */
  size: number | null
  isTrimmed: boolean
  /** Trims after the first one; none when they can't be taken over. */
  extraTrims: readonly ClipTrim[] | null
  /**
   * Says that later trims change something, whether or not extraTrims could be taken over.
   */
  hasActiveExtraTrims: boolean
  fillGradient: GraphicGradient | null
  strokeGradient: GraphicGradient | null
  hasLostGradient: boolean
  hasLists: boolean
  lists: { fills: GraphicPaint[]; strokes: GraphicPaint[] } | null
  dashes: { dashes: string; dashOffset: number } | null
  /**
   * True for a taper, a paint style other than "over", or dashes that can't be kept.
   */
  hasLostStroke: boolean
  repeater: Record<string, GraphicValue> | null
  movesRoundness: boolean
}

/**
 * Needs keyframes on the roundness, as the assertions below rely on them. The limit is half the
 * shorter side, 30 for a box of 100 × 60; a keyed width or height would move that limit, so it
 * rules the roundness out.
 */
function canRoundnessMove(clip: TimelineClip): boolean {
  const { width = 100, height = 100 } = shapeOf(clip)
  const most = Math.min(width, height) / 2
  return (
    !isKeyed(clip, 'shape.width') &&
    !isKeyed(clip, 'shape.height') &&
    clip.keyframes!['shape.roundness']!.every(({ value }) => isNumber(value) && value >= 0 && value <= most)
  )
}

/**
 * False where either operator is absent: a missing repeater gives -1 and fails the first test, a
 * missing trim gives -1 and can't exceed the repeater's place.
 */
function isTrimAfterRepeater({ operatorOrder = ['trimPaths', 'repeater', 'mergePaths'] }: ShapeClipProps) {
  const repeater = operatorOrder.indexOf('repeater')
  return repeater >= 0 && operatorOrder.indexOf('trimPaths') > repeater
}

/** What of a shape clip a graphic can draw just the same. */
export function analyseShape(clip: TimelineClip): ShapeAnalysis {
  const props = shapePropsOf(clip)
  const { shapeType = 'rectangle', roundness = 0 } = shapeOf(clip)
  // The single fill and stroke count only while both lists are empty; that is why hasLists
  // switches off the gradients and dashes below.
  const { fill, stroke, trimPaths, trimPathsArray } = props
  const size = squareShapeSize(clip)
  const hasLists = Boolean(props.fills?.length || props.strokes?.length)

  // The trim in trimPaths goes before the first one of the array. Its keyed offset alone makes the
  // path trimmed, as the kept part may travel.
  const isTrimmed =
    isTrimActive(clip, trimPaths ?? trimPathsArray?.[0], 0) ||
    (Boolean(trimPaths) && isKeyed(clip, 'trimPaths.offset'))
  const extra = trimPathsArray?.slice(1) ?? []
  const hasActiveExtraTrims = extra.some((trim, place) => isTrimActive(clip, trim, place + 1))
  const mode = trimPathsArray?.[0]?.mode ?? trimPaths?.mode ?? 'simultaneously'

  const hasFillGradient = !hasLists && Boolean(fill?.type?.includes('gradient'))
  const fillGradient = hasFillGradient ? timelineGradientToGraphic(fill!.gradient, fill!.type, size) : null
  const hasStrokeGradient = !hasLists && Boolean(stroke?.gradient)
  const strokeGradient = hasStrokeGradient ? strokeGradientOf(stroke!, size) : null

  // Roundness is ignored for other shapes, even if the clip still carries a value or keys for it.
  const isRoundnessKeyed = shapeType === 'rectangle' && isKeyed(clip, 'shape.roundness')
  const isRounded = shapeType === 'rectangle' && (roundness > 0 || isRoundnessKeyed)

  // Null stands for dashes that can't be read, an empty array for a solid line.
  const dashes = stroke && !hasLists ? dashesOf(stroke) : null
  // Also true without a stroke, since both reads then give undefined; hasLostStroke therefore asks
  // for the stroke itself.
  const isPlainStroke = !stroke?.taper && [undefined, 'over'].includes(stroke?.paintStyle)
  const isSizeKeyed = isKeyed(clip, 'shape.width') || isKeyed(clip, 'shape.height')
  // An ellipse with keyed size is left out because outlineOf can't give it a fixed path that
  // starts where its dashes begin.
  const canDash =
    isPlainStroke &&
    !isTrimmed &&
    !hasActiveExtraTrims &&
    !isKeyed(clip, 'stroke.dashOffset') &&
    (stroke?.dashOffset === undefined || isNumber(stroke.dashOffset)) &&
    !(shapeType === 'ellipse' && isSizeKeyed)
  // Looks at the raw array, so dashes that dashesOf refuses still count as present and are
  // reported as a lost stroke.
  const hasDashes = !hasLists && Boolean((stroke?.dashArray as unknown[] | undefined)?.length)

  return {
    size,
    isTrimmed,
    extraTrims: areExtraTrimsSimple(clip, extra, mode) ? extra : null,
    hasActiveExtraTrims,
    fillGradient,
    strokeGradient,
    hasLostGradient: (hasFillGradient && !fillGradient) || (hasStrokeGradient && !strokeGradient),
    hasLists,
    lists: timelinePaintsToGraphic(props, clip.keyframes, size, isRounded),
    dashes:
      dashes?.length && canDash
        ? { dashes: JSON.stringify(dashes), dashOffset: stroke?.dashOffset ?? 0 }
        : null,
    hasLostStroke:
      !hasLists && Boolean(stroke) && (!isPlainStroke || (hasDashes && !(dashes?.length && canDash))),
    repeater: timelineRepeaterToGraphic(
      props,
      clip.keyframes,
      (isTrimmed || hasActiveExtraTrims) && isTrimAfterRepeater(props),
    ),
    movesRoundness:
      isRoundnessKeyed && !isTrimmed && !hasActiveExtraTrims && !hasLists && canRoundnessMove(clip),
  }
}
