import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'

/** Whether everybody gets one sheet, which the user looks at, or a picture for each view; a run stays with its way. */
export function wantsSheets(
  { references }: Pick<AutoVideoManifest, 'references'>,
  { awaitReview }: Pick<AutoDeps, 'awaitReview'>,
): boolean {
  const drawn = Object.values(references.packs).flatMap((pack) =>
    Object.entries(pack).flatMap(([view, { inherited, source }]) => (inherited || source ? [] : [view])),
  )
  return drawn.length > 0 ? drawn.includes('sheet') : Boolean(awaitReview)
}
