import type { ImageEngine } from '@/common/generation'
import type { ReferenceImage } from '@/making/generation'
import type { ReferenceKind } from '../sheets/references'

export interface SheetReference extends ReferenceImage {
  of: ReferenceKind
}

/**
 * Engines look at the first few pictures only: who it is about, then things and the moment before, then the place and
 * the others.
 */
function orderShotReferences(
  pack: readonly SheetReference[],
  memory: readonly ReferenceImage[],
  limit: number,
): ReferenceImage[] {
  const ofKind = (kind: ReferenceKind) => pack.filter((reference) => reference.of === kind)
  const [first, ...others] = ofKind('person')
  const identity = [...(first ? [first] : []), ...ofKind('object'), ...others]
  const head = memory.length > 0 && limit > 1 ? identity.slice(0, Math.max(1, limit - 1)) : identity
  return [...head, ...memory, ...ofKind('place'), ...identity.slice(head.length), ...ofKind('clothes')]
}

const styled = (frame: ReferenceImage): ReferenceImage => ({
  ...frame,
  role: 'style',
  label: 'STYLE ONLY — the look of the reference film',
})

/** All there is to look at; null when the engine can't take so many. */
function fullReferenceSet(
  pack: readonly SheetReference[],
  memory: readonly ReferenceImage[],
  styleFrames: readonly ReferenceImage[],
  limit: number,
): ReferenceImage[] | null {
  const all = [
    ...orderShotReferences(pack, [], Number.POSITIVE_INFINITY),
    ...styleFrames.map(styled),
    ...memory,
  ]
  return all.length > 0 && all.length <= limit ? all : null
}

/** The look of the film takes the last place. */
const withStyleReference = (
  references: readonly ReferenceImage[],
  frame: ReferenceImage | null,
  limit: number,
): ReferenceImage[] =>
  frame && limit >= 2 ? [...references.slice(0, limit - 1), styled(frame)] : [...references]

interface Shown {
  pack: readonly SheetReference[]
  memory: readonly ReferenceImage[]
  styleFrames: readonly ReferenceImage[]
  /** The one whose look suits the shot. */
  lookFrame: ReferenceImage | null
  /** The first one of the memory stays ahead of all. */
  isClosing: boolean
}

/** What an engine gets to see of a shot, in the order in which it counts. */
export function referencesFor(
  { pack, memory, styleFrames, lookFrame, isClosing }: Shown,
  engine: Pick<ImageEngine, 'refImages' | 'maxRefImages'>,
): ReferenceImage[] {
  const limit = engine.refImages ? engine.maxRefImages || 1 : 0
  if (limit === 0) return []
  const leading = isClosing ? memory.slice(0, 1) : []
  const others = memory.slice(leading.length)
  const full = fullReferenceSet(pack, others, styleFrames, limit - leading.length)
  if (full) return [...leading, ...full]
  const ordered = [...leading, ...orderShotReferences(pack, others, limit)]
  return withStyleReference(ordered, lookFrame, limit)
}
