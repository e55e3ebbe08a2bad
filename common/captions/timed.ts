/** A word of a caption; seconds from the caption's start. */
export interface TimedWord {
  text: string
  start: number
  end: number
}

export interface CaptionStyle {
  position?: 'top' | 'center' | 'bottom'
  alignment?: 'left' | 'center' | 'right'
  font?: string
  /** 24 is three percent of the film's width. */
  size?: number
  color?: string
  background?: string
  highlightColor?: string
}

/** What a caption says and how; its lines apart. */
export interface CaptionData {
  text?: string
  words?: TimedWord[]
  style?: CaptionStyle
}

export const CAPTION_STYLE = {
  position: 'bottom',
  alignment: 'center',
  font: 'Arial, sans-serif',
  size: 24,
  color: '#FFFFFF',
  background: 'rgba(0, 0, 0, 0.7)',
  highlightColor: '#FFD700',
} as const satisfies Required<CaptionStyle>

/** Words over a caption's length, each as long as it is written; what was known of their times stays. */
export function timedWords(text: string, duration: number, known: readonly TimedWord[] = []): TimedWord[] {
  const words = text.match(/\S+/g) ?? []
  if (known.length === words.length) return known.map((word, index) => ({ ...word, text: words[index]! }))
  const letters = words.reduce((sum, word) => sum + word.length + 1, 0)
  let spoken = 0
  return words.map((word) => {
    const start = (spoken / letters) * duration
    spoken += word.length + 1
    return { text: word, start, end: (spoken / letters) * duration }
  })
}

/** What follows each word of a caption: the text's own line breaks, else blanks. */
export function wordGaps(text: string, count: number): string[] {
  const gaps = text.trim().split(/\S+/).slice(1)
  return Array.from({ length: count }, (_, index) =>
    gaps.length === count && gaps[index]!.includes('\n') ? '\n' : ' ',
  )
}
