import type { Bounds } from '@/common/geometry'

/** How far a font reaches from its baseline, in pixels. */
export interface FontMetrics {
  ascent: number
  descent: number
  /** From the middle of a line down to its baseline. */
  middle?: number
}

/** How far the drawn pixels of a text reach from where it begins; left and up count outwards. */
export interface InkExtent {
  left: number
  right: number
  ascent: number
  descent: number
}

/** The only way to fonts. */
export interface TextMeasurer {
  width(text: string, font: string): number
  metrics(font: string): FontMetrics
  ink?(text: string, font: string): InkExtent | null
}

export type Box = Bounds

export interface TextLayoutGlyph {
  readonly text: string
  readonly line: number
  readonly index: number
  readonly wordIndex: number
  /** Left end on the baseline. */
  readonly x: number
  readonly y: number
  /** Width without tracking. */
  readonly w: number
  /** Small capitals are smaller. */
  readonly scale: number
}

export interface TextLayoutLine {
  readonly text: string
  readonly x: number
  readonly y: number
  readonly w: number
  readonly glyphStart: number
  readonly glyphEnd: number
  /** Added at each gap between words. */
  readonly justify: number
  readonly mid: { readonly x: number; readonly y: number }
  /** Can be drawn as one text. */
  readonly plain: boolean
  readonly hAlign: 'left' | 'center' | 'right' | 'justified'
  readonly ink?: Readonly<Box>
}

/** Where each letter of a text goes. Shared by all who show the same text: never changed. */
export interface TextLayout {
  readonly glyphs: readonly TextLayoutGlyph[]
  readonly lines: readonly TextLayoutLine[]
  readonly bounds: { readonly x: number; readonly y: number; readonly w: number; readonly h: number }
  readonly font: string
  readonly lineHeight: number
  readonly middle: number
  readonly ink?: Readonly<Box>
}
