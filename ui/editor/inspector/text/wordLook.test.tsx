import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { ClipContext, createClipServices } from '../panel/ClipContext'
import { WordLookSection } from './WordLook'

const shown = vi.hoisted(() => ({ field: { times: [] as number[], onCommit: (_times: number[]) => {} } }))
vi.mock('./TimesField', () => ({
  TimesField: (field: typeof shown.field) => {
    shown.field = field
    return null
  },
}))

test('behind a cut, the words before it keep their times when another one is corrected', () => {
  const props = { text: 'eins zwei drei vier', wordActive: { color: '#ff0', times: [0, 1, 2, 3] } }
  const history = createEditorHistory(project([track('t', [clip('T', 0, 4, { type: 'text', props })])]))
  history.dispatch({ type: 'SPLIT_CLIP', payload: { clipId: 'T', splitTime: 2 } })
  const later = () => history.getState().tracks[0]!.clips[1]!
  const editor = { ...history, playhead: { getTime: () => 2 } } as never
  renderToStaticMarkup(
    <ClipContext value={createClipServices(editor, later(), () => {})}>
      <WordLookSection />
    </ClipContext>,
  )
  shown.field.onCommit(shown.field.times.with(3, 1.2))
  expect(later().props?.wordActive).toMatchObject({ times: [-2, -1, 0, 1.2] })
})
