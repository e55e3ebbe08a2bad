import { canvasOf, pixelsOf } from '../../canvas'
import type { EffectIn } from '../../types'

/** What the loudest single tone reaches. */
const LOUDEST_TONE = 128

/** The loudness of bands, 0 to 1, from the lowest notes on. They widen upwards, as the ear hears. */
function bandsOf(spectrum: Uint8Array | undefined, count: number): number[] {
  const last = (spectrum?.length ?? 0) - 1
  if (!spectrum || last < 1) return Array<number>(count).fill(0)
  const between = (at: number) => {
    const k = Math.min(Math.floor(at), last - 1)
    return spectrum[k]! + (spectrum[k + 1]! - spectrum[k]!) * (at - k)
  }
  return Array.from({ length: count }, (_, band) => {
    const from = last ** (band / count) - 1
    const to = last ** ((band + 1) / count) - 1
    let loudest = between((from + to) / 2)
    for (let k = Math.ceil(from); k < to; k++) loudest = Math.max(loudest, spectrum[k]!)
    // Of a tenth of the power the ear hears half: in even steps, voices would hardly be seen.
    return Math.sqrt(Math.min(1, loudest / LOUDEST_TONE))
  })
}

export const applyAudioSpectrum: EffectIn<'audioSpectrum'> = (
  image,
  { bars, height: highest, color, opacity, position },
  { frequencyData },
) => {
  const context = canvasOf(image)
  const { width, height } = image
  const step = width / Math.round(bars)
  const bar = step * 0.6
  // Few bars are wide, but they stand no further from the edge, and rest as low as others.
  const margin = Math.min(step, height * 0.04)
  const rest = Math.min(bar, height * 0.025)
  context.globalAlpha = opacity / 100
  context.fillStyle = color
  context.beginPath()
  for (const [k, loudness] of bandsOf(frequencyData, Math.round(bars)).entries()) {
    // In silence a row of dots is left.
    const length = Math.max(rest, (loudness * highest * height) / 100)
    const top =
      position === 'center' ? (height - length) / 2 : position === 'top' ? margin : height - margin - length
    context.roundRect((k + 0.2) * step, top, bar, length, Math.min(bar, length) / 2)
  }
  context.fill()
  return pixelsOf(context)
}

const PARTIALS = 24

/** A line that swings with the notes of the sound. */
export const applyAudioWaveform: EffectIn<'audioWaveform'> = (
  image,
  { height: highest, strokeWidth, color, opacity, centerY },
  { frequencyData, time },
) => {
  const context = canvasOf(image)
  const { width, height } = image
  const notes = bandsOf(frequencyData, PARTIALS)
  const reach = (highest / 100) * height * 0.25
  context.globalAlpha = opacity / 100
  context.strokeStyle = color
  context.lineWidth = strokeWidth
  context.lineJoin = 'round'
  context.beginPath()
  const points = 400
  for (let k = 0; k <= points; k++) {
    const at = k / points
    let swing = 0
    for (const [n, loudness] of notes.entries())
      swing += (loudness / Math.sqrt(n + 1)) * Math.sin(at * (n + 1.5) * 9 + time * (7 + n) + n * n)
    // Held at both ends.
    context.lineTo(at * width, (centerY / 100) * height + swing * reach * Math.sin(Math.PI * at))
  }
  context.stroke()
  return pixelsOf(context)
}
