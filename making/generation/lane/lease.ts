import { untilAborted } from '@/common/async'

/** Holds the card also against other applications and devices, where a PC host hands it out. */
export async function withGpuLease<Value>(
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
