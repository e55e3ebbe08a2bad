import {
  contentWords,
  createSeriesBible,
  type Entity,
  listSeries,
  loadSeriesBible,
  pickSeriesForPrompt,
  type ReferenceStory,
  type SeriesBible,
} from '@/making/script'
import { placeAmong } from '../chronicle/place'
import type { AutoDeps } from '../deps'
import { factsOf } from '../facts'
import { listedFolders } from '../folder'
import { createDefaultFs } from '../manifest'
import type { AutoVideoManifest } from '../records'
import { wishedEpisode } from './episode'
import { withoutStory } from './subject'

const PREMISE_LETTERS = 400
const SUMMARY_LETTERS = 1800

/** Tells one reference film from another. */
export const beginningOf = ({ text }: Pick<ReferenceStory, 'text'>): string => text.slice(0, PREMISE_LETTERS)

type AfterFilm = Pick<AutoVideoManifest, 'referenceStyle' | 'series'>

/** Whether the series has an episode after the same reference film already. */
export const isAfterSameFilm = ({ referenceStyle, series }: AfterFilm): boolean => {
  const story = referenceStyle?.story
  return Boolean(story && series?.madeAfter === beginningOf(story))
}

/** The people of a series that was made after the same reference film as this episode. */
export const playedIn = (run: AfterFilm): readonly Entity[] =>
  isAfterSameFilm(run) ? (run.series?.cast ?? []) : []

/** Whether the series has an episode that was made like the same reference film, with a story of its own. */
const isLikeSameFilm = ({ referenceStyle, series }: AfterFilm): boolean =>
  series?.madeLike !== undefined && series.madeLike === referenceStyle?.digest

/** A film that is made as an anime stays one in the next episode. */
function withOwnLook(run: AfterFilm): AfterFilm['referenceStyle'] {
  const { referenceStyle, series } = run
  const look = series?.styleBible?.look
  const isOther = look && !look.startsWith(referenceStyle?.styleBible?.look ?? '')
  return referenceStyle && isOther && (isAfterSameFilm(run) || isLikeSameFilm(run))
    ? { ...referenceStyle, styleBible: null }
    : referenceStyle
}

/** Whether a film goes on behind its reference, instead of telling that again: a series has told it by then. */
export const goesOnAfter = (run: AutoVideoManifest): boolean =>
  Boolean(run.referenceStyle?.story && wishedEpisode(run.brief)) || isAfterSameFilm(run)

/** Before the id of a folder's series. */
export const OF_FOLDER = 'folder-'

export const referenceName = ({ reference }: AutoVideoManifest['brief']): string => {
  const name = (reference as { name?: string } | null)?.name ?? ''
  return name.replace(/\.[a-z0-9]+$/i, '')
}

/** A reference film that is to go on is the first episode. */
function afterReference(series: SeriesBible, { brief, referenceStyle }: AutoVideoManifest): SeriesBible {
  const story = referenceStyle?.story
  if (!story || series.episodes.length > 0 || !wishedEpisode(brief)) return series
  const name = referenceName(brief)
  const first = {
    n: 1,
    runId: null,
    title: `Referenz: ${name || 'Video'}`,
    logline: '',
    spine: null,
    createdAt: new Date().toISOString(),
    summary: story.text.slice(0, SUMMARY_LETTERS),
    endState: { characters: {}, places: {} },
    openThreads: [],
    planted: [],
  }
  return {
    ...series,
    title: series.title || name,
    premise: series.premise || story.text.slice(0, PREMISE_LETTERS),
    episodes: [first],
  }
}

type Files = Pick<AutoDeps, 'fs' | 'libraryPath' | 'tell'>

const load = ({ fs, libraryPath, tell }: Files, id: string) =>
  loadSeriesBible(fs, libraryPath, id, { onNotice: (message) => tell({ phase: 'warning', message }) })

type Folder = NonNullable<AutoVideoManifest['brief']['projectFolder']>
export const seriesIdOf = ({ id, name }: Pick<Folder, 'id' | 'name'>) => `${OF_FOLDER}${id || name}`

/** A series that begins, under the name that was said. */
const beginning = ({ reading }: AutoVideoManifest['brief'], known: { id?: string; premise: string }) =>
  createSeriesBible({ ...known, title: reading?.series ?? '' })

/** What a series is about, without what was said of its first episode's number or length. */
const ideaOf = ({ prompt, reading }: AutoVideoManifest['brief']) =>
  (reading?.about || prompt).slice(0, PREMISE_LETTERS)

/** The series of a folder: one folder, one series. */
async function ofFolder(run: AutoVideoManifest, deps: Files) {
  const seriesId = seriesIdOf(run.brief.projectFolder!)
  const known =
    (await load(deps, seriesId)) ?? beginning(run.brief, { id: seriesId, premise: ideaOf(run.brief) })
  const premise = run.details?.overview.premise || known.premise
  const series = afterReference({ ...known, premise }, run)
  return { series: { ...series, title: series.title || run.details?.title || '' }, chosenBy: 'folder' }
}

/**
 * Those of folders, too, as long as these are there, or a project of its `own` goes on with one: people call them by their
 * folder as well.
 */
export async function allSeries(
  own: readonly string[] = [],
): Promise<Awaited<ReturnType<typeof listSeries>>> {
  const library = await globalThis.desktopApi?.system?.getPath('userData').catch(() => null)
  const [all, folders] = await Promise.all([listSeries(createDefaultFs(), library), listedFolders()])
  const there = folders && [...folders.map(seriesIdOf), ...own]
  const named = (folders ?? []).flatMap((folder) => {
    const series = all.find(({ id }) => id === seriesIdOf(folder))
    return series && series.title !== folder.name ? { ...series, title: folder.name } : []
  })
  return [...all.filter((series) => isLoose(series) || !there || there.includes(series.id)), ...named]
}

const isLoose = ({ id }: { id: string }) => !id.startsWith(OF_FOLDER)

/** The series of no folder, the one that was last worked on first. */
export const looseSeries = async (): ReturnType<typeof allSeries> => (await allSeries()).filter(isLoose)

/** The newest series that was made after the same film: the order still names that with its next episodes. */
async function madeAfter(film: string, deps: Files): Promise<SeriesBible | null> {
  for (const { id } of await listSeries(deps.fs, deps.libraryPath)) {
    const known = id.startsWith(OF_FOLDER) ? null : await load(deps, id)
    if (known?.madeAfter === film) return known
  }
  return null
}

/** The series that was chosen, the one that the request goes on with, or a new one. */
async function ofRequest(run: AutoVideoManifest, deps: Files) {
  const { brief, referenceStyle } = run
  const ordered = await load(deps, brief.seriesId ?? '')
  if (ordered) return { series: ordered, chosenBy: 'order' }
  const wish = wishedEpisode(brief)
  const story = referenceStyle?.story
  const premise = story ? beginningOf(story) : ideaOf(brief)
  const begun = story && wish && (await madeAfter(premise, deps))
  if (begun) return { series: begun, chosenBy: 'newest' }
  if (story)
    return {
      series: afterReference(beginning(brief, { premise }), run),
      chosenBy: wish ? 'reference' : null,
    }
  // An episode of a folder's series has that folder by now.
  const all = wish ? (await listSeries(deps.fs, deps.libraryPath)).filter(isLoose) : []
  const picked = pickSeriesForPrompt(brief.reading?.series ?? brief.prompt, all, contentWords, brief.language)
  const known = picked && (await load(deps, picked.row.id))
  if (known) return { series: known, chosenBy: picked.chosenBy }
  if (wish)
    deps.tell({
      phase: 'warning',
      message:
        'Der Prompt verlangt eine Fortsetzung, aber es gibt noch keine Serie — das wird Folge 1 einer neuen Serie.',
    })
  return { series: beginning(brief, { premise }), chosenBy: null }
}

/** Whether an episode goes on with its series, and only looks like the film that it is ordered with. */
async function isOnlyLikeFilm({ brief, referenceStyle }: AutoVideoManifest, deps: Files): Promise<boolean> {
  const { story, styleBible } = referenceStyle ?? {}
  if (!story || !wishedEpisode(brief)) return false
  const isAfterIt = ({ madeAfter }: SeriesBible) => madeAfter === beginningOf(story)
  if (brief.projectFolder) {
    const known = await load(deps, seriesIdOf(brief.projectFolder))
    return known !== null && known.episodes.length > 0 && !isAfterIt(known)
  }
  for (const { id } of await listSeries(deps.fs, deps.libraryPath)) {
    const known = await load(deps, id)
    const looksSo = styleBible?.look && known?.styleBible?.look === styleBible.look
    if (known && (looksSo || isLikeSameFilm({ referenceStyle, series: known }))) return !isAfterIt(known)
  }
  return false
}

export async function chooseSeries(
  ordered: AutoVideoManifest,
  deps: Files,
): Promise<Pick<AutoVideoManifest, 'brief' | 'details' | 'series' | 'referenceStyle' | 'designedVoices'>> {
  const isOnlyLook = await isOnlyLikeFilm(ordered, deps)
  const run = isOnlyLook ? { ...ordered, referenceStyle: withoutStory(ordered.referenceStyle!) } : ordered
  const { projectFolder } = run.brief
  const choice = factsOf(run).type.dialogue ? await (projectFolder ? ofFolder : ofRequest)(run, deps) : null
  const { details, series, episodeNo, replaces } = await placeAmong(run, choice?.series ?? null, deps.fs)
  const brief = { ...run.brief, replaces }
  const { referenceStyle } = run
  if (!choice || !series)
    return { brief: projectFolder ? { ...brief, episodeNo } : brief, details, series: null, referenceStyle }
  const { chosenBy } = choice
  const { episodes } = series
  deps.tell({
    phase: 'series',
    status: 'chosen',
    seriesId: series.id,
    episodeNo,
    title: series.title || projectFolder?.name,
    episodes: episodes.map(({ n, title }) => ({ n, title })),
    chosenBy,
  })
  const wished = wishedEpisode(brief)?.episodeNo
  if (chosenBy && chosenBy !== 'folder' && wished && wished !== episodeNo) {
    const count = episodes.length === 1 ? 'eine Folge' : `${episodes.length} Folgen`
    deps.tell({
      phase: 'warning',
      message: `Der Prompt verlangt Teil ${wished}, die Serie hat erst ${count} — das wird Folge ${episodeNo}.`,
    })
  }
  return {
    brief: { ...brief, seriesId: series.id, episodeNo },
    details,
    series,
    referenceStyle: withOwnLook({ referenceStyle, series }),
    // People sound as they did before.
    designedVoices: series.voices as AutoVideoManifest['designedVoices'],
  }
}
