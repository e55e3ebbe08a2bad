import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { withText } from '@/common/text'
import { EditorContext } from '@/ui/editor/state'
import { ClipContext, createClipServices } from '../panel/ClipContext'
import { CaptionSection } from './CaptionSection'
import { WordLookSection } from './WordLook'

const shown = vi.hoisted(() => ({
  field: { times: [] as number[], onCommit: (_times: number[]) => {} },
  words: { onWrite: (_written: TimelineClip) => {} },
}))
vi.mock('@/ui/shell/store', async (original) => (await import('../testing')).readOnce(original))
vi.mock('./WordsField', () => ({
  WordsField: (field: typeof shown.words) => {
    shown.words = field
    return null
  },
}))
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

test('a caption that the assistant colours while somebody corrects its words stays so', () => {
  const captionData = { text: 'Halo', style: { color: '#fff' } }
  const history = createEditorHistory(project([track('t', [clip('T', 0, 4, { type: 'text', captionData })])]))
  const now = () => history.getState().tracks[0]!.clips[0]!
  const begun = now()
  const editor = { ...history, playhead: { getTime: () => 2 } } as never
  renderToStaticMarkup(
    <EditorContext value={editor}>
      <ClipContext value={createClipServices(editor, begun, () => {})}>
        <CaptionSection />
      </ClipContext>
    </EditorContext>,
  )
  history.dispatch({
    type: 'UPDATE_CAPTION',
    payload: { clipId: 'T', caption: { style: { color: '#ff0' } } },
  })
  shown.words.onWrite(withText(begun, 'Hallo'))
  expect(now().captionData).toMatchObject({ text: 'Hallo', style: { color: '#ff0' } })
})
