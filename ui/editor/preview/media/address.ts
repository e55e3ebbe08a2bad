import {
  contentTypeOf,
  filePathOf,
  isHeavyVideo,
  isPlayedByPages,
  isShownByPages,
  toLocalMediaUrl,
} from '@/common/media'
import type { EditorState, MediaItem, TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'

/** Whether playing the original would stutter; null while too little is known of the file. */
function isHeavyMedia(media: MediaItem): boolean | null {
  const fps = media.fps || media.frameRate
  if (!media.width || !media.height || !fps || !media.codec) return null
  return isHeavyVideo({ ...media, fps })
}

interface AddressChoice {
  /** Exports always take originals. */
  exportMode?: boolean
  proxyMode?: EditorState['proxyMode']
  /** Address of a file that lies only in this page's memory. */
  blobOf?: (media: MediaItem) => string | null
}

const isAddress = (text: string | null | undefined): text is string =>
  /^(http|blob:|data:|local-media:\/\/)/.test(text ?? '')

export const playsReversedCopy = (clip: Pick<TimelineClip, 'isReversed' | 'reversedMediaPath'>) =>
  Boolean(clip.isReversed && clip.reversedMediaPath)

/** The smaller copy of a large photo, for the editor's eyes. It stands still, and a film would show its pixels. */
function displayCopyOf({ type, displayUrl, path, url }: MediaItem, exportMode = false): string | null {
  if (type !== 'image' || !displayUrl) return null
  const file = path || filePathOf(url)
  const isNeededWhole = exportMode || contentTypeOf(file) === 'image/gif'
  return file && isNeededWhole && isShownByPages(file) ? null : displayUrl
}

/** Which file a clip shows and sounds from, as an address that the page can load. */
export function mediaAddress(
  media: MediaItem | null | undefined,
  clip: Pick<TimelineClip, 'url' | 'path' | 'src' | 'isReversed' | 'reversedMediaPath'> | null | undefined,
  { exportMode, proxyMode = 'full', blobOf }: AddressChoice = {},
): string | null {
  // The reversed copy comes first: the proxy of the original would play forwards.
  if (clip && playsReversedCopy(clip)) return toLocalMediaUrl(clip.reversedMediaPath)
  if (
    media?.proxyPath &&
    !exportMode &&
    // That of a recording ends where it was imported.
    !(media.isGrowing && isPlayedByPages({ ...media, filename: media.path })) &&
    (proxyMode !== 'full' || media.needsProxy || isHeavyMedia(media) !== false)
  )
    return toLocalMediaUrl(media.proxyPath)
  if (media) {
    const found =
      displayCopyOf(media, exportMode) ||
      (isAddress(media.url) && media.url) ||
      toLocalMediaUrl(media.path) ||
      toLocalMediaUrl(media.url) ||
      blobOf?.(media)
    if (found) return found
  }
  if (!clip) return null
  if (isAddress(clip.url)) return clip.url
  return toLocalMediaUrl(clip.path) ?? (isAddress(clip.src) ? clip.src : null)
}

/** How much later than its clip counts a picture comes in the file that plays. Copies begin with their first one. */
export const pictureDelayOf = (clip: Partial<ActiveClip>, address: string | null | undefined): number =>
  playsReversedCopy(clip) ||
  clip.mediaItem?.interpretedFrom ||
  address === toLocalMediaUrl(clip.mediaItem?.proxyPath)
    ? 0
    : (clip.mediaItem?.traits?.firstPicture ?? 0)

/** Where a frame of the clip lies in the file that plays; a reversed copy begins at 0. */
export function elementTimeOf(clip: TimelineClip & Pick<ActiveClip, 'clipTime'>): number {
  if (!playsReversedCopy(clip)) return clip.clipTime
  return Math.max(0, clip.clipTime - (clip.reversedSourceIn ?? clip.inPoint ?? clip.sourceIn ?? 0))
}
