/** Plays sound at another speed and its own pitch. One filter slows it down to half at most. */
export function tempoFilters(tempo: number): string {
  const steps = Math.max(1, Math.ceil(-Math.log2(tempo)))
  return Array.from({ length: steps }, () => `atempo=${tempo ** (1 / steps)}`).join(',')
}
