/*
 * Checks on a real disk what replacing a file leaves behind: first when the write fails, goes
 * through a link or has a very long name, then when links lie inside a project folder. The checks
 * of the second test build on each other, because several links lead to the same file.
 */
import { mkdir, mkdtemp, readdir, readFile, realpath, rm, symlink, writeFile } from 'node:fs/promises'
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
  // The two entries are the file and its link; a part left behind would be a third.
  expect([await readFile(file, 'utf8'), (await readdir(folder)).length]).toEqual(['old', 2])
  await replaceFile(link, (part) => writeFile(part, 'new'))
  expect([await readFile(file, 'utf8'), (await readdir(folder)).length]).toEqual(['new', 2])
  // Each letter takes two bytes in UTF-8, so the name has 254, and many file systems allow 255.
  // Merely appending the 18 characters of the part's ending would exceed that.
  const longest = join(folder, 'ü'.repeat(127))
  await replaceFile(longest, (part) => writeFile(part, 'new'))
  expect(await readFile(longest, 'utf8')).toBe('new')
  await rm(folder, { recursive: true })
})

test('in a project, links to what the user has are not written through, but a film goes where it was sent', async () => {
  const folder = await realpath(await mkdtemp(join(tmpdir(), 'zq-replace-')))
  const [project, theirs] = [join(folder, 'Film'), join(folder, 'Theirs')]
  for (const path of [join(project, 'timeline'), theirs]) await mkdir(path, { recursive: true })
  await writeFile(join(project, 'project.json'), '{}')
  await writeFile(join(theirs, 'a.txt'), 'theirs')
  await symlink(theirs, join(project, 'assets'))
  await symlink(theirs, join(project, 'Renders'))
  await symlink(join(theirs, 'a.txt'), join(project, 'cover.txt'))
  const write = (name: string) => replaceFile(join(project, name), (part) => writeFile(part, 'new'))
  // Here the link itself gives way to a plain file, so the text it led to must stay as it was.
  await write('cover.txt')
  await expect(write('assets/a.txt')).rejects.toThrow('Verknüpfung')
  await write('assets/b.txt')
  expect(await readFile(join(theirs, 'a.txt'), 'utf8')).toBe('theirs')
  expect(await readFile(join(project, 'cover.txt'), 'utf8')).toBe('new')
  // This write does go through its link and changes a.txt, so the check that it is untouched has
  // to come before.
  await write('Renders/a.txt')
  expect(await readFile(join(theirs, 'a.txt'), 'utf8')).toBe('new')
  await rm(folder, { recursive: true })
})
