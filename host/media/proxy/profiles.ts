import type { MediaFacts } from '@/common/media'

export interface ProxyProfile {
  /** Box that the picture is fitted into, as FFmpeg's scaler takes it. */
  resolution: string
  bitrate: string
  crf: number
  suffix: string
}

export const PROXY_PROFILES: Readonly<Record<string, ProxyProfile>> = {
  // Copies named "_720p" have no frame rate limit and few key frames: they must not count as current.
  '720p': { resolution: '1280:720', bitrate: '2M', crf: 23, suffix: '_720p30' },
  '1080p': { resolution: '1920:1080', bitrate: '4M', crf: 26, suffix: '_1080p' },
  '480p': { resolution: '854:480', bitrate: '1M', crf: 25, suffix: '_480p' },
}

const MOST_FPS = 30

/** Made for seeking: half a second between key frames, nothing decoded out of order. */
export const PREVIEW_ARGS = ['-fpsmax', `${MOST_FPS}`, '-g', '15', '-bf', '0']

export type PictureRate = Pick<MediaFacts, 'fps' | 'isVFR'>

/**
 * Of fast or unsteady footage a copy has the pictures that a film shows at the same moments. Some files round their
 * times, by less than a quarter of a picture.
 */
export const copiedPictures = ({ fps = 0, isVFR }: PictureRate) => {
  if (fps > MOST_FPS * 1.01) return [`setpts=PTS-${0.25 / fps}/TB`, `fps=${MOST_FPS}:round=up`]
  return isVFR ? [`fps=${fps}`] : []
}
