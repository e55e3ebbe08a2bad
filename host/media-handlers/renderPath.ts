import { constants } from 'node:fs'
import { access, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { fitFileName } from '@/common/names'
import { ensureFolder, messageOf } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { systemFolder, validatePath } from '@/host/paths'

const UNNAMED = 'ki_schnitt'
/** Leaves room for the time and a number. */
const MOST_BYTES = 200

/** The name of a render that nobody chose: its time keeps a second one from replacing the first. */
export function renderName(name: unknown, now = new Date()): string {
  const base = String(name || UNNAMED)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '_')
    .slice(0, 120)
    .trim()
  const time = now.toISOString().slice(0, 19).replace('T', '_').replaceAll(':', '-')
  return `${time}_${/^\.{0,2}$/.test(base) ? UNNAMED : fitFileName(base, '', MOST_BYTES)}.mp4`
}

async function folderOf(projectPath: string): Promise<string> {
  const project = await validatePath(projectPath)
  // Made anew, it would stand where the disk of the project belongs.
  await stat(project)
  const folder = join(project, 'Renders')
  await ensureFolder(folder)
  await access(folder, constants.W_OK)
  return folder
}

export function registerRenderPathHandler() {
  handleAnswering('export:renderPath', async (_, name, projectPath) => {
    const inProject = projectPath
      ? await folderOf(projectPath).catch((error) =>
          // A render in the wrong folder beats no render.
          console.warn('[IPC] Render goes to the downloads folder:', projectPath, messageOf(error)),
        )
      : null
    const folder = inProject || systemFolder('downloads')
    await ensureFolder(folder)
    return { success: true as const, path: join(folder, renderName(name)) }
  })
}
