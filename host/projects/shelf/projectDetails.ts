import { copyFile, rename, stat } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { jsonOrNull } from '@/common/basics'
import { findFreeName } from '@/common/names'
import {
  ensureFolder,
  expectFile,
  pathExists,
  readTextFile,
  readWholeFile,
  replaceFile,
  unlessMissing,
  withFileAlone,
  writeFileWithRetry,
  writeJsonFile,
} from '@/host/ground'
import { makeReadable, readableExtension } from '@/host/media'
import { DETAILS_ASSETS_DIR } from '../disk/layout'
import { projectFolderAt } from './contents'

const JSON_FILE = 'project_details.json'
const MD_FILE = 'PROJECT_DETAILS.md'
const CHANGED = 'PROJECT_DETAILS (von dir geändert)'
const LONGEST_NAME = 80

type Details = Record<string, unknown>

const readText = (path: string): Promise<string | null> => readTextFile(path).catch(unlessMissing)

function parseDetails(text: string | null): Details | null {
  const value = jsonOrNull(text)
  return typeof value === 'object' ? (value as Details | null) : null
}

/** Null for a folder without details. A damaged file must never read as none: the next save would replace it. */
async function readStoredDetails(folder: string): Promise<Details | null> {
  const path = join(folder, JSON_FILE)
  const text = await readText(path)
  if (text === null) return null
  const details = parseDetails(text) ?? parseDetails(await readText(`${path}.bak`))
  if (!details) throw new Error('Projekt-Details nicht lesbar')
  return details
}

export async function readDetails(folderPath: string) {
  const folder = await projectFolderAt(folderPath)
  return {
    success: true as const,
    details: await readStoredDetails(folder),
    markdown: await readText(join(folder, MD_FILE)).catch(() => null),
    folderPath: folder,
  }
}

/** Both files are written at once, on any disk. */
const AT_ONCE_MS = 5000

/** A text to which somebody has added lines since it was written stays beside the new one. */
async function keepChanged(folder: string, markdown: string) {
  const path = join(folder, MD_FILE)
  const [text, details] = await Promise.all(
    [path, join(folder, JSON_FILE)].map((file) => stat(file).catch(() => null)),
  )
  const isChanged = text && text.mtimeMs > (details?.mtimeMs ?? 0) + AT_ONCE_MS
  if (!isChanged || (await readText(path)) === markdown) return
  const free = await findFreeName(CHANGED, (name) => pathExists(join(folder, `${name}.md`)))
  await rename(path, join(folder, `${free}.md`))
}

export async function writeDetails(folderPath: string, details: unknown, markdown: unknown) {
  const folder = await projectFolderAt(folderPath)
  if (typeof details !== 'object' || details === null) throw new Error('Keine Projekt-Details zum Speichern')
  const path = join(folder, JSON_FILE)
  await withFileAlone(path, async () => {
    const stored = await readText(path)
    if (stored !== null && !parseDetails(stored)) await copyFile(path, `${path}.damaged-${Date.now()}`)
    if (typeof markdown === 'string') await keepChanged(folder, markdown)
    await writeJsonFile(path, details)
    if (typeof markdown === 'string')
      await writeFileWithRetry(join(folder, MD_FILE), markdown, undefined, { writeBackup: false })
  })
  return { success: true as const }
}

/** A name that every disk takes, for the copy of a picture. */
function pictureName(sourcePath: string, extension: string, name?: string): string {
  const wanted = name || basename(sourcePath, extname(sourcePath))
  const clean = wanted
    .replace(/[^\p{L}\p{N}_.-]+/gu, '_')
    .replace(/^_+|_+$/g, '')
    .slice(0, LONGEST_NAME)
  return (clean || 'bild') + (extension.toLowerCase() || '.png')
}

const isSame = async (one: string, other: string) =>
  (await readWholeFile(one)).equals(await readWholeFile(other))

/** Copies a picture into the folder, so that the details stay whole without the project it came from. */
export async function addAsset(folderPath: string, sourcePath: string, name?: string) {
  const folder = await projectFolderAt(folderPath)
  await expectFile(sourcePath)
  // Photos of a phone are shown, and drawn after, only as others.
  const readable = await readableExtension(sourcePath, 'image')
  const fileName = pictureName(sourcePath, readable ?? extname(sourcePath), name)
  const relativePath = join(DETAILS_ASSETS_DIR, fileName)
  const absolutePath = join(folder, relativePath)
  if (readable) {
    await ensureFolder(dirname(absolutePath))
    await makeReadable(sourcePath, absolutePath)
    return { success: true as const, relativePath, absolutePath }
  }
  const source = await stat(sourcePath)
  const target = await stat(absolutePath).catch(() => null)
  // Two pictures can have one size.
  const isThere = target?.size === source.size && (await isSame(sourcePath, absolutePath))
  if (!isThere) await replaceFile(absolutePath, (part) => copyFile(sourcePath, part))
  return { success: true as const, relativePath, absolutePath }
}
