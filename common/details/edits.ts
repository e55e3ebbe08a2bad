import { isRecord } from '@/common/basics'
import { continued } from './merge'
import { asRecord, type Loose } from './normalize'
import type { ProjectDetails } from './record'

type Identified = Loose & { id: string }

const hasIds = (value: unknown): value is Identified[] =>
  Array.isArray(value) && value.every((entry) => isRecord(entry) && typeof entry.id === 'string')
const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

function mergeEntries(base: Identified[], edited: Identified[], latest: Identified[]): Identified[] {
  const before = new Map(base.map((entry) => [entry.id, entry]))
  const after = new Map(edited.map((entry) => [entry.id, entry]))
  const kept = latest
    // Removed by the edits, unless it came in meanwhile.
    .filter(({ id }) => after.has(id) || !before.has(id))
    .map((entry) => {
      const [old, changed] = [before.get(entry.id), after.get(entry.id)]
      return old && changed ? (mergeEdits(old, changed, entry) as Identified) : entry
    })
  const there = new Set(latest.map(({ id }) => id))
  const added = edited.filter(({ id }) => !there.has(id) && !before.has(id))
  return [...kept, ...added]
}

/** Lists of words: each edit adds and removes some. */
function mergeWords(base: readonly unknown[], edited: readonly unknown[], latest: readonly unknown[]) {
  const has = (list: readonly unknown[], entry: unknown) => list.some((other) => same(other, entry))
  return [
    ...edited.filter((entry) => has(latest, entry) || !has(base, entry)),
    ...latest.filter((entry) => !has(base, entry) && !has(edited, entry)),
  ]
}

/** Carries over only what the edits changed since `base`: what others wrote meanwhile stays. */
export function mergeEdits<Value>(base: Value, edited: Value, latest: Value): Value {
  if (same(base, edited)) return latest
  if (same(base, latest)) return edited
  if (hasIds(base) && hasIds(edited) && hasIds(latest))
    return mergeEntries(base, edited, latest) as unknown as Value
  if (Array.isArray(base) && Array.isArray(edited) && Array.isArray(latest))
    return mergeWords(base, edited, latest) as unknown as Value
  if (typeof edited === 'string' && typeof latest === 'string' && base && latest.startsWith(String(base)))
    return continued(edited, latest.slice(String(base).length).replace(/^[.\s]+/, '')) as Value
  if (!isRecord(edited) || !isRecord(latest)) return edited
  const merged: Loose = { ...latest }
  for (const [name, value] of Object.entries(edited))
    merged[name] = mergeEdits(asRecord(base)[name], value, latest[name])
  return merged as Value
}

const LOOKS = ['appearance', 'wardrobe', 'description', 'anchors'] as const

/** Notes whose pictures no longer show what somebody has written of them. */
export function withNewLooks(base: ProjectDetails, edited: ProjectDetails): ProjectDetails {
  const noted = <Entry extends Pick<ProjectDetails['places'][number], 'id' | 'images' | 'newLook'>>(
    before: readonly Entry[],
    entries: readonly Entry[],
  ): Entry[] =>
    entries.map((entry) => {
      const old = before.find(({ id }) => id === entry.id)
      if (!old || !same(old.images, entry.images)) return { ...entry, newLook: false }
      const isOther = LOOKS.some((name) => !same((old as Loose)[name], (entry as Loose)[name]))
      return isOther && entry.images.length > 0 ? { ...entry, newLook: true } : entry
    })
  return {
    ...edited,
    characters: noted(base.characters, edited.characters),
    places: noted(base.places, edited.places),
    objects: noted(base.objects, edited.objects),
  }
}
