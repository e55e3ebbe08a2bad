import type { ActiveClip } from '@/common/timeline'
import { type ClipPicture, type EffectFrame, masksOnPicture } from '@/ui/render/effects'
import { maskVerticesAtTime } from '@/ui/render/geometry'
import type { Scene } from './scene'
import { clipTimeOf, pictureTimeOf } from './style'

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
  clip,
  bezierMasks:
    clip.bezierMasks &&
    masksOnPicture(
      clip.bezierMasks.map((mask) => ({
        ...mask,
        vertices: [...maskVerticesAtTime(mask, clipTimeOf(clip))],
      })),
      scene,
      picture,
      fitOf(clip),
    ),
  linearLight: scene.linearLight,
  frequencyData: scene.sound?.frequencyData,
  ...changes,
})

export const fitOf = (clip: ActiveClip) => (clip.props?.fitMode === 'cover' ? 'cover' : 'contain')

export function sizeOfPicture(picture: ClipPicture): [width: number, height: number] {
  if (picture instanceof HTMLVideoElement) return [picture.videoWidth, picture.videoHeight]
  if (picture instanceof HTMLImageElement) return [picture.naturalWidth, picture.naturalHeight]
  if (picture instanceof VideoFrame) return [picture.displayWidth, picture.displayHeight]
  return [picture.width, picture.height]
}

export function isDrawable(picture: ClipPicture | undefined): picture is ClipPicture {
  if (!picture) return false
  if (picture instanceof HTMLVideoElement && picture.readyState < HTMLMediaElement.HAVE_CURRENT_DATA)
    return false
  if (picture instanceof HTMLImageElement && !picture.complete) return false
  return sizeOfPicture(picture).every((length) => length > 0)
}
