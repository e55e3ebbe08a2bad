import { Lru } from '@/common/basics'
import type { TextStyle } from '../text/style'
import { cssFontString, fontSizeOf } from './font'
import { layoutText } from './layout'
import type { TextLayout, TextMeasurer } from './types'

const LAYOUTS = 256
const PREFIXES = 4096

interface Kept {
  generation: number
  layouts: Lru<TextLayout>
  prefixes: Lru<readonly number[]>
}

const kept = new WeakMap<TextMeasurer, Kept>()
let generation = 0

/** Fonts have come: everything that was measured without them is wrong. */
export function invalidateTextLayouts() {
  generation += 1
}

export const textLayoutGeneration = (): number => generation

/** Deeply, since one layout serves everybody who shows the same text. */
function frozen<Value extends object>(value: Value): Value {
  for (const part of Object.values(value)) if (typeof part === 'object' && part) frozen(part)
  return Object.freeze(value)
}

export function layoutTextCached(style: TextStyle, measurer: TextMeasurer): TextLayout {
  let own = kept.get(measurer)
  if (own?.generation !== generation) {
    own = { generation, layouts: new Lru(LAYOUTS), prefixes: new Lru(PREFIXES) }
    kept.set(measurer, own)
  }
  const { prefixes } = own
  const { box } = style
  const key = JSON.stringify([
    cssFontString(style),
    style.content,
    style.leading,
    style.tracking,
    style.baselineShift,
    style.caps,
    style.align,
    box ? [box.w, box.h] : null,
    style.indentLeft,
    style.indentRight,
    style.indentFirst,
    style.spaceBefore,
    style.spaceAfter,
  ])
  return own.layouts.get(key, () => frozen(layoutText(style, measurer, prefixes)))
}

/** Where nothing can measure: every letter is as wide as an average one. */
export const fallbackTextMeasurer: TextMeasurer = {
  width: (text, font) => text.length * fontSizeOf(font) * 0.6,
  metrics: (font) => ({ ascent: 0.8 * fontSizeOf(font), descent: 0.2 * fontSizeOf(font) }),
}
