import { listIn } from '@/common/basics'
import { colourIn, type SpokenWord } from './request'

export type ColourOf = (speaker: string | null | undefined) => string | undefined

const valid = (colours: readonly unknown[] | undefined) =>
  listIn(colours).flatMap((colour) => colourIn(colour) ?? [])

/** A colour for each speaker; whoever talks longest has the first. Null when all look alike. */
export function speakerColors(
  words: readonly SpokenWord[],
  wished: readonly string[] | undefined,
): ColourOf | null {
  const colours = valid(wished)
  const talk = new Map<string, number>()
  for (const { speaker, start, end } of words)
    if (speaker) talk.set(speaker, (talk.get(speaker) ?? 0) + Math.max(0, end - start))
  if (colours.length < 2 || talk.size === 0) return null
  const order = [...talk].sort(([, a], [, b]) => b - a).map(([speaker]) => speaker)
  return (speaker) => colours[Math.max(0, order.indexOf(speaker ?? '')) % colours.length]
}

export function speakerEdges(
  words: readonly SpokenWord[],
  wished: readonly string[] | undefined,
  edges: readonly string[] | undefined,
): ColourOf | null {
  const colours = valid(wished)
  const colourOf = speakerColors(words, wished)
  if (!colourOf || valid(edges).length === 0) return null
  return (speaker) => colourIn(edges![colours.indexOf(colourOf(speaker)!)])
}

/** Cuts words where somebody else begins to speak. Words of nobody go with those before them. */
export function speakerRuns(words: readonly SpokenWord[]): SpokenWord[][] {
  const runs: SpokenWord[][] = []
  let speaker: string | undefined
  for (const word of words) {
    const changes = word.speaker !== undefined && speaker !== undefined && word.speaker !== speaker
    if (runs.length === 0 || changes) runs.push([])
    speaker = word.speaker ?? speaker
    runs.at(-1)!.push(speaker === undefined ? word : { ...word, speaker })
  }
  return runs
}
