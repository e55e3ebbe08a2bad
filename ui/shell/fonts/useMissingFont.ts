import { primaryFontFamily } from '@/common/fonts'
import { useLoaded } from '@/ui/shell/kit'
import { ensureFontsReady } from './loading'

const SAMPLE = 'mMwW1lIi&@ß'

/** Whether the page draws another font in place of this one: letters are then as wide as with any fallback. */
export function isDrawnAsAnother(name: string): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  const width = (font: string) => {
    context.font = `72px ${font}`
    return context.measureText(SAMPLE).width
  }
  return ['serif', 'monospace'].every((other) => width(`${CSS.escape(name)}, ${other}`) === width(other))
}

/** Whether a font is neither shipped nor installed, and could not be loaded either. */
export const isMissingFont = (name: string): Promise<boolean> =>
  ensureFontsReady([name], [400]).then(() => isDrawnAsAnother(name))

export function useMissingFont(family: string | null | undefined): boolean {
  const name = primaryFontFamily(family)
  const missing = useLoaded(async () => (name && (await isMissingFont(name)) ? name : null), name)
  return Boolean(name) && missing === name
}
