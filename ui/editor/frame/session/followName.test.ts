import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { project } from '@/common/editing/testing'
import type { ProjectManifest } from '@/common/project'
import { LayoutStore } from '../layout/layoutStore'
import { followName } from './followName'
import { createViewStore } from './view'

vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))

test.each([
  ['Neues Projekt', 'Wale im Sturm'],
  ['Mein Film', 'Mein Film'],
])('the open project „%s“ is called „%s“ once a run has found a title', (typed, shown) => {
  const page = new EventTarget()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page))
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key) ?? null, setItem: () => {} })
  const history = createEditorHistory(project([], { projectName: typed }))
  const store = createViewStore(history, new LayoutStore())
  store.change({ currentProjectPath: '/p/a', projectManifest: { name: 'Neues Projekt' } as ProjectManifest })
  const stop = followName(history, store)
  for (const [projectPath, name] of [
    ['/p/a', 'Wale im Sturm'],
    ['/p/b', 'Etwas anderes'],
  ])
    page.dispatchEvent(new CustomEvent('zq:project-renamed', { detail: { projectPath, name } }))
  stop()
  expect([history.getState().projectName, store.view.get().projectManifest?.name]).toEqual([
    shown,
    'Wale im Sturm',
  ])
  expect(history.canUndo).toBe(false)
})
