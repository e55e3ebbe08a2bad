/*
 * Compares the box a picture has at rest with the box its current pose gives it, and turns the
 * difference into a move and a scale that keep the covered edges covered. Clips that are not
 * moved, can't be covered, or are just animating in or out get no steps. Boxes count pixels from
 * the frame's upper left corner, while poses and steps count from its middle.
 */
import { evaluateClipAnimation } from '@/common/animations'
import { rounded } from '@/common/basics'
import { normalizeClipRect } from '@/common/frame'
import { type Bounds, edgeCover, type PlacementBox, parseTransformText } from '@/common/geometry'
import type { ActiveClip } from '@/common/timeline'
import { drawnPicture } from './picture'
import { clipTimeOf, type Placement } from './property'
import type { LayoutScene } from './scene'
import type { PlaceStep } from './steps'

/**
 * The clip rect in pixels, held inside the frame: x 50 and w 60 in a frame 1920 wide give 960 to
 * 1920, not 2112. Without a clip rect it is the whole frame.
 */
function shownPart({ props }: ActiveClip, { width, height }: LayoutScene): Bounds {
  const { x, y, w, h } = normalizeClipRect(props?.clipRect) ?? { x: 0, y: 0, w: 100, h: 100 }
  const at = (percent: number, length: number) => Math.min(length, Math.max(0, (percent / 100) * length))
  return { x0: at(x, width), y0: at(y, height), x1: at(x + w, width), y1: at(y + h, height) }
}

/** Animations in and out move a clip on purpose; loops, shakes and transitions must not bare the background. */
function isPassing({ animation, duration, ...clip }: ActiveClip): boolean {
  if (!animation?.in && !animation?.out && !animation?.combo) return false
  const at = (part: typeof animation) => evaluateClipAnimation(part, clipTimeOf(clip), 0, duration || 10)
  // The loop is evaluated alone as well, so a difference between the two shows that another part
  // is at work right now.
  const [all, loop] = [at(animation), at({ loop: animation.loop })]
  return (['scale', 'rotation', 'translateX', 'translateY'] as const).some((key) => all[key] !== loop[key])
}

const isCoverable = ({ type, props, enable3D, parentClipId, ...clip }: ActiveClip) =>
  (type === 'video' || type === 'image') &&
  !enable3D &&
  !props?.enable3D &&
  !props?.fitContain &&
  !('fitContain' in clip && clip.fitContain) &&
  !parentClipId

interface Pose {
  x: number
  y: number
  /** Factor. */
  scale: number
  rotation: number
  flipX: 1 | -1
  flipY: 1 | -1
  /** Of a transition, in percent of the frame; what slides through it, in pixels. */
  transform?: string
  smear?: readonly [x: number, y: number]
}

/**
 * Pixel shifts become shares of the frame, since the caller reads tx and ty as percent:
 * translateX(96px) in a frame 1920 wide becomes translateX(5%).
 */
const inPercent = (transform: string | undefined, { width, height }: LayoutScene) =>
  transform?.replace(
    /translate([XY])\(([-\d.e]+)px\)/g,
    (_, axis, way) => `translate${axis}(${(100 * way) / (axis === 'X' ? width : height)}%)`,
  )

/** What keeps a picture over the edges that it covers where it is placed, while something moves it. */
export function steadyEdges(clip: ActiveClip, scene: LayoutScene, place: Placement, pose: Pose): PlaceStep[] {
  // The pose has its scale as a factor and the placement in percent, hence the division. Mirroring
  // alone doesn't count as a move.
  const isMoved =
    pose.transform ||
    pose.x !== place.posX ||
    pose.y !== place.posY ||
    pose.rotation !== place.rotation ||
    pose.scale !== place.scale / 100
  if (!isMoved || !isCoverable(clip) || isPassing(clip)) return []
  const { width, height } = scene
  const { mediaItem } = clip
  const picture = drawnPicture(
    clip,
    { width: mediaItem?.width || width, height: mediaItem?.height || height },
    scene,
  )
  const boxAt = (x: number, y: number, scale: number, rot: number, narrowing = 1): PlacementBox => ({
    cx: width / 2 + x,
    cy: height / 2 + y,
    rot,
    w: picture.width * scale * narrowing,
    h: picture.height * scale,
  })
  const rest = boxAt(place.posX, place.posY, place.scale / 100, place.rotation)
  const extra = parseTransformText(inPercent(pose.transform, scene))
  const turn = (pose.rotation * Math.PI) / 180
  // The transition shifts the picture along its own scaled and mirrored axes, so the shift is
  // turned with the pose before it is added. With tx 5, width 1920 and scale 2 it is 192 pixels
  // aside, which a turn of 90 degrees sends straight down.
  const aside = pose.flipX * pose.scale * (extra.tx / 100) * width
  const down = pose.flipY * pose.scale * (extra.ty / 100) * height
  // Mirroring one axis reverses the extra turn, mirroring both keeps it. A turn around the upright
  // axis narrows the box, by half at 60 degrees; the minimum keeps a width at 90.
  const moved = boxAt(
    pose.x + aside * Math.cos(turn) - down * Math.sin(turn),
    pose.y + aside * Math.sin(turn) + down * Math.cos(turn),
    pose.scale * extra.scale,
    pose.rotation + pose.flipX * pose.flipY * extra.rot,
    Math.max(0.005, Math.abs(Math.cos((extra.rotY * Math.PI) / 180))),
  )
  // Its translucent sides cover nothing.
  const [soft, softUpright] = pose.smear ?? [0, 0]
  // The box is centred, so this takes twice the smear off each side.
  moved.w -= 4 * soft
  moved.h -= 4 * softUpright
  const cover = edgeCover(moved, rest, shownPart(clip, scene))
  if (!cover) return []
  const [x, y] = [moved.cx - width / 2, moved.cy - height / 2]
  const scale = rounded(cover.scale, 5)
  // The scale works around the frame's middle and would carry the picture's centre along. The move
  // takes that back before adding the cover's own shift: a centre at 100 scaled by 1.1 lands at
  // 110, so the move starts from -10.
  return [
    { move: [rounded(x * (1 - cover.scale) + cover.dx, 3), rounded(y * (1 - cover.scale) + cover.dy, 3)] },
    { scale: [scale, scale] },
  ]
}
