import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { EditorContext } from '@/ui/editor/state'
import { PreComposeSelection } from './PreComposeSelection'

const open = vi.hoisted(() => ({ state: null as unknown }))
vi.mock('@/ui/editor/state', async (original) => ({
  ...(await original<typeof import('@/ui/editor/state')>()),
  useEditorSelector: (choose: (state: unknown) => unknown) => choose(open.state),
}))
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  Modal: ({ title, children }: { title: string; children: ReactNode }) => [title, children],
}))

test.each([
  [['b'], 'Pre-compose · 2 Layer'],
  [['a', 'b', 'c'], 'Wähle in der Timeline Clips aus, die nicht gesperrt sind.'],
])('with %j of three chosen clips locked, people read what goes along', (locked, text) => {
  const clips = ['a', 'b', 'c'].map((id, i) => clip(id, 4 * i, 4, { locked: locked.includes(id) }))
  open.state = { ...project([track('t', clips)]), selectedClipIds: ['a', 'b', 'c'] }
  const page = renderToStaticMarkup(
    <EditorContext value={{ getState: () => open.state } as never}>
      <PreComposeSelection onClose={() => {}} />
    </EditorContext>,
  )
  expect(page).toContain(text)
})
