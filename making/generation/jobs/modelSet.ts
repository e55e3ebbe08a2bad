import { freeMemory } from '../server'

/** The models that this page last had the server load. */
let lastModelSet: string | null = null

/** Clears the card when the next job needs other models than the last one. */
export async function prepareModelSet(next: string): Promise<void> {
  if (lastModelSet !== null && lastModelSet !== next) await freeMemory()
  lastModelSet = next
}
