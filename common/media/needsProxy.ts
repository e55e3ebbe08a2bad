import { isPlainPicture, type PictureTraits } from './traits'
import { isShownByPages } from './types'

/** What decides whether a video plays smoothly by itself; records of the asset index and media items have it. */
interface ProxyFacts {
  type?: string | null
  width?: number | null
  height?: number | null
  size?: number | null
  fps?: number | null
  codec?: string | null
  pixelFormat?: string | null
  pix_fmt?: string | null
  filename?: string | null
  /** How its pictures are stored; older records lack it. */
  traits?: PictureTraits | null
}

interface AwaitedProxy {
  needsProxy?: boolean
  proxyStatus?: string | null
  /** Of its file. */
  status?: string
}

/** Whether a light copy is being made; none is of a file that is missing. */
export const awaitsProxy = ({ needsProxy, proxyStatus, status }: AwaitedProxy): boolean =>
  needsProxy === true && status !== 'offline' && (proxyStatus === 'pending' || proxyStatus === 'generating')

const MAX_PIXELS = 1920 * 1080
const MAX_BYTES = 200 * 1024 * 1024
const MAX_FPS = 60
const TEN_BIT = /10le|10be|p010|yuv.*10/i
const HEAVY_CODECS = /hevc|h265|prores|dnxhd|dnxhr|av1/

/** What pages decode; every other codec is black in the preview until it has a copy. */
const PLAYED_CODECS = /h\.?264|avc|vp8|vp9|vp09/

export const assetNeedsProxy = (asset: ProxyFacts | null | undefined): boolean =>
  asset?.type === 'video' && (isHeavyVideo(asset) || !isPlayedByPages(asset))

/** Single pictures of wider videos take so long to decode that a dragged playhead runs ahead of them. */
const SMOOTHLY_SCRUBBED_WIDTH = 960

/** Whether a video that plays well by itself still gets a light copy, for scrubbing. */
export const scrubsFromCopy = (asset: ProxyFacts): boolean =>
  asset.type === 'video' && (asset.width ?? 0) > SMOOTHLY_SCRUBBED_WIDTH

/** Whether playing the file itself would stutter. */
export const isHeavyVideo = (video: ProxyFacts): boolean =>
  (video.width ?? 0) * (video.height ?? 0) > MAX_PIXELS ||
  (video.size ?? 0) > MAX_BYTES ||
  (video.fps ?? 0) > MAX_FPS ||
  TEN_BIT.test(video.pixelFormat || video.pix_fmt || '') ||
  HEAVY_CODECS.test(video.codec?.toLowerCase() ?? '')

/** Whether pages can show the file itself. HEVC, ProRes, old formats, half pictures and HDR they can't. */
export function isPlayedByPages({ codec, filename, traits }: ProxyFacts): boolean {
  if (traits && (!isPlainPicture(traits) || traits.microphones)) return false
  const name = codec?.toLowerCase()
  const isDecoded = !name || PLAYED_CODECS.test(name) || name.includes('av1')
  return isDecoded && (!filename || isShownByPages(filename))
}
