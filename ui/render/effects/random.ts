/** Park and Miller's generator, in [0, 1). A seed of 0 stays at 0. */
export function seededRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 16807) % 2147483647
    return state / 2147483647
  }
}
