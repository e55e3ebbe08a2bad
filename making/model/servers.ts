import { createStore } from '@/common/store'
import type { ServerChanges } from '@/host/bridge'

/** Counts how often the user has named other servers: whoever knows one asks again. */
export const serverChanges = createStore(0)

/** Raises what is wrong with them. */
export async function changeServers(changes: ServerChanges): Promise<void> {
  const answer = await globalThis.desktopApi!.servers.set(changes)
  serverChanges.set((count) => count + 1)
  if (!answer.success) throw new Error(answer.error)
}
