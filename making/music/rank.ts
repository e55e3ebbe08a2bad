/*
 * Chooses from library hits the track whose sound scores highest against a reference. Hits that
 * are already at hand enter a pool first, further questions by word, mood and tempo fill it up,
 * and the ranker that is passed in scores the whole pool in one call. Null comes back when there
 * is no ranker, too short a reference, fewer than two candidates or no finite score.
 */
import { mayFail } from '@/common/basics'
import type { StockItem } from '@/making/stock'
import type { AskLibrary } from './search'
import { isUsable, type MusicRequest, type RankMusic, windowOf, wordsOf } from './types'

/** Candidates that are compared by their sound. */
export const RANK_POOL = 40
const LEAST_NUMBERS = 16

const SPEEDS = [
  [70, 'verylow'],
  [95, 'low'],
  [120, 'medium'],
  [145, 'high'],
] as const

/** How the library speaks of a tempo. */
export function speedForBpm(bpm?: number | null): string | null {
  // Each bound belongs to the next step: 95 is "medium" and 145 is "veryhigh". Null, zero,
  // negative numbers and NaN give null, and collect then asks without a speed.
  if (!(typeof bpm === 'number' && bpm > 0)) return null
  return SPEEDS.find(([below]) => bpm < below)?.[1] ?? 'veryhigh'
}

async function collect(base: readonly StockItem[], request: MusicRequest, ask: AskLibrary) {
  const pool = new Map<string, StockItem>()
  const add = (hits: readonly StockItem[]) => {
    for (const hit of hits)
      if (pool.size < RANK_POOL && isUsable(hit) && !pool.has(hit.id)) pool.set(hit.id, hit)
  }
  add(base)
  const speed = speedForBpm(request.bpm)
  for (const word of wordsOf(request)) {
    const questions = [
      ...(request.moods ?? []).slice(0, 2).map((mood) => ({ tags: `${word}+${mood}` })),
      ...(speed ? [{ tags: word, speed }] : []),
      { tags: word },
    ]
    // One question at a time, because the pool size after each decides whether the next is needed.
    // A failed question counts as one without hits.
    for (const question of questions) if (pool.size < RANK_POOL) add(await ask(question).catch(() => []))
  }
  return [...pool.values()]
}

/** The piece that sounds most like the reference, and where its best part begins; null when nobody can tell. */
export async function rankedPick(
  base: readonly StockItem[],
  request: MusicRequest,
  ask: AskLibrary,
  rankMusic?: RankMusic,
) {
  const { referenceClap, referenceEnergy } = request
  if (!rankMusic || !Array.isArray(referenceClap) || referenceClap.length < LEAST_NUMBERS) return null
  const candidates = await collect(base, request, ask)
  if (candidates.length < 2) return null
  const { length } = windowOf(request)
  const seconds = length || referenceEnergy?.seconds
  const options = referenceEnergy ? { energy: { ...referenceEnergy, seconds } } : undefined
  const asked = candidates.map(({ id, preview, downloadUrl }) => ({ id, url: preview || downloadUrl }))
  const answer = await mayFail('[proMusicBed] ranking by sound not reached:', () =>
    rankMusic(referenceClap, asked, options),
  )
  // A missing score becomes NaN and is filtered out before the sort, whose order NaN would upset.
  const scoreOf = ({ id }: StockItem) => answer?.scores?.[id] ?? Number.NaN
  const ranked = candidates
    .filter((hit) => Number.isFinite(scoreOf(hit)))
    .sort((a, b) => scoreOf(b) - scoreOf(a))
  // The best score among tracks that fill the window wins, else the best score of all. Without a
  // window length is 0, so the top score is taken.
  const pick = ranked.find(({ duration = 0 }) => duration >= length) ?? ranked[0]
  if (!pick) return null
  const startS = answer?.starts?.[pick.id] ?? 0
  return { pick, score: scoreOf(pick), ranked: ranked.length, startS: startS > 0 ? startS : 0 }
}
