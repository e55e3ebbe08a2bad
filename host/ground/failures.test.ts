/*
 * Provokes real file system errors in a temporary folder and checks which path the German sentence
 * names.
 */
import { copyFile, mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { reasonOf } from './failures'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-reasons-'))
  await writeFile(join(folder, 'there'), '')
})
afterAll(() => rm(folder, { recursive: true }))

// In the second row the source is readable, so the target is at fault, and the climb ends at its
// outermost missing folder. In the last two the source is missing, and its temporary ending is cut
// off.
test.each([
  ['gone', 'film.mp4', 'gone'],
  ['there', 'no disk/folder/film.mp4', 'no disk'],
  ['film.mp4.part-0a1b', 'film.mp4', 'film.mp4'],
  ['film.json.tmp.0a1b', 'film.json', 'film.json'],
])('a copy or move from "%s" to "%s" fails for what is missing', async (from, to, missing) => {
  for (const work of [copyFile, rename]) {
    const error = await work(join(folder, from), join(folder, to)).catch((reason: unknown) => reason)
    expect(reasonOf(error)).toContain(`Es fehlt „${join(folder, missing)}“.`)
  }
})

test('a folder that is there already is named', async () => {
  const error = await mkdir(folder).catch((reason: unknown) => reason)
  // This error has no second path, so its only one is named.
  expect(reasonOf(error)).toBe(`Es gibt schon „${folder}“. (EEXIST)`)
})
