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

/** Made for seeking: half a second between key frames, nothing decoded out of order. */
export const PREVIEW_ARGS = ['-fpsmax', '30', '-g', '15', '-bf', '0']
