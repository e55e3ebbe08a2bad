import { fnv1aHash32 } from '@/common/hash'
import type { EntityKind } from '@/making/script'

/** The pictures of a person, a thing or a place, in the order in which they are drawn: later ones follow earlier ones. */
export const PACK_VIEWS = {
  character: ['master', 'turnaround', 'faceFront', 'face34', 'bodyFront', 'bodyProfile', 'bodyBack'],
  object: ['turnaround', 'master', 'front', 'side', 'back', 'detail'],
  environment: ['master', 'left', 'right', 'opposite'],
} as const satisfies Record<EntityKind, readonly string[]>

export type PackView = (typeof PACK_VIEWS)[EntityKind][number]
/** A sheet shows all views in one picture. */
export type PackKey = PackView | 'sheet'

export const isPackView = (key: string): key is PackView =>
  Object.values(PACK_VIEWS).some((views) => (views as readonly string[]).includes(key))

/** The turnaround shows its subject four times: views that are one of these figures are drawn after it. */
export const TURNAROUND_FIGURES: Readonly<Partial<Record<PackView, string>>> = {
  bodyFront: 'FIRST (front view)',
  front: 'FIRST (front view)',
  bodyProfile: 'THIRD (side profile)',
  side: 'THIRD (side profile)',
  bodyBack: 'FOURTH (back view)',
  back: 'FOURTH (back view)',
}

/** For picture models. */
export const VIEW_LABELS: Readonly<Partial<Record<PackView, string>>> = {
  master: 'full-figure reference',
  turnaround: 'turnaround — the same subject four times: front, three-quarter, side, back',
  faceFront: 'close-up of the face',
  face34: 'face seen at three-quarters',
  bodyFront: 'clothing reference, front',
  bodyProfile: 'full figure seen from the side',
  bodyBack: 'clothing reference, seen from behind',
  detail: 'close detail',
}

/** For the user. */
export const REVIEW_VIEW_LABELS: Readonly<Record<PackView, string>> = {
  master: 'Hauptbild',
  turnaround: 'Rundum: vorne · schräg · Seite · hinten',
  faceFront: 'Gesicht von vorn',
  face34: 'Gesicht schräg',
  bodyFront: 'Körper von vorn',
  bodyProfile: 'Körper von der Seite',
  bodyBack: 'Körper von hinten',
  front: 'von vorn',
  side: 'von der Seite',
  back: 'von hinten',
  detail: 'Nahaufnahme',
  left: 'Blick nach links',
  right: 'Blick nach rechts',
  opposite: 'Blick zurück (Gegenrichtung)',
}

/** A row of figures needs a wide picture, a person a tall one. */
export function viewAspect(kind: EntityKind, view: PackView, ratioId: string): string {
  if (view === 'turnaround') return '16:9'
  if (kind !== 'character') return ratioId
  return view === 'faceFront' || view === 'face34' ? '1:1' : '2:3'
}

const ONE_BODY = 'two people, multiple figures, turnaround, character sheet, collage, duplicate, text'
const ONE_FACE = 'two faces, multiple views, collage, text'

export const VIEW_NEGATIVES: Readonly<Partial<Record<PackView, string>>> = {
  turnaround:
    'text, labels, numbers, letters, captions, different people, different clothes, scenery, room, furniture, cropped figure',
  master:
    'two people, multiple figures, turnaround, character sheet, collage, duplicate, second copy, grid, text',
  bodyFront: ONE_BODY,
  bodyBack: ONE_BODY,
  bodyProfile: ONE_BODY,
  faceFront: ONE_FACE,
  face34: ONE_FACE,
}

/** Second attempts at a picture have other seeds, which a rerun repeats. */
export const SEED_STEP = 7919

export const packSeed = (
  storyboardId: string,
  entityId: string,
  view: PackKey,
  attempt: number,
  /** What the user has said of the picture before. */
  note: string | undefined,
  round: number,
): number => {
  const said = note ? `${note}#${round}` : ''
  return (fnv1aHash32(`${storyboardId}::pack::${entityId}::${view}${said}`) + attempt * SEED_STEP) >>> 0
}
