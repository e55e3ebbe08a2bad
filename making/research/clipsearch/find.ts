/*
 * Finds a picture or film for each insert of a project. All inserts pass through the phases
 * together: research and collecting, leaving out the user's own shows, shortening and ranking by
 * text. After that each insert goes on by itself, first looked at and then loaded, without waiting
 * for the others. They share one session, which holds what is taken and which sources are blocked,
 * and one line for model questions. The entries are changed in place from phase to phase, so the
 * order of the phases matters. A smaller entry point only orders stock photos.
 */
import { untilAborted } from '@/common/async'
import type { StockItem } from '@/making/stock'
import { collectCandidates, prerank, RANK_KEEP, researchSlot, withResearch } from './candidates'
import type { ModelLine, SearchDeps, WebSearchDeps } from './deps/types'
import { inSeconds, lookAtFirst, lookClock, lookStats } from './look'
import { VISION_MODEL } from './models'
import { loadPrinciples, modelLine, type RankEntry, textRankAll } from './rank'
import { type SearchSession, sessionFor } from './session'
import { withListNeighbours } from './slot'
import { rankStock, takeForSlot } from './take'
import type { InsertSlot, SlotPick } from './types'
import { fromOwnShow, ownShowOf } from './video/ownShows'

export interface FindOptions {
  onStatus?: (text: string) => void
  /** Raises when the user has stopped the run. */
  checkAborted?: () => void
  /** Ends downloads and questions too. */
  signal?: AbortSignal
  /** The run that searches: what refuses in one run is asked again in the next. */
  run?: string
  /** The rules of editing for this run, or who knows them. */
  principles?: string | (() => Promise<string>)
  /**
   * Several calls that pass the same line share one queue for the local models; without it each
   * call makes its own, and their questions could overlap.
   */
  line?: ModelLine
  session?: SearchSession
}

const tagOf = (slots: { length: number }) => `${slots.length} Einblendung(en)`
const say = (slots: { length: number }, text: string) => console.log(`[webClipSearch] ${tagOf(slots)}${text}`)

async function searchDeps(
  deps: WebSearchDeps,
  projectPath: string,
  options: FindOptions,
): Promise<SearchDeps> {
  const { signal, run, line = modelLine(), session = sessionFor(projectPath, deps, run) } = options
  return { ...deps, session, line, signal, principles: await loadPrinciples(options.principles) }
}

/** Leaves out what the user's own videos show, and other videos of their channels. */
async function withoutOwnShows(entries: readonly RankEntry[], deps: SearchDeps) {
  const slots = entries.map(({ slot }) => slot)
  const candidates = entries.flatMap(({ cands }) => cands)
  // The own shows are worked out from the slots and candidates of all inserts together, so a
  // channel found through one insert is left out for the others too.
  const own = await ownShowOf(slots, candidates, deps, deps.session)
  if (own.titles.length === 0) return
  for (const entry of entries) {
    const kept = entry.cands.filter((one) => !fromOwnShow(one, own))
    // Keys are numbered anew without gaps: when c2 of c1 to c3 is dropped, the old c3 becomes c2.
    // This has to happen before the ranking, while no order refers to the keys yet.
    entry.cands = kept.map((one, at) => ({ ...one, key: `c${at + 1}` }))
  }
  // The flat list was made before the filtering and still has its old length, so the difference is
  // what was dropped.
  const dropped = candidates.length - entries.reduce((sum, { cands }) => sum + cands.length, 0)
  const channels = own.channels.size > 0 ? ` (Kanal: ${[...own.channels].join(', ')})` : ''
  if (dropped > 0)
    say(slots, ` — ${dropped} Kandidaten aus dem eigenen Video oder derselben Sendung ausgelassen${channels}`)
}

/**
 * Slowest source first, in rounded seconds: 12400 ms reads as "12 s".
 */
const sourceTimes = ({ sourceMs }: SearchSession) =>
  [...sourceMs]
    .sort(([, a], [, b]) => b - a)
    .map(([source, ms]) => `${source} ${Math.round(ms / 1000)} s`)
    .join(', ')

export async function findForSlots(
  slots: readonly InsertSlot[],
  projectPath: string,
  outside: WebSearchDeps,
  options: FindOptions = {},
): Promise<SlotPick[]> {
  // Returns before a session is opened or a model asked.
  if (!Array.isArray(slots) || slots.length === 0) return []
  // When one slot ends the search, the downloads of the others end too.
  const stop = new AbortController()
  // This joined signal replaces the caller's in the options, so everything that search starts
  // hears both the user's stop and the one raised in the catch below.
  const signal = AbortSignal.any([stop.signal, ...(options.signal ? [options.signal] : [])])
  try {
    return await untilAborted(search(slots, projectPath, outside, { ...options, signal }), signal)
  } catch (error) {
    stop.abort()
    throw error
  }
}

async function search(
  slots: readonly InsertSlot[],
  projectPath: string,
  outside: WebSearchDeps,
  options: FindOptions,
): Promise<SlotPick[]> {
  const { onStatus, signal } = options
  // A run can be stopped by the signal or by a caller's function that throws. Both are asked
  // between phases, so no new phase begins after a stop.
  const checkAborted = () => {
    signal?.throwIfAborted()
    options.checkAborted?.()
  }
  const inserts = tagOf(slots)
  const started = Date.now()
  const deps = await searchDeps(outside, projectPath, options)
  const { session } = deps

  onStatus?.(`${inserts}: Kandidaten werden gesucht…`)
  let researched = started
  const entries = await Promise.all(
    withListNeighbours(slots).map(async (given, at): Promise<RankEntry> => {
      const slot = withResearch(given, await researchSlot(given, deps, session))
      // Each insert overwrites this, so it ends as the moment when the last research was done.
      // Other inserts may already be collecting by then, which makes the split between the two
      // logged phases approximate.
      researched = Date.now()
      const cands = await collectCandidates(slot, deps, session)
      // The order and the reason start empty and are read from this same object after textRankAll,
      // whose return value isn't used.
      return { id: `S${at + 1}`, slot, cands, base: [], ordered: [], why: '' }
    }),
  )
  await withoutOwnShows(entries, deps)
  const found = entries.reduce((sum, { cands }) => sum + cands.length, 0)
  const collected = Date.now()
  const times = sourceTimes(session)
  say(slots, ` — Phase Recherche (Wikipedia): ${inSeconds(researched - started)}`)
  say(
    slots,
    ` — Phase Kandidaten: ${inSeconds(collected - researched)}, ${found} Kandidaten${times && ` (Quellen zusammen: ${times})`}`,
  )
  checkAborted()

  // Cuts each list to its best RANK_KEEP candidates before the text model sees them, which bounds
  // the work of the ranking.
  for (const entry of entries) entry.cands = prerank(entry.slot, entry.cands).slice(0, RANK_KEEP)
  const kept = entries.reduce((sum, { cands }) => sum + cands.length, 0)
  onStatus?.(`${inserts}: ${kept} Kandidaten werden bewertet…`)
  await textRankAll(entries, deps)
  const ranked = Date.now()
  say(slots, ` — Phase Gemma-Rangfolge: ${inSeconds(ranked - collected)}`)
  checkAborted()

  const clock = lookClock()
  let looked = 0
  let takenMs = 0
  let lastLook = ranked
  let firstTake = 0
  const picks = await Promise.all(
    entries.map(async ({ slot, cands, ordered, why }) => {
      // All inserts get the same record of taken media and the same clock, so what one of them
      // takes can be seen by those running beside it.
      const looks = await lookAtFirst(slot, ordered, deps, { taken: session.taken, clock })
      lastLook = Date.now()
      onStatus?.(`Einblendungen: ${++looked}/${slots.length} angesehen, werden geladen…`)
      checkAborted()
      const from = Date.now()
      // Keeps the time of the first download, while lastLook keeps that of the last look. As the
      // inserts overlap, the two logged phases can overlap too and needn't add up to the total.
      firstTake ||= from
      const pick = await takeForSlot({ slot, count: cands.length, why, looks, projectPath }, deps)
      // A sum over inserts that run side by side: two downloads of 5 s at the same time count as
      // 10 s, so it can exceed the elapsed time.
      takenMs += Date.now() - from
      return pick
    }),
  )
  const count = picks.filter(({ media }) => media).length
  const blocked = session.blocked.size > 0 ? ` — nicht mehr gefragt: ${[...session.blocked].join(', ')}` : ''
  const ended = Date.now()
  say(slots, ` — Phase Bildprüfung: ${inSeconds(lastLook - ranked)}`)
  say(
    slots,
    ` — Phase Downloads: ${inSeconds(ended - firstTake)} (zusammen ${inSeconds(takenMs)}, ${count}/${slots.length} genommen)`,
  )
  say(
    slots,
    ` in ${inSeconds(ended - started)} — Kandidaten ${inSeconds(collected - started)}, Gemma ${inSeconds(ranked - collected)}, Bildprüfung + Downloads ${inSeconds(ended - ranked)} (${lookStats(clock, takenMs)})${blocked}`,
  )
  // The vision model isn't needed any more once all picks are made. A failure to unload it is
  // swallowed, since it must not cost the finished picks.
  await deps.unloadModels?.([VISION_MODEL]).catch(() => {})
  return picks
}

/** Orders a library's photos by how well they fit an insert; as they came when nobody can look. */
export const rankStockForSlot = async (
  slot: InsertSlot,
  items: readonly StockItem[],
  deps: WebSearchDeps,
  options: FindOptions & { projectPath?: string } = {},
): Promise<StockItem[]> =>
  rankStock(slot, items, await searchDeps(deps, options.projectPath ?? '', { ...options, principles: '' }))
