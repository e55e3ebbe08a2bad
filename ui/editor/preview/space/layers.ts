import { fitInto } from '@/common/geometry'
import { clipPropertyAt, fitOf, partShift } from '@/common/layout'
import {
  type MeshData,
  multiplyMat4,
  PLAIN_MATERIAL,
  type SpaceLayer,
  type SpaceMaterial,
  scalingMat4,
  type Vec3,
} from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import type { LayerPicture } from '@/ui/render/space'
import { isDrawable, sizeOfPicture } from '../layers/effectFrame'
import { wholePictureSize } from '../layers/pictureSize'
import type { Scene } from '../layers/scene'
import { type ClipLayerStyle, clipLayerStyle, expressionOffsetsOf } from '../layers/style'
import type { PictureElement, PreviewElements } from '../panel/previewScope'
import { modelPlacement, transformMatrix } from './placement'

const rgbOf = (color: unknown): Vec3 => {
  const text = typeof color === 'string' && /^#[\da-f]{6}$/i.test(color) ? color : '#cccccc'
  return [1, 3, 5].map((at) => Number.parseInt(text.slice(at, at + 2), 16) / 255) as unknown as Vec3
}

function materialOf(clip: ActiveClip, isModel: boolean): SpaceMaterial {
  const { props = {} } = clip
  const share = (key: string, fallback: number) => Number(clipPropertyAt(clip, key, fallback)) / 100
  return {
    takesLight: Boolean(props.acceptsLights ?? isModel),
    castsShadows: Boolean(props.castsShadows ?? isModel),
    receivesShadows: Boolean(props.receivesShadows ?? isModel),
    specular: share('materialSpecular', isModel ? 30 : 10),
    shininess: Math.max(1, Number(clipPropertyAt(clip, 'materialShininess', PLAIN_MATERIAL.shininess))),
    reflectivity: share('reflectivity', 0),
    roughness: share('roughness', 0),
    refractionIndex: Math.max(0.1, Number(clipPropertyAt(clip, 'refractionIndex', 1))),
  }
}

interface SpaceView {
  layers: SpaceLayer[]
  pictures: Map<string, LayerPicture>
}

/** Surfaces for pictures that a filter or a crop changes first. */
export type Surfaces = Map<string, OffscreenCanvas>

const INSET = /inset\(([^)]*)\)/

/** Draws a picture into a copy of its frame, as its element would show it there. */
function painted(
  source: PictureElement,
  clip: ActiveClip,
  { filter, clipPath }: ClipLayerStyle,
  { width, height }: { width: number; height: number },
  surfaces: Surfaces,
): OffscreenCanvas {
  let surface = surfaces.get(clip.layerKey)
  if (!surface) surfaces.set(clip.layerKey, (surface = new OffscreenCanvas(width, height)))
  surface.width = width
  surface.height = height
  const context = surface.getContext('2d')!
  const sides = INSET.exec(clipPath ?? '')?.[1]
    ?.split(/\s+/)
    .map(Number.parseFloat)
  if (sides) {
    const [top = 0, right = top, bottom = top, left = right] = sides.map((side) => side / 100)
    context.beginPath()
    context.rect(left * width, top * height, (1 - left - right) * width, (1 - top - bottom) * height)
    context.clip()
  }
  context.filter = [source.style.filter, filter].filter(Boolean).join(' ') || 'none'
  const [ownWidth, ownHeight] = sizeOfPicture(source)
  const fit = fitInto({ width: ownWidth, height: ownHeight }, { width, height }, fitOf(clip))
  const { x, y } = partShift(clip, fit, { width, height })
  const [left, top] = [(width - fit.width) / 2 + x, (height - fit.height) / 2 + y]
  context.drawImage(source, left, top, fit.width, fit.height)
  return surface
}

function solidPicture(clip: ActiveClip, surfaces: Surfaces): LayerPicture {
  const color = String(clip.props?.solidColor ?? '#ff0000')
  let surface = surfaces.get(clip.layerKey)
  if (!surface) surfaces.set(clip.layerKey, (surface = new OffscreenCanvas(1, 1)))
  const context = surface.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, 1, 1)
  return { source: surface, version: color }
}

/** Everything that clips of one room show at the scene's time. */
export function spaceView(
  clips: readonly ActiveClip[],
  scene: Scene,
  elements: PreviewElements,
  size: { width: number; height: number },
  surfaces: Surfaces,
): SpaceView {
  const view: SpaceView = { layers: [], pictures: new Map() }
  for (const clip of clips) {
    const id = clip.layerKey
    const style = clipLayerStyle(
      clip,
      scene,
      expressionOffsetsOf(clip, scene),
      wholePictureSize(clip, elements),
    )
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
        (key) => Number(clipPropertyAt(clip, key, 100)) / 100,
      ) as [number, number, number]
      const own = multiplyMat4(scalingMat4(...stretch), modelPlacement(meshes, scene))
      add({ modelMatrix: multiplyMat4(place, own), meshes, color: rgbOf(clip.props?.materialColor) })
      continue
    }
    const whole = multiplyMat4(place, scalingMat4(scene.width, scene.height, 1))
    if (clip.type === 'solid') {
      add({ modelMatrix: whole }, solidPicture(clip, surfaces))
      continue
    }
    const source = [elements.effected.get(id), elements.pictures.get(id)].find(isDrawable)
    if (!source) continue
    const isChanged = style.filter || style.clipPath || source.style.filter || fitOf(clip) === 'cover'
    if (isChanged) {
      add({ modelMatrix: whole }, { source: painted(source, clip, style, size, surfaces) })
      continue
    }
    const [width, height] = sizeOfPicture(source)
    const fit = fitInto({ width, height }, scene, 'contain')
    const version = source instanceof HTMLImageElement ? source.currentSrc : undefined
    add({ modelMatrix: multiplyMat4(place, scalingMat4(fit.width, fit.height, 1)) }, { source, version })
  }
  return view
}
