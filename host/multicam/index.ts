import { handle, handleJob } from '@/host/handlers'
import { soundOffsets } from './soundOffsets'
import { timecodeOf } from './timecodes'

/** Finds out when the cameras of one scene were started. */
export function registerMulticamHandlers() {
  handleJob('multicam:soundOffsets', soundOffsets)
  handle('multicam:timecodes', (_, paths) =>
    Promise.all(paths.map((path) => timecodeOf(path).catch(() => null))),
  )
}
