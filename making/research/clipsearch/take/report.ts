/*
 * Writes up what a slot's search came to as a SlotPick: a German log line for people and a
 * decision record with the details. Both outcomes, nothing taken and something taken, share the
 * header and the common fields, and describe looked-at and tried candidates in the same form.
 * Judgements come from the records in looked. The functions only read the search and download
 * nothing.
 */
import { keepBoxFor, printedBoxes } from '../fit/printed'
import { NOT_RELEVANT } from '../fit/usable'
import { shownBefore, type TakenState } from '../session'
import { listOf, refTextShare, slotQueries, slotWant, subjectTerms } from '../slot'
import type {
  ClipCandidate,
  InsertSlot,
  LookedCandidate,
  PickedMedia,
  SlotPick,
  TriedCandidate,
} from '../types'
import type { Imported } from './import'

/** What a slot's search comes to, before something is taken. */
export interface Search {
  slot: InsertSlot
  count: number
  ordered: ClipCandidate[]
  /** What the text model says of the first. */
  why: string
  looked: readonly LookedCandidate[]
  taken: TakenState | null
  /**
   * Failures only, each with its error; takenPick adds the candidate that was taken at the end of
   * the list.
   */
  tried: TriedCandidate[]
}

function header({ slot, count }: Search): string {
  const { research } = slot
  const pictures = research?.pictures.length ?? 0
  const note = research?.title
    ? `, nachgeschlagen: „${research.title}“${pictures > 0 ? ` mit ${pictures} Bild(ern)` : ''}`
    : ''
  const phrases = slotQueries(slot).map((query) => `„${query}“`)
  const kind = slotWant(slot) === 'picture' ? 'Bild' : 'Video'
  return `gesucht: ${phrases.join(' / ')} (${kind}, ${count} Kandidaten${note})`
}

/**
 * Compares objects, not addresses: a copy of a candidate would pass for one that was not looked
 * at.
 */
const recordIn = (looked: readonly LookedCandidate[], candidate: ClipCandidate) =>
  looked.find(({ c }) => c === candidate)

/**
 * Missing judgements become null, so that their keys stay in the record; shows_item is there only
 * when the slot names a list item.
 */
const seenAs = ({ slot }: Search, record: LookedCandidate) => ({
  fit: record.fit,
  judged: record.judged,
  matches_subject: record.matchesSubject ?? null,
  named: record.named ?? null,
  shows: record.shows,
  ...(listOf(slot) && { shows_item: record.showsItem ?? null }),
  text_words: record.textWords ?? null,
})

const named = ({ title, url, mediaUrl, source }: ClipCandidate) => ({ title, url: url || mediaUrl, source })

function triedEntry(search: Search, c: ClipCandidate) {
  const record = recordIn(search.looked, c)
  return { ...named(c), looked: record !== undefined, ...(record && seenAs(search, record)) }
}

const common = (search: Search) => ({
  queries: slotQueries(search.slot),
  want: slotWant(search.slot),
  subject: subjectTerms(search.slot),
  candidates: search.count,
})

const lookedAt = (search: Search) =>
  search.looked.map((record) => ({ ...named(record.c), ...seenAs(search, record) }))

/** The result of a slot that stays empty. Only when nothing fitted the moment do other sources not help either. */
export function nothingTaken(search: Search): SlotPick {
  const { tried, count, ordered } = search
  // One error of another kind keeps reject_fallback false, and so does an empty list, for which
  // every alone would give true. The log quotes just the first error, the decision up to five.
  const errors = tried.map(({ error }) => error)
  const failures = errors.length > 0 ? ` (${errors.length} Download(s) fehlgeschlagen: ${errors[0]})` : ''
  return {
    media: null,
    picked: null,
    log: `${header(search)} → genommen: nichts aus dem Netz${failures}`,
    tried,
    count,
    ordered,
    decision: {
      ...common(search),
      title: '',
      url: '',
      source: '',
      failed: errors.slice(0, 5),
      reject_fallback: errors.length > 0 && errors.every((error) => error === NOT_RELEVANT),
      looked: lookedAt(search),
      tried: tried.map(({ c, error }) => ({ ...triedEntry(search, c), error })),
    },
  }
}

export function takenPick(
  search: Search,
  c: ClipCandidate,
  { media, where }: Imported,
  twice: boolean,
): SlotPick {
  const { slot, tried, count, ordered, taken } = search
  const record = recordIn(search.looked, c)
  // The model's reason is about the first in its order, so it is left out when a later candidate
  // was taken.
  const why = ordered[0] === c ? search.why : ''
  const list = listOf(slot)
  const share = refTextShare(slot)
  // Without a record the candidate was taken unseen: fit stays null and is logged as "nicht
  // angesehen", while a fit of 0 still shows as 0/10. matchesSubject has no default, so its note
  // drops out when it is undefined.
  const { fit = null, matchesSubject, talking, marks = [], shows = '', textWords = null } = record ?? {}
  // Conditions that don't hold leave false behind, and where is empty for pictures and stock; the
  // filter removes both.
  const notes = [
    c.source,
    where,
    fit === null ? 'nicht angesehen' : `Bildprüfung ${fit}/10`,
    matchesSubject !== undefined && `Thema ${matchesSubject}/10`,
    talking && 'Person spricht',
    marks.length > 0 && `${marks.length} Logo/Schrift gefunden`,
    twice && 'schon in einer anderen Einblendung',
  ].filter(Boolean)
  // The media brings the file's own fields, and those that its type omits are filled in here from
  // the record. An unseen candidate gets no marks and no boxes, and its graphic is false.
  const picked: PickedMedia = {
    ...media,
    webSource: c.source,
    marks: record ? printedBoxes(record) : [],
    subjectBox: record?.subjectBox ?? null,
    keepBox: record ? keepBoxFor(record) : null,
    graphic: record?.graphic ?? false,
    textWords,
  }
  return {
    media: picked,
    picked: c,
    log: `${header(search)} → genommen: „${c.title || c.url}“ (${notes.join(', ')})${why ? ` — ${why}` : ''}`,
    tried,
    count,
    ordered,
    decision: {
      ...common(search),
      ...named(c),
      fit,
      judged: record?.judged ?? null,
      matches_subject: matchesSubject ?? null,
      named: record?.named ?? null,
      shows,
      shown_before: shownBefore(taken, slot),
      why,
      twice,
      ...(list && { list, shows_item: record?.showsItem ?? null }),
      ...(share !== null && { reference_picture_text_share: share, text_words: textWords }),
      looked: lookedAt(search),
      tried: [
        ...tried.map((one) => ({ ...triedEntry(search, one.c), error: one.error })),
        { ...triedEntry(search, c), taken: true },
      ],
    },
  }
}
