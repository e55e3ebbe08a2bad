import type { ClipCandidate, Look, SlotResearch } from '../types'
import type { Lanes } from './lanes'
import { copyOfTaken, newTaken, type TakenState } from './taken'

interface Refusal {
  source: string
  reason: string
  count: number
}

/** What the searches for a project know of the outside. */
export interface SearchSession {
  /** Sources that are not asked any more. */
  blocked: Set<string>
  /** Until when a source is left in peace, in ms since the epoch. */
  cool: Map<string, number>
  lanes: Lanes
  /** What each phrase found, also while it is still being searched. */
  phrases: Map<string, Promise<readonly (readonly Omit<ClipCandidate, 'key' | 'query'>[])[]>>
  research: Map<string, Promise<Omit<SlotResearch, 'named' | 'kind'> | null>>
  /** Pictures as models take them, by their addresses. */
  pictures: Map<string, Promise<string | null>>
  closeLooks: Map<string, Partial<Look>>
  started: number
  projectPath: string
  run?: string
  /** Spent on each source, in ms. */
  sourceMs: Map<string, number>
  refused: Map<string, Refusal>
  taken: TakenState
  /** What of it lay in the film when a cut was laid last. */
  laid: TakenState
  /** Channels that carry the user's own videos, and the titles that were searched for them. */
  ownChannels: Set<string>
  ownAsked: Set<string>
}

const LASTS_MS = 3_600_000

const searchSession = (more: Partial<SearchSession> = {}): SearchSession => ({
  blocked: new Set(),
  cool: new Map(),
  lanes: new Map(),
  phrases: new Map(),
  research: new Map(),
  pictures: new Map(),
  closeLooks: new Map(),
  started: Date.now(),
  projectPath: '',
  sourceMs: new Map(),
  refused: new Map(),
  taken: newTaken(),
  laid: newTaken(),
  ownChannels: new Set(),
  ownAsked: new Set(),
  ...more,
})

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
  const session = searchSession({ ...kept, projectPath, run })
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
