/** Lifts quiet passages, so that speech beside loud music can still be seen. */
const EXPONENT = 0.7

export interface Envelope {
  /** Levels over the whole file, evenly spaced. */
  levels: Float32Array
  /** Seconds that the levels cover. */
  duration: number
  /** How loud it usually is where it is loud, and its loudest level. */
  norm: number
  peak: number
}

/** What the codec leaves in silence. */
const SILENCE = 0.002
const LOUD_SHARE = 0.98
/** As high at least is what is usually loud, however much louder somebody screams. */
const LEAST_USUAL = 0.6
/** Enough to tell what is loud. */
const SAMPLES = 10_000

export function makeEnvelope(values: readonly number[], duration: number): Envelope {
  const levels = new Float32Array(values.length)
  const heard = new Float32Array(values.length)
  let [count, peak] = [0, 0]
  // Hours of sound have a million levels: `map` and `filter` would hold the page up.
  for (let i = 0; i < values.length; i++)
    if (values[i]! > SILENCE) {
      levels[i] = heard[count++] = values[i]!
      peak = Math.max(peak, values[i]!)
    }
  const few = Math.min(count, SAMPLES)
  const some = Float32Array.from({ length: few }, (_, i) => heard[Math.floor((i * count) / few)]!).sort()
  const norm = some[Math.floor((few - 1) * LOUD_SHARE)] || 1
  return { levels, duration, norm, peak }
}

/** Two parts: up to what is usually loud, and what rises above that. */
function heightOf(level: number, { norm, peak }: Envelope): number {
  const usual = Math.max(LEAST_USUAL, Math.min(1, norm / peak) ** EXPONENT)
  return level <= norm
    ? usual * (level / norm) ** EXPONENT
    : usual + ((1 - usual) * (level - norm)) / (peak - norm)
}

/**
 * One level a bar. `bounds` are the source times between which the bars lie, one more than there are bars, so
 * that any speed, also backwards, shows the sound that is heard there.
 */
export function barLevels(envelope: Envelope, bounds: readonly number[]): Float32Array {
  const { levels, duration } = envelope
  const bars = new Float32Array(Math.max(1, bounds.length - 1))
  if (!levels.length || !(duration > 0)) return bars
  const perSecond = levels.length / duration
  for (let i = 0; i < bounds.length - 1; i++) {
    const from = Math.min(bounds[i]!, bounds[i + 1]!)
    const to = Math.max(bounds[i]!, bounds[i + 1]!)
    const first = Math.max(0, Math.floor(from * perSecond))
    const end = Math.min(levels.length, Math.max(first + 1, Math.ceil(to * perSecond)))
    let loudest = 0
    for (let at = first; at < end; at++) if (levels[at]! > loudest) loudest = levels[at]!
    if (loudest > 0) bars[i] = heightOf(loudest, envelope)
  }
  return bars
}
