/** All of them, at once: on the left those with odd numbers, as they lie in files of two channels. */
function mixed(microphones: number): string {
  const side = (first: number) =>
    Array.from({ length: Math.ceil((microphones - first) / 2) }, (_, i) => `c${first + 2 * i}`).join('+')
  // Whole numbers would cut off what is louder together.
  return `amerge=inputs=${microphones},aformat=sample_fmts=flt,pan=stereo|c0=${side(0)}|c1=${side(1)}`
}

/** How a chain of filters begins that hears a file, as `microphonesOf` counts: with its input and what brings it together. */
export function heardFrom(microphones: number, input = 0): string {
  if (microphones < 2) return `[${input}:a:0]`
  const each = Array.from({ length: microphones }, (_, i) => `[${input}:a:${i}]`)
  return `${each.join('')}${mixed(microphones)},`
}

/** Options for an output that hears a file through these filters; it may have no sound. */
export function soundArgs(microphones = 1, filters: readonly string[] = [], input = 0): string[] {
  if (microphones < 2)
    return ['-map', `${input}:a:0?`, ...(filters.length > 0 ? ['-af', filters.join()] : [])]
  const label = `[heard${input}]`
  const chain = `${heardFrom(microphones, input)}${filters.join() || 'anull'}${label}`
  return ['-filter_complex', chain, '-map', label]
}
