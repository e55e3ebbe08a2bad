import type { PictureTraits } from '../media/traits'
import type { MediaKind } from './media'

/** `assets/index.json`. */
export interface AssetIndex {
  version: string
  assets: Record<string, AssetRecord>
}

/** A media file of a project. Paths are relative to the project folder unless they say otherwise. */
export interface AssetRecord {
  uuid: string
  type: MediaKind
  /** Absolute path that the file came from; can be a remote address. Play `resolveAssetPath` instead. */
  original_path: string
  filename: string
  imported_at: string
  /** Seconds. */
  duration: number | null
  width: number | null
  height: number | null
  /** As 1920x1080. */
  resolution: string | null
  codec: string | null
  /** As FFmpeg names it; older indexes lack it. */
  pixelFormat?: string | null
  /** Likewise; null for a file that has taken the place of the one that was looked at. */
  container?: string | null
  /** Older indexes lack it. */
  traits?: PictureTraits | null
  bitrate: number | null
  fps: number | null
  audio_codec: string | null
  channels: number | null
  sample_rate: number | null
  /** Where the file lay while the project only linked to it; its timeline may still say so. */
  linked_path?: string
  /** Whether the project holds the file itself. */
  storage: 'internal' | 'external'
  local_path: string | null
  proxy_available: boolean
  proxy_path: string | null
  /** Bytes of the whole copy: one of this size needs no second look. */
  proxy_size?: number
  /** A smaller copy of a large picture, for the canvas. */
  display_path: string | null
  display_width: number | null
  display_height: number | null
  thumbnail_count: number
  /** SHA-256 of an internal file. */
  checksum: string | null
  /** Of the file itself, where the copy was written anew for pages. */
  source_checksum?: string
  size: number
  needs_proxy?: boolean
  /** Taken out of the media pool; the file goes when the project opens the next time. */
  removed?: boolean
  proxy_status?: 'pending' | 'ready' | (string & {})
  [key: string]: unknown
}

/** What a caller knows about a file it imports; the file's own facts go first. */
type Measured = 'duration' | 'width' | 'height' | 'codec' | 'bitrate' | 'fps' | 'resolution'
export type AssetFacts = Partial<Pick<AssetRecord, Measured>> & Record<string, unknown>

export type ImportMode = 'copy' | 'move' | 'link'

export interface AssetFilter {
  type?: MediaKind
  storage?: AssetRecord['storage']
  proxyAvailable?: boolean
}
