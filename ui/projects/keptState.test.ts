/*
 * Plays a kept state's way to a project of its own with a stubbed host: the first save fails, the
 * copy is deleted, and the action offered in the warning tries again and succeeds.
 */
import { expect, test, vi } from 'vitest'
import { lostNow } from './atWork'
import { ownProjectOf } from './keptState'

/**
 * Mocks are lifted above the imports, so the object that their factory uses must be hoisted too.
 */
const toast = vi.hoisted(() => ({ info: vi.fn(), success: vi.fn(), warning: vi.fn() }))
vi.mock('@/ui/shell/toast', () => ({ globalToast: toast }))
vi.mock('./list', () => ({ loadProjects: async () => {} }))

test('a state that gave way goes on under the name that its project has, also after there was no room at first', async () => {
  // The timeline says "Sommer" while the folder is still "Neues Projekt". As "Sommer (mein Stand)"
  // is taken, the copy must get "(2)" behind it.
  const timeline = { projectName: 'Sommer', tracks: [] }
  const projects = [
    { name: 'Sommer', path: '/p/Neues Projekt' },
    { name: 'Sommer (mein Stand)', path: '/p/Sommer (mein Stand)' },
  ]
  const save = vi.fn(async () => ({ success: true }) as object)
  // Holds for the first call alone; the retry gets the success from above.
  save.mockResolvedValueOnce({ success: false, error: 'ENOSPC' })
  const remove = vi.fn()
  vi.stubGlobal('desktopApi', {
    projectAPI: {
      listAll: async () => ({ success: true, projects }),
      duplicate: async ({ name }: { name: string }) => ({ projectPath: `/p/${name}` }),
      delete: remove,
    },
    timelineAPI: { load: async () => ({ success: true, timeline }), save },
  })
  ownProjectOf({ projectPath: '/p/Neues Projekt', version: 'turn_1' }).run()
  // Whoever closes the window meanwhile is asked.
  expect(lostNow()).not.toBe('')
  await vi.waitFor(() => expect(toast.warning).toHaveBeenCalledOnce())
  expect(remove).toHaveBeenCalledWith('/p/Sommer (mein Stand) (2)', { force: true })
  // The third argument of the warning is its action, run here as a click would.
  toast.warning.mock.lastCall![2].run()
  await vi.waitFor(() => expect(toast.success).toHaveBeenCalledOnce())
  expect(save).toHaveBeenLastCalledWith('/p/Sommer (mein Stand) (2)', timeline, true)
})
