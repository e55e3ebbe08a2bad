/** One for each number of a value: across, down, deep. */
export const CURVE_COLOURS = ['#ff7b72', '#56d364', '#6cb6ff', '#e3b341'] as const

export const colourOf = (dim: number): string => CURVE_COLOURS[dim % CURVE_COLOURS.length]!
