/*
 * Checks on a real temporary folder that missing parents are made and that a path which can't
 * become a folder is refused.
 */
import { existsSync } from 'node:fs'
import { mkdtemp, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { ensureFolder } from './ensureFolder'

test('a folder is made with those above it, and refused in the place of a file', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zq-ensure-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const deep = join(folder, 'a/b/c')
  // Both calls race for the same three folders; whoever loses gets EEXIST, which is dropped
  // because a directory is there.
  await Promise.all([ensureFolder(deep), ensureFolder(deep)])
  await ensureFolder(deep)
  expect((await stat(deep)).isDirectory()).toBe(true)
  await writeFile(join(deep, 'file'), '')
  await expect(ensureFolder(join(deep, 'file'))).rejects.toThrow('EEXIST')
  await expect(ensureFolder(join(deep, 'file/d'))).rejects.toThrow('ENOTDIR')
})

test.runIf(existsSync('/proc/self'))(
  'a place that takes no folders is refused, not tried for ever',
  async () => {
    // The climb stops at /proc, which exists, and the second mkdir below it throws.
    await expect(ensureFolder('/proc/nowhere/films')).rejects.toThrow('ENOENT')
  },
)
