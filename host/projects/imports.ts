import { readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { basename, join } from 'node:path'
import { messageOf } from '@/host/ground'
import { loadIndex } from './assetIndex'
import { MEDIA_FOLDERS } from './layout'
import { isRunning } from './lock'

const MARK = '.importing'
const DISPLAY_FOLDER = 'assets/media/display'
/** On another computer nobody can ask whether the program still runs. */
const FORGOTTEN_MS = 24 * 60 * 60 * 1000
const HOST = hostname()

const running = new Set<string>()
const markOf = (projectPath: string, uuid: string) => join(projectPath, 'assets', uuid + MARK)

const FOLDERS = [...Object.values(MEDIA_FOLDERS), DISPLAY_FOLDER]

/**
 * Notes that files named after this medium are being placed. Whatever ends the program before they have a record,
 * the next one knows that they are nobody's. Answers what removes the note.
 */
export async function noteImport(projectPath: string, uuid: string): Promise<() => Promise<void>> {
  const mark = markOf(projectPath, uuid)
  running.add(uuid)
  await writeFile(mark, `${process.pid} ${HOST}`)
  return async () => {
    await rm(mark, { force: true })
    running.delete(uuid)
  }
}

/** Whether the process that placed the files has ended. */
async function isInterrupted(mark: string, uuid: string): Promise<boolean> {
  const [pid, ...host] = (await readFile(mark, 'utf8')).split(' ')
  if (host.join(' ') !== HOST) return Date.now() - (await stat(mark)).mtimeMs > FORGOTTEN_MS
  return Number(pid) === process.pid ? !running.has(uuid) : !isRunning(Number(pid))
}

/** Removes what interrupted imports have copied. Imports that are still running keep theirs. */
export async function clearInterruptedImports(projectPath: string): Promise<number> {
  const names = await readdir(join(projectPath, 'assets')).catch(() => [])
  const marked = names.filter((name) => name.endsWith(MARK)).map((name) => basename(name, MARK))
  if (marked.length === 0) return 0
  let removed = 0
  try {
    const ended = await Promise.all(marked.map((uuid) => isInterrupted(markOf(projectPath, uuid), uuid)))
    const interrupted = marked.filter((_, i) => ended[i])
    if (interrupted.length === 0) return 0
    const { assets } = await loadIndex(projectPath)
    const lost = new Set(interrupted.filter((uuid) => !Object.hasOwn(assets, uuid)))
    for (const folder of FOLDERS) {
      const files = await readdir(join(projectPath, folder)).catch(() => [])
      for (const file of files) {
        if (!lost.has(file.split(/[._]/)[0]!)) continue
        await rm(join(projectPath, folder, file), { force: true })
        removed++
      }
    }
    for (const uuid of interrupted) await rm(markOf(projectPath, uuid), { force: true })
  } catch (error) {
    console.warn('[AssetRegistry] Interrupted imports stay:', messageOf(error))
  }
  if (removed) console.log(`[AssetRegistry] Removed ${removed} file(s) of interrupted imports`)
  return removed
}
