import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { project } from '@/common/editing/testing'
import type { ProjectManifest } from '@/common/project'
import { LayoutStore } from '../layout/layoutStore'
import { followName } from './followName'
import { createViewStore } from './view'

vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))

function openNamed(projectName: string) {
  const page = new EventTarget()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page))
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key) ?? null, setItem: () => {} })
  const history = createEditorHistory(project([], { projectName }))
  const store = createViewStore(history, new LayoutStore())
  store.change({ currentProjectPath: '/p/a', projectManifest: { name: 'Neues Projekt' } as ProjectManifest })
  const stop = followName(history, store)
  const rename = (projectPath: string, name: string) =>
    page.dispatchEvent(new CustomEvent('zq:project-renamed', { detail: { projectPath, name } }))
  return { history, store, stop, rename }
}

test.each([
  ['Neues Projekt', 'Wale im Sturm'],
  ['Mein Film', 'Mein Film'],
])('the open project „%s“ is called „%s“ once a run has found a title', (typed, shown) => {
  const { history, store, stop, rename } = openNamed(typed)
  rename('/p/a', 'Wale im Sturm')
  rename('/p/b', 'Etwas anderes')
  stop()
  expect([history.getState().projectName, store.view.get().projectManifest?.name]).toEqual([
    shown,
    'Wale im Sturm',
  ])
  expect(history.canUndo).toBe(false)
})

test('a name that was typed and saved can be undone', () => {
  const { history, stop, rename } = openNamed('Neues Projekt')
  history.dispatch({ type: 'SET_PROJECT_NAME', payload: 'Mein Film' })
  rename('/p/a', 'Mein Film')
  stop()
  history.undo()
  expect(history.getState().projectName).toBe('Neues Projekt')
})
