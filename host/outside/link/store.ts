import { createHash, randomBytes } from 'node:crypto'
import { readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import {
  ensureFolder,
  isEqualOrUnder,
  makeWhole,
  readJsonFile,
  withFileAlone,
  writeJsonFile,
} from '@/host/ground'
import { systemFolder } from '@/host/paths'

/** What was loaded from a link; its folder below `link-downloads` has the entry's key as name. */
export interface StoredLink {
  url: string
  title: string
  fileName: string
  bytes: number
  usedAt: number
  /** Its sound was asked for in this one. */
  language?: string
  /** A project plays the file from here. */
  isKept?: boolean
}

type Index = Record<string, StoredLink>

const DAY_MS = 24 * 60 * 60 * 1000
const USUAL_LIMIT_GB = 20
const limitBytes = () => (Number(process.env.ZQ_LINK_STORE_GB) || USUAL_LIMIT_GB) * 1e9

const root = () => join(systemFolder('userData'), 'link-downloads')
const indexFile = () => join(systemFolder('userData'), 'link-downloads.json')

const readIndex = () =>
  readJsonFile<Index>(indexFile())
    .catch(() => readJsonFile<Index>(`${indexFile()}.bak`))
    .catch((): Index => ({}))

/** Changes what is known of the loaded files, one change after the other. */
const changeIndex = <T>(change: (index: Index) => T | Promise<T>): Promise<T> =>
  withFileAlone(indexFile(), async () => {
    const index = await readIndex()
    const answer = await change(index)
    await writeJsonFile(indexFile(), index)
    return answer
  })

export const keyOf = (...what: unknown[]) =>
  createHash('sha256').update(JSON.stringify(what)).digest('hex').slice(0, 16)

const folderOf = (key: string) => join(root(), key)
export const pathOf = (key: string, { fileName }: Pick<StoredLink, 'fileName'>) =>
  join(folderOf(key), fileName)

const isWhole = async (key: string, entry: StoredLink) =>
  (await stat(pathOf(key, entry)).catch(() => null))?.size === entry.bytes

/** What was loaded before and is still there. */
export async function findStored(key: string): Promise<StoredLink | null> {
  const entry = (await readIndex())[key]
  if (!entry || !(await isWhole(key, entry))) return null
  await changeIndex((index) => {
    if (index[key]) index[key].usedAt = Date.now()
  })
  return entry
}

/** The files that go, oldest first, until the rest fits; those of the last day may still be worked with. */
export function leavers(index: Index, limit: number, now = Date.now()): string[] {
  let sum = Object.values(index).reduce((bytes, entry) => bytes + entry.bytes, 0)
  const old = Object.entries(index)
    .filter(([, entry]) => !entry.isKept && now - entry.usedAt > DAY_MS)
    .sort(([, a], [, b]) => a.usedAt - b.usedAt)
  const gone: string[] = []
  for (const [key, { bytes }] of old) {
    if (sum <= limit) break
    sum -= bytes
    gone.push(key)
  }
  return gone
}

/** Notes a file that now lies in its folder, and makes room for it. */
export async function addStored(
  key: string,
  entry: Pick<StoredLink, 'url' | 'title' | 'fileName' | 'language'>,
) {
  const { size: bytes } = await stat(pathOf(key, entry))
  await changeIndex(async (index) => {
    index[key] = { ...entry, bytes, usedAt: Date.now(), isKept: index[key]?.isKept }
    for (const old of leavers(index, limitBytes())) {
      delete index[old]
      await rm(folderOf(old), { recursive: true, force: true })
    }
  })
}

const ownerOf = (index: Index, path: string) =>
  Object.entries(index).find(([key, entry]) => pathOf(key, entry) === path)?.[1]

/** Where a file came from, and in which language it was asked for. */
export async function originOf(path: string): Promise<{ url: string | null; language?: string }> {
  const { url = null, language } = ownerOf(await readIndex(), path) ?? {}
  return { url, ...(language && { language }) }
}

/** A project that plays a loaded file from where it lies must not lose it. */
export async function keepFor(path: string): Promise<void> {
  if (!isEqualOrUnder(path, root())) return
  await changeIndex((index) => {
    const entry = ownerOf(index, path)
    if (entry) entry.isKept = true
  })
}

/** Removes a file that was copied to where it is needed; one that a project plays from here stays. */
export async function forgetFile(path: string): Promise<void> {
  if (!isEqualOrUnder(path, root())) return
  await changeIndex(async (index) => {
    const key = Object.keys(index).find((one) => pathOf(one, index[one]!) === path)
    if (!key || index[key]!.isKept) return
    delete index[key]
    await rm(folderOf(key), { recursive: true, force: true })
  })
}

/** Half-made downloads of a host that was killed. What is whole may be played by a project, known here or not. */
export async function removeLeftovers(): Promise<void> {
  const there = await readdir(root()).catch(() => [])
  for (const name of there)
    if (name.includes('.')) await rm(join(root(), name), { recursive: true, force: true })
}

/** Fills a folder beside the entry's place and puts it there once everything in it is whole. */
export async function fillFolder<T>(key: string, fill: (folder: string) => Promise<T>): Promise<T> {
  const part = `${folderOf(key)}.${randomBytes(4).toString('hex')}`
  await ensureFolder(part)
  return makeWhole(part, async () => {
    const answer = await fill(part)
    await rm(folderOf(key), { recursive: true, force: true })
    await rename(part, folderOf(key))
    return answer
  })
}
