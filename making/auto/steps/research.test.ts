import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Entity } from '@/making/script'
import { startWeb } from '@/platform/standins/web'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'
import { type ResearchResults, researchFor } from './research'

let web: Awaited<ReturnType<typeof startWeb>>
beforeAll(async () => {
  web = await startWeb()
})
afterAll(() => web.close())

const entity = { id: 'bike', name: 'Bicycle', kind: 'object', descriptor: 'red' } as Entity
const orderOf = (pipeline: 'simple' | 'advanced') =>
  ({ brief: { ...DEFAULT_AUTO_BRIEF, pipeline } }) as AutoVideoManifest

test('a film with drawn pictures knows what its things are, and keeps their photos in the run', async () => {
  const kept: string[] = []
  const deps = {
    lookups: { fetchBytes: web.fetchBytes, ask: null },
    tell() {},
    persist: async (address: string) => ({ path: `/run/${kept.push(address.slice(0, 15))}.jpg` }),
  } as unknown as AutoDeps
  const control = { signal: new AbortController().signal } as Parameters<typeof researchFor>[2]
  const results: ResearchResults = {}
  const research = researchFor(orderOf('advanced'), deps, control, results)
  expect((await research!([entity]))?.bike?.summary).toContain('two wheels')
  expect(results.bike).toMatchObject({ title: 'Bicycle', photo: '/run/1.jpg' })
  expect(kept).toEqual(['data:image/jpeg'])
  expect(researchFor(orderOf('simple'), deps, control, results)).toBeNull()
})
