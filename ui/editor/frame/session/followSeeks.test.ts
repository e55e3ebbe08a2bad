import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { timelineEnd } from '@/common/timeline'
import { registerBuiltInCommands, runCommand } from '@/ui/editor/commands'
import { PlayheadClock } from '@/ui/editor/state'
import { followSeeks } from './followSeeks'

test('undo leads the playhead back with the cut that has moved it, unless it is elsewhere by then', () => {
  registerBuiltInCommands()
  const history = createEditorHistory(project([track('v', [clip('a', 0, 20)])]))
  const playhead = new PlayheadClock({ duration: 20 })
  // What is left of the film ends before the place where it was cut.
  history.subscribe(() => playhead.setDuration(timelineEnd(history.getState().tracks)))
  followSeeks(history, playhead)
  playhead.seek(15)
  const times = [
    () => runCommand('timeline.rippleTrimPrev', { ...history, playhead }, { time: 15 }),
    history.undo,
    history.redo,
    () => playhead.seek(3),
    history.undo,
  ].map((act) => {
    act()
    return playhead.getTime()
  })
  expect(times).toEqual([0, 15, 0, 3, 3])
})
