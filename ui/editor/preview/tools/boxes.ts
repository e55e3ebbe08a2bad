import { extentOf } from '@/common/basics'
import { isInClipRect } from '@/common/frame'
import { clipCropInsets, type Insets, type Size } from '@/common/geometry'
import { backThroughMatrix, drawnPicture } from '@/common/layout'
import { type Point, showsMedium } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { isDrawable, sizeOfPicture } from '../layers/effectFrame'
import { matteOf } from '../panel/cutters'
import type { PreviewElements } from '../panel/previewScope'
import type { Rect } from './snapping'

/** Where a clip is drawn: a box around a middle, turned and scaled. All in canvas pixels. */
export interface DrawnBox {
  width: number
  height: number
  /** What the picture lies in, where that is larger. */
  frame?: Size
  /** What a shape fills of it, from its middle. */
  part?: Rect
  /** From the box's own coordinates, with 0 in its middle, to the canvas. */
  matrix: DOMMatrix
}

function contentSize(clip: ActiveClip, frame: Size, elements: PreviewElements): Size {
  if (!showsMedium(clip) || !frame.width || !frame.height) return frame
  const picture = elements.pictures.get(clip.layerKey)
  const [width, height] = isDrawable(picture)
    ? sizeOfPicture(picture)
    : [clip.mediaItem?.width ?? 0, clip.mediaItem?.height ?? 0]
  return drawnPicture(clip, { width, height }, frame)
}

/** Everything that shows a clip: some ways to mix or cut out a clip draw it several times. */
export function layersOf({ layerKey }: ActiveClip, elements: PreviewElements): HTMLElement[] {
  const layer = elements.layerWrappers.get(layerKey)
  if (!layer) return []
  const canvas = layer.closest('[data-preview-container]')
  const copies = canvas?.querySelectorAll<HTMLElement>(`[data-copy-of="${CSS.escape(layerKey)}"]`) ?? []
  return [layer, ...copies]
}

/** The element in a clip's layer that carries its place. */
const placedElement = (layer: HTMLElement) =>
  [
    ...layer.querySelectorAll<HTMLElement>(':is([data-mask-box], [data-effect-source], [data-kept] > *) > *'),
  ].find((child) => child.style?.transform)

export function drawnBoxOf(clip: ActiveClip, elements: PreviewElements): DrawnBox | null {
  const layer = elements.layerWrappers.get(clip.layerKey)
  const element = layer && placedElement(layer)
  if (!element) return null
  const middle = new DOMMatrix().translate(
    element.offsetLeft + element.offsetWidth / 2,
    element.offsetTop + element.offsetHeight / 2,
  )
  const matrix = middle.multiply(new DOMMatrix(getComputedStyle(element).transform))
  const frame = { width: element.offsetWidth, height: element.offsetHeight }
  const [x, y, width, height] = element.dataset.part?.split(' ').map(Number) ?? []
  const part = height === undefined ? undefined : { x: x!, y: y!, width: width!, height }
  return { ...contentSize(clip, frame, elements), frame, part, matrix }
}

/** What a shape fills of its box, and what is left there of a video or picture that was cropped. */
export function croppedBox(box: DrawnBox, { type, props }: Pick<ActiveClip, 'type' | 'props'>): DrawnBox {
  const { part } = box
  if (part) {
    const matrix = box.matrix.translate(part.x + part.width / 2, part.y + part.height / 2)
    return { width: part.width, height: part.height, matrix }
  }
  if (type !== 'video' && type !== 'image') return box
  const { width, height, frame = box } = box
  const insets = clipCropInsets(props ?? {}, { width, height }, frame)
  if (!insets) return box
  const [top, right, bottom, left] = insets.map((percent) => percent / 100) as Insets
  const span = (whole: number, own: number, first: number, last: number) => {
    const from = Math.max((first - 0.5) * whole, -own / 2)
    const to = Math.min((0.5 - last) * whole, own / 2)
    return { length: Math.max(0, to - from), middle: (from + to) / 2 }
  }
  const [across, down] = [span(frame.width, width, left, right), span(frame.height, height, top, bottom)]
  return {
    ...box,
    width: across.length,
    height: down.length,
    matrix: box.matrix.translate(across.middle, down.middle),
  }
}

export const onCanvas = ({ matrix }: DrawnBox, x: number, y: number): Point => {
  const point = matrix.transformPoint({ x, y })
  return { x: point.x / point.w, y: point.y / point.w }
}

/** Top left, top right, bottom right, bottom left. */
function cornersOf(box: DrawnBox): [Point, Point, Point, Point] {
  const [x, y] = [box.width / 2, box.height / 2]
  return [onCanvas(box, -x, -y), onCanvas(box, x, -y), onCanvas(box, x, y), onCanvas(box, -x, y)]
}

export function boundsOfPoints(points: readonly Point[]): Rect {
  const [left, right] = extentOf(points.map(({ x }) => x))
  const [top, bottom] = extentOf(points.map(({ y }) => y))
  return { x: left, y: top, width: right - left, height: bottom - top }
}

export const boundsOf = (box: DrawnBox): Rect => boundsOfPoints(cornersOf(box))

/** From the canvas to the box's own plane, also where that is tilted or lies nearer. */
export const fromCanvas = ({ matrix }: DrawnBox, point: Point): Point | null =>
  backThroughMatrix([...matrix.toFloat64Array()])?.(point) ?? null

export function isInBox(box: DrawnBox, point: Point, margin = 0): boolean {
  const found = fromCanvas(box, point)
  const { a, b, c, d } = box.matrix
  return (
    found !== null &&
    Math.abs(found.x) <= box.width / 2 + margin / (Math.hypot(a, b) || 1) &&
    Math.abs(found.y) <= box.height / 2 + margin / (Math.hypot(c, d) || 1)
  )
}

/** Whether a clip, of which a box is left, is seen at a point or within a margin around that box. */
export const isSeenAt = (
  point: Point,
  { props }: Pick<ActiveClip, 'props'>,
  box: DrawnBox,
  canvas: Size,
  margin?: number,
) => isInClipRect(props, point, canvas) && isInBox(box, point, margin)

/** Pixels of a probe's side. */
const PROBE = 64

/** Whether a part of a canvas shows anything. */
function showsSomething(
  source: HTMLCanvasElement,
  ...part: [x: number, y: number, wide: number, high: number]
) {
  const context = new OffscreenCanvas(PROBE, PROBE).getContext('2d')!
  context.drawImage(source, ...part, 0, 0, PROBE, PROBE)
  return context.getImageData(0, 0, PROBE, PROBE).data.some((value, index) => index % 4 === 3 && value > 0)
}

/** Share of its width around a press in which a graphic is looked for: letters have holes. */
const NEAR = 0.025

/** A graphic is as large as a film, however small the title in it: beside that, what lies below is meant. */
function isBesideGraphic({ layerKey }: ActiveClip, box: DrawnBox, point: Point, elements: PreviewElements) {
  const canvas = elements.layerWrappers
    .get(layerKey)
    ?.querySelector<HTMLCanvasElement>('[data-graphic-clip] canvas')
  if (!canvas?.width || !canvas.height) return false
  const { width, height } = canvas
  const { x, y } = fromCanvas(box, point)!
  const reach = NEAR * width
  const left = (x / box.width + 0.5) * width - reach
  const top = (y / box.height + 0.5) * height - reach
  return (
    !showsSomething(canvas, left, top, 2 * reach, 2 * reach) && showsSomething(canvas, 0, 0, width, height)
  )
}

/** The uppermost clip that is seen at a point of the canvas. */
export function clipAt(point: Point, clips: readonly ActiveClip[], elements: PreviewElements, canvas: Size) {
  const covers = (clip: ActiveClip) => {
    const box = drawnBoxOf(clip, elements)
    if (!box || !isSeenAt(point, clip, croppedBox(box, clip), canvas)) return false
    return clip.type !== 'graphic' || !isBesideGraphic(clip, box, point, elements)
  }
  const mattes = new Map(clips.map((clip) => [clip, matteOf(clip, clips)]))
  // A clip that only cuts out another one is not seen itself.
  const cutters = new Set(mattes.values())
  return clips
    .filter((clip) => !cutters.has(clip))
    .toSorted((a, b) => b.zIndex - a.zIndex)
    .find((clip) => {
      const matte = clip.trackMatteType?.endsWith('inverted') ? undefined : mattes.get(clip)
      return covers(clip) && (!matte || covers(matte))
    })
}
