const hex = (value: number) => (value >>> 0).toString(16).padStart(8, '0')

/** Two small hashes of a text, side by side: 16 digits. */
export function checkpointHash(text: string): string {
  let first = 0x811c9dc5
  let second = 0x01000193
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    first = Math.imul(first ^ unit, 0x01000193)
    second = Math.imul(second ^ (unit + at), 0x85ebca6b)
  }
  return hex(first) + hex(second)
}

interface Request {
  prompt: string
  /** What each video is known by. */
  reference: string | null | undefined
  targets: readonly (string | null | undefined)[]
}

/** The same request on the same videos has the same key; without any video there is none. */
export function checkpointKey({ prompt, reference, targets }: Request): string | null {
  const videos = [reference, ...targets].map((name) => name ?? '')
  return videos.some(Boolean) ? checkpointHash(JSON.stringify([prompt.trim(), ...videos])) : null
}
