import { afterEach, expect, test } from 'vitest'
import type { OpenProject } from '@/common/editing'
import { currentProject } from '@/making/world/projects'
import { lastingWork, workOn } from './lasting'

afterEach(() => currentProject.set(null))

test('work ends with the project that it was for, and with no other', async () => {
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
  second.abort()
  expect(lastingWork.get()).toEqual({})
})
