import fs from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { changeJsonFile, writeFileWithRetry, writeJsonFile } from '.'

let folder: string
let target: string
beforeEach(async () => {
  folder = await fs.mkdtemp(join(tmpdir(), 'zq-write-'))
  target = join(folder, 'file.json')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(async () => {
  vi.restoreAllMocks()
  vi.useRealTimers()
  await fs.rm(folder, { recursive: true })
})

const failure = (code: string) => Object.assign(new Error(code), { code })

test('the previous generation is kept, but never a broken one', async () => {
  await writeFileWithRetry(target, '{"n":1}')
  await writeFileWithRetry(target, '{"n":2}')
  expect(await fs.readFile(`${target}.bak`, 'utf8')).toBe('{"n":1}')
  for (const broken of ['{"half', 'null', '']) {
    await fs.writeFile(target, broken)
    await writeFileWithRetry(target, '{"n":3}')
    expect(await fs.readFile(`${target}.bak`, 'utf8')).toBe('{"n":1}')
  }
  expect(await fs.readdir(folder)).toEqual(['file.json', 'file.json.bak'])
})

test('a rename that another program holds up is tried again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const rename = vi.spyOn(fs, 'rename').mockRejectedValueOnce(failure('EBUSY'))
  await writeFileWithRetry(target, 'new')
  expect(rename).toHaveBeenCalledTimes(2)
  expect(await fs.readFile(target, 'utf8')).toBe('new')
})

test('a file that stays held is written directly after the last attempt', async () => {
  vi.spyOn(fs, 'rename').mockRejectedValue(failure('EPERM'))
  await writeFileWithRetry(target, 'new', 1)
  expect(await fs.readFile(target, 'utf8')).toBe('new')
  expect(await fs.readdir(folder)).toEqual(['file.json'])
})

test('any other failure ends at once and leaves the old file alone', async () => {
  await fs.writeFile(target, 'old')
  vi.spyOn(fs, 'rename').mockRejectedValue(failure('ENOENT'))
  await expect(writeFileWithRetry(target, 'new', 5, { writeBackup: false })).rejects.toThrow('ENOENT')
  expect(await fs.readFile(target, 'utf8')).toBe('old')
  expect(await fs.readdir(folder)).toEqual(['file.json'])
})

test('changes of one file do not overwrite each other', async () => {
  await writeJsonFile(target, { list: [] })
  const change = (n: number) =>
    changeJsonFile<{ list: number[] }>(target, ({ list }) => ({ list: [...list, n] }))
  await Promise.all([1, 2, 3, 4, 5].map(change))
  expect(JSON.parse(await fs.readFile(target, 'utf8'))).toEqual({ list: [1, 2, 3, 4, 5] })
})
