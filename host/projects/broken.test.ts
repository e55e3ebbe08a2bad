import { execFileSync } from 'node:child_process'
import { cp, lstat, mkdir, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import { mendTimeline, type TimelineState } from '@/common/project'
import { messageOf } from '@/host/ground'
import { createProject } from './createProject'
import { listAllProjects } from './listProjects'
import { releaseLock } from './lock'
import { mendManifest } from './mendManifest'
import { openProject } from './openProject'
import { givenProjectsRoot } from './testProjects'
import { loadTimeline, saveTimeline } from './timelineManager'

const place = givenProjectsRoot()

const clip = { id: 'c', type: 'video', start: 0, duration: 5, effects: [], keyframes: { scale: [] } }
const tracks = [{ id: 't1', name: 'V', type: 'video', clips: [clip] }] as unknown as TimelineState['tracks']

type Damage = (path: string, text: string) => Promise<unknown>

const DAMAGES: Record<string, Damage> = {
  'cut off': (path, text) => writeFile(path, text.slice(0, text.length * 0.6)),
  emptied: (path) => writeFile(path, ''),
  'full of zeros': (path) => writeFile(path, Buffer.alloc(900)),
  gone: (path) => rm(path),
  'marked as text': (path, text) => writeFile(path, `\uFEFF${text}`),
  'another program’s': (path) => writeFile(path, '{"name":"web","version":"1.0.0","scripts":{}}'),
  'a list': (path) => writeFile(path, '[1,2]'),
  null: (path) => writeFile(path, 'null'),
  'a folder': async (path) => {
    await rm(path)
    await mkdir(join(path, 'leer'), { recursive: true })
  },
  'a pipe': async (path) => {
    await rm(path)
    execFileSync('mkfifo', [path])
  },
  'a link to nowhere': async (path) => {
    await rm(path)
    await symlink('/weg', path)
  },
  'a link to itself': async (path) => {
    await rm(path)
    await symlink(path, path)
  },
  'a link to the user’s keys': async (path) => {
    await rm(path)
    await mkdir(place.userData, { recursive: true })
    const keys = join(place.userData, 'keys.json')
    await writeFile(keys, '{"project_id":"geheim","name":"geheim","tracks":[]}')
    await symlink(keys, path)
  },
}

/** Every value in a record gets another kind, one at a time. */
function* wrongKinds(value: unknown, whole = (inner: unknown) => inner): Generator<unknown> {
  yield whole(typeof value === 'number' ? 'x' : 5)
  yield whole(null)
  if (typeof value !== 'object' || value === null) return
  for (const [key, inner] of Object.entries(value)) {
    const around = (other: unknown) =>
      whole(Array.isArray(value) ? value.with(Number(key), other) : { ...value, [key]: other })
    yield* wrongKinds(inner, around)
  }
}

const FILES = ['project.json', 'assets/index.json', 'timeline/timeline_v1.json', 'settings.json', '.lock']

interface Broken {
  path: string
  file: string
  name: string
  /** What the broken file holds; it must not get lost. */
  text: string
}

/** Projects that differ in one broken thing. */
async function breakProjects(): Promise<Broken[]> {
  const made = await createProject('Heil')
  if (!made.success) throw new Error(made.error)
  const sound = made.projectPath
  const asset = { uuid: 'a', type: 'video', filename: 'a.mp4', local_path: 'assets/a.mp4', size: 5 }
  await writeFile(join(sound, 'assets/index.json'), JSON.stringify({ version: '1', assets: { a: asset } }))
  await saveTimeline(sound, { tracks })
  await releaseLock(sound)
  const damages: { file: string; name: string; damage: (path: string) => Promise<unknown> }[] = []
  for (const file of FILES) {
    const text = await readFile(join(sound, file), 'utf8').catch(() => `{"pid":${2 ** 22 + 1}}`)
    for (const [name, damage] of Object.entries(DAMAGES))
      damages.push({
        file,
        name,
        async damage(path) {
          await writeFile(path, text)
          await damage(path, text)
        },
      })
    if (file === '.lock') continue
    for (const other of wrongKinds(JSON.parse(text)))
      damages.push({
        file,
        name: JSON.stringify(other),
        damage: (path) => writeFile(path, JSON.stringify(other)),
      })
  }
  for (const file of ['assets', 'timeline', 'cache', 'logs'])
    damages.push({
      file,
      name: 'a file',
      async damage(path) {
        await rm(path, { recursive: true })
        await writeFile(path, 'x')
      },
    })
  const broken = await Promise.all(
    damages.map(async ({ file, name, damage }, i) => {
      const path = join(place.root, `P${String(i).padStart(3, '0')}`)
      await cp(sound, path, { recursive: true })
      await damage(join(path, file))
      const isFile = await lstat(join(path, file)).then(
        (found) => found.isFile(),
        () => false,
      )
      return {
        path,
        file,
        name: `${file}: ${name}`,
        text: isFile ? await readFile(join(path, file), 'utf8') : '',
      }
    }),
  )
  await rm(sound, { recursive: true })
  return broken
}

async function everyText(path: string): Promise<string[]> {
  const entries = await readdir(path, { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile())
  return Promise.all(files.map((entry) => readFile(join(entry.parentPath, entry.name), 'utf8')))
}

/** Whether a file could be used as it was: then it is changed, not replaced. */
function isSound(file: string, text: string): boolean {
  try {
    const value = JSON.parse(text.replace(/^\uFEFF/, ''))
    if (file === 'project.json') return isDeepStrictEqual(mendManifest(value, 'x'), value)
    return file.startsWith('timeline/') && mendTimeline(value)?.timeline === value
  } catch {
    return false
  }
}

async function openAndSave({ path, file, name, text }: Broken) {
  expect(await openProject(path), name).toMatchObject({ success: true })
  let opened = await loadTimeline(path)
  if (!opened.success) {
    expect(opened.error, name).toMatch(/Timeline|Datei|Ordner|Es fehlt|Verknüpfung/)
    const [snapshot] = (await readdir(join(path, 'timeline/history'))).sort().reverse()
    // A file in the place of the folder has taken the earlier states along.
    opened = snapshot ? await loadTimeline(path, snapshot.replace('.json', '')) : opened
  }
  if (file !== 'timeline') expect(opened, name).toMatchObject({ success: true })
  expect(await saveTimeline(path, { projectName: 'Weiter' }, false), name).toMatchObject({ success: true })
  expect(await loadTimeline(path), name).toMatchObject({ timeline: { projectName: 'Weiter' } })
  if (text.trim() && file !== '.lock' && !isSound(file, text))
    expect((await everyText(path)).includes(text), `${name} is kept`).toBe(true)
  await releaseLock(path)
}

test('broken projects are all listed; each opens, or an earlier state does, and none loses a file', async () => {
  const broken = await breakProjects()
  expect(broken.length).toBeGreaterThan(200)
  const { projects } = await listAllProjects()
  const unseen = broken.filter(({ path }) => !projects.some((entry) => entry.path === path))
  expect(unseen.map(({ name }) => name)).toEqual([])
  expect(new Set(projects.map(({ id }) => id)).size).toBe(broken.length)
  for (const entry of projects) {
    expect([typeof entry.name, typeof entry.id, entry.fps > 0]).toEqual(['string', 'string', true])
    expect(entry.name).not.toBe('geheim')
  }
  const ends = await Promise.allSettled(broken.map(openAndSave))
  expect(ends.flatMap((end) => (end.status === 'rejected' ? [messageOf(end.reason)] : []))).toEqual([])
}, 240_000)
