export type FieldOrder = 'upper-first' | 'lower-first'

/** How a video's pictures are stored, as far as pages would show them wrong. */
export interface PictureTraits {
  /** Each picture is two halves of different moments, the one that begins first. */
  fields: FieldOrder | null
  hdr: 'pq' | 'hlg' | null
  hasAlpha: boolean
  /** The one of FFmpeg's decoders that sees the transparency. */
  decoder?: string
  isRgb: boolean
  /** Its pixels are not square. */
  isStretched: boolean
  /** Its first picture comes long after the file's zero, which pages wait for and players don't. */
  startsLate: boolean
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
export const isPlainPicture = ({ fields, hdr, isRgb, isStretched, startsLate }: PictureTraits) =>
  !fields && !hdr && !isRgb && !isStretched && !startsLate
