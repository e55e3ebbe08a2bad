/*
 * Shows how far long work has come and lets the user stop it. One kind blocks editing: it puts its
 * state into a single shared store, which the dialog draws until the work ends. The other kind is
 * looked up by name and shown in place.
 */
import { createStore } from '@/common/store'
import { currentProject } from '@/making/world/projects'
import { stopLastingWork, useLastingWork, useStoreSelector } from '@/ui/editor/state'
import { whileAtWork } from '@/ui/projects'
import { Modal, WorkProgress } from '@/ui/shell/kit'

const work = createStore<{ title: string; percent: number; cancel(): void } | null>(null)

/** Long work during which nothing may be edited; null when the user has stopped it. */
export async function whileNothingIsEdited<T>(
  title: string,
  run: (watching: { onProgress(percent: number): void; signal: AbortSignal }) => Promise<T>,
): Promise<T | null> {
  const stop = new AbortController()
  const show = (percent: number) => work.set({ title, percent, cancel: () => stop.abort() })
  show(0)
  try {
    const { path } = currentProject.get() ?? {}
    return await whileAtWork(path, () => run({ onProgress: show, signal: stop.signal }))
  } catch (error) {
    // After a stop, whatever error the work ends with counts as that stop; other errors go on to
    // the caller.
    if (stop.signal.aborted) return null
    throw error
  } finally {
    // Runs after success, failure and stop alike; the dialog can't be dismissed, so it would
    // otherwise stay open.
    work.set(null)
  }
}

/** Says how far work is beside what began it, on whichever clip it lies. */
export function LastingWork({ name, text }: { name: string; text: string }) {
  const percent = useLastingWork(name)
  if (percent === null) return null
  const words = percent ? `${text} ${percent} %` : text
  // At 0 percent the share is null and the text has no number.
  return <WorkProgress text={words} share={percent / 100 || null} onStop={() => stopLastingWork(name)} />
}

export function WorkDialog() {
  const current = useStoreSelector(work)
  if (!current) return null
  const { title, percent, cancel } = current
  return (
    <Modal variant="plain" width={360} title={title} dismissible={false} busy bodyClassName="mt-3">
      <WorkProgress text={`${percent} %`} share={percent / 100} onStop={cancel} />
    </Modal>
  )
}
