export type ToolKey =
  | 'label'
  | 'undo'
  | 'redo'
  | 'split'
  | 'razor'
  | 'trimLeft'
  | 'trimRight'
  | 'delete'
  | 'copy'
  | 'paste'
  | 'duplicate'
  | 'pen'
  | 'rateStretch'
  | 'slip'
  | 'slide'
  | 'rolling'
  | 'rippleTrim'
  | 'text'
  | 'snap'
  | 'ripple'
  | 'marker'
  | 'markerPrev'
  | 'markerNext'
  | 'kfPrev'
  | 'kfAdd'
  | 'kfNext'
  | 'more'

export type ViewKey =
  | 'timecode'
  | 'fpsBadge'
  | 'audioScrub'
  | 'zoomOut'
  | 'zoomSlider'
  | 'zoomValue'
  | 'zoomIn'
  | 'zoomToSel'
  | 'fitToWindow'

interface Item<Key> {
  key: Key
  /** Pixels with the gap behind it. */
  width: number
  /** Of the items that do not fit, those with the smallest number stay longest. */
  priority: number
}

/** A separator stands behind some of the tools; it counts to the tool's width. */
const TOOL_ITEMS: Item<ToolKey>[] = [
  { key: 'label', width: 84, priority: 9 },
  { key: 'undo', width: 30, priority: 1 },
  { key: 'redo', width: 39, priority: 1 },
  { key: 'split', width: 30, priority: 1 },
  { key: 'razor', width: 30, priority: 3 },
  { key: 'trimLeft', width: 30, priority: 3 },
  { key: 'trimRight', width: 30, priority: 3 },
  { key: 'delete', width: 30, priority: 1 },
  { key: 'copy', width: 30, priority: 5 },
  { key: 'paste', width: 30, priority: 5 },
  { key: 'duplicate', width: 39, priority: 5 },
  { key: 'pen', width: 30, priority: 7 },
  { key: 'rateStretch', width: 30, priority: 6 },
  { key: 'slip', width: 30, priority: 6 },
  { key: 'slide', width: 30, priority: 6 },
  { key: 'rolling', width: 30, priority: 6 },
  { key: 'rippleTrim', width: 30, priority: 6 },
  { key: 'text', width: 39, priority: 1 },
  { key: 'snap', width: 30, priority: 2 },
  { key: 'ripple', width: 39, priority: 4 },
  { key: 'marker', width: 30, priority: 4 },
  { key: 'markerPrev', width: 30, priority: 8 },
  { key: 'markerNext', width: 30, priority: 8 },
  { key: 'kfPrev', width: 30, priority: 8 },
  { key: 'kfAdd', width: 30, priority: 6 },
  { key: 'kfNext', width: 39, priority: 8 },
  { key: 'more', width: 30, priority: 0 },
]

const VIEW_ITEMS: Item<ViewKey>[] = [
  { key: 'timecode', width: 104, priority: 0 },
  { key: 'fpsBadge', width: 52, priority: 6 },
  { key: 'audioScrub', width: 30, priority: 4 },
  { key: 'zoomOut', width: 30, priority: 1 },
  { key: 'zoomSlider', width: 88, priority: 2 },
  { key: 'zoomValue', width: 36, priority: 3 },
  { key: 'zoomIn', width: 30, priority: 1 },
  { key: 'zoomToSel', width: 30, priority: 5 },
  { key: 'fitToWindow', width: 30, priority: 1 },
]

const UNMEASURED = 1200
/** From this width of the whole toolbar on, tools beside those of every day have buttons too. */
export const ROOMY = 1400
/** Below it the tools get a row of their own. */
export const ONE_ROW = 860
/** What the transport beside it takes. */
const TRANSPORT = { full: 520, daily: 300 }
/** In a narrow bar the tools for cutting come before those for looking. */
const VIEW_WHEN_NARROW = 320

/** The items with the best priority that fit a width together. */
function fitting<Key>(items: Item<Key>[], width: number): ReadonlySet<Key> {
  let left = width
  const fits = new Set<Key>()
  for (const item of items.toSorted((a, b) => a.priority - b.priority)) {
    if (item.width > left) break
    left -= item.width
    fits.add(item.key)
  }
  return fits
}

export const fittingTools = (groupWidth: number) => fitting(TOOL_ITEMS, groupWidth || UNMEASURED)

export function fittingViewTools(toolbarWidth: number) {
  const width = toolbarWidth || UNMEASURED
  return fitting(
    VIEW_ITEMS,
    width >= ROOMY ? width - TRANSPORT.full : Math.min(width - TRANSPORT.daily, VIEW_WHEN_NARROW),
  )
}

const NEVER_HIDDEN = new Set<ToolKey>(['label', 'undo', 'redo', 'more'])

export const hiddenTools = (shown: ReadonlySet<ToolKey>): ToolKey[] =>
  TOOL_ITEMS.map(({ key }) => key).filter((key) => !shown.has(key) && !NEVER_HIDDEN.has(key))
