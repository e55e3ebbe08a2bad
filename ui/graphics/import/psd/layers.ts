import {
  getCompositeImageData,
  getLayerImageData,
  getLayerMaskImageData,
  getLayerRealMaskImageData,
  initializeCanvas,
  type Layer,
  type LayerMaskData,
  type PixelData,
  type Psd,
  readPsd,
} from 'ag-psd'
import { attempt } from '@/common/basics'
import { type Cover, coverOf, coverPicture, type Picture, type Rect } from './alpha'
import { lostIn } from './lost'

// A worker has no elements, and plain pixels are all that is needed.
initializeCanvas(
  () => {
    throw new Error('Layers are read without a canvas')
  },
  (width, height) => ({ width, height, data: new Uint8ClampedArray(width * height * 4) }) as ImageData,
)

interface Look {
  name: string
  /** Percent. */
  opacity: number
  blendMode: string
  visible: boolean
}

export interface PsdPicture extends Picture, Look {
  /** It shows only where this does. */
  within?: PsdGroup
}

/** A group that is one picture for all beside it. */
export interface PsdGroup extends Rect, Look {
  /** The lowest first. */
  parts(): Iterable<PsdPicture | PsdGroup>
  masks: readonly Cover[]
}

/** Larger pictures no page can draw. */
const MAX_SIDE = 16_384
const MAX_PIXELS = 120_000_000

function checkHead(buffer: ArrayBuffer): void {
  const view = new DataView(buffer)
  const signature = buffer.byteLength >= 26 ? view.getUint32(0) : 0
  if (signature !== 0x38425053) throw new Error('Not a valid PSD file (missing 8BPS signature)')
  const version = view.getUint16(4)
  if (version !== 1)
    throw new Error(`Unsupported PSD version: ${version} (only version 1 / PSD is supported, not PSB)`)
}

const rectOf = ({ left = 0, top = 0, right = 0, bottom = 0 }: Partial<Record<string, number>>): Rect => ({
  x: left,
  y: top,
  width: right - left,
  height: bottom - top,
})

const isDrawable = ({ width, height }: Rect) =>
  width > 0 && height > 0 && width <= MAX_SIDE && height <= MAX_SIDE && width * height <= MAX_PIXELS

const bytesOf = (pixels: PixelData) => new Uint8ClampedArray(pixels.data as Uint8ClampedArray<ArrayBuffer>)

function maskOf(layer: Layer): Cover | null {
  // The real mask already holds what was drawn by hand and what was cut with a path.
  const sources: [LayerMaskData | undefined, typeof getLayerMaskImageData][] = [
    [layer.realMask, getLayerRealMaskImageData],
    [layer.mask, getLayerMaskImageData],
  ]
  const [mask, read] = sources.find(([found]) => found) ?? []
  if (!mask || mask.disabled) return null
  const rect = rectOf(mask as Partial<Record<string, number>>)
  const outside = mask.defaultColor ?? 0
  const pixels = isDrawable(rect) ? read!(layer) : undefined
  if (!pixels)
    return { x: 0, y: 0, width: 0, height: 0, data: new Uint8ClampedArray(), stride: 4, channel: 0, outside }
  return { ...rect, data: bytesOf(pixels), stride: 4, channel: 0, outside }
}

/** The timeline has these modes under other names or only something near to them. */
const BLEND_MODES: Readonly<Record<string, string>> = {
  'pass through': 'normal',
  'darker color': 'darken',
  'lighter color': 'lighten',
}

/** Some programs write names in a code for all letters where others have the one of their system. */
function nameOf({ name = '' }: Layer): string {
  const bytes = Array.from(name, (letter) => letter.charCodeAt(0))
  if (bytes.some((byte) => byte > 255)) return name
  return attempt(() => new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(bytes)), name)
}

const blendModeOf = ({ blendMode = 'normal' }: Layer) =>
  BLEND_MODES[blendMode] ?? blendMode.replaceAll(' ', '-')

/** Without its styles, the two ways to make a layer translucent do the same. */
const opacityOf = ({ opacity = 1, fillOpacity = 1 }: Layer) => opacity * fillOpacity

const hasOwnModes = ({ children = [] }: Layer): boolean =>
  children.some((child) => blendModeOf(child) !== 'normal' || hasOwnModes(child))

/** Where the layers of a group lie that can be seen. */
const shownRects = ({ children = [] }: Layer): Rect[] =>
  children
    .filter(({ hidden }) => !hidden)
    .flatMap((child) =>
      child.children ? shownRects(child) : rectOf(child as Partial<Record<string, number>>),
    )
    .filter(isDrawable)

const overlap = (a: Rect, b: Rect) =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height

/**
 * Most groups only hold layers, which then are mixed one by one. Others keep their modes to themselves, or are so
 * translucent that layers would show through each other.
 */
function isMixedAsOne(group: Layer, rects: readonly Rect[]): boolean {
  if (blendModeOf(group) !== 'normal') return true
  if (hasOwnModes(group)) return group.blendMode === 'normal'
  return opacityOf(group) < 1 && rects.some((a, i) => rects.slice(0, i).some((b) => overlap(a, b)))
}

function rectAround(rects: readonly Rect[]): Rect {
  const [left, top] = [Math.min(...rects.map(({ x }) => x)), Math.min(...rects.map(({ y }) => y))]
  const right = Math.max(...rects.map(({ x, width }) => x + width))
  return rectOf({ left, top, right, bottom: Math.max(...rects.map(({ y, height }) => y + height)) })
}

/** What the groups around a layer do to it. */
interface Around {
  opacity: number
  visible: boolean
  masks: readonly Cover[]
}

const ALONE: Around = { opacity: 1, visible: true, masks: [] }

/** What the layers above one are clipped to; they are as visible as it is. */
interface Base {
  opacity: number
  visible: boolean
  cover?: Cover
  group?: PsdGroup
}

function* picturesOf(layers: readonly Layer[], around: Around): Generator<PsdPicture | PsdGroup> {
  /** Undefined when it has no picture. */
  let base: Base | undefined
  for (const layer of layers) {
    const mask = maskOf(layer)
    const masks = mask ? [...around.masks, mask] : around.masks
    if (!layer.clipping) base = undefined
    const own = { opacity: opacityOf(layer), visible: !layer.hidden }
    const opacity = around.opacity * own.opacity * (base?.opacity ?? 1)
    const visible = around.visible && own.visible && (base?.visible ?? true)
    const look = {
      name: nameOf(layer) || 'Ebene',
      opacity: Math.round(opacity * 100),
      blendMode: blendModeOf(layer),
      visible,
    }
    const { children } = layer
    if (children) {
      const rects = shownRects(layer)
      const parts = () => picturesOf(children, ALONE)
      const group: PsdGroup = { ...rectAround(rects), ...look, masks, parts }
      base = isDrawable(group) ? { ...own, group } : undefined
      if (base && isMixedAsOne(layer, rects)) yield group
      else yield* picturesOf(children, { opacity, visible, masks })
      continue
    }
    const rect = rectOf(layer as Partial<Record<string, number>>)
    const pixels = isDrawable(rect) ? getLayerImageData(layer) : undefined
    if (!pixels) continue
    const picture: Picture = { ...rect, data: bytesOf(pixels) }
    for (const cover of masks) coverPicture(picture, cover)
    if (base?.cover) coverPicture(picture, base.cover)
    yield { ...picture, ...look, ...(base?.group && { within: base.group }) }
    if (!layer.clipping) base = { ...own, cover: coverOf(picture) }
  }
}

interface PsdContents extends Pick<Psd, 'width' | 'height'> {
  /** The lowest first; decoded one after the other, since all at once may not fit into memory. */
  pictures: Iterable<PsdPicture | PsdGroup>
  lost: string[]
}

/** Of a file that was saved without layers. */
function* wholePicture(psd: Psd): Generator<PsdPicture> {
  const rect = { x: 0, y: 0, width: psd.width, height: psd.height }
  const pixels = isDrawable(rect) ? getCompositeImageData(psd) : undefined
  if (!pixels) return
  yield { ...rect, data: bytesOf(pixels), name: 'Bild', opacity: 100, blendMode: 'normal', visible: true }
}

export function readPsdLayers(buffer: ArrayBuffer): PsdContents {
  checkHead(buffer)
  const psd = readPsd(buffer, { useRawData: true, useRawThumbnail: true, skipCompositeImageData: true })
  if ((psd.bitsPerChannel ?? 8) !== 8)
    throw new Error(
      'Nur PSD-Dateien mit 8 Bit pro Farbe können gelesen werden: Stelle das Bild darauf um und speichere es noch einmal.',
    )
  const { width, height, children = [] } = psd
  const pictures = children.length > 0 ? picturesOf(children, ALONE) : wholePicture(psd)
  return { width, height, pictures, lost: [...new Set(lostIn(children))] }
}
