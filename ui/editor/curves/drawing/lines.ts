export const multiples = (from: number, to: number, step: number): number[] => {
  const lines: number[] = []
  for (let i = Math.ceil(from / step - 1e-9); i * step <= to + 1e-9; i++) lines.push(i * step)
  return lines
}

/** A step of 1, 2 or 5 of any size that gives no more lines than asked for. */
export function roundStep(span: number, most: number): number {
  const least = Math.max(span / Math.max(1, most), Number.MIN_VALUE)
  const power = 10 ** Math.floor(Math.log10(least))
  return power * ([1, 2, 5].find((factor) => factor * power >= least) ?? 10)
}
