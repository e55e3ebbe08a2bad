import { expect, test, vi } from 'vitest'
import { ownProjectOf } from './keptState'

const success = vi.hoisted(() => vi.fn())
vi.mock('@/ui/shell/toast', () => ({ globalToast: { success, error: vi.fn() } }))
vi.mock('./list', () => ({ loadProjects: async () => {} }))

test('a state that gave way goes on under the name that its project has, beside what has that already', async () => {
  const timeline = { projectName: 'Sommer', tracks: [] }
  const projects = [
    { name: 'Sommer', path: '/p/Neues Projekt' },
    { name: 'Sommer (mein Stand)', path: '/p/Sommer (mein Stand)' },
  ]
  const save = vi.fn(async () => ({ success: true }))
  vi.stubGlobal('desktopApi', {
    projectAPI: {
      listAll: async () => ({ success: true, projects }),
      duplicate: async ({ name }: { name: string }) => ({ projectPath: `/p/${name}` }),
    },
    timelineAPI: { load: async () => ({ success: true, timeline }), save },
  })
  ownProjectOf({ projectPath: '/p/Neues Projekt', version: 'turn_1' }).run()
  await vi.waitFor(() => expect(success).toHaveBeenCalledOnce())
  expect(save).toHaveBeenCalledWith('/p/Sommer (mein Stand) (2)', timeline, true)
})
