/** A list of like rows repeats its form; a model that hangs says the very same again and again. */
const REPEATS = 6
const LEAST_LOOP = 120
const LONGEST_UNIT = 400

/** Whether a text ends in one stretch that it has said several times in a row. */
export function endsInLoop(text: string): boolean {
  for (let unit = 1; unit <= LONGEST_UNIT; unit++) {
    const length = unit * Math.max(REPEATS, Math.ceil(LEAST_LOOP / unit))
    if (length > text.length) return false
    const end = text.slice(-length)
    if (end.slice(unit) === end.slice(0, -unit)) return true
  }
  return false
}
