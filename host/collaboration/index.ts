import { networkInterfaces } from 'node:os'
import { COLLABORATION_ROLES, type CollaborationRole } from '@/common/collaboration'
import { createSerialQueue } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { type CollaborationServer, startCollaborationServer } from '@/platform/collaboration'

/** This computer as others in the same network reach it. */
const ownAddress = () =>
  Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? '127.0.0.1'

let server: CollaborationServer | null = null
const turns = createSerialQueue()

async function stop() {
  const running = server
  server = null
  await running?.close()
}

/** Lets others work on the open project; the addresses say what each of them may do. */
export function registerCollaborationHandlers() {
  handleAnswering('collaboration:share', async (sender) => {
    const { port, pathOf } = await turns.enqueue(async () => {
      await stop()
      const started = await startCollaborationServer({ host: '0.0.0.0' })
      server = started
      // Without its page nobody here would know any more that others reach this computer.
      const end = () => void turns.enqueue(() => (server === started ? stop() : undefined))
      if (sender.gone.aborted) end()
      else sender.gone.addEventListener('abort', end)
      return started
    })
    const links = Object.fromEntries(
      COLLABORATION_ROLES.map((role) => {
        // Whoever holds the session goes on when the network is away or another one.
        const address = role === 'owner' ? '127.0.0.1' : ownAddress()
        return [role, `ws://${address}:${port}${pathOf[role]}`]
      }),
    ) as Record<CollaborationRole, string>
    return { success: true as const, links }
  })
  handleAnswering('collaboration:stop', async () => {
    await turns.enqueue(stop)
    return { success: true as const }
  })
}
