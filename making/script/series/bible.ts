import { emptyWorldState, type WorldState } from '../continuity'
import type { Entity, Storyboard, StyleBible } from '../records'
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
}

/** What a series remembers from episode to episode. */
export interface SeriesBible {
  version: typeof SERIES_SCHEMA_VERSION
  id: string
  title: string
  premise: string
  /** Which its latest episode speaks. */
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
}

const newSeriesId = (time = Date.now()): string =>
  `s_${time.toString(36)}_${Math.floor(Math.random() * 1_000_000).toString(36)}`

interface NewSeries {
  id?: string
  title?: string
  premise?: string
}

export function createSeriesBible({
  id = newSeriesId(),
  title = '',
  premise = '',
}: NewSeries = {}): SeriesBible {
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

/** One more than there are, or than the last one was called. */
export const nextEpisodeNumber = (bible?: SeriesBible | null): number =>
  Math.max(bible?.episodes.length ?? 0, bible?.episodes.at(-1)?.n ?? 0) + 1

/** The number that an episode was ordered with; without one, the next. */
export const episodeNumberOf = (bible: SeriesBible | null | undefined, ordered: unknown): number =>
  Number(ordered) >= 1 ? Math.floor(Number(ordered)) : nextEpisodeNumber(bible)

interface FinishedEpisode {
  runId: string | null
  storyboard: Storyboard
  record: EpisodeRecord
  world?: WorldState | null
  packs?: Record<string, SheetPack>
  voices?: Record<string, unknown>
  referenceFaces?: readonly string[]
  madeAfter?: string
  madeLike?: string
}

const withPath = (pack: SheetPack): SheetPack =>
  Object.fromEntries(Object.entries(pack).filter(([, sheet]) => sheet?.path))

function mergedPacks(stored: SeriesBible['packs'], added: SeriesBible['packs'] = {}): SeriesBible['packs'] {
  const packs = { ...stored }
  for (const [id, pack] of Object.entries(added)) {
    const sheets = withPath(pack)
    if (Object.keys(sheets).length > 0) packs[id] = { ...packs[id], ...sheets }
  }
  return packs
}

/** The series after another episode; the one before stays as it was. */
export function addEpisodeToSeries(bible: SeriesBible, episode: FinishedEpisode): SeriesBible {
  const {
    runId,
    storyboard,
    record,
    world,
    packs,
    voices,
    referenceFaces = [],
    madeAfter,
    madeLike,
  } = episode
  const ofKind = (kind: Entity['kind']) => storyboard.entities.filter((entity) => entity.kind === kind)
  /** Who pauses for an episode is not forgotten. */
  const withNew = (known: readonly Entity[], kind: Entity['kind']) => {
    const shown = ofKind(kind)
    return [...known.filter(({ id }) => !shown.some((entity) => entity.id === id)), ...shown]
  }
  const entry: EpisodeEntry = {
    n: episodeNumberOf(bible, storyboard.brief?.episodeNo),
    runId,
    title: cleanText(storyboard.title, 200),
    logline: cleanText(storyboard.logline, 400),
    spine: storyboard.spine ?? null,
    createdAt: new Date().toISOString(),
    ...record,
  }
  return {
    ...bible,
    title: bible.title || entry.title,
    language: storyboard.brief?.language ?? bible.language,
    updatedAt: entry.createdAt,
    styleBible: storyboard.styleBible ?? bible.styleBible ?? null,
    cast: withNew(bible.cast, 'character'),
    places: withNew(bible.places, 'environment'),
    objects: withNew(bible.objects ?? [], 'object'),
    packs: mergedPacks(bible.packs, packs),
    world: world ?? bible.world ?? emptyWorldState(),
    voices: { ...bible.voices, ...voices },
    madeAfter: madeAfter ?? bible.madeAfter,
    madeLike: madeLike ?? bible.madeLike,
    referenceFaces: {
      ...bible.referenceFaces,
      ...Object.fromEntries(referenceFaces.map((id) => [id, true as const])),
    },
    // A run that is taken up again has its episode there already.
    episodes: [...bible.episodes.filter((other) => !runId || other.runId !== runId), entry],
  }
}
