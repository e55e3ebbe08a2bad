import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import type { ClipProps } from '@/common/project'
import { ClipContext, createClipServices } from '../panel/ClipContext'
import { meantWith } from '../panel/forAll'
import { TextFrameSection } from './FrameSection'

const presses = vi.hoisted(() => new Map<string, () => void>())
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  IconButton: ({ title, onClick }: { title: string; onClick: () => void }) => {
    presses.set(title, onClick)
    return null
  },
}))
vi.mock('../picture/useSourceSize', () => ({ useCanvasSize: () => ({ width: 1920, height: 1080 }) }))

test('of titles that fit themselves together, only a paragraph gets the frame that its box was', () => {
  const text = (id: string, start: number, props: ClipProps) => clip(id, start, 4, { type: 'text', props })
  const titles = [text('A', 0, { textBoxWidth: 400, textBoxHeight: 200 }), text('B', 4, { text: 'B' })]
  const film = project([track('t', titles, { type: 'text' })])
  const history = createEditorHistory({ ...film, selectedClipIds: ['A', 'B'], selectedClipId: 'A' })
  const editor = { ...history, playhead: { getTime: () => 0 } } as never
  const now = (id: string) => clipOf(history.getState(), id)
  const meant = () => meantWith(history.getState(), now('A'))
  renderToStaticMarkup(
    <ClipContext value={createClipServices(editor, now('A'), () => {}, { editor, meant })}>
      <TextFrameSection />
    </ClipContext>,
  )
  presses.get('Auto-Größe')!()
  expect(now('A').props).toMatchObject({ textBoxWidth: null, textFit: { fixed: true, w: 400 } })
  expect(now('B').props?.textFit).toEqual({ autoSize: true })
})
