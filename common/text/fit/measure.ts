/** Width of a text in pixels for a font as drawing contexts take it. */
export type TextMeasure = (text: string, font: string) => number

export const codePointLength = (text: string) => [...text].length

export const fitFontString = (italic: boolean, weight: unknown, size: number, family?: string): string =>
  `${italic ? 'italic ' : ''}${weight || 'bold'} ${Math.max(0.01, size)}px ${family || 'Inter, sans-serif'}`

/** For where nothing can measure. */
export function estimateTextWidth(text: string, font: string): number {
  const size = Number(/(\d*\.?\d+)px/.exec(font)?.[1] ?? 48)
  return codePointLength(text) * size * 0.55
}

let generation = 0
let isWatching = false

/** For whoever knows that fonts have come before the page says so. */
export const textWidthsChanged = () => void generation++

/** Grows whenever fonts have come, since texts then have other widths. */
export function fontGeneration(): number {
  if (!isWatching) {
    isWatching = true
    globalThis.document?.fonts?.addEventListener('loadingdone', textWidthsChanged)
  }
  return generation
}

let shared: TextMeasure | null = null

export function defaultTextMeasure(): TextMeasure {
  if (shared) return shared
  const context = 'OffscreenCanvas' in globalThis ? new OffscreenCanvas(1, 1).getContext('2d') : null
  // As the page lays texts out: by itself a canvas measures them for the screen that it is on, and a film has another.
  if (context) context.textRendering = 'geometricPrecision'
  shared = context
    ? (text, font) => {
        context.font = font
        const { width } = context.measureText(text)
        return Number.isFinite(width) ? width : estimateTextWidth(text, font)
      }
    : estimateTextWidth
  return shared
}
