import { normalizeProjectDetails, type ProjectDetails } from '@/common/details'
import { CAMERA, type DetailsField, ENTITIES, OVERVIEW, valueAt, WORLD } from './fields'

const hasWords = (value: unknown): boolean =>
  typeof value === 'string' ? value.trim() !== '' : Array.isArray(value) && value.length > 0

/** Texts whose end would be cut off. */
function tooLong(typed: object, kept: object, fields: readonly DetailsField[], of = ''): string[] {
  return fields.flatMap(({ path, label }) => {
    const [whole, saved] = [valueAt(typed, path), valueAt(kept, path)]
    if (typeof whole !== 'string' || typeof saved !== 'string') return []
    const isCut = saved.length < whole.trim().length && whole.trim().startsWith(saved)
    return isCut
      ? [`„${label}“${of && ` bei ${of}`} ist zu lang: Höchstens ${saved.length} Zeichen haben Platz.`]
      : []
  })
}

/** What somebody has typed and would lose by saving, so that they can mend it before. */
export function lostBySaving(details: ProjectDetails): string[] {
  const kept = normalizeProjectDetails(details)
  const boxes = [OVERVIEW, WORLD, CAMERA].flatMap(({ fields }) => tooLong(details, kept, fields))
  const entries = ENTITIES.flatMap(({ key, add, fields }) =>
    details[key].flatMap((entry) => {
      const saved = kept[key].find(({ id }) => id === entry.id)
      if (saved && entry.name.trim()) return tooLong(entry, saved, fields, entry.name)
      const isFilled = entry.images.length > 0 || fields.some(({ path }) => hasWords(valueAt(entry, path)))
      return isFilled && !entry.name.trim() ? [`Bei „${add}“ fehlt ein Name.`] : []
    }),
  )
  return [...new Set([...boxes, ...entries])]
}
