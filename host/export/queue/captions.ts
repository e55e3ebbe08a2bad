import { createHash } from 'node:crypto'
import { readFile, stat, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { listIn } from '@/common/basics'
import type { CaptionSidecar, QueuedExport } from '@/common/export'
import { messageOf, pathExists, readJsonFile, replaceFile, withFileAlone, writeJsonFile } from '@/host/ground'
import { systemFolder } from '@/host/paths'

/** When a file was last changed; null when there is none. */
export const changedAt = async (path: string) => (await stat(path).catch(() => null))?.mtimeMs ?? null

const listFile = () => join(systemFolder('userData'), 'written-captions.json')
const MOST_KEPT = 2000

const printOf = (path: string, text: string | Buffer) =>
  createHash('sha256')
    .update(`${resolve(path)}\n`)
    .update(text)
    .digest('hex')

const writtenHere = async () => listIn(await readJsonFile(listFile()).catch(() => null))

const remember = (print: string) =>
  withFileAlone(listFile(), async () => {
    const others = (await writtenHere()).filter((other) => other !== print)
    await writeJsonFile(listFile(), [print, ...others].slice(0, MOST_KEPT), { writeBackup: false })
  })

/** Earlier versions kept no list, but wrote captions right after their film. */
const SOON_MS = 2000

/** Captions that nobody has touched since are replaced. Others are somebody's own work: they stay, and the new ones get a number. */
async function writeSidecar(
  outputPath: string,
  { extension, suffix, text }: CaptionSidecar,
  replacedFilm: number | null,
): Promise<string> {
  const mayReplace = async (path: string) => {
    if (!(await pathExists(path))) return true
    if (replacedFilm && Math.abs(((await changedAt(path)) ?? 0) - replacedFilm) <= SOON_MS) return true
    const there = await readFile(path).catch(() => null)
    return there !== null && (await writtenHere()).includes(printOf(path, there))
  }
  const base = outputPath.replace(/\.[^./\\]+$/, '') + suffix
  let path = `${base}.${extension}`
  for (let number = 2; !(await mayReplace(path)); number++) path = `${base} (${number}).${extension}`
  await replaceFile(path, (part) => writeFile(part, text))
  await remember(printOf(path, text)).catch((error) =>
    console.error('[Export] Captions will count as written by hand:', messageOf(error)),
  )
  return path
}

export async function writeSidecars(
  { outputPath, sidecars = [] }: QueuedExport,
  /** When the film that stood there before was written. */
  replacedFilm: number | null,
) {
  const sidecarPaths: string[] = []
  const warnings: string[] = []
  for (const sidecar of sidecars)
    try {
      sidecarPaths.push(await writeSidecar(outputPath, sidecar, replacedFilm))
      warnings.push(...sidecar.warnings)
    } catch (error) {
      warnings.push(`Die Untertitel konnten nicht gespeichert werden: ${messageOf(error)}`)
    }
  return { sidecarPaths, warnings }
}
