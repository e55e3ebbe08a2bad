/** The loudest sample and the power of each of a few thousand stretches of a sound. */
interface Levels {
  /** 0 to 1. */
  peaks: number[]
  /** 0 to 1. */
  rms: number[]
  samples: number
}

/** Enough that each is shorter than a hundredth of a second in hours of sound. */
const MAX_CELLS = 2 ** 20

/**
 * Levels of a stream of 16-bit mono samples whose length nobody knows beforehand. Keeps cells of equal
 * width and merges them in pairs when they become too many, so that hours of sound take no memory.
 */
export function createLevelMeter() {
  const peaks = new Uint16Array(MAX_CELLS)
  const powers = new Float64Array(MAX_CELLS)
  let width = 1
  let samples = 0
  let oddByte: number | null = null

  const add = (sample: number) => {
    let cell = Math.floor(samples / width)
    if (cell === MAX_CELLS) {
      for (let i = 0; i < MAX_CELLS / 2; i++) {
        peaks[i] = Math.max(peaks[2 * i]!, peaks[2 * i + 1]!)
        powers[i] = powers[2 * i]! + powers[2 * i + 1]!
      }
      peaks.fill(0, MAX_CELLS / 2)
      powers.fill(0, MAX_CELLS / 2)
      width *= 2
      cell /= 2
    }
    const level = Math.abs(sample)
    if (level > peaks[cell]!) peaks[cell] = level
    powers[cell]! += level * level
    samples++
  }

  return {
    push(chunk: Buffer) {
      let from = 0
      if (oddByte !== null && chunk.length > 0) {
        add(((oddByte | (chunk[0]! << 8)) << 16) >> 16)
        from = 1
        oddByte = null
      }
      const end = chunk.length - ((chunk.length - from) % 2)
      for (let i = from; i < end; i += 2) add(chunk.readInt16LE(i))
      if (end < chunk.length) oddByte = chunk[end]!
    },
    read(buckets: number): Levels {
      const cells = Math.ceil(samples / width)
      const step = cells / buckets
      const result: Levels = { peaks: [], rms: [], samples }
      for (let bucket = 0; bucket < buckets; bucket++) {
        const from = Math.floor(bucket * step)
        // A sound shorter than its buckets has some that share a cell.
        const to = Math.min(cells, Math.max(from + 1, Math.floor((bucket + 1) * step)))
        let peak = 0
        let power = 0
        for (let cell = from; cell < to; cell++) {
          if (peaks[cell]! > peak) peak = peaks[cell]!
          power += powers[cell]!
        }
        const count = Math.min(samples, to * width) - from * width
        result.peaks.push(peak / 32_768)
        result.rms.push(count > 0 ? Math.sqrt(power / count) / 32_768 : 0)
      }
      return result
    },
  }
}
