/** A straight border that stays in its row or column. */
export interface Line {
  at: number
  /** How many frames show it. */
  score: number
}

/** Grey levels between the neighbours of a pixel across a border. */
const EDGE = 28
/** Share of a row or column that a border must run along. */
const MIN_RUN = 0.12
/** Share of the frames that must show it. */
const MIN_FRAMES = 0.4
/** Share of the frame's side that each side of a box takes at least. */
const MIN_SIDE = 0.12

/** The straight borders that most frames show in the same place. */
export function steadyLines(frames: readonly Uint8Array[], w: number, h: number) {
  const columns = new Uint32Array(w)
  const rows = new Uint32Array(h)
  const longestIn = new Uint16Array(w)
  const runIn = new Uint16Array(w)
  const leastDown = Math.max(4, Math.round(h * MIN_RUN))
  const leastAcross = Math.max(4, Math.round(w * MIN_RUN))
  for (const frame of frames) {
    longestIn.fill(0)
    runIn.fill(0)
    for (let y = 0; y < h; y++) {
      const row = y * w
      for (let x = 2; x < w - 2; x++) {
        const isEdge = Math.abs(frame[row + x + 1]! - frame[row + x - 1]!) >= EDGE
        const run = isEdge ? runIn[x]! + 1 : 0
        runIn[x] = run
        if (run > longestIn[x]!) longestIn[x] = run
      }
      if (y < 2 || y >= h - 2) continue
      let run = 0
      let longest = 0
      for (let i = row; i < row + w; i++) {
        run = Math.abs(frame[i + w]! - frame[i - w]!) >= EDGE ? run + 1 : 0
        if (run > longest) longest = run
      }
      if (longest >= leastAcross) rows[y]!++
    }
    for (let x = 2; x < w - 2; x++) if (longestIn[x]! >= leastDown) columns[x]!++
  }
  const least = frames.length * MIN_FRAMES
  return { columns: peaks(columns, least), rows: peaks(rows, least) }
}

/** Neighbouring rows or columns that show the same border count as one. */
function peaks(counts: Uint32Array, least: number): Line[] {
  const lines: Line[] = []
  let open: Line | null = null
  counts.forEach((score, at) => {
    if (score < least) open = null
    else if (!open) lines.push((open = { at, score }))
    else if (score > open.score) Object.assign(open, { at, score })
  })
  return lines
}

/** Places far enough apart to be two sides of a box. */
export const spansOf = (places: readonly number[], side: number): { from: number; to: number }[] =>
  places.flatMap((from, i) =>
    places
      .slice(i + 1)
      .filter((to) => (to - from) / side >= MIN_SIDE)
      .map((to) => ({ from, to })),
  )
