import { createStore } from '@/common/store'

/** How a project's copy in the cloud stands; null while nothing is known of it. */
export type CloudCopy =
  /** With the reason why the try before it failed. */
  | { kind: 'sending'; reason?: string }
  | { kind: 'current'; at: number }
  /** The cloud lacks something that is saved here. */
  | { kind: 'behind'; reason: string }
  /** Another computer has gone on with the project; nothing is sent until the user has decided. */
  | { kind: 'newer'; at: number }

const keyOf = (projectId: string) => `zq_cloud_behind_${projectId}`
const NEWER = 'Dort liegt ein neuerer Stand, von einem anderen Computer.'
const INTERRUPTED = 'Die letzte Übertragung wurde unterbrochen.'

export const cloudCopies = createStore<Readonly<Record<string, CloudCopy>>>({})

export function cloudCopyOf(projectId: string): CloudCopy | null {
  const known = cloudCopies.get()[projectId]
  if (known) return known
  const reason = localStorage.getItem(keyOf(projectId))
  return reason ? { kind: 'behind', reason } : null
}

/** What did not arrive is still missing after a restart; nothing is known any more of a deleted project. */
export function setCloudCopy(projectId: string, copy: CloudCopy | null): void {
  const key = keyOf(projectId)
  if (!copy) {
    localStorage.removeItem(key)
    cloudCopies.set(({ [projectId]: _, ...others }) => others)
    return
  }
  const former = cloudCopyOf(projectId)
  if (copy.kind === 'sending' && former && 'reason' in former) copy = { ...copy, reason: former.reason }
  try {
    if (copy.kind === 'current') localStorage.removeItem(key)
    else if (copy.kind === 'newer') localStorage.setItem(key, NEWER)
    else localStorage.setItem(key, copy.reason ?? INTERRUPTED)
  } catch {
    // without room for it, this window still knows
  }
  cloudCopies.set((all) => ({ ...all, [projectId]: copy }))
}
