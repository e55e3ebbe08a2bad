/** Park and Miller's generator, in [0, 1). A seed of 0 stays at 0. */
export function seededRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 16807) % 2147483647
    return state / 2147483647
  }
}

/** A seed that belongs to a text, never 0. */
export function seedOf(text: string): number {
  let hash = 7
  for (let i = 0; i < text.length; i++) hash = (hash * 31 + text.charCodeAt(i)) % 2147483646
  return hash + 1
}
