import { type ProjectDetails, withoutFilms } from '@/common/details'
import { clipsOfFilm } from '@/common/project'
import { canonicalEntities, type Entity, episodeNumberOf, knownOf, type SeriesBible } from '@/making/script'
import { readFilm } from '@/making/world/projects'
import type { AutoDeps } from '../deps'
import { loadManifest } from '../manifest'
import type { AutoVideoManifest, StoredFile } from '../records'
import { wishedEpisode } from '../setup/episode'

type Episode = Pick<
  SeriesBible['episodes'][number],
  'n' | 'runId' | 'projectPath' | 'order' | 'title' | 'summary'
>

/** Whether the user has taken a film out of its project again. */
async function isTakenBack({ runId, projectPath }: Episode, fs: AutoDeps['fs']): Promise<boolean> {
  const run = runId && projectPath ? await loadManifest(fs, projectPath, runId) : null
  // Projects are moved, and deleted once their films are exported.
  if (!run?.summary) return false
  const film = await readFilm(projectPath!).catch(() => null)
  if (!film) return false
  const { assets, summary, standIns = {} } = run
  const made = Object.values(assets).flatMap((files) => Object.values<StoredFile>(files))
  const media = new Set([...made.map(({ mediaId }) => mediaId), ...Object.values(standIns)])
  // Whoever clears the timeline for the next episode leaves the tracks that came with this one.
  const tracks = [summary.sfxTrackId, summary.titleTrackId]
  return !(
    film.tracks.some(({ id }) => tracks.includes(id)) ||
    clipsOfFilm(film).some((clip) => clip.runId === runId || (clip.mediaId && media.has(clip.mediaId)))
  )
}

/** Which episode a film becomes, and the story up to there. */
export async function placeAmong(
  { brief, details = null }: Pick<AutoVideoManifest, 'brief' | 'details'>,
  series: SeriesBible | null,
  fs: AutoDeps['fs'],
) {
  const told = [...(details?.episodes ?? []), ...(series?.episodes ?? [])]
  const episodes = told.filter(
    ({ runId }, at) => !runId || told.findIndex((other) => other.runId === runId) === at,
  )
  // Films that are no more, or in whose place this one comes.
  const replaces = [...(brief.replaces ?? [])]
  for (const episode of episodes)
    if (episode.runId && (await isTakenBack(episode, fs))) replaces.push(episode.runId)
  const there = episodes.filter(({ runId }) => !runId || !replaces.includes(runId))
  const next = episodeNumberOf({ episodes: there })
  const { want, episode: read } = brief.reading ?? {}
  // The first one goes on with nothing.
  const isFirst = want === 'episode' && read === 1 && series?.episodes.some(({ n }) => n === 1)
  const wish = isFirst ? { episodeNo: 1 } : wishedEpisode(brief)
  // In the same words, or by its number in a series, a film is ordered once more.
  const again = wish
    ? series && wish.episodeNo
    : episodes.findLast(({ runId, order }) => runId && order === brief.prompt)?.n
  const episodeNo = Math.min(again || next, next)
  // Whoever wants an episode otherwise that is there wants its story, and its people.
  const former = wish && there.find(({ n }) => n === episodeNo)
  const shown = ({ episodes }: Pick<SeriesBible, 'episodes'> | ProjectDetails) =>
    episodes.flatMap(({ n, note }) => (former && n === episodeNo && note?.shows) || [])
  replaces.push(...there.flatMap(({ n, runId }) => (n === episodeNo && runId) || []))
  const untold = [...replaces, ...there.flatMap(({ n, runId }) => (n > episodeNo && runId) || [])]
  const known = details && withoutFilms(details, untold, shown(details))
  const before = series && withoutFilms(series, untold, shown(series))
  /** As the folder knows them by now, without those whom somebody has taken out there. */
  const named = (entities: readonly Entity[]) =>
    // What was different about them in their last film is known to the folder since, or over.
    canonicalEntities(
      entities.map((entity) => ({ ...entity, change: undefined })),
      known,
    ).filter((entity) => {
      // A film writes all whom it shows into the folder.
      const film = before?.episodes.find(({ note }) => note?.shows.includes(entity.id))
      const wasThere = film && known?.episodes.some(({ runId, note }) => note && runId === film.runId)
      return !wasThere || knownOf(known, entity, entities)
    })
  return {
    details: known,
    series: before && {
      ...before,
      title: before.title || (former ? series.title : ''),
      again: former ? `${former.title}: ${former.summary}` : undefined,
      cast: named(before.cast),
      places: named(before.places),
      objects: named(before.objects ?? []),
    },
    replaces,
    episodeNo,
  }
}
