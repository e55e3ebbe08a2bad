/*
 * Runs the library on a real temporary folder that serves as user-data folder and as project at
 * once. The first test follows one item from its save through rename, late film and project link
 * to its deletion. The second one tries names that must be refused and the pending parts of a run.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { attachFile, deleteItem, linkToProject, listItems, readPayload, renameItem, saveItem } from './items'
import { deletePending, readPending, savePending } from './pending'

const folder = mkdtempSync(join(tmpdir(), 'zq-library-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
/**
 * Has no extension, so the .mp4 that the item's file name ends in comes from the fallback.
 */
const film = join(folder, 'film')
writeFileSync(film, 'film')

/**
 * Goes over the limits on purpose: the name has 200 letters after a space, the summary 60,000
 * characters, and poster is not a known role.
 */
const plan = (changes = {}) => ({
  kind: 'editing_plan',
  name: ` ${'x'.repeat(200)}`,
  payload: { plan: 1 },
  summary: 's'.repeat(60_000),
  files: [
    { role: 'poster', path: film },
    { role: 'target_video', path: film, uploadName: 'A.mov' },
  ],
  ...changes,
})

test('an item keeps its texts and films, whatever happens to their sources', async () => {
  const item = await saveItem(folder, plan({ thumbnail: '/a/path.png', project: { path: folder } }))
  expect(item).toMatchObject({ thumbnail: null, summaryChars: 60_000, hasReference: false })
  expect([item.name.length, item.summary.length]).toEqual([120, 600])
  // The poster is dropped but still counted, hence the 2 in the file name.
  expect(item.files).toEqual([
    {
      role: 'target_video',
      file: 'target_video-2.mp4',
      fileName: 'A.mov',
      originalPath: film,
      path: join(item.dir, 'target_video-2.mp4'),
    },
  ])
  expect(await readPayload(folder, item.id)).toBe('{"plan":1}')
  expect(await readPayload(folder, item.id, 'summary')).toHaveLength(60_000)

  writeFileSync(join(folder, 'result.mp4'), 'result')
  const late = { role: 'edited_video', path: join(folder, 'result.mp4') }
  // Both start together on one meta.json. If they didn't take turns, either the name or the film
  // would be lost.
  const [renamed] = await Promise.all([renameItem(folder, item.id, 'Neu'), attachFile(folder, item.id, late)])
  expect(renamed.name).toBe('Neu')
  // The role is there already, so the count stays at two.
  expect((await attachFile(folder, item.id, late)).files).toHaveLength(2)
  expect((await listItems(folder, { kind: 'editing_plan' })).map(({ name }) => name)).toEqual(['Neu'])

  // Two writers of one list: both entries must be there afterwards, even though they are equal.
  await Promise.all([linkToProject(item), linkToProject(item)])
  const list = JSON.parse(readFileSync(join(folder, 'metadata/saved_items.json'), 'utf8'))
  const link = { id: item.id, kind: 'editing_plan', name: item.name, savedAt: item.createdAt }
  expect(list).toEqual([link, link])
  // A project folder that doesn't exist must not be made by the link.
  const gone = join(folder, 'gone')
  await linkToProject({ ...item, project: { path: gone } })
  expect(existsSync(gone)).toBe(false)
  await deleteItem(folder, item.id)
  expect(await listItems(folder)).toEqual([])
})

test('nothing outside of the library can be named', async () => {
  await expect(saveItem(folder, plan({ kind: 'film' }))).rejects.toThrow('unknown kind: film')
  // Dots and slashes don't fit the pattern of an id, so no path is ever built from this one.
  await expect(readPayload(folder, '../../secret')).rejects.toThrow('invalid library id')
  await savePending(folder, 'run-12345', 'pack')
  // Capital letters don't fit either. On a file system that ignores case, the second read would
  // otherwise find the folder of the first.
  expect([await readPending(folder, 'run-12345'), await readPending(folder, 'RUN-12345')]).toEqual([
    'pack',
    null,
  ])
  await savePending(folder, 'run-12345', 'plan', 'plan')
  await expect(savePending(folder, 'run-12345', 'x', '../../x')).rejects.toThrow('unknown part')
  // Removes only the style part, so the plan of the same run is still there.
  await deletePending(folder, 'run-12345', 'style')
  expect(await readPending(folder, 'run-12345', 'plan')).toBe('plan')
  // The ids are taken in order: the first run is deleted before the second id throws, as the last
  // line shows.
  await expect(deletePending(folder, ['run-12345', '../x'])).rejects.toThrow('invalid run id')
  expect(await readPending(folder, 'run-12345', 'plan')).toBeNull()
})
