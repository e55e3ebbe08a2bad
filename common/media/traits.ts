export type FieldOrder = 'upper-first' | 'lower-first'

/**
 * How many microphones are heard at once in a file. Cameras of television give each a track of its own; a recorder has all
 * as channels of one track, which some name as if they were for the loudspeakers of a cinema. Named are those of a finished
 * mix, which can have a track for each loudspeaker, too.
 */
export type Microphones = number | { channels: number; isNamed: boolean; areTracks?: true }

/** How a video's pictures are stored, as far as pages would show them wrong. */
export interface PictureTraits {
  /** Each picture is two halves of different moments, the one that begins first. */
  fields: FieldOrder | null
  hdr: 'pq' | 'hlg' | null
  /** In cd/m², of HDR films that tell: their brightest pixel, and their brightest picture on average. */
  lightLevels?: { maxCLL?: number; maxFALL?: number }
  hasAlpha: boolean
  /** The one of FFmpeg's decoders that sees the transparency. */
  decoder?: string
  isRgb: boolean
  /** Its pixels are not square. */
  isStretched: boolean
  /** Its pictures or its sound come long after the file's zero, where pages show others than players do. */
  startsLate: boolean
  /** Pages fail wherever somebody jumps to in it; older records don't say. */
  hasOpenGroups?: true
  /** Seconds before its first picture, if only because its coder needed a moment to begin. */
  firstPicture?: number
  /** Where there is more than one: pages don't play all of them. */
  microphones?: Microphones
  /** Names of its sounds, where only the first of several is played. */
  soundTracks?: string[]
  /** The colours in which players show it: what the file says, or what they guess from its size. */
  colours: ColourLabels
}

/** As FFmpeg names them. */
interface ColourLabels {
  matrix: string
  primaries: string
  transfer: string
}

/** Whether pages show the pictures as they are, if they know the codec. */
export const isPlainPicture = ({
  fields,
  hdr,
  isRgb,
  isStretched,
  startsLate,
  hasOpenGroups,
}: PictureTraits) => !fields && !hdr && !isRgb && !isStretched && !startsLate && !hasOpenGroups
