/*
 * Reads WebVTT captions into timed text and scores where an insert's words are said. The scoring
 * looks forward from each cue, so it expects the cues in time order.
 */
import type { Cue } from '@/common/captions'
import { withoutMarkup } from '@/common/text'
import { keywords, unique } from '../slot'

function secondsOf(time: string): number {
  // Hours may be missing: `01:02:03.5` gives 3723.5 and `00:01.000` gives 1. A time that doesn't
  // match gives 0.
  const [, hours = '0', minutes, seconds] = /(?:(\d{1,4}):)?(\d{1,2}):(\d{1,2}[.,]\d+)/.exec(time) ?? []
  return minutes && seconds
    ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds.replace(',', '.'))
    : 0
}

/** What is said in a video and when. Rolling captions repeat lines, which are read once; after a pause the first one is a space. */
export function parseVtt(vtt: string | null | undefined): Cue[] {
  const cues: Cue[] = []
  let before: string[] = []
  for (const block of (vtt ?? '').replaceAll('\r', '').split(/\n\n+/)) {
    const all = block.split('\n')
    const timing = all.findIndex((line) => line.includes('-->'))
    if (timing < 0) continue
    const [from = '', to = ''] = all[timing]!.split('-->')
    const said = all
      .slice(timing + 1)
      .map((line) => withoutMarkup(line).replace(/\s+/g, ' ').trim())
      .filter(Boolean)
    const text = said.filter((line) => !before.includes(line)).join(' ')
    if (text) cues.push({ start: secondsOf(from), end: secondsOf(to), text })
    // The block's full lines are kept, not the shortened text: after `hello / world`, the block
    // `world / again` adds only `again`.
    before = said
  }
  return cues
}

export interface MomentWords {
  queryWords: readonly string[]
  topicWords: readonly string[]
}

/** The stretch in which most of the words are said. */
export function spokenMoment(cues: readonly Cue[], { queryWords, topicWords }: MomentWords, seconds: number) {
  const length = Math.max(1, seconds || 5)
  // Query words come last, so a word in both lists counts 2.
  const worth = new Map([
    ...topicWords.map((word) => [word, 1] as const),
    ...queryWords.map((word) => [word, 2] as const),
  ])
  let best: { start: number; score: number; text: string } | null = null
  cues.forEach(({ start, text }, at) => {
    const said = cues.slice(at).filter((cue) => cue.start < start + length)
    const words = unique(said.flatMap((cue) => keywords(cue.text)))
    const score = words.reduce((sum, word) => sum + (worth.get(word) ?? 0), 0)
    // Strictly greater, so the earliest of equal stretches wins and one without a known word is
    // not returned.
    if (score > (best?.score ?? 0)) best = { start, score, text }
  })
  return best as { start: number; score: number; text: string } | null
}
