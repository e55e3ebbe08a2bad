/*
 * Tests the import of backend projects end to end: a local server plays the backend, real tar
 * archives and a real short film are loaded, and the results are read back from the projects
 * folder. What the server gives for the archive is set through `archive`, and each request it gets
 * is noted in `asked`. The later tests call the unpacking directly, where a particular archive
 * form or entry name matters. The tests run in order in one module, and the import remembers
 * refused render jobs between them.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import fs, { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { pack as packTar } from 'tar-stream'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { DuzOrigin, ProjectManifest } from '@/common/project'
import { onHostEvent } from '@/host/ground'
import { ffmpegHandler } from '@/host/media'
import { projectManager, scanOrigins, writeOrigin } from '@/host/projects'
import { startServer } from '@/platform/standins/server'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { askBackend } from '../ask'
import { connectBackend, triedPlace } from '../place'
import { retireGoneProjects } from '../retire'
import { materializeDuzProject } from '.'
import { extractTarGz, placeInside } from './unpack'

const place = givenProjectsRoot()
let folder: string
let asked: string[] = []
/**
 * A number is the status with which the backend refuses the archive; a Buffer is the archive
 * itself. It keeps its value from test to test, so a test that imports sets its own first.
 */
let archive: Buffer | number = 404
let server: Awaited<ReturnType<typeof startServer>>
let film: Buffer

beforeAll(async () => {
  await ffmpegHandler.initialize()
  folder = await mkdtemp(join(tmpdir(), 'duz-import-'))
  const path = join(folder, 'film.mp4')
  // Two seconds of a test picture; the length turns up again as the duration of the clip.
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=160x90:r=25:d=2']
  ffmpeg(...picture, '-preset', 'ultrafast', path)
  film = readFileSync(path)
  server = await startServer((request, response) => {
    const { method, url } = request
    // Noted before the key is checked, so refused requests count as well.
    asked.push(`${method} ${url}`)
    const answer = (status: number, body: object | Buffer) =>
      response.writeHead(status).end(Buffer.isBuffer(body) ? body : JSON.stringify(body))
    // The film and the archive come before the key check because the import loads files without
    // the backend's key.
    if (url === '/film') return answer(200, film)
    if (url === '/archive') return answer(200, archive as Buffer)
    if (request.headers.authorization !== 'Bearer key') return answer(401, { detail: 'Unknown key' })
    if (method === 'DELETE') return answer(200, {})
    if (url?.endsWith('/project-url'))
      return typeof archive === 'number'
        ? answer(archive, { detail: 'Nicht da.' })
        : answer(200, { url: `${server.url}/archive` })
    // Any other path gets the project itself. Two source files share the name `a.mp4` and differ
    // in size, 9 and 6, so a match by name alone would be ambiguous.
    answer(200, {
      name: 'Am Meer: Teil 1',
      instruction: 'Ruhig',
      latest_job: { id: 'job-1' },
      output_url: `${server.url}/film`,
      recipe: {
        render_settings: { width: 1080, height: 1920, fps: 25 },
        source_files: [
          { id: 6, filename: 'a.mp4', file_size: 9 },
          { id: 7, filename: 'a.mp4', file_size: 6 },
        ],
      },
    })
  })
  connectBackend({ baseUrl: () => server.url, key: async () => 'key' })
})
afterAll(async () => {
  await server.close()
  await rm(folder, { recursive: true })
})
beforeEach(() => {
  asked = []
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
})

const SEA = { uuid: 'm1', type: 'video', filename: 'a.mp4', size: 6 }
/**
 * `m2` is listed but has no file, which must give a warning. `note` is a field the import doesn't
 * know and must keep, and `.lock` must not arrive.
 */
const PROJECT = {
  'project.json': { project_id: 'own-id', name: 'x', note: 'bleibt' },
  'timeline/timeline_v1.json': { tracks: [] },
  'assets/index.json': {
    assets: {
      m1: { ...SEA, storage: 'internal', local_path: 'assets/a.mp4' },
      m2: { uuid: 'm2', type: 'video', filename: 'b.mp4', storage: 'internal', local_path: 'assets/b.mp4' },
    },
  },
  'assets/a.mp4': 'film',
  '.lock': {},
}

/** A project as the backend packs it, with links that lead out of it. */
async function pack(files: Record<string, unknown> = PROJECT): Promise<Buffer> {
  const root = await mkdtemp(join(folder, 'pack-'))
  for (const [name, content] of Object.entries(files)) {
    await mkdir(join(root, 'project', name, '..'), { recursive: true })
    // The content is written as JSON, so the text `film` becomes 6 bytes with its quotes. That is
    // the size in SEA, and it picks source file 7 rather than 6.
    await writeFile(join(root, 'project', name), JSON.stringify(content))
  }
  await symlink(folder, join(root, 'project/out'))
  // The second entry is renamed while packing, so it lies under `project/out`, which the archive
  // has already made a link to `folder`. Unpacking that followed the link would write `stray`
  // outside the project.
  const entries = ['--transform', 's,^stray,project/out/stray,', 'project', 'stray']
  await writeFile(join(root, 'stray'), 'through the link')
  return execFileSync('tar', ['-cz', '--format=pax', '-C', root, ...entries])
}

// The address has a leading space, no scheme and a trailing slash, and must still be usable.
test('another backend is tried at its address as people type it', async () => {
  const place = triedPlace({ baseUrl: ` ${server.url.replace('http://', '')}/`, key: 'key' })
  expect(await askBackend('/v1/dashboard/projects', { place })).toMatchObject({ isOk: true })
})

const run = (id: string, tell = vi.fn()) => materializeDuzProject({ duzProjectId: id }, tell)
const manifestOf = async (path: string): Promise<ProjectManifest> =>
  JSON.parse(await readFile(join(path, 'project.json'), 'utf8'))

test('a project comes with its timeline and media; asked for twice it is one folder and one request', async () => {
  archive = await pack()
  const tell = vi.fn()
  const [first, second] = await Promise.all([run('12', tell), run('12')])
  if (!first.success) throw new Error(first.error)
  // The very same object, not just an equal one: the second call joined the first.
  expect(second).toBe(first)
  expect(first).toMatchObject({
    mode: 'tarball',
    projectId: 'own-id',
    warnings: ['Asset fehlt im Archiv: b.mp4'],
  })
  expect(first.projectPath).toBe(join(place.root, 'Am Meer Teil 1'))
  expect(await manifestOf(first.projectPath)).toMatchObject({
    name: 'Am Meer Teil 1',
    note: 'bleibt',
    duz_origin: {
      duz_project_id: '12',
      source_file_by_media_id: { m1: 7 },
      size_by_media_id: { m1: 6 },
      mode: 'tarball',
    },
  })
  expect(readdirSync(first.projectPath)).not.toContain('.lock')
  // `out/stray` exists inside the project and not in `folder`, so `out` became a real folder and
  // not the link.
  expect([existsSync(join(first.projectPath, 'out/stray')), existsSync(join(folder, 'stray'))]).toEqual([
    true,
    false,
  ])
  // Checks that these phases occur, not their order.
  expect(tell.mock.calls.map(([{ phase }]) => phase)).toEqual(
    expect.arrayContaining(['resolving', 'download', 'extract', 'verify', 'cover', 'done']),
  )

  asked = []
  expect(await run('12')).toMatchObject({
    alreadyExisted: true,
    projectPath: first.projectPath,
    projectId: 'own-id',
  })
  // The second import is answered from the origin in the project folder, without asking the
  // backend.
  expect(asked).toEqual([])
})

test('only where there is no project the film stands for it', async () => {
  // A 500 says nothing about whether there is a project, so the import fails and the film is not
  // taken.
  archive = 500
  expect(await run('13')).toMatchObject({ success: false, error: 'Nicht da.' })
  // Not an archive at all. The first time this happens for a render job the user is asked to try
  // again; `job-1` is remembered as refused from here on.
  archive = Buffer.from('kein Archiv')
  expect(await run('13')).toMatchObject({
    success: false,
    error: expect.stringMatching(/beschädigt.*noch einmal/),
  })
  // A failed import must leave no origin behind, or the next attempt would take the project as
  // already there.
  expect((await scanOrigins()).has('13')).toBe(false)

  archive = 404
  // The wished name is taken beforehand, which forces the `(2)`.
  await mkdir(join(place.root, 'Am Meer Teil 1'))
  const made = await run('13')
  if (!made.success) throw new Error(made.error)
  expect(made).toMatchObject({ mode: 'output', warnings: ['Projektarchiv nicht verwendbar: Nicht da.'] })
  expect(await manifestOf(made.projectPath)).toMatchObject({
    name: 'Am Meer Teil 1 (2)',
    fps: 25,
    resolution: { width: 1080, height: 1920 },
  })
  const timeline = JSON.parse(await readFile(join(made.projectPath, 'timeline/timeline_v1.json'), 'utf8'))
  expect(timeline.tracks[0].clips).toMatchObject([{ title: 'Target 1', duration: 2 }])
  expect(existsSync(join(made.projectPath, 'draft_cover.jpg'))).toBe(true)

  // One that stays no project: the film is better than nothing.
  archive = await pack({ 'project.json': {} })
  // The film comes at the first attempt here, because the server names `job-1` for each project
  // and that job was already refused above. Run alone, this import would ask for another try.
  expect(await run('14')).toMatchObject({
    mode: 'output',
    warnings: ['Projektarchiv nicht verwendbar: project.json ohne project_id'],
  })
  // The first 200 bytes of a good archive, as after a broken transfer.
  archive = (await pack()).subarray(0, 200)
  expect(await run('18'), 'cut off').toMatchObject({
    mode: 'output',
    warnings: ['Projektarchiv nicht verwendbar: Das Archiv des Projekts ist beschädigt.'],
  })
  archive = await pack({ 'project.json': PROJECT['project.json'] })
  expect(await run('17'), 'without a timeline').toMatchObject({ mode: 'output' })
  // Neither the failed nor the successful imports may leave a hidden folder in the projects root.
  expect(readdirSync(place.root).filter((name) => name.startsWith('.'))).toEqual([])
})

test('a copy has no counterpart; the original’s goes when nothing of it is left', async () => {
  archive = await pack()
  const made = await run('14')
  if (!made.success) throw new Error(made.error)
  const copy = await projectManager.copyProject(made.projectPath, 'Kopie')
  if (!copy.success) throw new Error(copy.error)
  expect((await manifestOf(copy.projectPath)) as { duz_origin?: DuzOrigin }).not.toHaveProperty('duz_origin')
  // Starts the listening that deletes at the backend; what it returns stops that again after the
  // test.
  onTestFinished(retireGoneProjects())
  asked = []
  await projectManager.deleteProject(copy.projectPath, { force: true })
  await projectManager.deleteProject(made.projectPath, { force: true, toTrash: true })
  const [trashed] = (await projectManager.listTrashedProjects()).projects
  // Neither deleting the copy for good nor moving the original to the trash asks the backend
  // anything, since the original can still be restored.
  expect(asked).toEqual([])
  await projectManager.purgeTrash({ entryName: trashed!.entryName })
  // Waits because the request may reach the server after the purge has returned.
  await vi.waitFor(() => expect(asked).toEqual(['DELETE /v1/dashboard/projects/14']))
})

test('an import that breaks off late leaves the project at the backend, where its only copy is', async () => {
  // Made aside and given an origin, as an import stands shortly before it is settled. Deleting it
  // is what the import does when it fails there, and no event may follow.
  const made = await projectManager.createProject('Am Meer', { aside: true })
  if (!made.success) throw new Error(made.error)
  await writeOrigin(made.projectPath, { duz_project_id: '15' } as DuzOrigin)
  const hear = vi.fn()
  onTestFinished(onHostEvent('importedProjectGone', hear))
  expect(await projectManager.deleteProject(made.projectPath, { force: true })).toEqual({ success: true })
  expect(hear).not.toHaveBeenCalled()
})

test('an archive that would fill the disk is given up before it does', async () => {
  const packed = packTar()
  // The header promises 2 ** 52 bytes, about 4.5 million GB, while hardly anything is sent.
  const entry = packed.entry({ name: 'project/assets/film.mp4', size: 2 ** 52 })
  entry.write('film')
  // Only the first chunk that the packer emits goes into the archive, so the refusal has to come
  // from the announced size.
  const [head] = await once(packed, 'data')
  archive = gzipSync(head)
  const answer = await run('16')
  // Lack of space is neither a 404 nor a damaged archive, so the film doesn't stand in.
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining('zu wenig Platz') })
  expect(readdirSync(place.root).filter((name) => name.startsWith('.'))).toEqual([])
})

test('so is one in an old form, which another program reads', async () => {
  const into = await mkdtemp(join(folder, 'old-'))
  await mkdir(join(into, 'project'))
  await writeFile(join(into, 'project/film.mp4'), Buffer.alloc(2 * 1024 ** 2))
  const packed = join(into, 'a.tar.gz')
  execFileSync('tar', ['-czf', packed, '--format=v7', '-C', into, 'project'])
  // The source goes away, so whatever is found later came out of the archive.
  await rm(join(into, 'project'), { recursive: true })
  // Reports 257 MB free. The film of 2 MB alone would fit, so the refusal shows that room is kept
  // in reserve.
  const statfs = vi.spyOn(fs, 'statfs').mockResolvedValue({ bavail: 257, bsize: 1024 ** 2 } as never)
  onTestFinished(() => statfs.mockRestore())
  await expect(extractTarGz(packed, into, [])).rejects.toThrow('zu wenig Platz')
  // Refused without leaving anything unpacked.
  expect(readdirSync(into)).toEqual(['a.tar.gz'])
  statfs.mockRestore()
  await extractTarGz(packed, into, [])
  // The film lies directly in the folder: the leading `project` is stripped.
  expect(readdirSync(into)).toContain('film.mp4')
})

// The first folder is dropped and the rest is the place inside the project. Null means no place:
// paths that climb out, backslashes, absolute paths, drive letters and the top folder itself.
test.each([
  ['project/assets/a.mp4', 'assets/a.mp4'],
  ['./project/a', 'a'],
  ['project/../../etc/x', null],
  ['project\\..\\x', null],
  ['/etc/x', null],
  ['C:\\x\\y', null],
  ['project', null],
])('an entry called %s lies at %s', (name, inside) => expect(placeInside(name)).toBe(inside))
