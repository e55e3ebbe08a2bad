import { evaluateClipAnimation } from '@/common/animations'
import { type AutoExposure, autoExposureFilter } from '@/common/colour'
import { type ResponsivePlacement, responsiveShift } from '@/common/frame'
import { clipCropInsets, insetShape, type Size } from '@/common/geometry'
import { autoOrientAngle, sampleKeyframesLinear } from '@/common/keyframes'
import { pinTransform } from '@/common/motion'
import { viewerDistance } from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import { clipLookFilter, qualityStyle } from '@/ui/render/looks'
import { stripTypewriterIn } from '@/ui/render/text'
import { transitionStyle } from '@/ui/render/transitions'
import { type Scene, shownTime } from '../scene'
import { parentTransforms } from './parents'
import { clipPropertyAt, clipTimeOf, PLACEMENT, pictureTimeOf, placementOf } from './property'
import { followedPlace, shapeTransform } from './shapePlace'
import { speedAccent } from './speedAccent'
import { steadyEdges } from './steadyEdges'

/** What all kinds of layers have in common, as style texts. */
export interface ClipLayerStyle {
  opacity: number
  transform: string
  filter?: string
  clipPath?: string
  imageRendering?: 'pixelated'
  transformStyle?: 'preserve-3d'
}

function stabilisationOf(clip: ActiveClip): [number, number] {
  const quality = clip.props?.quality as { stabilize?: { enabled?: boolean } } | undefined
  const lists = clip.props?.stabilizationKeyframes
  if (!quality?.stabilize?.enabled || !lists) return [0, 0]
  const time = clipTimeOf(clip)
  return [sampleKeyframesLinear(lists.posX ?? [], time), sampleKeyframesLinear(lists.posY ?? [], time)]
}

function headingOf(clip: ActiveClip): number {
  const { posX, posY } = clip.keyframes ?? {}
  const follows = clip.props?.autoOrient && clip.props.autoOrientMode !== 'camera'
  return follows && (posX?.length ?? 0) > 1 && (posY?.length ?? 0) > 1
    ? autoOrientAngle(posX, posY, clipTimeOf(clip))
    : 0
}

export const isInSpace = ({ type, enable3D, props }: ActiveClip): boolean =>
  type === '3dModel' || Boolean(enable3D || props?.enable3D)

function ownTransform(
  clip: ActiveClip,
  [x, y, scaleX, scaleY, turn]: [x: number, y: number, scaleX: number, scaleY: number, turn: number],
  offsets: Readonly<Record<string, number>> | undefined,
) {
  const { props = {} } = clip
  if (clip.type === 'shape') return shapeTransform(clip, { x, y, scaleX, scaleY, turn }, offsets)
  const scale = `scale(${scaleX}, ${scaleY})`
  if (!isInSpace(clip)) return `translate(${x}px, ${y}px) ${scale} rotate(${turn}deg)`
  const at = (key: string, fallback: unknown = 0) =>
    Number(clipPropertyAt(clip, key, fallback)) + (offsets?.[key] ?? 0)
  const depth = at('translateZ', props.posZ)
  const tilt = `rotateX(${at('rotationX')}deg) rotateY(${at('rotationY')}deg)`
  return `translate3d(${x}px, ${y}px, ${depth}px) ${tilt} rotate(${turn}deg) ${scale}`
}

/** What a clip shows of its box. While it is being cropped on the picture, all of it is seen. */
function cropShape(clip: ActiveClip, scene: Scene, picture: Size | null): string | undefined {
  const insets = clip.id !== scene.uncroppedClipId && clipCropInsets(clip.props ?? {}, picture, scene)
  return insets ? insetShape(insets) : undefined
}

/** Where the middle of a clip's box stands, in pixels from the frame's; degrees, and a factor for its size. */
export interface ClipPlace {
  x: number
  y: number
  scale: number
  flipX: 1 | -1
  flipY: 1 | -1
  rotation: number
  opacity: number
}

interface LaidOut {
  place: ClipPlace
  /** What else moves the layer: around its own place, and on it. */
  around: string[]
  on: string | undefined
  looks: Omit<ClipLayerStyle, 'opacity' | 'transform'>
}

function layOut(
  clip: ActiveClip,
  scene: Scene,
  offsets?: Readonly<Record<string, number>>,
  picture: Size | null = null,
): LaidOut {
  const { props = {} } = clip
  const place = placementOf(clip)
  for (const key of PLACEMENT) place[key] += offsets?.[key] ?? 0
  Object.assign(place, followedPlace(clip))
  const animation = evaluateClipAnimation(stripTypewriterIn(clip), clipTimeOf(clip), 0, clip.duration || 10)
  const accent = speedAccent(clip, scene.fps)
  const [steadyX, steadyY] = stabilisationOf(clip)
  const transition = transitionStyle(clip)

  const scale = (place.scale / 100) * animation.scale * accent.scale * qualityStyle(props.quality).scale
  const opacity = accent.opacity((place.opacity / 100) * (clip.trackGauge / 100) * animation.opacity)
  place.rotation += headingOf(clip)
  // A text is laid out around the place that holds it.
  const held = clip.type === 'text' ? undefined : (props.responsive as ResponsivePlacement | undefined)
  const shift = held ? responsiveShift(held, scene.tracks, shownTime(scene), scene) : { x: 0, y: 0 }
  const pose = {
    x: place.posX + animation.translateX + accent.x + steadyX + shift.x,
    y: place.posY + animation.translateY + accent.y + steadyY + shift.y,
    scale,
    rotation: place.rotation + animation.rotation + accent.rotation,
    flipX: props.flipH ? (-1 as const) : (1 as const),
    flipY: props.flipV ? (-1 as const) : (1 as const),
    transform: transition.transform,
  }
  const around = [
    // The page sees a tilted clip from where a room's viewer stands.
    isInSpace(clip) && clip.type !== 'shape' && `perspective(${viewerDistance(scene.width, scene.height)}px)`,
    steadyEdges(clip, scene, place, pose),
    ...parentTransforms(clip, scene.clips),
    pinTransform(props, (key) => clipPropertyAt<number | undefined>(clip, key, undefined), scene),
  ].filter((step): step is string => Boolean(step))
  const look = clipLookFilter(clip, (key, fallback) => Number(clipPropertyAt(clip, key, fallback)))
  const exposure = autoExposureFilter(props.autoExposure as AutoExposure | undefined, pictureTimeOf(clip))
  const filter = [exposure, look, accent.filter, transition.filter].filter(Boolean).join(' ')
  const clipPath = transition.clipPath ?? cropShape(clip, scene, picture)
  const { transform: on, ...posed } = pose
  return {
    place: { ...posed, opacity: Math.max(0, opacity) * (transition.opacity ?? 1) },
    around,
    on,
    looks: {
      ...(filter && { filter }),
      ...(clipPath && { clipPath }),
      ...(props.quality === 'wireframe' && { imageRendering: 'pixelated' as const }),
      ...(isInSpace(clip) && { transformStyle: 'preserve-3d' as const }),
    },
  }
}

/** Looks and place of a clip's layer at the scene's time, around the middle of its box. */
export function clipLayerStyle(
  clip: ActiveClip,
  scene: Scene,
  offsets?: Readonly<Record<string, number>>,
  /** Size of a picture that is shown whole in the frame. */
  picture: Size | null = null,
): ClipLayerStyle {
  const { place, around, on, looks } = layOut(clip, scene, offsets, picture)
  const { x, y, scale, flipX, flipY, rotation, opacity } = place
  const own = ownTransform(clip, [x, y, scale * flipX, scale * flipY, rotation], offsets)
  return { opacity, transform: [...around, own, on].filter(Boolean).join(' '), ...looks }
}

/** The same as numbers, for whoever draws without a page; null for a layer that is more than placed. */
export function placeOf(
  clip: ActiveClip,
  scene: Scene,
  offsets?: Readonly<Record<string, number>>,
): ClipPlace | null {
  const { place, around, on, looks } = layOut(clip, scene, offsets)
  const isMore = clip.type === 'shape' || on || around.length > 0 || Object.keys(looks).length > 0
  return isMore ? null : place
}
