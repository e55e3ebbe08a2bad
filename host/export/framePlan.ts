/** Frames that one window draws in a row, into a file of their own. */
export interface Stretch {
  from: number
  /** Not included. Moves towards `at` when another window takes over the end. */
  to: number
  /** The next frame to draw. */
  at: number
}

/** A new window seeks in every film and starts an encoder: for fewer frames that takes longer than it saves. */
const LEAST_TAKEN = 12

/**
 * Who draws what. Windows begin with equal stretches, one behind the other, and whoever has finished takes over
 * half of what is left of the longest one: frames are not equally hard to draw.
 */
export function createFramePlan(total: number, windows: number) {
  const edge = (i: number) => Math.round((i * total) / windows)
  const stretches: Stretch[] = Array.from({ length: windows }, (_, i) => ({
    from: edge(i),
    to: edge(i + 1),
    at: edge(i),
  }))
  const free = [...stretches]

  return {
    /** In the order of the film. */
    get stretches(): readonly Stretch[] {
      return stretches.sort((one, other) => one.from - other.from)
    },
    /** The stretch that a window with nothing to do draws next; none when the others are as good as done. */
    next(): Stretch | null {
      const waiting = free.shift()
      if (waiting) return waiting
      const longest = stretches.reduce((one, other) => (other.to - other.at > one.to - one.at ? other : one))
      const left = longest.to - longest.at
      if (left < 2 * LEAST_TAKEN) return null
      const from = longest.to - Math.floor(left / 2)
      const taken = { from, to: longest.to, at: from }
      longest.to = from
      stretches.push(taken)
      return taken
    },
  }
}

export type FramePlan = ReturnType<typeof createFramePlan>
