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

function logoOverFilm() {
  const history = createEditorHistory(
    project([track('v1', [clip('logo', 0, 4)]), track('v2', [clip('film', 0, 4)])]),
  )
  const editor = { ...history, playhead: { getTime: () => 0 } } as never
  const choose = (id: string, row: string, value: string) => {
    const services = createClipServices(editor, clipOf(history.getState(), id), () => {})
    renderToStaticMarkup(
      <EditorContext value={editor}>
        <ClipContext value={services}>
          <MatteRow />
        </ClipContext>
      </EditorContext>,
    )
    chosen.get(row)!(value)
  }
  return { history, choose }
}

test('a film is cut out by all pieces of a logo that was cut, by whatever of its picture', () => {
  const { history, choose } = logoOverFilm()
  choose('film', 'Schablone', 'logo')
  history.dispatch({ type: 'SPLIT_CLIP', payload: { clipId: 'logo', splitTime: 2 } })
  choose('film', 'Nach', 'luma')
  const film = clipOf(history.getState(), 'film')
  expect([film.trackMatteType, matteIdsOf(film)]).toEqual(['luma', ['logo_a', 'logo_b']])
})

test('a logo that cuts out a film is cut out by it instead, in one step back', () => {
  const { history, choose } = logoOverFilm()
  const cutOut = (id: string, by: string) => choose(id, 'Schablone', by)
  const now = () => ['film', 'logo'].map((id) => matteIdsOf(clipOf(history.getState(), id)))
  cutOut('film', 'logo')
  expect(now()).toEqual([['logo'], []])
  cutOut('logo', 'film')
  expect(now()).toEqual([[], ['film']])
  history.undo()
  expect(now()).toEqual([['logo'], []])
})
