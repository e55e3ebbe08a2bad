import type { ReadCaption } from './read'

/** Seconds; a shorter overlap is a slip of whoever wrote the file. */
const SLIP = 0.3

interface Stretch {
  start: number
  end: number
  shown: readonly ReadCaption[]
}

/** Stretches in which the same captions are shown. */
function stretchesOf(captions: readonly ReadCaption[]): Stretch[] {
  const times = [...new Set(captions.flatMap(({ start, end }) => [start, end]))].sort((a, b) => a - b)
  const coming = captions.toSorted((a, b) => a.start - b.start)
  let first = 0
  let shown: ReadCaption[] = []
  return times.slice(1).flatMap((end, index) => {
    const start = times[index]!
    let last = first
    while (coming[last] && coming[last]!.start <= start) last++
    shown = [...shown, ...coming.slice(first, last)].filter((caption) => caption.end > start)
    first = last
    return shown.length > 0 ? [{ start, end, shown }] : []
  })
}

/** Gives the time of slips to the stretch beside them that shows the newest caption of them. */
function withoutSlips(stretches: readonly Stretch[]): Stretch[] {
  const kept: Stretch[] = []
  for (const [index, stretch] of stretches.entries()) {
    const { start, end, shown } = stretch
    const next = stretches[index + 1]
    const last = kept.at(-1)
    const beside = [...(next?.start === end ? next.shown : []), ...(last?.end === start ? last.shown : [])]
    if (end - start >= SLIP || !shown.every((caption) => beside.includes(caption))) kept.push({ ...stretch })
    else if (next?.start === end && next.shown.includes(shown.at(-1)!)) next.start = start
    else last!.end = end
  }
  return kept
}

/** Captions for a place that shows one: those that are there at the same time stand in it below each other. */
export function oneAtATime(captions: readonly ReadCaption[]): ReadCaption[] {
  const overlap = captions.some(({ end }, index) => end > (captions[index + 1]?.start ?? end))
  if (!overlap) return [...captions]
  return withoutSlips(stretchesOf(captions)).map(({ start, end, shown }) => {
    const [first] = shown as [ReadCaption]
    const text = [...new Set(shown.map((caption) => caption.text))].join('\n')
    const words = shown.length === 1 && start === first.start ? first.words : undefined
    const position = shown.every((caption) => caption.position === first.position) && first.position
    return { start, end, text, ...(words && { words }), ...(position && { position }) }
  })
}
