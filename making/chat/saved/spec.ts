import type { SavedMark, SavedSpec } from './types'

interface Slot {
  path?: string | null
  sourcePath?: string | null
  file?: unknown
  saved?: unknown
}

const markOf = (slot: Slot | null | undefined) => (slot?.saved as SavedMark | undefined) ?? null

/** A style to follow, which has no video. */
export const isStyleSlot = (slot: Slot | null | undefined): boolean => markOf(slot)?.kind === 'editing_style'

/** Whether there is something to follow. */
export const hasReference = (slot: Slot | null | undefined): boolean =>
  Boolean(slot?.path || slot?.sourcePath || slot?.file) || isStyleSlot(slot)

/** The saved items among the videos of a request; null without one. */
export function savedSpecFor(
  referenceSlot: Slot | null | undefined,
  targetSlots: readonly Slot[],
): SavedSpec | null {
  const reference = markOf(referenceSlot)
  const targets = targetSlots.map(markOf)
  if (!reference && targets.every((mark) => !mark)) return null
  const planId = reference?.kind === 'editing_plan' ? reference.id : null
  const isWhole =
    targets.length > 0 &&
    targets.every(
      (mark, at) =>
        mark?.kind === 'plan_target' &&
        mark.id === (planId ?? (!hasReference(referenceSlot) && mark.hasNoExample && targets[0]?.id)) &&
        mark.index === at + 1 &&
        mark.of === targets.length,
    )
  return { reference, targets, replayPlanId: isWhole ? targets[0]!.id : null }
}

/** What the gateway hears of them. */
export function savedIdsFor(spec: SavedSpec | null) {
  if (!spec) return null
  const idOf = (mark: SavedMark | null) =>
    mark && mark.kind !== 'plan_target' ? { id: mark.id, kind: mark.kind } : null
  return { reference: idOf(spec.reference), targets: spec.targets.map(idOf) }
}
