export const SPLIT_HANDLE_PX = 4
export const SPLIT_KEY_STEP_PX = 16

/** Pixels of each pane; a pane without a size takes what the others leave. */
export type SplitSizes = readonly (number | null | undefined)[]

/** Moves the handle behind pane `index`. Answers the same list when nothing moves. */
export function resizeSplitPair(
  sizes: SplitSizes,
  index: number,
  distance: number,
  available: number,
  minimum: number,
): SplitSizes {
  if (index < 0 || index > sizes.length - 2) return sizes
  const total = sizes.reduce<number>((sum, size) => sum + (size ?? 0), 0)
  const flexible = available > 0 ? Math.max(0, available - total) : Number.POSITIVE_INFINITY
  const first = sizes[index] ?? flexible
  const pair = first + (sizes[index + 1] ?? flexible)
  if (pair - minimum < minimum) return sizes
  const next = Math.round(Math.min(pair - minimum, Math.max(minimum, first + distance)))
  if (!Number.isFinite(next) || next === first) return sizes
  return sizes.map((size, at) => {
    if (size == null) return size
    if (at === index) return next
    return at === index + 1 ? Math.round(pair - next) : size
  })
}
