import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { quietProfile } from './profile'

const disk = vi.hoisted(() => ({ isFull: false }))

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  return {
    ...fs,
    async writeFile(path: string, text: string) {
      await fs.writeFile(path, disk.isFull ? text.slice(0, 1) : text)
      if (disk.isFull) throw new Error('full')
    },
  }
})

let profile: string
beforeEach(async () => {
  disk.isFull = false
  profile = await mkdtemp(join(tmpdir(), 'zq-profile-'))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => rm(profile, { recursive: true }))

test('what the browser remembers outlives a start on a full disk', async () => {
  const folder = join(profile, 'Default')
  await mkdir(folder)
  await writeFile(join(folder, 'Preferences'), '{"zoom":1}')
  disk.isFull = true
  await quietProfile(profile)
  expect(await readdir(folder)).toEqual(['Preferences'])
  expect(await readFile(join(folder, 'Preferences'), 'utf8')).toBe('{"zoom":1}')
  disk.isFull = false
  await quietProfile(profile)
  expect(JSON.parse(await readFile(join(folder, 'Preferences'), 'utf8'))).toMatchObject({
    zoom: 1,
    translate: { enabled: false },
  })
})
