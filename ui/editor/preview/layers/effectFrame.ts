import { extentOf } from '@/common/basics'
import { finerThanHd, type Insets, type Size } from '@/common/geometry'
import { beforeMoveInside, clipTimeOf, fitOf, fittedPicture, pictureTimeOf } from '@/common/layout'
import type { BezierMask, Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import {
  type ClipNames,
  type ClipPicture,
  type EffectFrame,
  masksOnPicture,
  movedMasks,
  sizeOf,
} from '@/ui/render/effects'
import { maskVerticesAtTime } from '@/ui/render/geometry'
import type { Scene } from './scene'

/** Masks lie on the frame, wherever the part of the picture is that fills it. */
function masksOnPart(masks: BezierMask[], clip: ActiveClip, frame: Size, picture: Size): BezierMask[] {
  const drawn = fittedPicture(clip, picture, frame)
  if (!drawn.x && !drawn.y) return masks
  const [x, y] = [(100 * drawn.x) / drawn.width, (100 * drawn.y) / drawn.height]
  const vertices = (mask: BezierMask) =>
    mask.vertices.map((vertex) => ({ ...vertex, x: vertex.x - x, y: vertex.y - y }))
  return masks.map((mask) => ({ ...mask, vertices: vertices(mask) }))
}

/** Masks lie on what is seen; effects are drawn before that is steadied or framed anew. */
function masksBeforeMoves(masks: BezierMask[], clip: ActiveClip, frame: Size): BezierMask[] {
  const back = beforeMoveInside(clip, frame)
  return back ? movedMasks(masks, new DOMMatrix([...back]), frame) : masks
}

/** What reaches over the edges of a frame that it fills is never seen. */
function partInFrame(clip: ActiveClip, picture: Size, frame: Size): EffectFrame['inFrame'] {
  if (fitOf(clip) !== 'cover') return undefined
  const { x, y, width, height } = fittedPicture(clip, picture, frame)
  return {
    x: ((width - frame.width) / 2 - x) / width,
    y: ((height - frame.height) / 2 - y) / height,
    width: frame.width / width,
    height: frame.height / height,
  }
}

/** All others stand somewhere in that of the film. */
export const hasOwnFrame = ({ type }: Pick<ActiveClip, 'type'>) =>
  ['precomp', 'graphic', 'solid'].includes(type)

/** Where the small frame lies that a composition has for itself; none where it covers all of the film's. */
export function ownFrameOf(
  clip: Pick<ActiveClip, 'type'>,
  { width, height }: Size,
  placeOnClip: (place: Point) => Point,
  /** Percent of its sides that are cropped. */
  [above, after, below, before]: Insets = [0, 0, 0, 0],
): EffectFrame['inFrame'] {
  if (!hasOwnFrame(clip)) return undefined
  const corners = [before / 100 - 0.5, 0.5 - after / 100].flatMap((x) =>
    [above / 100 - 0.5, 0.5 - below / 100].map((y) => placeOnClip({ x: x * width, y: y * height })),
  )
  const [left, right] = extentOf(corners.map(({ x }) => 0.5 + x / width))
  const [top, bottom] = extentOf(corners.map(({ y }) => 0.5 + y / height))
  const isWhole = Math.max(left, top) <= 0 && Math.min(right, bottom) >= 1
  if (isWhole || left === right || top === bottom) return undefined
  return { x: left, y: top, width: right - left, height: bottom - top }
}

export const effectFrameOf = (
  clip: ActiveClip,
  scene: Scene,
  /** The clip's picture in the size that the film shows. */
  picture: { width: number; height: number },
  changes: Pick<EffectFrame, 'scale' | 'lutTables' | 'earlierFrame' | 'getLayerFrame' | 'getDepthMap'>,
): EffectFrame => ({
  time: clipTimeOf(clip),
  currentTime: scene.time,
  clipSourceTime: pictureTimeOf(clip),
  clipDuration: clip.duration,
  fps: scene.fps,
  finer: finerThanHd(scene),
  clip,
  inFrame: partInFrame(clip, picture, scene),
  bezierMasks:
    clip.bezierMasks &&
    masksOnPart(
      masksOnPicture(
        masksBeforeMoves(
          clip.bezierMasks.map((mask) => ({
            ...mask,
            vertices: [...maskVerticesAtTime(mask, clipTimeOf(clip))],
          })),
          clip,
          scene,
        ),
        scene,
        picture,
        fitOf(clip),
      ),
      clip,
      scene,
      picture,
    ),
  linearLight: scene.linearLight,
  frequencyData: scene.sound?.frequencyData,
  ...changes,
})

export function sizeOfPicture(picture: ClipPicture): [width: number, height: number] {
  const { width, height } = sizeOf(picture)
  return [width, height]
}

export function isDrawable(picture: ClipPicture | undefined): picture is ClipPicture {
  if (!picture) return false
  if (picture instanceof HTMLVideoElement && picture.readyState < HTMLMediaElement.HAVE_CURRENT_DATA)
    return false
  if (picture instanceof HTMLImageElement && !picture.complete) return false
  return sizeOfPicture(picture).every((length) => length > 0)
}

/** What another clip beside this one shows now; while its next piece loads, what is there of the last one. */
export function pictureOfOther(
  pictures: ReadonlyMap<string, ClipPicture>,
  { id, layerKey, beside = [], isComing }: ActiveClip,
  { clips }: Scene,
  other: ClipNames,
): ClipPicture | undefined {
  const keys = [other].flat().map((name) => layerKey.slice(0, -id.length) + name)
  const there = [...clips, ...beside].map((one) => one.layerKey).filter((key) => keys.includes(key))
  const loaded = isComing || there.length > 0 ? [...there, ...keys] : []
  return loaded.map((key) => pictures.get(key)).find(isDrawable)
}
