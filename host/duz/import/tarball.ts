/*
 * Turns a render job of the backend into a local project: asks for the archive's address,
 * downloads and unpacks it, checks it, then writes the manifest anew with its name and origin.
 * From unpacking on, the work happens in the folder that fillAside hands in, and settle gives the
 * path that is returned. Defects that don't stop the import collect in the shared warnings.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { ensureFolder, writeJsonFile } from '@/host/ground'
import { fillAside, manifestPath, ORIGIN_SIDECAR, openRoot } from '@/host/projects'
import { duzGet } from '../ask'
import { type Import, originOf, settle } from './run'
import { buildSourceFileMap, sizesIn, validateStaged } from './staged'
import { extractTarGz } from './unpack'

const write = (path: string, value: unknown) => writeJsonFile(path, value, { writeBackup: false })

export async function writeRecipe(projectPath: string, { detail }: Import): Promise<void> {
  await ensureFolder(join(projectPath, 'metadata'))
  // A job without a recipe still gets the file, with null in it.
  await write(join(projectPath, 'metadata/duz_recipe.json'), { recipe: detail.recipe ?? null })
}

/** The whole project as the backend has written it, with its timeline and all its sources. */
export async function materializeFromTarball(work: Import) {
  const { renderJobId, detail, name, warnings, tell } = work
  tell('resolving', 'Projektarchiv wird angefordert…')
  const { url } = await duzGet<{ url: string }>(`/v1/jobs/${encodeURIComponent(renderJobId!)}/project-url`)
  tell('download', 'Projekt wird geladen…')
  const archive = await work.download(url, 'project.tar.gz')
  return fillAside(await openRoot(), async (folder) => {
    tell('extract', 'Projekt wird entpackt…')
    await extractTarGz(archive, folder, warnings)
    tell('verify', 'Projekt wird geprüft…')
    // Comes before the writes below: it throws for what is no project, and its manifest is their
    // base.
    const manifest = await validateStaged(folder, warnings)
    // Of whoever had it open there: somebody at work, and edits that were not saved.
    for (const name of ['.lock', 'timeline/unsaved.json']) await rm(join(folder, name), { force: true })
    const sourceFiles = await buildSourceFileMap(folder, detail.recipe?.source_files)
    const origin = { ...originOf(work, 'tarball', sourceFiles), size_by_media_id: await sizesIn(folder) }
    const last_saved_at = new Date().toISOString()
    // The spread comes first, so that these three fields replace what the archive brought.
    await write(manifestPath(folder), { ...manifest, name, last_saved_at, duz_origin: origin })
    await writeRecipe(folder, work)
    await write(join(folder, ORIGIN_SIDECAR), origin)
    const projectPath = await settle(work, folder)
    return { projectPath, projectId: manifest.project_id, mode: 'tarball' as const }
  })
}
