import type { ClipCandidate, Look, SlotResearch } from '../types'
import type { Lanes } from './lanes'
import { copyOfTaken, newTaken } from './taken'

interface Refusal {
  source: string
  reason: string
  count: number
}

/** What the searches for a project know of the outside. */
const searchSession = (projectPath: string, run?: string) => ({
  projectPath,
  run,
  /** Sources that are not asked any more. */
  blocked: new Set<string>(),
  /** Until when a source is left in peace, in ms since the epoch. */
  cool: new Map<string, number>(),
  lanes: new Map() as Lanes,
  /** What each phrase found, also while it is still being searched. */
  phrases: new Map<string, Promise<readonly (readonly Omit<ClipCandidate, 'key' | 'query'>[])[]>>(),
  research: new Map<string, Promise<Omit<SlotResearch, 'named' | 'kind'> | null>>(),
  /** Pictures as models take them, by their addresses. */
  pictures: new Map<string, Promise<string | null>>(),
  closeLooks: new Map<string, Partial<Look>>(),
  started: Date.now(),
  /** Spent on each source, in ms. */
  sourceMs: new Map<string, number>(),
  refused: new Map<string, Refusal>(),
  taken: newTaken(),
  /** What of it lay in the film when a cut was laid last. */
  laid: newTaken(),
  /** Channels that carry the user's own videos, and the titles that were searched for them. */
  ownChannels: new Set<string>(),
  ownAsked: new Set<string>(),
})
export type SearchSession = ReturnType<typeof searchSession>

const LASTS_MS = 3_600_000

const isFresh = ({ started }: SearchSession) => Date.now() - started < LASTS_MS

const sessions = new WeakMap<object, Map<string, SearchSession>>()
const current = new Map<string, SearchSession>()

/** The project's session, for an hour; what a source refused counts for one run only. */
export function sessionFor(projectPath: string, deps: object, run?: string): SearchSession {
  const known = sessions.get(deps) ?? new Map<string, SearchSession>()
  sessions.set(deps, known)
  for (const [path, session] of known) if (!isFresh(session)) known.delete(path)
  const before = known.get(projectPath)
  if (before && (!run || before.run === run)) return before
  const kept = before && {
    taken: copyOfTaken(before.laid),
    laid: before.laid,
    closeLooks: before.closeLooks,
    started: before.started,
  }
  const session = { ...searchSession(projectPath, run), ...kept }
  known.set(projectPath, session)
  current.set(projectPath, session)
  return session
}

/** The cut with the pictures that were found is in the project: another run takes none of them again. */
export function noteLaid(projectPath: string): void {
  const session = current.get(projectPath)
  if (session) session.laid = copyOfTaken(session.taken)
}

/** The sources that refused downloads for a project, in the run that searched last. */
export function refusedSources(projectPath: string): Refusal[] {
  const session = current.get(projectPath)
  return session && isFresh(session) ? [...session.refused.values()] : []
}

/** For the user, at the end of a run; empty when nothing was refused. */
export function sourcesLine(refusals: readonly Refusal[]): string {
  const told = refusals
    .filter(({ source }) => source)
    .map(({ source, reason, count }) => `${source} verweigert Downloads (${count}×: „${reason}“)`)
  return told.length > 0
    ? `Quellen: ${told.join('; ')} — in diesem Lauf nicht mehr gefragt; die Einblendungen kommen aus Stockmaterial und erzeugten Clips.`
    : ''
}
