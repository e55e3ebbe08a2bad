/*
 * Keeps note of which project of the editing backend a local project came from, and finds local
 * projects by that id. The note is written to a file of its own and into the manifest, and read
 * back in the same order, so either one is enough.
 */
import { join } from 'node:path'
import { isRecord } from '@/common/basics'
import type { DuzOrigin } from '@/common/project'
import { readJsonFile, writeJsonFile } from '@/host/ground'
import { manifestPath, ORIGIN_SIDECAR } from '../disk/layout'
import { getBasePath } from '../disk/root'
import { changeManifest } from '../manifest/manifestFile'
import { candidatesIn, isProjectFolder, projectsIn } from '../shelf/contents'

/**
 * An id of 0 counts; null, a missing id and an empty text do not.
 */
const isOrigin = (value: unknown): value is DuzOrigin =>
  isRecord(value) && value.duz_project_id != null && value.duz_project_id !== ''

/** Which project of the editing backend this one was; its own file outlives a damaged manifest. */
export async function readOrigin(projectPath: string): Promise<DuzOrigin | null> {
  const own = await readJsonFile(join(projectPath, ORIGIN_SIDECAR)).catch(() => null)
  if (isOrigin(own)) return own
  const manifest = await readJsonFile(manifestPath(projectPath)).catch(() => null)
  const noted = isRecord(manifest) ? manifest.duz_origin : null
  return isOrigin(noted) ? noted : null
}

export async function writeOrigin(projectPath: string, origin: DuzOrigin): Promise<void> {
  // Written first: should the manifest fail to change, `readOrigin` finds the new origin here
  // already.
  await writeJsonFile(join(projectPath, ORIGIN_SIDECAR), origin, { writeBackup: false })
  await changeManifest(projectPath, (manifest) => ({ ...manifest, duz_origin: origin }))
}

export interface FoundOrigin {
  projectPath: string
  origin: DuzOrigin
}

export async function scanOrigins(): Promise<Map<string, FoundOrigin>> {
  const found = new Map<string, FoundOrigin>()
  const look = async (projectPath: string) => {
    const origin = await readOrigin(projectPath)
    // As text, the ids 7 and "7" share one entry. If two projects name the same origin, the one
    // looked at last stays.
    if (origin) found.set(String(origin.duz_project_id), { projectPath, origin })
  }
  for (const path of await candidatesIn(getBasePath()).catch(() => [])) {
    if (!(await isProjectFolder(path))) await look(path)
    else for (const project of await projectsIn(path).catch(() => [])) await look(project)
  }
  return found
}
