/** How many words a text has; white space parts them. */
export const countWords = (text?: string | null): number => text?.match(/\S+/g)?.length ?? 0

const hundredths = (seconds: number) => Number(seconds.toFixed(2))

/** A start for each word, evenly apart. */
export const evenWordTimes = (count: number, step = 0.3): number[] =>
  Array.from({ length: Math.max(1, count) }, (_, word) => hundredths(word * step))

/** Times for a text that has other words now: what was known stays, new words follow at the pace of the others. */
export function timesForWords(times: readonly number[], count: number, duration: number): readonly number[] {
  if (count === 0 || count === times.length) return times
  if (count < times.length) return times.slice(0, count)
  const [first = 0, last = 0] = [times[0], times.at(-1)]
  const step = times.length > 1 ? (last - first) / (times.length - 1) : 0.3
  const all = [...times, ...Array.from({ length: count - times.length }, (_, i) => last + (i + 1) * step)]
  const end = all.at(-1)! + step
  const pace = duration > 0 && end > duration ? duration / end : 1
  return all.map((time) => hundredths(time * pace))
}

export const formatTimesList = (times?: readonly number[] | null): string =>
  (times ?? []).map((time) => time.toFixed(2)).join(' ')

/** Seconds as people type them: a comma may stand for the decimal point. */
export const parseTimesList = (text: string): number[] =>
  text
    .split(/[\s;]+/)
    .filter(Boolean)
    .map((piece) => Number(piece.replace(',', '.')))
    .filter(Number.isFinite)
