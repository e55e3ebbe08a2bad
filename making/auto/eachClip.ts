import { isDiskFull } from '@/common/reasons'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from './deps'
import { orDiskFull } from './diskFull'
import type { AutoPhaseEvent } from './events'

/**
 * Does something with each clip. One that fails holds up no other, and `failed` says what the
 * user reads of it; a full disk does: what comes next would be lost, too.
 */
export async function eachClip<Clip>(
  clips: readonly Clip[],
  {
    about,
    tell,
    ctl,
  }: Pick<AutoDeps, 'tell'> & { about: AutoPhaseEvent; ctl: Pick<StepControl, 'throwIfStopped'> },
  work: (clip: Clip) => Promise<unknown>,
  failed: (clip: Clip, error: unknown) => string | undefined,
): Promise<void> {
  const total = clips.length
  let made = 0
  for (const [done, clip] of clips.entries()) {
    ctl.throwIfStopped()
    tell({ ...about, status: 'running', done, total })
    try {
      await work(clip)
      made++
    } catch (error) {
      ctl.throwIfStopped()
      if (isDiskFull(error)) throw orDiskFull(error)
      const message = failed(clip, error)
      if (message) tell({ phase: 'warning', message })
    }
  }
  tell({ ...about, status: 'done', done: made, total })
}
