import { defer, untilAborted } from '@/common/async'
import { type StageListener, sayWaiting } from './notices'

/** Holds the card also against other applications and devices, where a PC host hands it out. */
async function withGpuLease<Value>(
  label: string,
  task: () => Promise<Value>,
  signal?: AbortSignal,
): Promise<Value> {
  const lease = globalThis.desktopApi?.gpuLease
  if (!lease) return task()
  const release = (id: string | null) => {
    if (id !== null) lease.release(id).catch(() => {})
  }
  // Without a PC host there is nobody to ask, and the card is ours.
  const asked = lease.acquire(label).catch(() => null)
  const id = await untilAborted(asked, signal).catch((error) => {
    // It may still be granted later.
    void asked.then(release)
    throw error
  })
  try {
    return await task()
  } finally {
    release(id)
  }
}

interface LaneTicket {
  /** Tickets that run or wait before this one. */
  ahead: number
  /** Comes when it is this ticket's turn, with the operation that ends the turn. */
  ready: Promise<() => void>
  /** Ends the turn, or gives up the place in the line. */
  abandon(): void
}

interface WaitOptions {
  /** Ends the wait; whoever has its turn watches it itself. */
  signal?: AbortSignal
  onEvent?: StageListener
}

/** Turns in the order of entry. Nobody passes another one, also when somebody in between gives up. */
export function createLane() {
  let tail: Promise<unknown> = Promise.resolve()
  let depth = 0

  function enter(): LaneTicket {
    const ahead = depth++
    const { promise: released, resolve: release } = defer<void>()
    let isHeld = true
    const abandon = () => {
      if (!isHeld) return
      isHeld = false
      depth--
      release()
    }
    const before = tail
    tail = before.then(() => released)
    return { ahead, ready: before.then(() => abandon), abandon }
  }

  return {
    enter,
    depth: () => depth,
    async withLane<Value>(
      label: string,
      task: () => Promise<Value>,
      { signal, onEvent }: WaitOptions = {},
    ): Promise<Value> {
      signal?.throwIfAborted()
      const { ahead, ready, abandon } = enter()
      try {
        if (ahead > 0)
          sayWaiting(`Wartet auf GPU — ${ahead === 1 ? 'ein Auftrag' : `${ahead} Aufträge`} davor…`, onEvent)
        await untilAborted(ready, signal)
        if (ahead > 0) sayWaiting('', onEvent)
        return await withGpuLease(label, task, signal)
      } finally {
        abandon()
      }
    },
  }
}

const gpuLane = createLane()
const runLane = createLane()

/**
 * One piece of work on the card at a time. It must not wait for the lane again, nor for a server's address, whose
 * holder may wait too.
 */
export const withGpuLane = gpuLane.withLane
export const gpuQueueDepth = gpuLane.depth

/** One background run at a time; it keeps its ticket from before its first step to its end. */
export const acquireRunLane = runLane.enter
export const runLaneDepth = runLane.depth
