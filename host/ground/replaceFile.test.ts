import { mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { replaceFile } from './replaceFile'

test('a write that breaks off leaves the old file alone, and one through a link keeps the link', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zq-replace-'))
  const [file, link] = [join(folder, 'notes.txt'), join(folder, 'link.txt')]
  await writeFile(file, 'old')
  await symlink(file, link)
  const breaksOff = async (part: string) => {
    await writeFile(part, 'ne')
    throw new Error('disk full')
  }
  await expect(replaceFile(file, breaksOff)).rejects.toThrow('disk full')
  expect([await readFile(file, 'utf8'), (await readdir(folder)).length]).toEqual(['old', 2])
  await replaceFile(link, (part) => writeFile(part, 'new'))
  expect([await readFile(file, 'utf8'), (await readdir(folder)).length]).toEqual(['new', 2])
  const longest = join(folder, 'ü'.repeat(127))
  await replaceFile(longest, (part) => writeFile(part, 'new'))
  expect(await readFile(longest, 'utf8')).toBe('new')
  await rm(folder, { recursive: true })
})
