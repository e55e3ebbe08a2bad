import { type Change, changed, changesBetween, same, undoing, withPart } from './changes'

/** What one film has changed in a record that many films write into, so that it can be taken back with the film. */
export interface FilmNote {
  writtenAt: string
  /** Who and what it shows, by their ids. */
  shows: readonly string[]
  changes: readonly Change[]
}

interface Chronicle {
  episodes: readonly { runId: string | null; note?: FilmNote | null }[]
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

/** A record as if a film had never been made. */
function withoutFilm<Told extends Chronicle>(record: Told, id: string): Told {
  const gone = record.episodes.find(({ runId }) => runId === id)
  let known: Told = { ...record, episodes: record.episodes.filter((film) => film !== gone) }
  if (!gone?.note) return known
  const { changes, writtenAt } = gone.note
  for (const change of changes.toReversed()) {
    const { at, was } = change
    const undo = undoing(change)
    const heir = known.episodes.find(({ note }) => was === undefined && note?.shows.includes(at.at(-1)!))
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
  return known
}

export const withoutFilms = <Told extends Chronicle>(record: Told, runIds: readonly string[]): Told =>
  runIds.reduce<Told>(withoutFilm, record)
