/*
 * Finds out the size, the length and, if asked for, a small picture of a medium. readMedium picks
 * the way by kind: sound through an audio element, video through withVideoFrame, the rest as an
 * image with length 0. For a video, factsOf runs inside the callback, while the frame can still be
 * drawn.
 */
import type { MediaKind } from '@/common/project'
import type { MediumFacts, ReadOptions } from '@/making/world'
import { loadImage, withVideoFrame } from './load'
import { toJpeg } from './thumbnails'

const WAIT_MS = 10_000

function factsOf(
  source: CanvasImageSource,
  width: number,
  height: number,
  duration: number,
  { thumbnail }: ReadOptions,
): MediumFacts {
  // Gets the medium's own size and may answer nothing; then no picture is drawn.
  const small = thumbnail?.({ width, height })
  return {
    width,
    height,
    duration: Number.isFinite(duration) ? duration : 0,
    thumbnail: small ? toJpeg(source, small.width, small.height, small.quality, small.place) : null,
  }
}

const readSound = (address: string, timeoutMs: number): Promise<MediumFacts | null> =>
  new Promise((resolve) => {
    const sound = new Audio()
    const settle = (duration: number | null) => {
      clearTimeout(timer)
      // The handlers go first, so that nothing the emptied element reports can call settle again.
      sound.onloadedmetadata = sound.onerror = null
      sound.removeAttribute('src')
      sound.load()
      resolve(duration === null ? null : { width: 0, height: 0, duration, thumbnail: null })
    }
    const timer = setTimeout(settle, timeoutMs, null)
    sound.preload = 'metadata'
    // A length that isn't finite becomes 0 and the sound still counts as read; null is kept for
    // failure and timeout.
    sound.onloadedmetadata = () => settle(Number.isFinite(sound.duration) ? sound.duration : 0)
    sound.onerror = () => settle(null)
    sound.src = address
  })

/** What a player says of a medium, with a small picture of it; null when it can't be read in time. */
export async function readMedium(
  address: string,
  kind: MediaKind,
  options: ReadOptions = {},
): Promise<MediumFacts | null> {
  const { at, timeoutMs = WAIT_MS } = options
  if (kind === 'audio') return readSound(address, timeoutMs)
  if (kind === 'video')
    return withVideoFrame(
      address,
      (video) => factsOf(video, video.videoWidth, video.videoHeight, video.duration, options),
      { at, timeoutMs },
    )
  const image = await loadImage(address, timeoutMs)
  return image && factsOf(image, image.naturalWidth, image.naturalHeight, 0, options)
}
