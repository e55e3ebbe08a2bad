/*
 * Runs the listing, opening, loading and saving of projects against a large set of copies that
 * each have one thing broken. Every copy must show up in the list, must open, and must take a save
 * afterwards. What the broken file held has to be found somewhere in the project still, unless it
 * could be used as it was.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import { mendTimeline } from '@/common/project'
import { messageOf } from '@/host/ground'
import { type Broken, breakProjects } from '@/tests/fixtures/brokenProjects'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { releaseLock } from './disk/lock'
import { mendManifest } from './manifest/mendManifest'
import { openProject } from './opening/openProject'
import { listAllProjects } from './shelf/listProjects'
import { loadTimeline, saveTimeline } from './timeline/timelineManager'

const place = givenProjectsRoot()

async function everyText(path: string): Promise<string[]> {
  const entries = await readdir(path, { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile())
  return Promise.all(files.map((entry) => readFile(join(entry.parentPath, entry.name), 'utf8')))
}

/** Whether a file could be used as it was: then it is changed, not replaced. */
function isSound(file: string, text: string): boolean {
  try {
    // `JSON.parse` refuses a byte order mark, which one of the damages puts in front of an
    // otherwise whole file.
    const value = JSON.parse(text.replace(/^\uFEFF/, ''))
    if (file === 'project.json') return isDeepStrictEqual(mendManifest(value, 'x'), value)
    // For the asset index and the settings this is false, so their text must be found again word
    // for word.
    return file.startsWith('timeline/') && mendTimeline(value)?.isWhole === true
  } catch {
    return false
  }
}

async function openAndSave({ path, file, name, text }: Broken) {
  expect(await openProject(path), name).toMatchObject({ success: true })
  let opened = await loadTimeline(path)
  if (!opened.success) {
    expect(opened.error, name).toMatch(/Timeline|Datei|Ordner|Es fehlt|Verknüpfung/)
    // The names hold their time, so sorting them backwards puts the newest state first.
    const [snapshot] = (await readdir(join(path, 'timeline/history'))).sort().reverse()
    // A file in the place of the folder has taken the earlier states along.
    opened = snapshot ? await loadTimeline(path, snapshot.replace('.json', '')) : opened
  }
  if (file !== 'timeline') expect(opened, name).toMatchObject({ success: true })
  expect(await saveTimeline(path, { projectName: 'Weiter' }, false), name).toMatchObject({ success: true })
  expect(await loadTimeline(path), name).toMatchObject({ timeline: { projectName: 'Weiter' } })
  // Blank text has nothing to lose. Anything else must be the entire content of some file,
  // whatever that file is called now.
  if (text.trim() && file !== '.lock' && !isSound(file, text))
    expect((await everyText(path)).includes(text), `${name} is kept`).toBe(true)
  await releaseLock(path)
}

test('broken projects are all listed; each opens, or an earlier state does, and none loses a file', async () => {
  const broken = await breakProjects(place)
  expect(broken.length).toBeGreaterThan(200)
  const { projects } = await listAllProjects()
  const unseen = broken.filter(({ path }) => !projects.some((entry) => entry.path === path))
  expect(unseen.map(({ name }) => name)).toEqual([])
  // The copies all began with the same manifest, so the ids in it cannot be what tells them apart.
  expect(new Set(projects.map(({ id }) => id)).size).toBe(broken.length)
  for (const entry of projects) {
    expect([typeof entry.name, typeof entry.id, entry.fps > 0]).toEqual(['string', 'string', true])
    // This name stands in the user's own file that one damage links to; seeing it would mean that
    // the link was followed.
    expect(entry.name).not.toBe('geheim')
  }
  // All are carried through even when some fail, and the messages are then compared in one list
  // that names each broken project.
  const ends = await Promise.allSettled(broken.map(openAndSave))
  expect(ends.flatMap((end) => (end.status === 'rejected' ? [messageOf(end.reason)] : []))).toEqual([])
}, 600_000)
