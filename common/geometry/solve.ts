/** Solves a small system of equations, by elimination. Without a single answer some of its numbers are not finite. */
export function solveEquations(matrix: readonly (readonly number[])[], right: readonly number[]): number[] {
  const rows = matrix.map((row, i) => [...row, right[i]!])
  for (let i = 0; i < rows.length; i++) {
    let largest = i
    for (let j = i + 1; j < rows.length; j++)
      if (Math.abs(rows[j]![i]!) > Math.abs(rows[largest]![i]!)) largest = j
    ;[rows[i], rows[largest]] = [rows[largest]!, rows[i]!]
    const pivot = rows[i]!
    for (let j = 0; j < rows.length; j++) {
      if (j === i) continue
      const factor = rows[j]![i]! / pivot[i]!
      for (let k = i; k < pivot.length; k++) rows[j]![k]! -= factor * pivot[k]!
    }
  }
  return rows.map((row, i) => row.at(-1)! / row[i]!)
}
