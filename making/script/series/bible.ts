import { filterValues } from '@/common/basics'
import { type FilmNote, noteOf, withoutFilms } from '@/common/details'
import { emptyWorldState, type WorldState } from '../continuity/world'
import type { Entity, Storyboard, StyleBible } from '../records'
import { placeIdOf } from '../storyboard/joins'
import { cleanText } from '../words/values'
import type { EpisodeRecord } from './record'

export const SERIES_SCHEMA_VERSION = 1

/** Reference pictures of one entity by their kind. */
type SheetPack = Record<string, { path?: string } & Record<string, unknown>>

interface EpisodeEntry extends EpisodeRecord {
  n: number
  runId: string | null
  title: string
  logline: string
  spine: Record<string, unknown> | null
  createdAt: string
  /** Where its film lies. */
  projectPath?: string
  /** The words that ordered it. */
  order?: string
  /** What it has changed here. */
  note?: FilmNote
}

export interface SeriesBible {
  version: typeof SERIES_SCHEMA_VERSION
  id: string
  title: string
  premise: string
  /** Which it has begun in; an episode in another one was ordered so. */
  language?: string
  createdAt: string
  updatedAt: string
  styleBible: StyleBible | null
  cast: Entity[]
  places: Entity[]
  objects?: Entity[]
  packs: Record<string, SheetPack>
  world: WorldState
  voices: Record<string, unknown>
  /** People of the reference film who already play somebody. */
  referenceFaces?: Record<string, true>
  /** How the story of the reference film begins that its latest episodes were made after. */
  madeAfter?: string
  /** The file of a reference film that gave them no story. */
  madeLike?: string
  episodes: EpisodeEntry[]
  /** What an episode told that a run makes once more. */
  again?: string
}

const newSeriesId = (): string =>
  `s_${Date.now().toString(36)}_${Math.floor(Math.random() * 1_000_000).toString(36)}`

export function createSeriesBible(
  known: Partial<Pick<SeriesBible, 'id' | 'title' | 'premise'>> = {},
): SeriesBible {
  const { id = newSeriesId(), title = '', premise = '' } = known
  const now = new Date().toISOString()
  return {
    version: SERIES_SCHEMA_VERSION,
    id,
    title,
    premise,
    createdAt: now,
    updatedAt: now,
    styleBible: null,
    cast: [],
    places: [],
    packs: {},
    world: emptyWorldState(),
    voices: {},
    episodes: [],
  }
}

/** The number that an episode was ordered with; without one, the next. */
export const episodeNumberOf = (
  { episodes }: { episodes: readonly { n: number }[] },
  ordered?: unknown,
): number =>
  Number(ordered) >= 1 ? Math.floor(Number(ordered)) : Math.max(0, ...episodes.map(({ n }) => n)) + 1

interface FinishedEpisode {
  runId: string
  /** Films that are no more, or in whose place this one comes. */
  replaces?: readonly string[]
  /** The series as the film has known it. */
  known?: SeriesBible
  projectPath?: string
  storyboard: Storyboard
  record: EpisodeRecord
  world?: WorldState | null
  packs?: Record<string, SheetPack>
  voices?: Record<string, unknown>
  referenceFaces?: readonly string[]
  madeAfter?: string
  madeLike?: string
}

function mergedPacks(stored: SeriesBible['packs'], added: SeriesBible['packs'] = {}): SeriesBible['packs'] {
  const packs = { ...stored }
  for (const [id, pack] of Object.entries(added)) {
    const drawn = Object.entries(pack).filter(([, sheet]) => sheet?.path)
    if (drawn.length > 0) packs[id] = { ...packs[id], ...Object.fromEntries(drawn) }
  }
  return packs
}

/** Somebody or something as the film leaves them, which is how the next one finds them. */
function asLastSeen(entity: Entity, storyboard: Pick<Storyboard, 'entities' | 'scenes'>): Entity {
  const { id, kind } = entity
  const shots = storyboard.scenes.flatMap((scene) => scene.shots)
  const { byNow, things } = shots.findLast(({ state }) => state)?.state ?? {}
  const dressed = shots.findLast(({ state }) => state?.end[id])?.state?.end[id]
  const place = shots.findLast((shot) => shot.state?.place && placeIdOf(shot, storyboard) === id)?.state
    ?.place
  const instead = things?.end[id]
  return {
    ...entity,
    ...(dressed && { leftAs: dressed.wears }),
    ...(byNow && kind !== 'environment' && { atFirst: byNow.end[id] }),
    ...(place && { atFirst: place.end.changed.join('; '), leftAs: undefined }),
    // What is in shards is something else from now on.
    ...(instead && { descriptor: instead, leftAs: undefined }),
  }
}

/** Whoever is described otherwise after a film has pictures of what is no more. */
const withoutOthers = (packs: SeriesBible['packs'], before: readonly Entity[], after: readonly Entity[]) =>
  filterValues(packs, (_, id) => {
    const [was, is] = [before, after].map((entities) => entities.find((entity) => entity.id === id))
    return was?.descriptor === is?.descriptor
  })

/** The series after another episode; the one before stays as it was. */
export function addEpisodeToSeries(latest: SeriesBible, episode: FinishedEpisode): SeriesBible {
  const {
    runId,
    replaces = [],
    known,
    projectPath,
    storyboard,
    record,
    world,
    packs,
    voices,
    referenceFaces = [],
    madeAfter,
    madeLike,
  } = episode
  const { brief } = storyboard
  const entities = storyboard.entities.map((entity) => asLastSeen(entity, storyboard))
  // Of an episode that is made once more, who was in it before keeps their pictures and voices.
  const cast = known?.again ? [...known.cast, ...known.places, ...(known.objects ?? [])] : []
  const kept = entities.flatMap(({ id }) => (cast.some((entity) => entity.id === id) ? id : []))
  // A run that is taken up again has its episode there already.
  const gone = [...replaces, runId]
  const bible = withoutFilms(latest, gone, kept)
  const ordered = episodeNumberOf(bible, brief?.episodeNo)
  // Another film may have become this episode meanwhile.
  const n = bible.episodes.some((other) => other.n === ordered) ? episodeNumberOf(bible) : ordered
  /** Whoever comes later in the story knows how everybody looks by then. */
  const isLast = bible.episodes.every((other) => other.n <= n)
  const lastOf = <Value>(known: Value, now: Value | null | undefined) =>
    (isLast ? now : known) ?? known ?? now
  /** Who pauses for an episode is not forgotten. */
  const withNew = (known: readonly Entity[], kind: Entity['kind']) => {
    const shown = entities.filter((entity) => entity.kind === kind)
    const [before, after] = isLast ? [known, shown] : [shown, known]
    return [...before.filter(({ id }) => !after.some((entity) => entity.id === id)), ...after]
  }
  const entry: EpisodeEntry = {
    n,
    runId,
    title: cleanText(storyboard.title, 200),
    logline: cleanText(storyboard.logline, 400),
    spine: storyboard.spine ?? null,
    createdAt: new Date().toISOString(),
    projectPath,
    order: brief?.prompt,
    ...record,
  }
  const next: SeriesBible = {
    ...bible,
    again: undefined,
    title: bible.title || known?.title || entry.title,
    language: bible.language ?? storyboard.brief?.language,
    updatedAt: entry.createdAt,
    styleBible: lastOf(bible.styleBible, storyboard.styleBible) ?? null,
    cast: withNew(bible.cast, 'character'),
    places: withNew(bible.places, 'environment'),
    objects: withNew(bible.objects ?? [], 'object'),
    packs: isLast
      ? withoutOthers(mergedPacks(bible.packs, packs), storyboard.entities, entities)
      : mergedPacks(packs ?? {}, bible.packs),
    world: lastOf(bible.world, world) ?? emptyWorldState(),
    voices: isLast ? { ...bible.voices, ...voices } : { ...voices, ...bible.voices },
    madeAfter: madeAfter ?? bible.madeAfter,
    madeLike: madeLike ?? bible.madeLike,
    referenceFaces: {
      ...bible.referenceFaces,
      ...Object.fromEntries(referenceFaces.map((id) => [id, true as const])),
    },
  }
  const note = noteOf(
    withoutFilms(latest, gone),
    next,
    entities.map(({ id }) => id),
  )
  return {
    ...next,
    episodes: [...bible.episodes, { ...entry, note }].toSorted((one, other) => one.n - other.n),
  }
}
