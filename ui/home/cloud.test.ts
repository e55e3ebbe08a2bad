/*
 * Runs two overlapping fetches of the same project against a mocked cloud and checks that one
 * load, one path and one notice come of them.
 */
import { expect, test, vi } from 'vitest'
import type { HomeProjectEntry } from '@/ui/projects'

/**
 * The 20 ms keep the first load under way while the second call arrives.
 */
const openCloudProject = vi.fn(async (id: string) => {
  await new Promise((resolve) => setTimeout(resolve, 20))
  return { success: true, projectPath: `/p/${id}`, missing: [] }
})
vi.mock('@/ui/cloud', () => ({ openCloudProject, cloudErrorText: String }))
vi.mock('@/ui/shell/account', () => ({ cloudProject: null }))

test('a project of the cloud that is clicked twice comes once, and its notice stays until it is there', async () => {
  const { fetchCloudProject } = await import('./cloud')
  const notices = new Set<string>()
  const toasts = {
    show: (text: string) => {
      notices.add(text)
      return text
    },
    dismiss: (text: string) => void notices.delete(text),
  }
  const entry = { id: 'a' } as HomeProjectEntry
  // The first call notes the id before its first await, so the second finds it there and gets null
  // without showing a notice.
  const both = [fetchCloudProject(entry, toasts), fetchCloudProject(entry, toasts)]
  expect(notices.size).toBe(1)
  expect(await Promise.all(both)).toEqual(['/p/a', null])
  expect(openCloudProject).toHaveBeenCalledTimes(1)
  expect(notices.size).toBe(0)
})
