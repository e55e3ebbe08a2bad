import { clamp01 } from '@/common/basics'
import { TONE_EFFECTS } from '@/common/effects'
import { rgbBytesToHsl } from '../../colours'
import { luma, mapColours } from '../../pixels'
import type { EffectOf } from '../../types'
import { toneRule } from './tones'

export const applySaturation: EffectOf<'saturation'> = (image, { saturation }) => {
  if (!saturation) return image
  const factor = 1 + saturation / 100
  return mapColours(image, (r, g, b) => {
    const grey = luma(r, g, b)
    return [grey + (r - grey) * factor, grey + (g - grey) * factor, grey + (b - grey) * factor]
  })
}

const HUES: Record<string, number> = {
  reds: 0,
  yellows: 60,
  greens: 120,
  cyans: 180,
  blues: 240,
  magentas: 300,
}

/** Adds or takes printing inks, in percent, where the picture has the chosen colour. */
export const applySelectiveColor: EffectOf<'selectiveColor'> = (image, params) => {
  const { range, cyan, magenta, yellow, black } = params
  if (!cyan && !magenta && !yellow && !black) return image
  // More, and white would become darker than what lies beside it, or black brighter.
  const all = range === 'whites' || range === 'blacks' ? black / 3 : black
  const weightAt = (r: number, g: number, b: number) => {
    const [h, , l] = rgbBytesToHsl(r, g, b)
    // By its saturation a pale forehead would be more colourful than an orange suit.
    const s = Math.min(1, (1.5 * (Math.max(r, g, b) - Math.min(r, g, b))) / 255)
    if (range === 'whites') return clamp01(l * 2 - 1)
    if (range === 'blacks') return clamp01(1 - l * 2)
    if (range === 'neutrals') return 1 - s
    const turn = Math.abs(h * 360 - (HUES[range] ?? 0))
    return clamp01(1 - Math.min(turn, 360 - turn) / 60) * s
  }
  return mapColours(image, (r, g, b) => {
    const weight = weightAt(r, g, b)
    const inked = (code: number, ink: number) => {
      const amount = ((ink + all) / 100) * weight
      return amount > 0 ? code * (1 - amount) : code - (255 - code) * amount
    }
    return [inked(r, cyan), inked(g, magenta), inked(b, yellow)]
  })
}

/** The usual first correction of a shot in one step: white balance, contrast, ends of the range, faint colours. */
export const applyColorFinesse: EffectOf<'colorFinesse'> = (image, params) => {
  const { temperature, tint, contrast, shadows, highlights, vibrance } = params
  if (!Object.values(params).some(Boolean)) return image
  const slope = 1 + contrast / 100
  const rule = toneRule(TONE_EFFECTS.highlightsShadows({ shadows, highlights, whites: 0 }))
  return mapColours(image, (r, g, b) => {
    const light = luma(r, g, b) / 255
    const [lr, lg, lb] = rule(r, g, b)
    const toned = (code: number, balance: number) => (code + balance * light - 127.5) * slope + 127.5
    const [tr, tg, tb] = [toned(lr, temperature * 0.4), toned(lg, -tint * 0.4), toned(lb, -temperature * 0.4)]
    const grey = luma(tr, tg, tb)
    const spread = (Math.max(r, g, b) - Math.min(r, g, b)) / 255
    const factor = 1 + (vibrance / 100) * (1 - spread)
    return [grey + (tr - grey) * factor, grey + (tg - grey) * factor, grey + (tb - grey) * factor]
  })
}
