import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { dirname, isAbsolute, join, win32 } from 'node:path'
import { getOrMake, isRecord, mapValues, recordIn } from '@/common/basics'
import { filePathOf, toLocalMediaUrl } from '@/common/media'
import { ensureFolder } from '@/host/ground'
import { systemFolder, validatePath } from '@/host/paths'
import { fetchTo } from './fetchFile'
import type { PcPlace } from './place'
import { stageFile } from './staged'

/** The PC decides where its output goes. */
const NOT_SENT = new Set(['outPath', 'outDir', 'out', 'projectPath'])

/** Bytes in JSON. */
interface Packed {
  $base64: string
}

const isPacked = (value: object): value is Packed =>
  '$base64' in value && typeof value.$base64 === 'string' && Object.keys(value).length === 1

const isFile = async (path: string) => (await stat(path).catch(() => null))?.isFile() ?? false

const entriesOf = (value: object, change: (value: unknown) => Promise<unknown>) =>
  Promise.all(Object.entries(value).map(async ([name, entry]) => [name, await change(entry)] as const))

/** Arguments as they travel: bytes as text, and files of this device as the PC's copies of them. */
export async function carried(pc: PcPlace, value: unknown, signal?: AbortSignal): Promise<unknown> {
  if (typeof value === 'string')
    return isAbsolute(value) && (await isFile(value))
      ? (await stageFile(pc, await validatePath(value), signal)).path
      : value
  if (value instanceof Uint8Array) return { $base64: Buffer.from(value).toString('base64') }
  if (Array.isArray(value)) return Promise.all(value.map((entry) => carried(pc, entry, signal)))
  if (!isRecord(value)) return value
  const entries = await entriesOf(value, (entry) => carried(pc, entry, signal))
  return Object.fromEntries(entries.filter(([name]) => !NOT_SENT.has(name)))
}

/** An answer with its bytes. */
export function unpacked(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(unpacked)
  if (!isRecord(value)) return value
  if (isPacked(value)) return Buffer.from(value.$base64, 'base64')
  return mapValues(value, (entry) => unpacked(entry))
}

interface WantedPlace {
  /** Of the first file. */
  file?: string
  folder?: string
}

/** Where the caller wanted what is made for it. */
export async function wantedPlace(args: readonly unknown[]): Promise<WantedPlace> {
  const { outPath, outDir } = recordIn(args[0]) as { outPath?: unknown; outDir?: unknown }
  return {
    ...(outPath ? { file: await validatePath(outPath) } : {}),
    ...(outDir ? { folder: await validatePath(outDir) } : {}),
  }
}

/** One folder here for each over there: what is made again takes the place of what was. */
const usualFolder = (path: string) =>
  join(
    systemFolder('userData'),
    'from-pc',
    createHash('sha256').update(win32.dirname(path)).digest('hex').slice(0, 16),
  )

/** Brings the files that an answer names here, and names them where they lie now. */
export async function withFiles(
  pc: PcPlace,
  answer: unknown,
  { file, folder }: WantedPlace,
): Promise<unknown> {
  const fetched = new Map<string, Promise<string>>()
  /** Only once, though several fields may name it; what is no file over there stays as it is. */
  const bring = async (path: string) => {
    const isFirst = fetched.size === 0
    const target = isFirst && file ? file : join(folder ?? usualFolder(path), win32.basename(path))
    await ensureFolder(dirname(target))
    try {
      await fetchTo(pc, `/files?${new URLSearchParams({ path })}`, target)
      return target
    } catch (error) {
      if ((error as { status?: number }).status === 404) return path
      throw error
    }
  }
  const change = async (value: unknown): Promise<unknown> => {
    if (typeof value === 'string') {
      const path = filePathOf(value)
      // The PC may have another system; these rules take the paths of both.
      if (!win32.isAbsolute(path)) return value
      const here = await getOrMake(fetched, path, () => bring(path))
      return path === value ? here : toLocalMediaUrl(here)
    }
    if (Array.isArray(value)) return Promise.all(value.map(change))
    if (!isRecord(value) || value instanceof Uint8Array) return value
    return Object.fromEntries(await entriesOf(value, change))
  }
  if (!isRecord(answer) || typeof answer.outDir !== 'string') return change(answer)
  // A folder does not come as a whole.
  const { outDir, ...files } = answer
  return { ...((await change(files)) as object), outDir: folder ?? usualFolder(join(outDir, 'file')) }
}
