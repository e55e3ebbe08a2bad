/** Pixels with the gap behind it. Of the items that do not fit, those with the smallest priority stay longest. */
type Item = readonly [width: number, priority: number]

/** A separator stands behind some of the tools; it counts to the tool's width. */
const TOOL_ITEMS = {
  label: [84, 9],
  undo: [30, 1],
  redo: [39, 1],
  split: [30, 1],
  razor: [30, 3],
  trimLeft: [30, 3],
  trimRight: [30, 3],
  delete: [30, 1],
  copy: [30, 5],
  paste: [30, 5],
  duplicate: [39, 5],
  pen: [30, 7],
  rateStretch: [30, 6],
  slip: [30, 6],
  slide: [30, 6],
  rolling: [30, 6],
  rippleTrim: [30, 6],
  text: [39, 1],
  snap: [30, 2],
  ripple: [39, 4],
  marker: [30, 4],
  markerPrev: [30, 8],
  markerNext: [30, 8],
  kfPrev: [30, 8],
  kfAdd: [30, 6],
  kfNext: [39, 8],
  more: [30, 0],
} satisfies Record<string, Item>
export type ToolKey = keyof typeof TOOL_ITEMS

const VIEW_ITEMS = {
  timecode: [104, 0],
  fpsBadge: [52, 6],
  audioScrub: [30, 4],
  zoomOut: [30, 1],
  zoomSlider: [88, 2],
  zoomValue: [36, 3],
  zoomIn: [30, 1],
  zoomToSel: [30, 5],
  fitToWindow: [30, 1],
} satisfies Record<string, Item>
export type ViewKey = keyof typeof VIEW_ITEMS

const keysOf = <Key extends string>(items: Record<Key, Item>) => Object.keys(items) as Key[]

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
function fitting<Key extends string>(items: Record<Key, Item>, width: number): ReadonlySet<Key> {
  let left = width
  const fits = new Set<Key>()
  for (const key of keysOf(items).sort((a, b) => items[a][1] - items[b][1])) {
    const [needed] = items[key]
    if (needed > left) break
    left -= needed
    fits.add(key)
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
  keysOf(TOOL_ITEMS).filter((key) => !shown.has(key) && !NEVER_HIDDEN.has(key))
