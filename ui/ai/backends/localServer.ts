import { refreshLocalAvailability } from '@/making/generation'

const LOOKS_EVERY_MS = 3000
/** A server that is being started is there by then. */
const LOOKS_FOR_MS = 300_000

/**
 * Asks this computer's generation server at once, whenever the user comes back, and for a while again when it may be
 * starting.
 */
export function followLocalServer(look: () => void): () => void {
  let isOver = false
  let timer: ReturnType<typeof setTimeout> | undefined
  async function ask(until: number, force = false) {
    clearTimeout(timer)
    const { ok } = await refreshLocalAvailability({ force }).catch(() => ({ ok: false }))
    if (isOver) return
    look()
    clearTimeout(timer)
    if (!ok && performance.now() < until) timer = setTimeout(() => void ask(until, true), LOOKS_EVERY_MS)
  }
  const begin = () => void ask(performance.now() + LOOKS_FOR_MS)
  begin()
  addEventListener('focus', begin)
  return () => {
    isOver = true
    clearTimeout(timer)
    removeEventListener('focus', begin)
  }
}
