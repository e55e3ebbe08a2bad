import type { Cue } from '@/common/captions'
import { keywords } from '@/making/research'

const SHOWN = 8
/** Nobody says anything worth hearing in less. */
export const SHORTEST_S = 2.5

/** A stretch of what is said in a video. */
export interface Passage {
  start: number
  end: number
  text: string
  /** How many of its words the place asks for. */
  hits: number
}

/** The stretches of about the wanted length that say most of what is asked for, in the video's order. */
export function passagesOf(
  cues: readonly Cue[],
  seconds: number,
  wanted: readonly string[],
  most = SHOWN,
): Passage[] {
  const length = Math.max(SHORTEST_S, seconds)
  const words = new Set(wanted)
  const found = cues.flatMap(({ start }, first): Passage[] => {
    let last = first
    while (last + 1 < cues.length && cues[last]!.end - start < 0.85 * length) last++
    const end = cues[last]!.end
    const span = end - start
    if (span < Math.min(0.5 * length, 2) || span > 1.6 * length + 2) return []
    const text = cues
      .slice(first, last + 1)
      .map((cue) => cue.text)
      .join(' ')
      .replace(/\s+/g, ' ')
      .trim()
    return text ? [{ start, end, text, hits: keywords(text).filter((word) => words.has(word)).length }] : []
  })
  const taken: Passage[] = []
  for (const passage of found.sort((a, b) => b.hits - a.hits || a.start - b.start)) {
    if (taken.length === most) break
    if (!taken.some(({ start, end }) => passage.start < end && start < passage.end)) taken.push(passage)
  }
  return taken.sort((a, b) => a.start - b.start)
}
