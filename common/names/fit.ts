const MOST_BYTES = 255
const encoder = new TextEncoder()

/** Cuts a name to what file systems take, keeping its end when asked to: an umlaut has two bytes, a Chinese word three. */
export function fitFileName(name: string, suffix = '', most = MOST_BYTES): string {
  let kept = name
  while (encoder.encode(kept + suffix).length > most) kept = [...kept].slice(0, -1).join('')
  return kept + suffix
}
