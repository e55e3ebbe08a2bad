import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import { matteIdsOf } from '@/common/timeline'
import { EditorContext } from '@/ui/editor/state'
import { ClipContext, createClipServices } from '../panel/ClipContext'
import { MatteRow } from './MatteRow'

const chosen = vi.hoisted(() => new Map<string, (value: string) => void>())
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  ChoiceRow: ({ label, onChange }: { label: string; onChange: (value: string) => void }) => {
    chosen.set(label, onChange)
    return null
  },
}))
vi.mock('@/ui/shell/store', async (original) => (await import('../testing')).readOnce(original))

test('a logo that cuts out a film is cut out by it instead, in one step back', () => {
  const history = createEditorHistory(
    project([track('v1', [clip('logo', 0, 4)]), track('v2', [clip('film', 0, 4)])]),
  )
  const editor = { ...history, playhead: { getTime: () => 0 } } as never
  const cutOut = (id: string, by: string) => {
    const services = createClipServices(editor, clipOf(history.getState(), id), () => {})
    renderToStaticMarkup(
      <EditorContext value={editor}>
        <ClipContext value={services}>
          <MatteRow />
        </ClipContext>
      </EditorContext>,
    )
    chosen.get('Schablone')!(by)
  }
  const now = () => ['film', 'logo'].map((id) => matteIdsOf(clipOf(history.getState(), id)))
  cutOut('film', 'logo')
  expect(now()).toEqual([['logo'], []])
  cutOut('logo', 'film')
  expect(now()).toEqual([[], ['film']])
  history.undo()
  expect(now()).toEqual([['logo'], []])
})
