/*
 * Drives the safe writer against real files in a fresh folder per test and puts failures into
 * single calls of the fs module, which the writer shares. What counts is both the content of the
 * target and what else lies in the folder afterwards: backups, files set aside and temporary ones.
 */
import { execFileSync } from 'node:child_process'
import fs from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readJsonFile, withFileAlone, writeFileWithRetry, writeJsonFile } from '.'

let folder: string
let target: string
beforeEach(async () => {
  folder = await fs.mkdtemp(join(tmpdir(), 'zq-write-'))
  target = join(folder, 'file.json')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(async () => {
  // The writer uses the same fs object, so a rename that still fails here would carry over into
  // the next test.
  vi.restoreAllMocks()
  vi.useRealTimers()
  await fs.rm(folder, { recursive: true })
})

const failure = (code: string) => Object.assign(new Error(code), { code })

// The second write makes n 1 the backup. The third finds text that this process didn't write and
// that holds no object, so the backup stays at 1 instead of taking the broken text. Even null,
// though valid JSON, counts as broken; an empty file has nothing worth keeping, so no copy is
// expected.
test.each(['{"half', 'null', ''])('the backup outlives a broken file, which is kept: %s', async (broken) => {
  await writeFileWithRetry(target, '{"n":1}')
  await writeFileWithRetry(target, '{"n":2}')
  await fs.writeFile(target, broken)
  await writeFileWithRetry(target, '{"n":3}')
  expect(await fs.readFile(`${target}.bak`, 'utf8')).toBe('{"n":1}')
  const kept = (await fs.readdir(folder)).filter((name) => name.includes('.damaged-'))
  expect(await Promise.all(kept.map((name) => fs.readFile(join(folder, name), 'utf8')))).toEqual(
    broken ? [broken] : [],
  )
})

test('a folder or a pipe in the place of a file makes way', async () => {
  await fs.mkdir(join(target, 'rest'), { recursive: true })
  await writeFileWithRetry(target, '{"n":1}')
  expect(await fs.readFile(target, 'utf8')).toBe('{"n":1}')
  const pipe = join(folder, 'pipe.json')
  execFileSync('mkfifo', [pipe])
  await expect(readJsonFile(pipe)).rejects.toThrow('keine Datei')
  await writeFileWithRetry(pipe, '{"n":2}')
  expect(await readJsonFile(pipe)).toEqual({ n: 2 })
  // One is the folder and one the pipe: neither can be read as text, so each was renamed, with its
  // content, rather than copied.
  expect((await fs.readdir(folder)).filter((name) => name.includes('.damaged-'))).toHaveLength(2)
})

test('a file that can’t be read at the moment is kept beside the one that takes its place', async () => {
  await fs.writeFile(target, '{"n":1}')
  const { open } = fs
  // The order matters: the first open makes the temporary file and has to work, the second reads
  // the old one and fails. The real function is taken beforehand, since afterwards the name leads
  // to the mock.
  vi.spyOn(fs, 'open').mockImplementationOnce(open).mockRejectedValueOnce(failure('EACCES'))
  await writeFileWithRetry(target, '{"n":2}', 5, { writeBackup: false })
  expect(await readJsonFile(target)).toEqual({ n: 2 })
  const kept = (await fs.readdir(folder)).find((name) => name.includes('.damaged-'))
  expect(await readJsonFile(join(folder, kept!))).toEqual({ n: 1 })
})

test('a rename that another program holds up is tried again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const rename = vi.spyOn(fs, 'rename').mockRejectedValueOnce(failure('EBUSY'))
  await writeFileWithRetry(target, 'new')
  // No old file exists, so no backup adds a rename of its own: one call fails and one succeeds.
  expect(rename).toHaveBeenCalledTimes(2)
  expect(await fs.readFile(target, 'utf8')).toBe('new')
})

test('a file that stays held is written directly after the last attempt', async () => {
  // Every rename fails here, so the text can only arrive by the direct write, and the temporary
  // file must still be removed.
  vi.spyOn(fs, 'rename').mockRejectedValue(failure('EPERM'))
  await writeFileWithRetry(target, 'new', 1)
  expect(await fs.readFile(target, 'utf8')).toBe('new')
  expect(await fs.readdir(folder)).toEqual(['file.json'])
})

test('any other failure ends at once and leaves the old file alone', async () => {
  await fs.writeFile(target, '{"old":1}')
  // This code is not among those that mean a file is held by others, so no second attempt follows.
  vi.spyOn(fs, 'rename').mockRejectedValue(failure('ENOENT'))
  await expect(writeFileWithRetry(target, 'new', 5, { writeBackup: false })).rejects.toThrow('ENOENT')
  expect(await fs.readFile(target, 'utf8')).toBe('{"old":1}')
  expect(await fs.readdir(folder)).toEqual(['file.json'])
})

test('changes of one file do not overwrite each other', async () => {
  await writeJsonFile(target, { list: [] })
  const change = (n: number) =>
    withFileAlone(target, async () => {
      const { list } = await readJsonFile<{ list: number[] }>(target)
      await writeJsonFile(target, { list: [...list, n] })
    })
  // All five start together. If reading and writing were not one step under the lock, several
  // could read the same list and the last write would drop the others' numbers.
  await Promise.all([1, 2, 3, 4, 5].map(change))
  expect(JSON.parse(await fs.readFile(target, 'utf8'))).toEqual({ list: [1, 2, 3, 4, 5] })
})
