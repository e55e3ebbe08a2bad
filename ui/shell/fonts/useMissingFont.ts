import { useEffect, useState } from 'react'
import { primaryFontFamily } from './families'
import { ensureFontsReady } from './loading'

const SAMPLE = 'mMwW1lIi&@ß'

/** Whether the page draws another font in place of this one: letters are then as wide as with any fallback. */
function isDrawnAsAnother(name: string): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  const width = (font: string) => {
    context.font = `72px ${font}`
    return context.measureText(SAMPLE).width
  }
  return ['serif', 'monospace'].every((fallback) => width(`"${name}", ${fallback}`) === width(fallback))
}

/** Whether a font is neither shipped nor installed, and could not be loaded either. */
export function useMissingFont(family: string | null | undefined): boolean {
  const name = primaryFontFamily(family)
  const [missing, setMissing] = useState<string | null>(null)
  useEffect(() => {
    let isCurrent = true
    if (name)
      void ensureFontsReady([name], [400]).then(() => {
        if (isCurrent) setMissing(isDrawnAsAnother(name) ? name : null)
      })
    return () => {
      isCurrent = false
    }
  }, [name])
  return Boolean(name) && missing === name
}
