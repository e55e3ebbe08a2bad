import type { Entity, Shot, Storyboard } from '@/making/script'
import { packViewForShot, placeOfShot, showsClothes } from './needed'
import { type PackView, VIEW_LABELS } from './views'

const WORDS = 8

export const firstWords = (text: string, count: number): string =>
  text
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, count)
    .join(' ')
    .replace(/[,;:.]+$/, '')

type Named = Pick<Entity, 'name' | 'kind' | 'real' | 'descriptor'>

/** Tells a picture model whom or what it sees. */
export function packReferenceLabel({ name, kind, real, descriptor }: Named, view: PackView): string {
  const described = (whatIsReal: string) => {
    const what = real ? whatIsReal : firstWords(descriptor, WORDS)
    return what ? `${name} (${what})` : name
  }
  if (kind === 'environment')
    return view === 'master' ? `${name} — the location` : `${name} — the same location from another angle`
  if (kind === 'character') return `${described('the real person')} — ${VIEW_LABELS[view] ?? 'reference'}`
  const part = view === 'detail' || view === 'turnaround' ? VIEW_LABELS[view] : 'the object itself'
  return `${described('the real product, photographed')} — ${part}, exact shape, colours, label and markings`
}

/** What a picture shows goes before whose it is, where references have to be chosen. */
export type ReferenceKind = 'person' | 'object' | 'place'

interface PackReference<Sheet> {
  sheet: Sheet
  label: string
  of: ReferenceKind
}

const KINDS = { character: 'person', object: 'object', environment: 'place' } as const

type Packs<Sheet> = Readonly<Record<string, Readonly<Partial<Record<string, Sheet>>>>>

/** The drawn pictures of everybody, everything and the place of a shot. */
export function packReferencesForShot<Sheet>(
  shot: Shot,
  storyboard: Pick<Storyboard, 'entities' | 'scenes'>,
  packs: Packs<Sheet>,
  keyOf: (sheet: Sheet) => unknown,
): PackReference<Sheet>[] {
  const found = new Map<unknown, PackReference<Sheet>>()
  const add = (entity: Entity | null | undefined, wanted: PackView) => {
    const pack = entity && packs[entity.id]
    const view = pack?.[wanted] ? wanted : 'master'
    const sheet = pack?.[view]
    if (!entity || !sheet || found.has(keyOf(sheet))) return
    found.set(keyOf(sheet), { sheet, label: packReferenceLabel(entity, view), of: KINDS[entity.kind] })
  }
  const subjects = shot.entityIds.flatMap(
    (id) => storyboard.entities.find((entity) => entity.id === id && entity.kind !== 'environment') ?? [],
  )
  for (const subject of subjects) add(subject, packViewForShot(shot, subject))
  const place = placeOfShot(shot, storyboard)
  add(place, packViewForShot(shot, place))
  if (subjects[0]?.kind === 'character' && showsClothes(shot)) add(subjects[0], 'bodyFront')
  return [...found.values()]
}

/** The picture of a reference film whose look a view takes over. */
export function pickStyleFrame<Frame extends { role: string }>(
  frames: readonly Frame[],
  { kind }: Pick<Entity, 'kind'>,
  view: string,
): Frame | null {
  const wanted = kind === 'environment' ? 'wide' : view.startsWith('face') ? 'close' : 'medium'
  const ofRole = (wanted: string) => frames.find(({ role }) => role === wanted)
  return ofRole(wanted) ?? ofRole('medium') ?? frames[0] ?? null
}
