/*
 * Checks the details of a Project Folder on real files: the JSON, the text beside it and the
 * copied pictures. Each test gets a new series folder, writes through writeDetails or addAsset,
 * and then looks at the answers and at the files left behind. Several tests damage or change files
 * by hand between two calls, since the point is that nothing a person wrote is lost.
 */
import { mkdir, readdir, readFile, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { createFolder } from './folders'
import { addAsset, readDetails, writeDetails } from './projectDetails'

const place = givenProjectsRoot()
let folder: string
beforeEach(async () => {
  const answer = await createFolder('Piraten', { kind: 'series' })
  if (!answer.success) throw new Error(answer.error)
  folder = answer.folder.path
})

test('a folder without details has none, and keeps what is written', async () => {
  expect(await readDetails(folder)).toMatchObject({ details: null, markdown: null })
  await writeDetails(folder, { title: 'Piraten' }, '# Piraten')
  // Without a string for the text, writeDetails leaves the file as it is, so the first text
  // survives.
  await writeDetails(folder, { title: 'Piraten 2' }, undefined)
  expect(await readDetails(folder)).toMatchObject({ details: { title: 'Piraten 2' }, markdown: '# Piraten' })
})

test('lines that somebody has added to the text stay in a file of their own', async () => {
  const text = join(folder, 'PROJECT_DETAILS.md')
  await writeDetails(folder, { title: 'Piraten' }, '# Piraten')
  const later = new Date(Date.now() + 60_000)
  await writeFile(text, '# Piraten\nDas Schiff heißt Anna.')
  // A text counts as changed once it is more than 5 seconds newer than the JSON. Written right
  // after it, the added line would pass for part of the same save, so its time is set a minute
  // ahead.
  await utimes(text, later, later)
  // The first save moves the changed text aside. The second finds a text as old as the JSON and
  // keeps nothing more, hence one kept file.
  for (const title of ['# Piraten 2', '# Piraten 3']) await writeDetails(folder, { title }, title)
  expect(await readFile(text, 'utf8')).toBe('# Piraten 3')
  const kept = (await readdir(folder)).filter((name) => name.startsWith('PROJECT_DETAILS (von dir'))
  expect(kept).toHaveLength(1)
  expect(await readFile(join(folder, kept[0]!), 'utf8')).toContain('Das Schiff heißt Anna.')
})

test('damaged details are read from their backup, or refused, never taken for none', async () => {
  const file = join(folder, 'project_details.json')
  await writeDetails(folder, { title: 'Eins' }, '')
  // The second save leaves the first as the backup, which is why Eins and not Zwei comes back
  // below.
  await writeDetails(folder, { title: 'Zwei' }, '')
  await writeFile(file, '{"title": "Zw')
  expect(await readDetails(folder)).toMatchObject({ details: { title: 'Eins' } })
  await writeFile(`${file}.bak`, '')
  await expect(readDetails(folder)).rejects.toThrow('Projekt-Details nicht lesbar')
  // Reading refuses, but saving goes on: the damaged JSON is first copied to a name with the
  // current time, then replaced.
  await writeDetails(folder, { title: 'Neu' }, '')
  const damaged = (await readdir(folder)).find((name) => name.includes('damaged'))
  expect(await readFile(join(folder, damaged!), 'utf8')).toBe('{"title": "Zw')
})

// In the first row the space and brackets become underscores, and the one at the end is cut off.
// '!!!' leaves nothing, so bild is used, with .png for want of an extension. The last is cut to 80
// characters before the extension is added.
test.each([
  ['Anna (Hauptfigur)', 'a.JPG', 'Anna_Hauptfigur.jpg'],
  ['!!!', 'a', 'bild.png'],
  [undefined, 'Photo.JPG', 'Photo.jpg'],
  ['x'.repeat(100), 'a.png', `${'x'.repeat(80)}.png`],
])('a picture named %s from %s becomes %s', async (name, source, copy) => {
  const path = join(place.root, source)
  await writeFile(path, 'bytes')
  expect((await addAsset(folder, path, name)).relativePath).toBe(join('details_assets', copy))
})

test('a picture in a format that pages lack becomes one that they show', async () => {
  const photo = join(place.root, 'Anna.tiff')
  ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=64x48', '-frames:v', '1', photo)
  const { relativePath, absolutePath } = await addAsset(folder, photo)
  expect(relativePath).toBe(join('details_assets', 'Anna.jpg'))
  // FF D8 opens every JPEG, so the picture was converted and not just renamed.
  expect((await readFile(absolutePath)).subarray(0, 2)).toEqual(Buffer.from([0xff, 0xd8]))
})

test('only folders for projects take details', async () => {
  const inner = join(folder, 'Folge 1')
  // A plain subfolder, even within a Project Folder, is none itself.
  await mkdir(inner)
  await expect(readDetails(inner)).rejects.toThrow('Kein Projektordner: ')
  await expect(writeDetails(folder, null, '')).rejects.toThrow('Keine Projekt-Details zum Speichern')
})
