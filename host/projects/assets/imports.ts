import { readdir, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { isOwnPlace, mayFail } from '@/host/ground'
import { isRunning } from '@/platform/processes'
import { COMPUTER } from '../disk/computer'
import { MEDIA_FOLDERS } from '../disk/layout'
import { timeThere } from '../disk/lock'
import { loadIndex } from './assetIndex'

const MARK = '.importing'
const DISPLAY_FOLDER = 'assets/media/display'
/** On another computer nobody can ask whether the program still runs. */
const FORGOTTEN_MS = 24 * 60 * 60 * 1000

const running = new Set<string>()

const FOLDERS = [...Object.values(MEDIA_FOLDERS), DISPLAY_FOLDER, 'assets/proxies']

/** Its name says who imports: a program can be killed before it has written anything into a file. */
const markOf = (projectPath: string, uuid: string) =>
  join(projectPath, 'assets', `${uuid}.${process.pid}.${COMPUTER}${MARK}`)

/**
 * Notes that files named after this medium are being placed or deleted. Whatever ends the program while they have no
 * record, the next one knows that they are nobody's. Answers what removes the note.
 */
export async function noteImport(projectPath: string, uuid: string): Promise<() => Promise<void>> {
  const mark = markOf(projectPath, uuid)
  running.add(uuid)
  await writeFile(mark, '').catch((error) => {
    running.delete(uuid)
    // Nobody knows this file; its folder is what refuses.
    throw Object.assign(error, { path: dirname(mark) })
  })
  return async () => {
    await rm(mark, { force: true })
    running.delete(uuid)
  }
}

/** The notes of programs that have ended. */
async function interruptedMarks(projectPath: string) {
  const folder = join(projectPath, 'assets')
  if (!(await isOwnPlace(join(folder, MARK), projectPath))) return []
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(MARK))
  const marks = await Promise.all(
    names.map(async (name) => {
      const [uuid = '', pid, ...host] = basename(name, MARK).split('.')
      const path = join(folder, name)
      const isOver =
        host.join('.') !== COMPUTER
          ? (await timeThere(folder)) - (await stat(path)).mtimeMs > FORGOTTEN_MS
          : Number(pid) === process.pid
            ? !running.has(uuid)
            : !isRunning(Number(pid))
      return isOver && uuid ? [{ path, uuid }] : []
    }),
  )
  return marks.flat()
}

/** Removes what interrupted imports have copied. Imports that are still running keep theirs. */
export async function clearInterruptedImports(projectPath: string): Promise<number> {
  let removed = 0
  await mayFail('[AssetRegistry] Interrupted imports stay:', async () => {
    const interrupted = await interruptedMarks(projectPath)
    if (interrupted.length === 0) return
    const { assets } = await loadIndex(projectPath)
    const known = new Set(
      Object.values(assets).flatMap((record) => [record.local_path, record.display_path, record.proxy_path]),
    )
    const lost = interrupted.flatMap(({ uuid }) => [`${uuid}.`, `${uuid}_`])
    for (const folder of FOLDERS) {
      if (!(await isOwnPlace(join(projectPath, folder, MARK), projectPath))) continue
      const files = await readdir(join(projectPath, folder)).catch(() => [])
      for (const file of files) {
        // A medium that was being gathered has a record already, which names its former place.
        if (!lost.some((start) => file.startsWith(start)) || known.has(`${folder}/${file}`)) continue
        await rm(join(projectPath, folder, file), { force: true })
        removed++
      }
    }
    for (const { path } of interrupted) await rm(path, { force: true })
  })
  if (removed) console.log(`[AssetRegistry] Removed ${removed} file(s) of interrupted imports`)
  return removed
}
