import { expect, onTestFinished, test, vi } from 'vitest'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { globalToast } from '@/ui/shell/toast'
import { followSilenced } from './leftSilent'

const deleting = (...clipIds: string[]): EditorAction => ({
  type: 'DELETE_SELECTED_CLIPS',
  payload: { clipIds, forceRipple: false },
})

test.each<[string, EditorAction, boolean]>([
  ['its voice', deleting('V'), true],
  ['the track of its voice', { type: 'DELETE_TRACK', payload: { trackId: 'voices' } }, true],
  ['another clip', deleting('B'), false],
  ['both', deleting('A', 'V'), false],
])('whoever deletes %s hears of a clip that a tool had silenced for it', (_, action, isTold) => {
  const props = { quality: { aiVoiceSwap: { mediaId: 'v' } } }
  const film = [clip('A', 0, 4, { title: 'Anna', audio: { muted: true }, props }), clip('B', 4, 4)]
  const voice = clip('V', 0, 4, { type: 'audio', mediaId: 'v' })
  const history = createEditorHistory(
    project([track('t1', film), track('voices', [voice], { type: 'audio' })]),
  )
  const tell = vi.spyOn(globalToast, 'info').mockReset()
  onTestFinished(followSilenced(history))
  history.apply([action])
  expect(tell.mock.calls).toEqual(isTold ? [[expect.stringContaining('stumm: „Anna“')]] : [])
  history.undo()
  expect(tell).toHaveBeenCalledTimes(Number(isTold))
})
