import { evaluateClipAnimation, stripTypewriterIn } from '@/common/animations'
import { finerThanHd } from '@/common/geometry'
import { autoOrientAngle, sampleKeyframesLinear } from '@/common/keyframes'
import { pinTransform } from '@/common/motion'
import { viewerDistance } from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import { heldLayerAt } from './held'
import { leaderSteps } from './parents'
import { clipTimeOf, PLACEMENT, placementOf } from './property'
import type { LayoutScene } from './scene'
import { followedPlace, type Pose, shapeSteps } from './shapePlace'
import { speedAccent } from './speedAccent'
import { steadyEdges } from './steadyEdges'
import type { PlaceStep } from './steps'

export const isInSpace = ({
  type,
  enable3D,
  props,
}: Pick<ActiveClip, 'type' | 'enable3D' | 'props'>): boolean =>
  type === '3dModel' || Boolean(enable3D || props?.enable3D)

/** Projects of old versions hold the corrections of a shaking camera as a way of the clip. */
function oldSteadying(clip: ActiveClip): { x: number; y: number; scale: number } {
  const { stabilize } = (clip.props?.quality ?? {}) as {
    stabilize?: { enabled?: boolean; strength?: number }
  }
  if (!stabilize?.enabled) return { x: 0, y: 0, scale: 1 }
  const lists = clip.props?.stabilizationKeyframes
  const at = (list: Parameters<typeof sampleKeyframesLinear>[0] = []) =>
    lists ? sampleKeyframesLinear(list, clipTimeOf(clip)) : 0
  return { x: at(lists?.posX), y: at(lists?.posY), scale: 1 + (0.06 * (stabilize.strength ?? 50)) / 100 }
}

function headingOf(clip: ActiveClip): number {
  const { posX, posY } = clip.keyframes ?? {}
  const follows = clip.props?.autoOrient && clip.props.autoOrientMode !== 'camera'
  return follows && ((posX?.length ?? 0) > 1 || (posY?.length ?? 0) > 1)
    ? autoOrientAngle(posX, posY, clipTimeOf(clip))
    : 0
}

function ownSteps(clip: ActiveClip, pose: Pose, offsets: Offsets, finer: number): PlaceStep[] {
  if (clip.type === 'shape') return shapeSteps(clip, pose, offsets, finer)
  const { x, y, scaleX, scaleY, turn } = pose
  const scale: PlaceStep = { scale: [scaleX, scaleY] }
  if (!isInSpace(clip)) return [{ move: [x, y] }, { turn }, scale]
  const at = (key: string, fallback: unknown = 0) =>
    Number(clip.props?.[key] ?? fallback) + (offsets[key] ?? 0)
  return [
    { other: `translate3d(${x}px, ${y}px, ${at('translateZ', clip.props?.posZ)}px)` },
    { other: `rotateX(${at('rotationX')}deg) rotateY(${at('rotationY')}deg)` },
    { turn },
    scale,
  ]
}

type Offsets = Readonly<Record<string, number>>

/** What only a page knows of the moment: what expressions add, and how a running transition moves the clip. */
export interface PassingMoves {
  offsets?: Offsets
  transition?: string
  /** How far that blurs it, in pixels. */
  smear?: readonly [x: number, y: number]
}

export interface Layout {
  steps: PlaceStep[]
  /** Before a transition fades it. */
  opacity: number
  /** Of a change of speed that is stressed. */
  filter: string
}

/**
 * Where a clip's layer lies. Whatever moves a clip is one of these steps, and everybody who has to know its place
 * reads them: page, graphics card, film, the room of clips in space, tools, upscaling.
 */
export function layOut(
  clip: ActiveClip,
  scene: LayoutScene,
  { offsets = {}, transition, smear }: PassingMoves = {},
): Layout {
  const { props = {} } = clip
  const place = placementOf(clip)
  for (const key of PLACEMENT) place[key] += offsets[key] ?? 0
  Object.assign(place, followedPlace(clip))
  const animation = evaluateClipAnimation(stripTypewriterIn(clip), clipTimeOf(clip), 0, clip.duration || 10)
  const accent = speedAccent(clip, scene.fps)
  const steadying = oldSteadying(clip)
  const finer = finerThanHd(scene)

  place.rotation += headingOf(clip)
  const held = heldLayerAt(clip, scene)
  place.posX += held.x
  place.posY += held.y
  const scale = (place.scale / 100) * animation.scale * accent.scale * steadying.scale
  const pose = {
    x: place.posX + finer * (animation.translateX + accent.x) + steadying.x,
    y: place.posY + finer * (animation.translateY + accent.y) + steadying.y,
    scale,
    rotation: place.rotation + animation.rotation + accent.rotation,
    flipX: props.flipH ? (-1 as const) : (1 as const),
    flipY: props.flipV ? (-1 as const) : (1 as const),
    transform: transition,
    smear,
  }
  const { x, y, rotation: turn, flipX, flipY } = pose
  const pin = pinTransform(props, scene)
  const steps: PlaceStep[] = [
    // The page sees a tilted clip from where a room's viewer stands.
    ...(isInSpace(clip) && clip.type !== 'shape'
      ? [{ other: `perspective(${viewerDistance(scene.width, scene.height)}px)` }]
      : []),
    // A pinned clip covers its surface, not the frame.
    ...(pin ? [] : steadyEdges(clip, scene, place, pose)),
    ...leaderSteps(clip, scene),
    ...(pin ? [{ other: pin }] : []),
    ...ownSteps(clip, { x, y, scaleX: scale * flipX, scaleY: scale * flipY, turn }, offsets, finer),
    ...(transition ? [{ other: transition }] : []),
  ]
  const opacity = accent.opacity((place.opacity / 100) * (clip.trackGauge / 100) * animation.opacity)
  return { steps, opacity: Math.max(0, opacity), filter: accent.filter }
}
