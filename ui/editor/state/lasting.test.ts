import { afterEach, expect, test, vi } from 'vitest'
import type { OpenProject } from '@/common/editing'
import { currentProject } from '@/making/world/projects'
import { lostNow } from '@/ui/projects'
import { lastingWork, workOn } from './lasting'

afterEach(() => currentProject.set(null))

test('work ends with the project that it was for, and with no other; whoever closes the window on it is told', async () => {
  const open = () => {
    const left = new AbortController()
    currentProject.set({ signal: left.signal } as OpenProject)
    return left
  }
  const search = (name: string) =>
    workOn(name, ({ signal }) => new Promise((_, reject) => signal.addEventListener('abort', reject)))
  const first = open()
  const stopped = search('faces')
  const second = open()
  void search('motion')
  first.abort()
  expect(await stopped).toBeNull()
  expect(lastingWork.get()).toEqual({ motion: 0 })
  expect(lostNow()).toContain('geht verloren')
  second.abort()
  expect(lastingWork.get()).toEqual({})
  await vi.waitFor(() => expect(lostNow()).toBe(''))
})
