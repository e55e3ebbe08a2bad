import { randomUUID } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { extname, join, resolve } from 'node:path'
import { isRecord } from '@/common/basics'
import type { ProjectManifest } from '@/common/project'
import type { DesktopApi, OpenRecord } from '@/host/bridge'
import { writeProjectCover } from '@/host/covers'
import { extractTarGz, validateStaged } from '@/host/duz'
import { messageOf, readJsonFile, writeJsonFile } from '@/host/ground'
import { inTempFolder } from '@/host/media'
import {
  fillAside,
  getCurrentProjectPath,
  manifestPath,
  openRoot,
  projectManager,
  readJournal,
} from '@/host/projects'
import type { PcPlace } from '../place'
import { filmOf } from './film'
import { fillIn, PACK_MANIFEST, placeFilm, readPack } from './pack'
import { fetchResult } from './result'
import { type Moves, withPaths } from './rewrite'

type Fetched = Awaited<ReturnType<DesktopApi['remote']['job']['fetchProject']>>

const write = (path: string, value: unknown) => writeJsonFile(path, value, { writeBackup: false })

/** Where the records of a project lie that name files. */
const RECORDS = ['', 'assets', 'timeline', 'metadata']

/** Files outside of the project have another place here. */
async function renameFiles(folder: string, moves: Moves) {
  if (moves.length === 0) return
  for (const part of RECORDS) {
    const names = await readdir(join(folder, part)).catch(() => [])
    for (const name of names.filter((name) => extname(name) === '.json' && name !== PACK_MANIFEST)) {
      const path = join(folder, part, name)
      await write(path, withPaths(await readJsonFile(path), moves))
    }
  }
}

/** Written when a project arrives; a later save means that somebody has worked on it here. */
interface Arrival {
  arrivedAt?: string
}

/** The copy that an earlier request brought, and whether the new state may take its place. */
async function earlierCopy(projectId: string) {
  const { projects } = await projectManager.listAllProjects()
  const path = projects.find(({ id }) => id === projectId)?.path
  if (!path) return null
  const isOpen = resolve(getCurrentProjectPath() ?? '/') === resolve(path)
  const [{ arrivedAt }, { last_saved_at }, unsaved] = await Promise.all([
    readJsonFile<Arrival>(join(path, PACK_MANIFEST)).catch((): Arrival => ({})),
    readJsonFile<ProjectManifest>(manifestPath(path)),
    // Of a process that was killed before it could save.
    readJournal(path).catch(() => true),
  ])
  const isUntouched = arrivedAt !== undefined && arrivedAt === last_saved_at && !unsaved
  return { path, isReplaced: !isOpen && isUntouched }
}

/** What the user did here since stays: then the new state becomes a project of its own. */
async function clearPlace(projectId: string): Promise<string> {
  const earlier = await earlierCopy(projectId)
  if (!earlier) return projectId
  if (earlier.isReplaced) {
    const answer = await projectManager.deleteProject(earlier.path, { projectId, toTrash: true })
    if (answer.success) return projectId
  }
  return randomUUID()
}

/** Loads the project that a job has made and gives it its place among the others; null when there is none. */
export async function fetchProject(
  pc: PcPlace,
  id: string,
  { pack }: OpenRecord,
  signal?: AbortSignal,
): Promise<Fetched | null> {
  if (!isRecord(pack)) return null
  return inTempFolder('pack', async (loaded) => {
    const archive = join(loaded, 'project.tar.gz')
    await fetchResult(pc, `/jobs/${encodeURIComponent(id)}/pack`, archive, { signal })
    return fillAside(await openRoot(), (folder) => unpack(archive, folder, id))
  })
}

async function unpack(archive: string, folder: string, jobId: string): Promise<Fetched> {
  const warnings: string[] = []
  await extractTarGz(archive, folder, warnings)
  const packed = await readPack(folder)
  const { missing, moves } = await fillIn(folder, packed)
  const film = await placeFilm(folder, packed.film, filmOf(jobId))
  // Of whoever had it open there: somebody at work, and edits that were not saved.
  for (const name of ['.lock', 'timeline/unsaved.json']) await rm(join(folder, name), { force: true })
  await renameFiles(folder, moves)
  const manifest = await validateStaged(folder, warnings)
  if (warnings.length > 0) console.warn('[Remote] project of the PC:', warnings.join(' '))

  const projectId = await clearPlace(manifest.project_id)
  const last_saved_at = new Date().toISOString()
  await write(manifestPath(folder), { ...manifest, project_id: projectId, last_saved_at })
  await write(join(folder, PACK_MANIFEST), { arrivedAt: last_saved_at } satisfies Arrival)
  const settled = await projectManager.settleProject(folder)
  if (!settled.success) throw new Error(settled.error)
  const { projectPath } = settled
  await writeProjectCover(projectPath).catch((error) => console.warn('[Remote] cover:', messageOf(error)))
  return {
    projectPath,
    projectId,
    projectName: manifest.name,
    outputPath: film && join(projectPath, film),
    missing,
    chatMessages: withPaths(packed.chatMessages ?? [], [...moves, [packed.project, projectPath]]),
  }
}
