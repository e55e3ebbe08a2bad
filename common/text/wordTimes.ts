/** How many words a text has; white space parts them. */
export const countWords = (text?: string | null): number => text?.match(/\S+/g)?.length ?? 0

const hundredths = (seconds: number) => Number(seconds.toFixed(2))

/** A start for each word, evenly apart. */
export const evenWordTimes = (count: number, step = 0.3): number[] =>
  Array.from({ length: Math.max(1, count) }, (_, word) => hundredths(word * step))

export const formatTimesList = (times?: readonly number[] | null): string =>
  (times ?? []).map((time) => time.toFixed(2)).join(' ')

/** Seconds as people type them: a comma may stand for the decimal point. */
export const parseTimesList = (text: string): number[] =>
  text
    .split(/[\s;]+/)
    .filter(Boolean)
    .map((piece) => Number(piece.replace(',', '.')))
    .filter(Number.isFinite)
