const KEEP_MS = 6 * 60 * 60_000

/** How much of the card was used, from the lines of a program that measures once a second. */
export function createUtilSampler() {
  let samples: { t: number; util: number; memMb: number }[] = []
  let rest = ''
  return {
    feed(chunk: string, t = Date.now()) {
      const lines = (rest + chunk).split('\n')
      rest = lines.pop()!
      for (const line of lines) {
        const [, util, memMb] = /^\s*(\d+)\s*,\s*(\d+)\s*$/.exec(line) ?? []
        if (util) samples.push({ t, util: Number(util), memMb: Number(memMb) })
      }
      // Rarely, and many at once: the list is long.
      if ((samples[0]?.t ?? t) < t - KEEP_MS - 60_000) samples = samples.filter((one) => one.t >= t - KEEP_MS)
    },
    meanBetween(t0: number, t1: number) {
      const end = Number(t1) || Date.now()
      const begin = Math.max(Number(t0) || 0, Date.now() - KEEP_MS)
      const found = samples.filter(({ t }) => t >= begin && t <= end).map(({ util }) => util)
      if (found.length === 0) return null
      const sum = found.reduce((all, util) => all + util, 0)
      return {
        mean: Math.round(sum / found.length),
        peak: found.reduce((most, util) => Math.max(most, util), 0),
        n: found.length,
      }
    },
  }
}
