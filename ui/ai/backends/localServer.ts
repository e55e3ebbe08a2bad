import { refreshLocalAvailability } from '@/making/generation'

const LOOKS_EVERY_MS = 3000
/** A server that is being started is there by then. */
const LOOKS_FOR_MS = 300_000

/**
 * Asks the generation server of this computer at once and whenever the user comes back, and tells each answer. One that
 * doesn't run may be on its way: for a while it is asked again and again.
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
    if (!ok && Date.now() < until) timer = setTimeout(() => void ask(until, true), LOOKS_EVERY_MS)
  }
  const begin = () => void ask(Date.now() + LOOKS_FOR_MS)
  begin()
  addEventListener('focus', begin)
  return () => {
    isOver = true
    clearTimeout(timer)
    removeEventListener('focus', begin)
  }
}
