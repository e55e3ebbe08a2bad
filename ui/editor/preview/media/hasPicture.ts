import { showsMedium } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { isDrawable } from '../layers/effectFrame'
import type { PreviewScope } from '../panel/previewScope'
import { elementTimeOf } from './address'

/** Milliseconds from an element's new picture until that is on the screen. */
const ON_ITS_WAY = 40
/** Milliseconds; a seek inside the shown picture, and a hidden element, bring no new one. */
const SILENT_FOR = 700
/** When an element's picture is on the screen. */
const cameAt = new WeakMap<HTMLVideoElement, number>()

/** An element has loaded or ended a seek; on a busy machine its picture comes long after that. */
export function pictureCame(video: HTMLVideoElement): void {
  cameAt.set(video, performance.now() + SILENT_FOR)
  video.requestVideoFrameCallback(() => cameAt.set(video, performance.now() + ON_ITS_WAY))
}

/** Whether a clip's element shows a picture, if only one of another time. */
export function hasOldPicture({ layerKey }: ActiveClip, { elements }: PreviewScope): boolean {
  const video = elements.videoElements.get(layerKey)
  return Boolean(video && cameAt.has(video))
}

/** Seconds; one that was loaded before its cut may still stand there, and is sent further only now. */
const NEAR = 0.5

function isNear(video: HTMLVideoElement, clip: ActiveClip): boolean {
  const wanted = Math.min(elementTimeOf(clip), video.duration || Number.POSITIVE_INFINITY)
  return !video.seeking && Math.abs(video.currentTime - wanted) < NEAR
}

const isThere = (video: HTMLVideoElement, clip: ActiveClip) =>
  isNear(video, clip) && performance.now() >= (cameAt.get(video) ?? 0)

/** Whether the small picture over a clip's element is there, which comes long before the element's own. */
function hasSmallPicture(clip: ActiveClip, { elements }: PreviewScope): boolean {
  const picture = elements.pictures.get(clip.layerKey)
  const time = picture instanceof HTMLCanvasElement && picture.dataset.scrubPicture
  return Boolean(time) && Math.abs(Number(time) - elementTimeOf(clip)) < NEAR
}

/** Whether a clip's picture, or one of those nested in it, is still on its way to another place. */
export function isOnItsWay(clip: ActiveClip, scope: PreviewScope): boolean {
  const video = scope.elements.videoElements.get(clip.layerKey)
  if (video) return !isNear(video, clip) && !hasSmallPicture(clip, scope) && !hasFailed(clip, scope)
  return (clip.nested ?? []).some(({ clips }) => clips.some((inner) => isOnItsWay(inner, scope)))
}

/** Whether nothing more is to come of a clip's file. */
export function hasFailed(clip: ActiveClip, { elements, addressOf, mediaErrors }: PreviewScope): boolean {
  const address = addressOf(clip)
  const picture = elements.pictures.get(clip.layerKey)
  const isBroken =
    picture instanceof HTMLImageElement
      ? picture.complete && !picture.naturalWidth
      : // A film may hold nothing but sound.
        picture instanceof HTMLVideoElement && picture.readyState > 0 && !picture.videoWidth
  return !address || isBroken || mediaErrors.get().get(clip.layerKey) === address
}

/** Whether all that a clip shows can be seen now, its effects and everything nested in it included. */
export function hasPicture(clip: ActiveClip, scope: PreviewScope): boolean {
  const { pictures, videoElements, effected } = scope.elements
  if (showsMedium(clip)) {
    if (hasFailed(clip, scope)) return true
    const own = pictures.get(clip.layerKey)
    // Slowed pictures are mixed on a canvas above the element, which has the nearest one long before.
    const picture = isDrawable(own) ? own : videoElements.get(clip.layerKey)
    if (!isDrawable(picture) || (picture instanceof HTMLVideoElement && !isThere(picture, clip))) return false
  }
  const withEffects = effected.get(clip.layerKey)
  if (withEffects && !withEffects.dataset.frameReady) return false
  return (clip.nested ?? []).every(({ clips }) => clips.every((inner) => hasPicture(inner, scope)))
}
