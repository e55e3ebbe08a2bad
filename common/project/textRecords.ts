/** What titles keep in their properties as records. */
export interface TextRecords {
  /** The line that the text runs along. */
  textPath?: {
    pathData?: string | null
    reversed?: boolean
    spacing?: number
    /** Percent. */
    startOffset?: number
    firstMargin?: number
    lastMargin?: number
    forceAlignment?: boolean
    perpendicularToPath?: boolean
    perCharAnimator?: boolean
  } | null
  textFit?: {
    /** The box has a set size. */
    fixed?: boolean
    w?: number | null
    h?: number | null
    autoWrap?: boolean
    autoSize?: boolean
    maxFontSize?: number | null
  } | null
  /** Passes through the picture at a speed of its own. */
  rollCrawl?: {
    type?: 'roll' | 'crawl'
    /** Pixels a second. */
    speed?: number
    easeIn?: number
    easeOut?: number
    direction?: 'up' | 'down' | 'left' | 'right'
    startOffscreen?: boolean
  } | null
  /** Its ways in and out last as long as ever in a longer clip. */
  responsiveTime?: { enabled?: boolean; introDuration?: number; outroDuration?: number } | null
}
