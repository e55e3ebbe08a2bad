import type { StepControl } from '@/making/runs'
import type { AutoDeps } from './deps'
import { isDiskFull, orDiskFull } from './diskFull'
import type { AutoPhaseEvent } from './events'

interface EachClip<Clip> {
  /** What is told of it, with how far it is. */
  about: AutoPhaseEvent
  work(clip: Clip): Promise<unknown>
  /** What the user reads of one that fails. */
  failed(clip: Clip, error: unknown): string | undefined
}

/** One clip that fails holds up no other. A full disk does: what comes next would be lost, too. */
export async function eachClip<Clip>(
  clips: readonly Clip[],
  { tell }: Pick<AutoDeps, 'tell'>,
  ctl: Pick<StepControl, 'throwIfStopped'>,
  { about, work, failed }: EachClip<Clip>,
): Promise<void> {
  const tellDone = (done: number) => tell({ ...about, status: 'running', done, total: clips.length })
  tellDone(0)
  for (const [index, clip] of clips.entries()) {
    ctl.throwIfStopped()
    try {
      await work(clip)
    } catch (error) {
      ctl.throwIfStopped()
      if (isDiskFull(error)) throw orDiskFull(error)
      const message = failed(clip, error)
      if (message) tell({ phase: 'warning', message })
    }
    tellDone(index + 1)
  }
}
