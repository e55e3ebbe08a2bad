import type { EditorHistory } from '@/common/editing'
import type { PlayheadClock } from '@/ui/editor/state'

/** Edits ask for another place in the project's state; the clock goes there, whoever asked. */
export function followSeeks({ getState, subscribe }: EditorHistory, playhead: PlayheadClock) {
  let followed = getState().seekRequest
  return subscribe(() => {
    const { seekRequest } = getState()
    if (seekRequest === followed) return
    followed = seekRequest
    if (seekRequest) playhead.seek(seekRequest.time)
  })
}
