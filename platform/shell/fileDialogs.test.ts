import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { listFolder } from './fileDialogs'

/** Sticks and cards know a file by its name in small letters, too. */
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  const named = (path: string) =>
    basename(dirname(path)).startsWith('zq-stick-') ? join(dirname(path), 'Änne.MP4') : path
  return { ...fs, stat: (path: string) => fs.stat(/änne\.mp4$/i.test(path.normalize()) ? named(path) : path) }
})

test.each([
  ['zq-stick-', 'änne.mp4', 'Änne.MP4'],
  ['zq-stick-', 'A\u0308nne.mp4', 'Änne.MP4'],
  ['zq-stick-', 'anne.mp4', 'anne.mp4'],
  ['zq-disk-', 'änne.mp4', 'änne.mp4'],
])('in %s…, saving as "%s" means "%s"', async (kind, typed, meant) => {
  const folder = mkdtempSync(join(tmpdir(), kind))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'Änne.MP4'), '')
  expect((await listFolder(join(folder, typed), false)).file).toBe(meant)
})

test('a hidden file is listed for whoever writes its name', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zq-disk-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const name of ['.cover.png', '.other.png', 'film.mp4']) writeFileSync(join(folder, name), '')
  const { entries } = await listFolder(join(folder, '.cover.png'), false)
  expect(entries.map(({ name }) => name).sort()).toEqual(['.cover.png', 'film.mp4'])
})
