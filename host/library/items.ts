/*
 * Keeps every saved item in a folder of its own, with its texts, its films and a meta.json that
 * describes them. A save fills the folder and writes meta.json at the end, and every reader starts
 * from the id, which must pass the check in itemFolder. Later changes to an item wait for each
 * other in a queue by folder, read meta.json anew and write it back. Absolute paths are added only
 * to what callers get, never to what is stored.
 */
import { constants } from 'node:fs'
import { copyFile, link, readdir, readFile, realpath, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { listIn } from '@/common/basics'
import type { LibraryFile, LibraryItemDraft } from '@/host/bridge'
import {
  createKeyedQueue,
  ensureFolder,
  makeWhole,
  mayFail,
  pathExists,
  readJsonFile,
  withFileAlone,
  writeJsonFile,
} from '@/host/ground'
import { isIdentifier, itemFolder, KINDS, libraryRoot, newIdentifier, ROLES } from './place'

/**
 * One entry in the files of an item, without the null that keep gives for a file it skips.
 */
type KeptFile = NonNullable<Awaited<ReturnType<typeof keep>>>

/**
 * The content of meta.json. Its summary is only the beginning, at most 600 characters;
 * summaryChars counts the whole text, which lies in summary.md.
 */
interface SavedItemMeta {
  id: string
  kind: string
  name: string
  createdAt: string
  thumbnail: string | null
  summary: string
  summaryChars: number
  source: Record<string, unknown>
  project: Record<string, unknown> | null
  hasReference: boolean
  hasTargets: boolean
  files: KeptFile[]
}

const NAME_CHARS = 120
const PREVIEW_CHARS = 600

/**
 * Null and undefined become an empty text, so callers can put their own fallback behind ||.
 * Trimming comes before cutting: a space and 200 letters give 120 letters.
 */
const cleanName = (name: unknown) =>
  String(name ?? '')
    .trim()
    .slice(0, NAME_CHARS)
/**
 * A string is written as it is, so text that is JSON already isn't quoted a second time. The
 * object { plan: 1 } becomes {"plan":1}.
 */
const asText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))
const asRecord = (value: unknown) =>
  value && typeof value === 'object' ? (value as Record<string, unknown>) : null

/** A rename and a late film of one item must not lose each other. */
const changes = createKeyedQueue()

/**
 * The folder is joined in at each read, so the stored entries need only the bare file names.
 */
const withPaths = (folder: string, meta: SavedItemMeta) => ({
  ...meta,
  dir: folder,
  files: meta.files.map((entry) => ({ ...entry, path: join(folder, entry.file) })),
})

/**
 * Throws when meta.json is missing or isn't JSON. The listing relies on this to leave out
 * unfinished folders.
 */
const readStored = async (folder: string) =>
  JSON.parse(await readFile(join(folder, 'meta.json'), 'utf8')) as SavedItemMeta
const writeMeta = (folder: string, meta: SavedItemMeta) =>
  writeJsonFile(join(folder, 'meta.json'), meta, { writeBackup: false })

/** A second name for the same bytes: films are always written as new files, never into old ones. */
async function keep(folder: string, given: LibraryFile, number: number) {
  const { role, path, uploadName } = given ?? {}
  // An unknown role or a missing file is skipped with null, so one bad entry doesn't stop the
  // whole save.
  if (!ROLES.includes(role as never) || !path || !(await pathExists(path))) return null
  // The number keeps two films of the same role apart. A path without an extension gets .mp4: the
  // second file, a target_video, becomes target_video-2.mp4.
  const file = `${role}-${number}${extname(path) || '.mp4'}`
  const target = join(folder, file)
  // Of the file itself: a second name for a link may lead nowhere.
  await link(await realpath(path), target).catch(() => copyFile(path, target, constants.COPYFILE_FICLONE))
  return { role: role!, file, fileName: uploadName || basename(path), originalPath: path }
}

export async function saveItem(userData: string, item: LibraryItemDraft) {
  // Both checks come before the folder is made, so a refused draft leaves nothing on the disk.
  if (!KINDS.includes(item?.kind as never)) throw new Error(`unknown kind: ${item?.kind}`)
  if (item.payload === undefined || item.payload === null) throw new Error('payload is required')
  const id = newIdentifier()
  const folder = itemFolder(userData, id)
  await ensureFolder(folder)
  return makeWhole(folder, async () => {
    const summary = typeof item.summary === 'string' ? item.summary : ''
    const texts = {
      'payload.json': item.payload,
      'reference.json': item.reference,
      'targets.json': item.targets,
      'summary.md': summary,
    }
    // Absent texts get no file at all, while summary.md is written even when it is empty.
    for (const [name, value] of Object.entries(texts))
      if (value !== undefined && value !== null) await writeFile(join(folder, name), asText(value))
    const files: KeptFile[] = []
    // Counts the given entries, skipped ones too: if the first is refused, the second still gets
    // the number 2.
    for (const [i, given] of (item.files ?? []).entries()) {
      const kept = await keep(folder, given, i + 1)
      if (kept) files.push(kept)
    }
    // Only an image held in the data URL itself is kept. A path such as /a/path.png turns into
    // null.
    const { thumbnail } = item
    const meta: SavedItemMeta = {
      id,
      kind: item.kind,
      name: cleanName(item.name) || 'Ohne Namen',
      createdAt: new Date().toISOString(),
      thumbnail: typeof thumbnail === 'string' && thumbnail.startsWith('data:image/') ? thumbnail : null,
      summary: summary.slice(0, PREVIEW_CHARS),
      summaryChars: summary.length,
      source: asRecord(item.source) ?? {},
      project: asRecord(item.project),
      hasReference: Boolean(item.reference),
      hasTargets: Boolean(item.targets),
      files,
    }
    // Last: a folder without it is an item that was never finished.
    await writeMeta(folder, meta)
    return withPaths(folder, meta)
  })
}

type LibraryMeta = Awaited<ReturnType<typeof saveItem>>

/** Lets a project know which saved plan made it. A save never fails for it. */
export async function linkToProject({ id, kind, name, createdAt, project }: LibraryMeta): Promise<void> {
  // Also keeps a deleted project from coming back, since ensureFolder below would make its folder
  // again.
  if (typeof project?.path !== 'string' || !(await pathExists(project.path))) return
  // The list is read and written within one turn of withFileAlone, so two saves at the same time
  // both end up in it. Entries aren't compared: linking an item twice lists it twice.
  const path = join(project.path, 'metadata', 'saved_items.json')
  await mayFail('[Library] The project was not told of the saved item:', async () => {
    await ensureFolder(dirname(path))
    await withFileAlone(path, async () => {
      const list = listIn(await readJsonFile(path).catch(() => null))
      await writeJsonFile(path, [...list, { id, kind, name, savedAt: createdAt }], { writeBackup: false })
    })
  })
}

export async function readMeta(userData: string, id: unknown) {
  const folder = itemFolder(userData, id)
  return withPaths(folder, await readStored(folder))
}

/**
 * A library folder that can't be read gives an empty list, and an item whose meta.json can't be
 * read is left out instead of failing the others.
 */
export async function listItems(userData: string, { kind }: { kind?: string } = {}) {
  const names = await readdir(libraryRoot(userData)).catch(() => [])
  const found = await Promise.all(
    names.filter(isIdentifier).map((id) => readMeta(userData, id).catch(() => null)),
  )
  // Newest first. The dates are ISO texts in UTC, so comparing them as text puts them in order of
  // time.
  return found
    .filter((item) => item !== null)
    .filter((item) => !kind || item.kind === kind)
    .sort((a, b) => String(b.createdAt).localeCompare(String(a.createdAt)))
}

const TEXTS: Record<string, string> = {
  reference: 'reference.json',
  targets: 'targets.json',
  summary: 'summary.md',
}

export async function readPayload(userData: string, id: unknown, which = 'payload'): Promise<string> {
  const folder = itemFolder(userData, id)
  // Any other name leads to payload.json. Without hasOwn, a name like toString would find
  // something inherited from the prototype.
  const file = (Object.hasOwn(TEXTS, which) && TEXTS[which]) || 'payload.json'
  try {
    return await readFile(join(folder, file), 'utf8')
  } catch (error) {
    // For the other texts a missing file is an error that the caller gets.
    if (which !== 'summary') throw error
    // Items from before it existed have the beginning of it.
    return (await readStored(folder)).summary || ''
  }
}

/**
 * Alter must return a new object to have it stored; the same object means that nothing changed and
 * nothing is written. An invalid id throws at once, before there is a promise.
 */
const change = (
  userData: string,
  id: unknown,
  alter: (meta: SavedItemMeta, folder: string) => SavedItemMeta | Promise<SavedItemMeta>,
) => {
  const folder = itemFolder(userData, id)
  // The read has to be inside the turn. Outside of it, two changes could start from the same
  // meta.json and the second would overwrite the first.
  return changes.enqueue(folder, async () => {
    const meta = await readStored(folder)
    const next = await alter(meta, folder)
    if (next !== meta) await writeMeta(folder, next)
    return withPaths(folder, next)
  })
}

/**
 * A name that is empty after trimming leaves the old one in place.
 */
export const renameItem = (userData: string, id: unknown, name: unknown) =>
  change(userData, id, (meta) => ({ ...meta, name: cleanName(name) || meta.name }))

/** A plan that was saved while its film was still being made gets it later. */
export const attachFile = (userData: string, id: unknown, given: LibraryFile) =>
  change(userData, id, async (meta, folder) => {
    // One film for each role: asking again returns the item as it stands.
    if (meta.files.some(({ role }) => role === given?.role)) return meta
    // The number may be in use already, as in target_video-2 and edited_video-2, but the role is
    // new to this item, so the file name is free.
    const kept = await keep(folder, given, meta.files.length + 1)
    return kept ? { ...meta, files: [...meta.files, kept] } : meta
  })

/**
 * The check in itemFolder comes before rm sees a path, which matters for a recursive delete. An
 * item that is gone already is no error.
 */
export const deleteItem = (userData: string, id: unknown) =>
  rm(itemFolder(userData, id), { recursive: true, force: true })
