/**
 * Reads thumbnails, durations and sizes from media files by loading them into a detached video or
 * image element. Each reader hooks the element's events and settles with the first outcome; an
 * error or eight seconds of silence gives the reader's fallback, null or 0. The temporary address
 * of the file is released in every case.
 */
const WAIT_MS = 8000
const WIDTH = 160
const LEAST_HEIGHT = 60
const QUALITY = 0.85

export interface Size {
  w: number
  h: number
}

/** The first outcome counts; without any in time there is none. */
function firstOutcome<Value>(start: (settle: (value: Value) => void) => void, none: Value): Promise<Value> {
  return new Promise((resolve) => {
    // The third argument is handed to resolve, so a timeout yields the fallback instead of
    // rejecting. Settling after that has no effect.
    const timer = setTimeout(resolve, WAIT_MS, none)
    start((value) => {
      clearTimeout(timer)
      resolve(value)
    })
  })
}

/** Lets `read` look at a file in a media element; the address goes when there is an outcome. */
async function withMedia<Value, Media extends HTMLVideoElement | HTMLImageElement>(
  file: Blob,
  media: Media,
  none: Value,
  read: (media: Media, settle: (value: Value) => void) => void,
): Promise<Value> {
  const address = URL.createObjectURL(file)
  try {
    return await firstOutcome<Value>((settle) => {
      // The handlers are in place before the source is set, so no event can be missed.
      media.onerror = () => settle(none)
      read(media, settle)
      media.src = address
    }, none)
  } finally {
    // Detached first, so that clearing the source cannot report an error.
    media.onerror = null
    media.removeAttribute('src')
    URL.revokeObjectURL(address)
  }
}

function videoElement(): HTMLVideoElement {
  const video = document.createElement('video')
  video.muted = true
  video.preload = 'metadata'
  return video
}

function drawThumbnail(source: CanvasImageSource, { w, h }: Size): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = WIDTH
  // 1920 by 1080 gives 160 by 90, as does an unknown size. A flat 1600 by 400 would give 40 and is
  // stretched to 60.
  canvas.height = Math.max(LEAST_HEIGHT, Math.round(WIDTH * (w > 0 && h > 0 ? h / w : 9 / 16)))
  canvas.getContext('2d')?.drawImage(source, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** The address of an early frame: the caller's own to release, or a data address. */
export const captureVideoThumbnail = (file: Blob, { asDataUrl = false } = {}): Promise<string | null> =>
  withMedia<string | null, HTMLVideoElement>(file, videoElement(), null, (video, settle) => {
    video.onloadedmetadata = () => {
      // An unknown or endless duration counts as one second. The seek goes to half a second at
      // most: a clip of 0.6 seconds is captured at 0.3.
      const length = Number.isFinite(video.duration) && video.duration > 0 ? video.duration : 1
      video.currentTime = Math.min(0.5, length / 2)
    }
    // The frame can be drawn only once the seek is done; at the metadata event there may be no
    // picture yet.
    video.onseeked = () => {
      const canvas = drawThumbnail(video, { w: video.videoWidth, h: video.videoHeight })
      if (asDataUrl) settle(canvas.toDataURL('image/jpeg', QUALITY))
      else canvas.toBlob((blob) => settle(blob && URL.createObjectURL(blob)), 'image/jpeg', QUALITY)
    }
  })

export const captureImageThumbnail = (file: Blob): Promise<string | null> =>
  withMedia<string | null, HTMLImageElement>(file, new Image(), null, (image, settle) => {
    image.onload = () => {
      const size = { w: image.naturalWidth, h: image.naturalHeight }
      settle(drawThumbnail(image, size).toDataURL('image/jpeg', QUALITY))
    }
  })

/** In seconds, 0 when it is not known. */
export const readVideoDuration = (file: Blob): Promise<number> =>
  withMedia(file, videoElement(), 0, (video, settle) => {
    video.onloadedmetadata = () => settle(Number.isFinite(video.duration) ? video.duration : 0)
  })

export const readVideoSize = (file: Blob): Promise<Size | null> =>
  withMedia<Size | null, HTMLVideoElement>(file, videoElement(), null, (video, settle) => {
    video.onloadedmetadata = () => {
      const { videoWidth: w, videoHeight: h } = video
      // A file without a picture track reports 0 by 0, which becomes null.
      settle(w > 0 && h > 0 ? { w, h } : null)
    }
  })
