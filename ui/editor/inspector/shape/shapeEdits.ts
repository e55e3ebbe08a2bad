import type { EditorAction } from '@/common/editing'
import { type ClipFill, type ClipShape, type ClipStroke, shapePropsOf } from '@/common/graphics'
import { type ClipProps, type KeyframeMap, propsWithAll, type TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { gradientOf, outlineOf } from '@/ui/render/shapes'

/** Keyframes under other names; those that get none are gone. */
export function renamedKeyframes(
  keyframes: KeyframeMap = {},
  rename: (property: string) => string | null,
): KeyframeMap {
  const named = Object.entries(keyframes).map(([property, list]) => [rename(property), list] as const)
  return Object.fromEntries(named.filter(([property]) => property !== null))
}

/** Effects are named by their place in the list: those behind a removed one move up. */
export const withoutEffect = (removed: number) => (property: string) => {
  const [, place, name] = /^effects\.(\d+)\.(.+)$/.exec(property) ?? []
  if (place === undefined || Number(place) < removed) return property
  return Number(place) === removed ? null : `effects.${Number(place) - 1}.${name}`
}

export function movedTo<Item>(list: readonly Item[], item: Item, target: Item): Item[] {
  const rest = list.filter((entry) => entry !== item)
  const place = list.indexOf(target)
  return place < 0 ? [...list] : rest.toSpliced(place, 0, item)
}

const OPERATORS = ['trimPaths', 'repeater', 'mergePaths'] as const
export type Operator = (typeof OPERATORS)[number]

export function operatorOrderOf(stored: readonly string[] | undefined): Operator[] {
  const known = (stored ?? []).filter((name): name is Operator =>
    (OPERATORS as readonly string[]).includes(name),
  )
  return [...new Set([...known, ...OPERATORS])]
}

/** A gradient's first colours: it begins as what is there already. */
export const stopsFrom = (color = '#ffffff') => [
  { offset: 0, color, opacity: 100 },
  { offset: 1, color: '#000000', opacity: 100 },
]

const NEW_STROKE: ClipStroke = { color: '#ffffff', width: 3, lineCap: 'round', lineJoin: 'round' }

/** Several outlines go and come back together: what is left of their list would hide a new one. */
export const outlined = (isOn: boolean, last: ClipProps = { stroke: NEW_STROKE }): ClipProps =>
  isOn ? { strokes: undefined, ...last } : { stroke: null, strokes: undefined }

/** The fill as another kind; a gradient without colours would not be seen. */
export const fillAs = (fill: ClipFill, type: string): ClipFill => ({
  ...fill,
  type,
  ...(type.endsWith('gradient') && { gradient: gradientOf(fill) ?? { stops: stopsFrom(fill.color) } }),
})

/** What a shape measures that becomes another kind: as much as before, unless that kind has a size already. */
export function sizeFrom(shape: ClipShape, kind: string) {
  const { width, height, radiusX, radiusY, outerRadius } = shape
  // A rectangle that was a circle may have another size by now.
  const isRound = shape.shapeType !== 'rectangle'
  const x = (isRound && radiusX) || (width ? width / 2 : outerRadius)
  const y = (isRound && radiusY) || (height ? height / 2 : outerRadius)
  if (!x || !y) return {}
  const radius = Math.min(x, y)
  if (kind === 'star' || kind === 'polygon')
    return outerRadius ? {} : { 'shape.outerRadius': radius, 'shape.innerRadius': 0.4 * radius }
  const isSized = (width && height) || (kind === 'ellipse' && radiusX)
  return isSized || (kind !== 'rectangle' && kind !== 'ellipse')
    ? {}
    : { 'shape.width': 2 * x, 'shape.height': 2 * y }
}

const LINE_STROKE: ClipStroke = { color: '#ffffff', width: 3 }

/** Makes a shape another kind; of several, each keeps its own size. */
export function kindAction(clip: TimelineClip, shapeType: string): EditorAction {
  const props = shapePropsOf(clip)
  const { shape = {}, stroke, fill } = props
  const change: ClipProps = { 'shape.shapeType': shapeType, ...sizeFrom(shape, shapeType) }
  // A free outline begins as what the shape was; a line shows nothing without a stroke.
  if (shapeType === 'path' && !shape.pathData) change['shape.pathData'] = outlineOf(shape)
  if (shapeType === 'line') change.stroke = stroke ?? LINE_STROKE
  else if (shape.shapeType === 'line' && fill?.color && shallowEqual(stroke, LINE_STROKE))
    change.stroke = null
  return { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: propsWithAll(props, change) } }
}
