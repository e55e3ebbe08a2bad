/*
 * Turns the clips of one room into layers with matrices and materials, and into the pictures that
 * go on them, both under the clip's layerKey. Models bring their own meshes; solids, titles and
 * shapes are drawn onto canvases here; other clips use their preview element. Such an element is
 * handed over untouched where possible and is repainted into a copy of the frame only when a
 * filter, crop, vignette or movement changes it. The canvases live in a map that the caller owns
 * and passes in again for the next drawing.
 */
import { getOrMake } from '@/common/basics'
import { fitInto, type Size } from '@/common/geometry'
import { shapePropsOf } from '@/common/graphics'
import { clipTimeOf, fitOf, pictureInClip, steadyingOf, wholePictureOf } from '@/common/layout'
import type { QualitySettings } from '@/common/project'
import {
  type MeshData,
  multiplyMat4,
  PLAIN_MATERIAL,
  type SpaceLayer,
  type SpaceMaterial,
  scalingMat4,
  type Vec3,
} from '@/common/space'
import { applyTextTransform } from '@/common/text'
import type { ActiveClip } from '@/common/timeline'
import { vignetteOf } from '@/ui/render/looks'
import { gradientOf, shapeToPathData } from '@/ui/render/shapes'
import type { LayerPicture } from '@/ui/render/space'
import { isDrawable, sizeOfPicture } from '../layers/effectFrame'
import { wholePictureSize } from '../layers/pictureSize'
import type { Scene } from '../layers/scene'
import { type ClipLayerStyle, clipLayerStyle, expressionOffsetsOf } from '../layers/style'
import { textAt } from '../layers/text/moment'
import { fontStyleOf } from '../layers/text/typography'
import { drawVignette } from '../layers/vignette'
import type { PictureElement, PreviewElements } from '../panel/previewScope'
import { modelPlacement, transformMatrix } from './placement'

const rgbOf = (color: unknown): Vec3 => {
  // '#ff8000' gives about [1, 0.5, 0]. Other notations, such as names or three digits, fall back
  // to a light grey of 0.8 each.
  const text = typeof color === 'string' && /^#[\da-f]{6}$/i.test(color) ? color : '#cccccc'
  return [1, 3, 5].map((at) => Number.parseInt(text.slice(at, at + 2), 16) / 255) as unknown as Vec3
}

/**
 * Models take light and throw and receive shadows unless their props say otherwise; flat clips do
 * so only when told to. Shares are stored as percent, so a specular of 30 becomes 0.3.
 */
function materialOf(clip: ActiveClip, isModel: boolean): SpaceMaterial {
  const { props = {} } = clip
  const share = (key: string, fallback: number) => Number(props[key] ?? fallback) / 100
  return {
    takesLight: Boolean(props.acceptsLights ?? isModel),
    castsShadows: Boolean(props.castsShadows ?? isModel),
    receivesShadows: Boolean(props.receivesShadows ?? isModel),
    specular: share('materialSpecular', isModel ? 30 : 10),
    shininess: Math.max(1, Number(props.materialShininess ?? PLAIN_MATERIAL.shininess)),
    reflectivity: share('reflectivity', 0),
    roughness: share('roughness', 0),
    refractionIndex: Math.max(0.1, Number(props.refractionIndex ?? 1)),
  }
}

/** Surfaces for pictures that a filter, a crop or a steady hand changes first. */
export type Surfaces = Map<string, HTMLCanvasElement>

function surfaceOf({ layerKey }: ActiveClip, surfaces: Surfaces, { width, height }: Size) {
  // Filters of the page are known to its own elements only.
  const surface = getOrMake(surfaces, layerKey, () => document.createElement('canvas'))
  // Setting the size empties a canvas and resets its transform, clip and filter, even if the size
  // stays the same. Whoever draws therefore starts afresh and has to set up the context after this
  // call.
  surface.width = width
  surface.height = height
  return surface
}

/** Leaves only a part of a frame; the sides that go are percent of it. */
function clipTo(context: CanvasRenderingContext2D, { width, height }: Size, sides: readonly number[]) {
  // Missing sides follow the order of CSS: [10, 20] takes 10 percent from top and bottom and 20
  // from right and left, which leaves 60 by 80 percent. An empty list takes nothing. The context's
  // origin must already be in the middle of the frame.
  const [top = 0, right = top, bottom = top, left = right] = sides.map((side) => side / 100)
  context.beginPath()
  context.rect(
    (left - 0.5) * width,
    (top - 0.5) * height,
    (1 - left - right) * width,
    (1 - top - bottom) * height,
  )
  // Clips of a canvas intersect, so a second call leaves only what both allow.
  context.clip()
}

const INSET = /inset\(([^)]*)\)/

/**
 * 'inset(10% 20%)' becomes [10, 20]; a style without an inset gives an empty list, which crops
 * nothing.
 */
const croppedSides = ({ clipPath }: ClipLayerStyle) =>
  INSET.exec(clipPath ?? '')?.[1]
    ?.trim()
    .split(/\s+/)
    .map(Number.parseFloat) ?? []

/** Whether a picture moves in its own frame: against a shaking camera, or in another format that is cut out of it. */
const isMovedInside = (clip: ActiveClip) =>
  steadyingOf(clip) !== null || Boolean((clip.props?.quality as QualitySettings)?.autoReframe?.enabled)

const SOLID_SIDE = 256

/** Draws a picture into a copy of its frame, as its element would show it there. */
function painted(
  source: PictureElement,
  clip: ActiveClip,
  style: ClipLayerStyle,
  { scene, size, surfaces }: { scene: Scene; size: Size; surfaces: Surfaces },
): HTMLCanvasElement {
  const surface = surfaceOf(clip, surfaces, size)
  const context = surface.getContext('2d')!
  context.translate(size.width / 2, size.height / 2)
  // The crop belongs to the frame, so it has to be set before the picture's own matrix changes the
  // coordinates.
  clipTo(context, size, croppedSides(style))
  const [width, height] = sizeOfPicture(source)
  const inside = pictureInClip({ ...clip, mediaItem: { ...clip.mediaItem!, width, height } }, scene)
  if (inside) {
    clipTo(context, size, inside.cut)
    // The element's own filter goes first, then the one of the clip's style. An empty result has
    // to become 'none', because a canvas ignores an empty filter and keeps the one it has.
    context.filter = [source.style.filter, style.filter].filter(Boolean).join(' ') || 'none'
    // Picks the flat part out of a 4 by 4 matrix stored by columns: indices 0, 1, 4 and 5 turn and
    // scale, 12 and 13 move.
    const [a = 1, b = 0, , , c = 0, d = 1, , , , , , , x = 0, y = 0] = inside.matrix
    // The matrix counts in pixels of the scene, while the surface may be smaller. A scene 1920
    // wide on a surface of 960 gives 0.5, so a shift of 100 becomes 50.
    const zoom = size.width / scene.width
    context.transform(a * zoom, b * zoom, c * zoom, d * zoom, x * zoom, y * zoom)
    // Drawn into a square of side 1, since the matrix already holds the picture's size.
    context.drawImage(source, 0, 0, 1, 1)
    drawVignette(context, clip, scene, wholePictureOf(clip, { width, height }))
  }
  return surface
}

function solidPicture(clip: ActiveClip, style: ClipLayerStyle, surfaces: Surfaces): LayerPicture {
  const color = String(clip.props?.solidColor ?? '#ff0000')
  const isPlain = !style.filter && !style.clipPath
  // Of one colour all over, but with edges of its own where it is cropped.
  const side = isPlain ? 1 : SOLID_SIDE
  const surface = surfaceOf(clip, surfaces, { width: side, height: side })
  const context = surface.getContext('2d')!
  context.translate(side / 2, side / 2)
  clipTo(context, surface, croppedSides(style))
  context.filter = style.filter || 'none'
  context.fillStyle = color
  context.fillRect(-side / 2, -side / 2, side, side)
  // The colour can stand for the whole picture only while it is plain; with a filter or crop the
  // pixels may change though the colour stays.
  return { source: surface, ...(isPlain && { version: color }) }
}

/** The words of a title in its colour, as the views from other sides show them. */
function titlePicture(clip: ActiveClip, scene: Scene, surfaces: Surfaces): LayerPicture {
  const surface = surfaceOf(clip, surfaces, scene)
  const context = surface.getContext('2d')!
  const text = textAt(clip, scene, clipTimeOf(clip))
  const { fontStyle, fontWeight, fontFamily, color, ...look } = fontStyleOf(clip.props ?? {}, text)
  const size = Number(look.fontSize)
  const height = size * Number(look.lineHeight)
  const lines = applyTextTransform(text, clip.props ?? {}).split('\n')
  context.font = `${fontStyle} ${fontWeight} ${size}px ${fontFamily}`
  context.letterSpacing = look.letterSpacing === 'normal' ? '0px' : String(look.letterSpacing)
  context.fillStyle = String(color)
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  // Moves up by half the distance between the first and last line, so that the block sits around
  // the middle. Three lines of height 60 start 60 above it and end 60 below.
  context.translate(scene.width / 2, scene.height / 2 - ((lines.length - 1) * height) / 2)
  for (const [row, line] of lines.entries()) context.fillText(line, 0, row * height)
  return { source: surface }
}

/** The outline of a shape in its colours, likewise. */
function shapePicture(clip: ActiveClip, scene: Scene, surfaces: Surfaces): LayerPicture {
  const surface = surfaceOf(clip, surfaces, scene)
  const context = surface.getContext('2d')!
  const props = shapePropsOf(clip)
  const isLine = props.shape?.shapeType === 'line'
  const fill = props.fills?.[0] ?? props.fill ?? { type: 'solid' }
  const stroke = props.strokes?.[0] ?? props.stroke ?? { width: isLine ? 2 : 0 }
  // Only the first fill and the first stroke are drawn, and a gradient is reduced to the colour of
  // its first stop. If that yields no colour, the inside stays empty.
  const colour = fill.type === 'solid' ? (fill.color ?? '#ffffff') : gradientOf(fill)?.stops?.[0]?.color
  const outline = new Path2D(shapeToPathData(props.shape ?? {}))
  context.translate(scene.width / 2, scene.height / 2)
  context.globalAlpha = (fill.opacity ?? 100) / 100
  context.fillStyle = colour ?? ''
  if (colour && !isLine) context.fill(outline)
  context.globalAlpha = (stroke.opacity ?? 100) / 100
  context.strokeStyle = stroke.color ?? '#ffffff'
  context.lineWidth = stroke.width ?? 2
  // A canvas ignores a line width of 0 and would stroke with its default of 1, so having no stroke
  // needs this check.
  if (stroke.width !== 0) context.stroke(outline)
  return { source: surface }
}

/** Everything that clips of one room show at the scene's time. */
export function spaceView(
  clips: readonly ActiveClip[],
  scene: Scene,
  elements: PreviewElements,
  size: { width: number; height: number },
  surfaces: Surfaces,
) {
  const view = { layers: [] as SpaceLayer[], pictures: new Map<string, LayerPicture>() }
  for (const clip of clips) {
    const id = clip.layerKey
    const style = clipLayerStyle(
      clip,
      scene,
      expressionOffsetsOf(clip, scene),
      wholePictureSize(clip, elements),
    )
    // A clip without a matrix is left out; the others keep their order.
    const place = transformMatrix(style.transform, scene)
    if (!place) continue
    const { meshes } = (clip.modelData ?? clip.props?.modelData ?? {}) as { meshes?: readonly MeshData[] }
    const material = materialOf(clip, meshes !== undefined)
    const add = (layer: Pick<SpaceLayer, 'modelMatrix' | 'meshes' | 'color'>, picture?: LayerPicture) => {
      view.layers.push({ id, opacity: Math.min(1, style.opacity), material, ...layer })
      if (picture) view.pictures.set(id, picture)
    }
    if (meshes) {
      const stretch = (['scaleX', 'scaleY', 'scaleZ'] as const).map(
        (key) => Number(clip.props?.[key] ?? 100) / 100,
      ) as [number, number, number]
      // Read from right to left: the meshes are placed first, then stretched by the clip's own
      // scales, where 200 means twice the size, and only then moved into the room.
      const own = multiplyMat4(scalingMat4(...stretch), modelPlacement(meshes, scene))
      add({ modelMatrix: multiplyMat4(place, own), meshes, color: rgbOf(clip.props?.materialColor) })
      continue
    }
    // Stretches the layer's plane to the frame, however many pixels its picture has; a solid of a
    // single pixel covers it all the same.
    const whole = multiplyMat4(place, scalingMat4(scene.width, scene.height, 1))
    if (clip.type === 'solid') {
      add({ modelMatrix: whole }, solidPicture(clip, style, surfaces))
      continue
    }
    const drawn = { text: titlePicture, shape: shapePicture }[clip.type as string]
    if (drawn) {
      add({ modelMatrix: whole }, drawn(clip, scene, surfaces))
      continue
    }
    // The result of the effects goes before the raw picture. While neither can be drawn, the clip
    // is missing from the view.
    const source = [elements.effected.get(id), elements.pictures.get(id)].find(isDrawable)
    if (!source) continue
    // These change pixels or cut some off, which a matrix alone can't do. A picture that is merely
    // fitted whole needs no copy, only a plane of the right size.
    const isChanged =
      style.filter ||
      style.clipPath ||
      source.style.filter ||
      vignetteOf(clip) > 0 ||
      fitOf(clip) === 'cover' ||
      isMovedInside(clip)
    if (isChanged) {
      add({ modelMatrix: whole }, { source: painted(source, clip, style, { scene, size, surfaces }) })
      continue
    }
    const [width, height] = sizeOfPicture(source)
    // A picture of 400 by 200 in a scene of 200 by 200 gets a plane of 200 by 100, so no empty
    // borders have to be painted.
    const fit = fitInto({ width, height }, scene, 'contain')
    // An image is known by its address. A video or canvas can show new pixels under the same
    // identity, so it gets no version.
    const version = source instanceof HTMLImageElement ? source.currentSrc : undefined
    add({ modelMatrix: multiplyMat4(place, scalingMat4(fit.width, fit.height, 1)) }, { source, version })
  }
  return view
}
