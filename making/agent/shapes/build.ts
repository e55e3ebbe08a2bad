/*
 * Turns shape descriptions into editor actions that create a track and a clip for each accepted
 * shape. A description is validated into a spec, the spec becomes a clip with its keyframes, and
 * then a position among the tracks is chosen. Tracks placed earlier in the same run count for
 * later positions, so the actions have to be applied in the order given. The fill, outline and
 * centre helpers are exported because changing an existing shape needs the same values.
 */
import { generateId, isRecord } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { emptyTrack, SHAPE_TYPES, type TimelineClip, type TimelineTrack } from '@/common/project'
import { needsOutline } from './animation'
import { clipShapeOf, pathInBox } from './geometry'
import { belowWords, type Film, groundIn, hidesAll } from './ground'
import { movedShape } from './keyframes'
import { LINE_STROKE, type ShapeSpec, validateShapeSpec } from './spec'

/**
 * Errors also carry notes about shapes that were drawn, so a filled list does not mean that
 * actions is empty.
 */
export interface ShapeActions {
  actions: EditorAction[]
  errors: string[]
}

/**
 * A gradient wins over a plain fill and stays at 100, since its stops have opacities of their own.
 */
export const fillProps = ({
  fill,
  fillOpacity = 100,
  gradient,
}: Pick<ShapeSpec, 'fill' | 'fillOpacity' | 'gradient'>) => {
  if (gradient) return { type: `${gradient.type}-gradient`, opacity: 100, gradient: gradient.gradient }
  return fill === 'none' ? { type: 'none' } : { type: 'solid', color: fill, opacity: fillOpacity }
}

export const NO_TRIM = { start: 0, end: 100, offset: 0 }

/** For moves that would show nothing without one. */
export const USUAL_OUTLINE = { lineCap: 'round', ...LINE_STROKE }
export const OUTLINE_ADDED =
  'it moves its outline and had none, so it got a white one — update_shape changes the stroke'

/**
 * Clips are placed by the distance of their centre from the canvas centre. On 1920 by 1080, a box
 * at 40, 60 sized 80 by 20 gets posX 40 + 40 - 960 = -880 and posY 60 + 10 - 540 = -470.
 */
export const centreOf = ({ x, y, w, h }: ShapeSpec, canvas: Size) => ({
  posX: x + w / 2 - canvas.width / 2,
  posY: y + h / 2 - canvas.height / 2,
})

function shapeClip(spec: ShapeSpec, canvas: Size, fps: number): TimelineClip {
  const { duration, stroke, opacity, rotation, blendMode } = spec
  const clip: TimelineClip = {
    id: generateId('shape_clip'),
    type: 'shape',
    title: spec.name || SHAPE_TYPES[spec.shapeType].name,
    start: spec.start,
    duration,
    originalDuration: duration,
    inPoint: 0,
    outPoint: duration,
    props: {
      shape: clipShapeOf({ ...spec, pathData: pathInBox(spec.pathData, spec) }),
      fill: fillProps(spec),
      anchorX: 0,
      anchorY: 0,
      ...centreOf(spec, canvas),
      scaleX: 100,
      scaleY: 100,
      rotation,
      opacity,
      skew: 0,
      skewAxis: 0,
      ...(stroke && { stroke: { lineCap: 'round', ...stroke } }),
      ...(spec.animations.some(({ property }) => property === 'trimEnd') && { trimPaths: NO_TRIM }),
    },
    ...(blendMode !== 'normal' && { blendMode }),
  }
  // Keyframes come last because they are worked out from the finished clip.
  return { ...clip, keyframes: movedShape(clip, spec.animations, canvas, fps) }
}

const TOP = new Set(['top', 'front', 'above'])

/**
 * Flags count only when exactly true, and layer words in any case; a number such as zIndex 5 is
 * not taken as a wish for the top.
 */
const wantsTop = (input: Record<string, unknown>) =>
  ['onTop', 'inFront', 'front', 'on_top'].some((key) => input[key] === true) ||
  ['layer', 'zIndex', 'z'].some((key) => TOP.has(String(input[key]).toLowerCase()))

/** What a shape of a film has from effects. */
const GRAPHICS_ONLY = [
  ['shadow', 'here use apply_effect with dropShadow'],
  ['blur', 'here use apply_effect with gaussianBlur'],
  ['motionBlur', 'leave it out'],
] as const

interface AddOptions extends Film {
  canvas: Size
  fps?: number
  docDuration?: number
}

/** Puts shapes on the timeline, each on a track of its own: below the texts, a background below everything. */
export function buildAddShapeActions(
  shapes: unknown,
  { canvas, fps = 30, docDuration = 5, tracks, media }: AddOptions,
): ShapeActions & { clipIds: string[] } {
  const actions: EditorAction[] = []
  const errors: string[] = []
  const clipIds: string[] = []
  const list: unknown[] = Array.isArray(shapes) ? shapes : [shapes]
  // Holds the tracks as they will be after the actions so far; positions taken from the original
  // list would ignore the tracks just added.
  let rows = tracks
  list.forEach((input, index) => {
    const spec = validateShapeSpec(input, { canvas, docDuration }, `shapes[${index}]`, errors)
    if (!spec) return
    // These fields are only reported; the shape itself is still drawn.
    const left = isRecord(input) ? GRAPHICS_ONLY.filter(([name]) => input[name]) : []
    for (const [name, help] of left)
      errors.push(`shapes[${index}].${name} works in graphic projects — ${help}`)
    // Has to happen before shapeClip, which copies the stroke into the props.
    if (!spec.stroke && needsOutline(spec.animations)) {
      spec.stroke = USUAL_OUTLINE
      errors.push(`shapes[${index}]: ${OUTLINE_ADDED}`)
    }
    const clip = shapeClip(spec, canvas, fps)
    const onTop = isRecord(input) && wantsTop(input)
    const track: TimelineTrack = {
      ...emptyTrack({ id: generateId('shape'), name: `Form: ${clip.title}`, type: 'video' }),
      waveformSize: 'medium',
      ...(onTop && { onTop }),
    }
    const ground = !onTop && hidesAll(spec, canvas) ? groundIn({ tracks: rows, media }, clip, canvas) : null
    if (ground?.note) errors.push(`shapes[${index}]: ${ground.note}`)
    // Index 0 is the top. A ground position may itself be 0, so ?? is needed here where || would
    // skip it.
    const position = onTop ? 0 : (ground?.position ?? belowWords({ tracks: rows, media }, clip, canvas))
    rows = rows.toSpliced(position, 0, track)
    // The track goes first, because the second action refers to it by id.
    actions.push(
      { type: 'ADD_TRACK', payload: { track, position } },
      { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip } },
    )
    // Refused shapes leave no id, so an index here can differ from the one in the input.
    clipIds.push(clip.id)
  })
  return { actions, errors, clipIds }
}
