import { changed, changesBetween, type FilmNote, same, undoing, withPart } from './changes'
import {
  normalizeDetailsCharacter,
  normalizeDetailsObject,
  normalizeDetailsPlace,
  type ProjectDetails,
} from './record'

interface Chronicle {
  episodes: readonly { n: number; runId: string | null; note?: FilmNote | null }[]
  updatedAt: string
}

export const noteOf = <Told extends Chronicle>(
  before: Told,
  after: Told,
  shows: FilmNote['shows'],
): FilmNote => {
  const { episodes, updatedAt } = after
  return { writtenAt: updatedAt, shows, changes: changesBetween({ ...before, episodes, updatedAt }, after) }
}

/** Who died in an episode lives. */
function revived(details: ProjectDetails, n: number): ProjectDetails {
  const before = <Entry extends { status: { since: number | null } }>(
    entries: readonly Entry[],
    normalize: (entry: object) => Entry,
  ) => entries.map((entry) => (entry.status.since === n ? normalize({ ...entry, status: null }) : entry))
  return {
    ...details,
    characters: before(details.characters, normalizeDetailsCharacter),
    places: before(details.places, normalizeDetailsPlace),
    objects: before(details.objects, normalizeDetailsObject),
  }
}

/** Earlier versions have noted no changes: what names the film goes with it. */
const withoutEpisode = (details: ProjectDetails, n: number): ProjectDetails => ({
  ...revived(details, n),
  chronicle: details.chronicle.filter(({ episode }) => episode !== n),
  openThreads: details.openThreads
    .filter(({ since }) => since !== n)
    .map((thread) => (thread.resolvedIn === n ? { ...thread, resolvedIn: null } : thread)),
})

/** Of the records that films write into, only the facts of a folder have a chronicle. */
const isDetails = (record: Chronicle): record is ProjectDetails => 'chronicle' in record

/** A record as if a film had never been made; those `kept` stay known, for the same film in other words. */
function withoutFilm<Told extends Chronicle>(record: Told, id: string, kept: readonly string[]): Told {
  const gone = record.episodes.find(({ runId }) => runId === id)
  let known: Told = { ...record, episodes: record.episodes.filter((film) => film !== gone) }
  if (!gone?.note) return gone && isDetails(known) ? (withoutEpisode(known, gone.n) as typeof known) : known
  const { changes, writtenAt } = gone.note
  for (const change of changes.toReversed()) {
    const { at, was } = change
    const undo = undoing(change)
    const heir = known.episodes.find(({ note }) => was === undefined && note?.shows.includes(at.at(-1)!))
    if (!heir && was === undefined && kept.includes(at.at(-1)!)) continue
    const episodes = known.episodes.map((film) => {
      const { note } = film
      // Whom it brought and others show as well stays known, until those go too.
      if (film === heir) return { ...film, note: { ...note!, changes: [change, ...note!.changes] } }
      if (!note || heir || note.writtenAt <= writtenAt) return film
      const since = note.changes.map((later) =>
        same(later.at, at) ? { at, was: changed(later.was, undo), is: changed(later.is, undo) } : later,
      )
      return { ...film, note: { ...note, changes: since } }
    })
    known = { ...(heir ? known : (withPart(known, at, (now) => changed(now, undo)) as Told)), episodes }
  }
  return kept.length > 0 && isDetails(known) ? (revived(known, gone.n) as typeof known) : known
}

export const withoutFilms = <Told extends Chronicle>(
  record: Told,
  runIds: readonly string[],
  kept: readonly string[] = [],
): Told => runIds.reduce<Told>((known, id) => withoutFilm(known, id, kept), record)
