import type { MediaItem } from '@/common/project'

/** A stretch of the user's footage that the film shows, with some margin. */
export interface SharpSpan {
  mediaId: string
  /** The footage as the project has it. */
  media: MediaItem
  /** Seconds of the footage. */
  startS: number
  endS: number
  /** Where the first clip begins and the last one ends, without the margin. */
  firstUseS: number
  lastUseS: number
}

/** The same stretch in the best quality there is, in a file of its own. */
export interface SharpPiece {
  /** The footage that it is a piece of. */
  mediaId: string
  saved: { id: string; path: string; url: string }
  width: number | null
  height: number | null
  fps: number | null
  duration: number
  /** Where it really begins in the footage. */
  startS: number
  from: 'link' | 'original' | 'project'
}

/** A piece that is being loaded before the film is finished. */
export interface SharpEntry extends Pick<SharpSpan, 'mediaId' | 'startS' | 'endS'> {
  /** Null when it was not to be had. */
  piece: Promise<SharpPiece | null>
}
