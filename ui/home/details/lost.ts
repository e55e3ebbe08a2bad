/*
 * Finds out what saving would drop by normalizing the details and comparing each field before and
 * after. The limits are not written here: the length of what is left serves as the limit in the
 * message. An empty answer means that nothing would be lost, and the dialog refuses to save
 * otherwise.
 */
import { type DetailsField, normalizeProjectDetails, type ProjectDetails, valueAt } from '@/common/details'
import { CAMERA, ENTITIES, NOTE, OVERVIEW, WORLD } from './fields'

const hasWords = (value: unknown): boolean =>
  typeof value === 'string' ? value.trim() !== '' : Array.isArray(value) && value.length > 0

/**
 * Only a shorter beginning of the typed text counts as cut. Blanks around it don't: 'abc ' kept as
 * 'abc' is no loss.
 */
const isCut = (whole: unknown, saved: unknown): saved is string =>
  typeof whole === 'string' &&
  typeof saved === 'string' &&
  saved.length < whole.trim().length &&
  whole.trim().startsWith(saved)

/** Texts whose end would be cut off, and lists that would lose entries. Of pictures, new ones replace the oldest. */
const tooLong = (typed: object, kept: object, fields: readonly DetailsField[], of = ''): string[] =>
  fields.flatMap(({ path, label }) => {
    const [whole, saved] = [valueAt(typed, path), valueAt(kept, path)]
    const name = `„${label}“${of && ` bei ${of}`}`
    if (isCut(whole, saved)) return [`${name} ist zu lang: Höchstens ${saved.length} Zeichen haben Platz.`]
    if (!Array.isArray(whole) || !Array.isArray(saved)) return []
    // Asked before the count, so that an entry without a relation gets this hint and not one about
    // too many entries. Plain texts have no relation property and never match.
    const open = whole.find((entry) => entry.relation === '')
    if (open) return [`${name}: Schreib dazu, wer „${open.with}“ ist, etwa „Toni: Schwester“.`]
    if (saved.length < whole.length)
      return [`${name} hat zu viele Einträge: Höchstens ${saved.length} haben Platz.`]
    // Compares by position, as no entry is missing at this point.
    const cut = saved.find((entry, i) => isCut(whole[i], entry))
    return cut ? [`${name}: Ein Eintrag darf höchstens ${cut.length} Zeichen haben.`] : []
  })

/** What somebody has typed and would lose by saving, so that they can mend it before. */
export function lostBySaving(details: ProjectDetails): string[] {
  const kept = normalizeProjectDetails(details)
  const boxes = [OVERVIEW, WORLD, CAMERA].flatMap(({ fields }) => tooLong(details, kept, fields))
  const entries = ENTITIES.flatMap(({ key, add, fields }) =>
    details[key].flatMap((entry) => {
      const typed = [...fields, NOTE]
      // Matched by id, since positions shift if normalizing leaves an entry out.
      const saved = kept[key].find(({ id }) => id === entry.id)
      if (saved && entry.name.trim()) return tooLong(entry, saved, typed, entry.name)
      // A nameless entry is reported only if something else was filled in; an untouched new one
      // gives no message.
      const isFilled = entry.images.length > 0 || typed.some(({ path }) => hasWords(valueAt(entry, path)))
      return isFilled && !entry.name.trim() ? [`Bei „${add}“ fehlt ein Name.`] : []
    }),
  )
  // Two nameless characters give the same sentence, which is shown once.
  return [...new Set([...boxes, ...entries])]
}
