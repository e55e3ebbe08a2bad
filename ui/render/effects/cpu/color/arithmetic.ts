import { copyPixels } from '../../pixels'
import type { EffectIn } from '../../types'

const OPERATIONS: Record<string, (own: number, other: number) => number> = {
  copy: (_, other) => other,
  add: (own, other) => own + other,
  subtract: (own, other) => own - other,
  multiply: (own, other) => (own * other) / 255,
  screen: (own, other) => 255 - ((255 - own) * (255 - other)) / 255,
  difference: (own, other) => Math.abs(own - other),
  min: Math.min,
  max: Math.max,
}

/** Calculates with the colours of another clip, or with the clip's own ones when none is chosen. */
export const applyCompoundArithmetic: EffectIn<'compoundArithmetic'> = (
  image,
  { secondSource, operator, blendWithOriginal },
  frame,
) => {
  const operate = OPERATIONS[operator]
  const other = secondSource ? frame.getLayerFrame?.(secondSource) : image
  if (!operate || !other) return image
  const amount = 1 - blendWithOriginal / 100
  const out = copyPixels(image)
  for (let i = 0; i < out.data.length; i++) {
    if ((i & 3) === 3) continue
    const own = image.data[i]!
    // Where the other clip is clear there is nothing to calculate with.
    const share = other === image ? amount : (amount * other.data[i | 3]!) / 255
    out.data[i] = own + (Math.min(255, Math.max(0, operate(own, other.data[i]!))) - own) * share
  }
  return out
}
