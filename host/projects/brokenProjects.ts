/*
 * Makes one whole project, collects a list of damages for its files and folders, and then gives
 * each damage a copy of its own. The damages come from three sources: general ones such as an
 * emptied file or a link to nowhere, a wrong kind for each value in the JSON files, and a file in
 * the place of a folder. The caller gets back where each copy lies, what is broken in it and which
 * text was left there.
 */
import { execFileSync } from 'node:child_process'
import { cp, lstat, mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { TimelineState } from '@/common/project'
import { releaseLock } from './disk/lock'
import { createProject } from './shelf/createProject'
import { saveTimeline } from './timeline/timelineManager'

const clip = { id: 'c', type: 'video', start: 0, duration: 5, effects: [], keyframes: { scale: [] } }
const tracks = [{ id: 't1', name: 'V', type: 'video', clips: [clip] }] as unknown as TimelineState['tracks']

/** Where the projects lie, and the folder with the user's own files. */
interface Place {
  root: string
  userData: string
}

type Damage = (path: string, text: string, place: Place) => Promise<unknown>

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
    // With something inside, the folder can be neither removed as an empty one nor replaced by
    // renaming a file over it.
    await mkdir(join(path, 'leer'), { recursive: true })
  },
  'a pipe': async (path) => {
    await rm(path)
    // Reading a pipe that nobody writes to waits without end, so code that opens it unchecked
    // hangs instead of failing.
    execFileSync('mkfifo', [path])
  },
  'a link to nowhere': async (path) => {
    await rm(path)
    await symlink('/weg', path)
  },
  'a link to itself': async (path) => {
    await rm(path)
    // Following this link ends in an error of too many links, not in a missing file.
    await symlink(path, path)
  },
  'a link to the user’s keys': async (path, _, place) => {
    await rm(path)
    await mkdir(place.userData, { recursive: true })
    const keys = join(place.userData, 'keys.json')
    await writeFile(keys, '{"project_id":"geheim","name":"geheim","tracks":[]}')
    await symlink(keys, path)
  },
}

/** Every value in a record gets another kind, one at a time. */
function* wrongKinds(value: unknown, whole = (inner: unknown) => inner): Generator<unknown> {
  // A number becomes a text and anything else a number, so the kind differs from the former one,
  // whatever it was.
  yield whole(typeof value === 'number' ? 'x' : 5)
  yield whole(null)
  if (typeof value !== 'object' || value === null) return
  for (const [key, inner] of Object.entries(value)) {
    // Puts the changed value back into a copy of its surroundings, level by level up to the whole
    // record. The original stays as it was, so the next variant starts from it again.
    const around = (other: unknown) =>
      whole(Array.isArray(value) ? value.with(Number(key), other) : { ...value, [key]: other })
    // For `{a: 1}` the results are `5`, `null`, `{a: 'x'}` and `{a: null}`: first the record
    // itself, then what is in it.
    yield* wrongKinds(inner, around)
  }
}

const FILES = ['project.json', 'assets/index.json', 'timeline/timeline_v1.json', 'settings.json', '.lock']

export interface Broken {
  path: string
  file: string
  name: string
  /** What the broken file holds; it must not get lost. */
  text: string
}

/** Projects that differ in one broken thing. */
export async function breakProjects(place: Place): Promise<Broken[]> {
  const made = await createProject('Heil')
  if (!made.success) throw new Error(made.error)
  const sound = made.projectPath
  const asset = { uuid: 'a', type: 'video', filename: 'a.mp4', local_path: 'assets/a.mp4', size: 5 }
  await writeFile(join(sound, 'assets/index.json'), JSON.stringify({ version: '1', assets: { a: asset } }))
  await saveTimeline(sound, { tracks })
  await releaseLock(sound)
  const damages: { file: string; name: string; damage: (path: string) => Promise<unknown> }[] = []
  for (const file of FILES) {
    // Where the file does not exist, this text takes its place. The number is 4194305, one above
    // the highest process id that Linux gives out, so it belongs to no running process.
    const text = await readFile(join(sound, file), 'utf8').catch(() => `{"pid":${2 ** 22 + 1}}`)
    for (const [name, damage] of Object.entries(DAMAGES))
      damages.push({
        file,
        name,
        async damage(path) {
          // The copy may lack this file, and damages that begin with removing it would fail then.
          await writeFile(path, text)
          await damage(path, text, place)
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
      // `lstat` looks at the link itself. With `stat` a link to the user's keys would count as a
      // file, and reading its text would hand out what lies elsewhere. Pipes and folders are left
      // unread, too.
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
  // Only broken projects may remain, since the listing is compared with their number.
  await rm(sound, { recursive: true })
  return broken
}
