import { handle, type Sender } from '@/host/handlers'
import { askPc, askPcJson } from './ask'
import { connectedPc, type PcPlace, pcHostHere } from './place'

const HEARTBEAT_MS = 20_000
/** A PC that says nothing for longer than it ever waits has gone. */
const SILENCE_MS = 60_000

interface Lease {
  id: string
  granted: boolean
}

/** Who gives the card to one after another; null where nobody else uses it. */
const cardKeeper = async (): Promise<PcPlace | null> => connectedPc() ?? (await pcHostHere())

const held = new Map<string, () => void>()

const pathOf = (id: string) => `/leases/${encodeURIComponent(id)}`

function keep(pc: PcPlace, id: string, { gone }: Sender) {
  const beat = () => void askPc(pc, `${pathOf(id)}/heartbeat`, { json: {} }).then(drain, () => {})
  const timer = setInterval(beat, HEARTBEAT_MS)
  const release = () => {
    clearInterval(timer)
    gone.removeEventListener('abort', release)
    held.delete(id)
    // One that can't be given back lapses.
    void askPc(pc, pathOf(id), { method: 'DELETE', silence: SILENCE_MS }).then(drain, () => {})
  }
  held.set(id, release)
  // A window that dies would keep the card from all others.
  gone.addEventListener('abort', release)
  if (gone.aborted) release()
}

const drain = ({ body }: Awaited<ReturnType<typeof askPc>>) => void body.resume()

/** Waits in the PC's line for the graphics card. Null without a PC: the card is free for whoever asks. */
async function acquire(sender: Sender, label = 'app'): Promise<string | null> {
  const pc = await cardKeeper()
  if (!pc) return null
  const { gone: signal } = sender
  let id: string | undefined
  try {
    let lease = await askPcJson<Lease>(pc, '/leases', { json: { label }, signal, silence: SILENCE_MS })
    id = lease.id
    // Each answer comes when it is granted, or after a while.
    while (!lease.granted) lease = await askPcJson<Lease>(pc, pathOf(id), { signal, silence: SILENCE_MS })
    keep(pc, id, sender)
    return id
  } catch {
    if (id) void askPc(pc, pathOf(id), { method: 'DELETE', silence: SILENCE_MS }).then(drain, () => {})
    return null
  }
}

export function registerLeases() {
  handle('gpuLease:acquire', (sender, label) => acquire(sender, label))
  handle('gpuLease:release', (_, id) => {
    if (id) held.get(id)?.()
  })
}
