import { messageOf } from '@/common/basics'
import type { AssetRecord } from '@/common/project'

/** What happens in the host that several parts follow: copies for playing, analyses, caches. */
interface HostEvents {
  projectOpened: { projectPath: string; readOnly: boolean }
  projectClosed: { projectPath: string }
  /** A project, or a folder of them, is about to be deleted or to get another place. */
  projectLeaves: { path: string }
  /** One that came from the editing backend is gone for good, also from the trash. */
  importedProjectGone: { duzProjectId: string }
  mediumImported: { projectPath: string; record: AssetRecord }
}

type Listener<Payload> = (payload: Payload) => void | Promise<void>

const listeners = new Map<keyof HostEvents, Set<Listener<never>>>()

/** Answers what ends it. One listener that fails costs the others nothing. */
export function onHostEvent<Name extends keyof HostEvents>(
  name: Name,
  listener: Listener<HostEvents[Name]>,
): () => void {
  const set = listeners.get(name) ?? new Set()
  listeners.set(name, set.add(listener))
  return () => void set.delete(listener)
}

export function tellHost<Name extends keyof HostEvents>(name: Name, payload: HostEvents[Name]) {
  for (const listener of listeners.get(name) ?? [])
    void Promise.resolve()
      .then(() => (listener as Listener<HostEvents[Name]>)(payload))
      .catch((error) => console.error(`[Host] after ${name}:`, messageOf(error)))
}
