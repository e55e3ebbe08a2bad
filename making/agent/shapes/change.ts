/*
 * Describes an existing shape clip in the assistant's terms and builds the actions that change it
 * or add moves to it. An update merges the current description with the patch, validates the whole
 * as if it were a new shape, and then writes back only the props the patch touches. Values that
 * are keyframed are changed in the keyframes as well, since a new resting value alone would not
 * reach them. Nothing is applied here: both builders return actions together with messages, and a
 * message can accompany a successful change.
 */
import { hundredths, isNumber, isRecord } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { dashesAt, isKeyed, shapePropsOf } from '@/common/graphics'
import { type ClipProps, propsWithAll, type TimelineClip } from '@/common/project'
import { inOwnTime, restingProps } from '../moves/course'
import { expressionNotes } from '../tools/core/property'
import { howItMoves, isGiven, isText } from '../tools/input'
import { needsOutline, normalizeShapeAnimations } from './animation'
import { centreOf, fillProps, NO_TRIM, OUTLINE_ADDED, type ShapeActions, USUAL_OUTLINE } from './build'
import { paintText } from './color'
import { clipShapeOf, resizedPath } from './geometry'
import { changedShape, movedShape, movesOfShape, numberAt, placeOf, restingAt, valuesOf } from './keyframes'
import { roundnessIn, validateShapeSpec, withLineColor, withRadius } from './spec'
import { type MoveProperty, moveNamed, SHAPE_ANIMATION_PROPS, SHAPE_KINDS, type ShapeKind } from './tables'

/**
 * A clip without a stored type counts as a rectangle, and a type outside SHAPE_KINDS as a path.
 */
const kindOf = (clip: TimelineClip): ShapeKind => {
  const { shapeType = 'rectangle' } = shapePropsOf(clip).shape ?? {}
  return SHAPE_KINDS.find((kind) => kind === shapeType) ?? 'path'
}

/** What is seen of a shape's paints: of several, the uppermost. */
function paintsOf(clip: TimelineClip) {
  // The last entry of a list is the uppermost paint. An empty or absent list falls back to the
  // single fill or stroke.
  const { fill, fills, stroke, strokes } = shapePropsOf(clip)
  return { fill: fills?.at(-1) ?? fill, stroke: strokes?.at(-1) ?? stroke }
}

/** What only some shapes have. */
const OWN: readonly { name: string; kinds: readonly ShapeKind[] }[] = [
  { name: 'points', kinds: ['star', 'polygon'] },
  { name: 'innerRatio', kinds: ['star'] },
  { name: 'roundness', kinds: ['rectangle', 'ellipse'] },
]

/**
 * Gives a new clip object whose props hold the resting values. Width and height are asked for in a
 * call of their own and merged last, so they win.
 */
function atRest(clip: TimelineClip, canvas: Size): TimelineClip {
  const sizes = restingProps(clip, canvas, ['shape.width', 'shape.height'])
  const props = propsWithAll(clip.props ?? {}, { ...restingProps(clip, canvas), ...sizes })
  return { ...clip, props: { ...clip.props, ...props } }
}

/** A shape clip in the words in which the assistant draws one. */
export function describeShapeClip(clip: TimelineClip, canvas: Size) {
  const { opacity = 100, rotation = 0 } = shapePropsOf(atRest(clip, canvas))
  const { fill, stroke } = paintsOf(clip)
  const place = placeOf(atRest(clip, canvas), canvas)
  return {
    id: clip.id,
    name: clip.title || clip.name || '',
    shapeType: kindOf(clip),
    x: hundredths(place.x),
    y: hundredths(place.y),
    w: hundredths(place.w),
    h: hundredths(place.h),
    fill: fill?.type === 'solid' && fill.color ? paintText({ ...fill, color: fill.color }) : 'none',
    ...(fill?.type !== 'solid' &&
      fill?.gradient?.stops && {
        gradient: { type: fill.type, stops: fill.gradient.stops.map(({ color }) => color) },
      }),
    stroke: stroke ? { color: stroke.color, width: stroke.width } : null,
    opacity,
    rotation,
    start: clip.start ?? 0,
    duration: clip.duration ?? 0,
    animatedProperties: Object.keys(clip.keyframes ?? {}).filter((key) => clip.keyframes![key]!.length > 0),
    moves: movesOfShape(clip, canvas),
  }
}

/**
 * A text clip gets its own hint, whatever help was passed.
 */
const noShape = ({ id, type }: TimelineClip, help = 'use update_clip_prop'): ShapeActions => ({
  actions: [],
  errors: [
    `clip ${id} is a ${type} clip, no shape — ${type === 'text' ? 'use update_clip_prop or animate_text' : help}`,
  ],
})

/**
 * The first key under which a property's keyframes are stored. The property must have at least one
 * key, which CLIP_MOVES ensures for moves by leaving out those with none.
 */
const keptAs = (name: string) => SHAPE_ANIMATION_PROPS[moveNamed(name)][0]!

/** Changes what is given and leaves the rest; a new size alone keeps the centre. */
export function buildUpdateShapeActions(
  clip: TimelineClip,
  given: Record<string, unknown>,
  { canvas, fps = 30 }: { canvas: Size; fps?: number },
): ShapeActions {
  if (clip.type !== 'shape') return noShape(clip)
  const kind = kindOf(clip)
  const foreign = OWN.filter(({ name, kinds }) => isGiven(given[name]) && !kinds.includes(kind))
  // Stars and polygons are as high as wide.
  const side = /star|polygon/.test(kind) && (given.w ?? given.h)
  // A single given side sets both: h 80 on a star makes it 80 by 80. When w and h are both given,
  // they stand as they are.
  const sized = side ? { w: side, h: side, ...given } : given
  const patch = kind === 'line' ? withLineColor(sized) : withRadius(kind, sized)
  const props = shapePropsOf(clip)
  const paints = paintsOf(clip)
  // The description rounds to hundredths, so the exact place is laid over it; the size ratios
  // further down would otherwise start from rounded numbers.
  const now = { ...describeShapeClip(clip, canvas), ...placeOf(atRest(clip, canvas), canvas) }
  // Null counts as given, which is how stroke: null can remove a stroke.
  const has = (...names: string[]) => names.some((name) => patch[name] !== undefined)
  const roundness = roundnessIn(patch)
  // Half of the difference in size goes to each side. A shape at x 100 with w 80 that becomes 40
  // wide moves to 100 + 20 = 120, so its centre stays at 140. An x or y in the patch overrides
  // this.
  const placed = {
    x: isNumber(patch.w) ? now.x + (now.w - patch.w) / 2 : now.x,
    y: isNumber(patch.h) ? now.y + (now.h - patch.h) / 2 : now.y,
  }
  const { innerRadius, outerRadius } = props.shape ?? {}
  // The clip keeps radii while the spec wants a ratio: 20 within 50 gives 0.4. A missing or zero
  // radius leaves it undefined.
  const innerRatio = innerRadius && outerRadius ? innerRadius / outerRadius : undefined
  const errors = foreign.map(({ name }) => `a ${kind} has no ${name} of its own`)
  // Later spreads win, so the patch beats what the clip has now. Kind and path data come after it
  // and cannot be patched. The old gradient is cleared, so that only one from the patch counts,
  // and a partial stroke keeps the old colour or width.
  const spec = validateShapeSpec(
    {
      ...now,
      gradient: undefined,
      ...props.shape,
      innerRatio,
      ...placed,
      ...patch,
      type: undefined,
      shapeType: now.shapeType,
      animations: [],
      ...(roundness !== undefined && { roundness }),
      pathData: props.shape?.pathData,
      stroke: isRecord(patch.stroke) ? { ...now.stroke, ...patch.stroke } : (patch.stroke ?? now.stroke),
    },
    { canvas, docDuration: clip.duration },
    'patch',
    errors,
  )
  if (!spec) return { actions: [], errors }
  const changes: ClipProps = {}
  if (has('x', 'y', 'w', 'h')) Object.assign(changes, centreOf(spec, canvas))
  // A property foreign to this kind has been reported above and must not cause the shape to be
  // rewritten.
  if (has('w', 'h') || OWN.some((one) => has(one.name) && !foreign.includes(one))) {
    // Path points are scaled by new size over old, so 200 from 100 doubles them. A ratio that is
    // not finite, as from a width of 0, leaves the path as it was.
    const pathData = resizedPath(spec.pathData, spec.w / now.w, spec.h / now.h)
    // The stored size is the wanted one divided by the grown factors: with a factor of 2, a wanted
    // width of 200 is kept as 100.
    const own = { w: spec.w / now.grown[0], h: spec.h / now.grown[1], pathData }
    changes.shape = { ...props.shape, ...clipShapeOf({ ...spec, ...own }) }
  }
  if (has('fill', 'gradient')) {
    // Without an opacity of its own the new fill takes the old one, except that 0 becomes 100, or
    // the new colour would stay invisible.
    changes.fill = { ...fillProps(spec), opacity: spec.fillOpacity ?? (paints.fill?.opacity || 100) }
    // The list takes precedence over the single fill in paintsOf, so the old list would mask the
    // new paint.
    if (props.fills) changes.fills = undefined
  }
  if (has('stroke')) {
    const drawn = patch.stroke !== null && spec.stroke
    const { stroke: old } = paints
    // A dashed stroke keeps its dashes, worked out anew for the new width; they are spread last to
    // replace the old ones.
    const dashes = drawn && old?.dashArray ? { dashArray: dashesAt(drawn.width, old) } : {}
    changes.stroke = drawn ? { lineCap: 'round', ...old, ...drawn, ...dashes } : undefined
    if (props.strokes) changes.strokes = undefined
  }
  if (has('opacity')) changes.opacity = spec.opacity
  if (has('rotation')) changes.rotation = spec.rotation
  // Only values that are both given and keyframed belong here; the others are settled by the props
  // alone.
  const wanted = valuesOf(spec, (name) => has(name) && isKeyed(clip, keptAs(name)))
  const width = isRecord(patch.stroke) && isKeyed(clip, 'stroke.width') && patch.stroke.width
  if (isNumber(width)) wanted.strokeWidth = width
  // The keyframes are worked out against the new size, so the changed shape has to be in place
  // first.
  const resized = { ...clip, props: { ...clip.props, shape: changes.shape ?? props.shape } }
  const moving = new Set(Object.keys(wanted) as MoveProperty[])
  const resting = restingAt(wanted, [clip.duration, canvas, { width: now.w, height: now.h }])
  const keyframes = changedShape(resized, moving, resting, canvas, fps)
  const actions: EditorAction[] = []
  if (moving.size > 0)
    actions.push({ type: 'UPDATE_CLIP_KEYFRAMES', payload: { clipId: clip.id, keyframes } })
  if (isText(patch.name) && patch.name.trim())
    actions.push(
      actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, property: 'title', value: patch.name.trim() }),
    )
  if (Object.keys(changes).length > 0)
    actions.push({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: changes } })
  return {
    actions,
    errors:
      actions.length > 0
        ? [...errors, ...expressionNotes(clip, Object.keys(changes))]
        : [
            ...errors,
            'nothing to change — give x, y, w, h, fill, stroke, opacity, rotation, roundness or name',
          ],
  }
}

/** Adds moves to a shape; keyframes of other properties and times stay. */
export function buildAnimateShapeActions(
  clip: TimelineClip,
  animations: unknown,
  { canvas, fps = 30 }: { canvas: Size; fps?: number },
): ShapeActions {
  if (clip.type !== 'shape') return noShape(clip, howItMoves(clip))
  const props = shapePropsOf(clip)
  const errors: string[] = []
  // Times are brought into the clip's own time first. A move without a start value goes on from
  // the previous one of its property, or else from what the clip shows at that moment.
  const moves = normalizeShapeAnimations(
    inOwnTime(clip.start, animations),
    kindOf(clip),
    'animations',
    errors,
    (property, start) => numberAt(clip, canvas, property, start),
    clip.duration,
  )
  if (moves.length === 0) return { actions: [], errors: errors.length > 0 ? errors : ['no animations given'] }
  // Drawing on or widening an outline shows nothing without a stroke, so one is added, but only
  // where paintsOf finds none.
  const isUnseen = needsOutline(moves) && !paintsOf(clip).stroke
  if (isUnseen) errors.push(OUTLINE_ADDED)
  errors.push(...expressionNotes(clip, [...new Set(moves.map(({ property }) => keptAs(property)))]))
  // Trim paths the clip already has are left alone, so their settings survive a new move.
  const needed: ClipProps = {
    ...(moves.some(({ property }) => property === 'trimEnd') &&
      !props.trimPaths && { trimPaths: NO_TRIM, trimPathsArray: [NO_TRIM] }),
    ...(isUnseen && { stroke: USUAL_OUTLINE }),
  }
  return {
    actions: [
      ...(Object.keys(needed).length > 0
        ? [{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: needed } } as const]
        : []),
      actionWith('UPDATE_CLIP_KEYFRAMES', {
        clipId: clip.id,
        keyframes: movedShape(clip, moves, canvas, fps),
      }),
    ],
    errors,
  }
}
