import { fnv1aHash32 } from '@/common/hash'

/** Moves a colour towards white, or towards black for a negative amount. */
export function shadeColor(color: string, amount: number): string {
  const target = amount > 0 ? 255 : 0
  const strength = Math.min(1, Math.abs(amount))
  const channels = [1, 3, 5].map((at) => {
    const channel = Number.parseInt(color.slice(at, at + 2), 16)
    return Math.round(channel + (target - channel) * strength)
  })
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
}

/** The same numbers for the same text, so that a drawing never changes. */
export function previewRandom(text: string): () => number {
  let state = fnv1aHash32(text) || 1
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}
