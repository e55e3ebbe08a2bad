import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import type { ClipProps } from '@/common/project'
import { isFittedText } from '@/common/text'
import { meantWith } from '@/ui/editor/kit'
import { EditorContext } from '@/ui/editor/state'
import { ClipContext, createClipServices } from '../panel/ClipContext'
import { FontSection } from './FontSection'
import { TextFrameSection } from './FrameSection'
import { textBoxProps } from './frameEdits'
import { TextPathSection } from './PathSection'
import { PATHS } from './paths'

const presses = vi.hoisted(() => new Map<string, () => void>())
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  IconButton: ({ title, onClick }: { title: string; onClick: () => void }) => {
    presses.set(title, onClick)
    return null
  },
}))
vi.mock('../picture/useSourceSize', () => ({ useCanvasSize: () => ({ width: 1920, height: 1080 }) }))

/** Two titles that are chosen together, after a button of their frame was pressed. */
function framed(button: string, ...titles: [ClipProps, ClipProps]) {
  const clips = titles.map((props, i) => clip('AB'[i]!, 4 * i, 4, { type: 'text', props }))
  const film = project([track('t', clips, { type: 'text' })])
  const history = createEditorHistory({ ...film, selectedClipIds: ['A', 'B'], selectedClipId: 'A' })
  const editor = { ...history, playhead: { getTime: () => 0 } } as never
  const now = (id: string) => clipOf(history.getState(), id)
  const meant = () => meantWith(history.getState(), now('A'))
  renderToStaticMarkup(
    <ClipContext value={createClipServices(editor, now('A'), () => {}, { editor, meant })}>
      <TextFrameSection />
    </ClipContext>,
  )
  presses.get(button)!()
  return [now('A').props, now('B').props]
}

test('of titles that fit themselves together, only a paragraph gets the frame that its box was', () => {
  const [A, B] = framed('Auto-Größe', { textBoxWidth: 400, textBoxHeight: 200 }, { text: 'B' })
  expect(A).toMatchObject({ textBoxWidth: null, textFit: { fixed: true, w: 400 } })
  expect(B?.textFit).toEqual({ autoSize: true })
})

test('a long title keeps its lines when one that is chosen with it loses its frame', () => {
  const long = { wrapToWidth: true, textWidth: 1600 }
  const [A, B] = framed('Fester Rahmen', { textFit: { fixed: true, w: 900, h: 300 } }, long)
  expect([A, B].map((props) => isFittedText(props!))).toEqual([false, false])
})

test('the line of a title keeps its name when the film becomes upright', () => {
  const textPath = { pathData: PATHS.wave!.make(1920, 1080) }
  const title = clip('T', 0, 4, { type: 'text', props: { textPath } })
  const film = project([track('t', [title], { type: 'text' })], { canvasWidth: 1080, canvasHeight: 1920 })
  const editor = { ...createEditorHistory(film), playhead: { getTime: () => 0 } } as never
  const page = renderToStaticMarkup(
    <EditorContext value={editor}>
      <ClipContext value={createClipServices(editor, clipOf(film, 'T'), () => {})}>
        <TextPathSection />
      </ClipContext>
    </EditorContext>,
  )
  expect(page).toContain('Welle')
  expect(page).not.toContain('Eigener Pfad')
})

test.each<[string, ClipProps, string]>([
  ['a title', {}, 'Zentriert'],
  ['a title made a paragraph', textBoxProps({}, { width: 400, height: 200 }), 'Linksbündig'],
  ['a paragraph in the middle', { textBoxWidth: 400, textAlign: 'center' }, 'Zentriert'],
  ['a fitted title of an older film', { textBoxWidth: 400, textFit: { autoSize: true } }, 'Zentriert'],
])('of %s the alignment is shown that it stands in', (_, props, alignment) => {
  const film = project([track('t', [clip('T', 0, 4, { type: 'text', props })], { type: 'text' })])
  const editor = { ...createEditorHistory(film), playhead: { getTime: () => 0 } } as never
  const page = renderToStaticMarkup(
    <ClipContext value={createClipServices(editor, clipOf(film, 'T'), () => {})}>
      <FontSection />
    </ClipContext>,
  )
  expect(page).toMatch(
    new RegExp(
      `<button[^>]*(title="${alignment}"[^>]*aria-checked="true"|aria-checked="true"[^>]*title="${alignment}")`,
    ),
  )
})
