/*
 * Looks for a video that can stand for a project, going from its records to a plain scan of its
 * folders. `findFirstVideo` runs the entries of `searches` in order and stops at the first path
 * found, so their order is the order of preference. Each search gets nothing but the project path
 * and runs under `mayFail` with its own message, so that one unreadable record need not end the
 * lookup.
 */
import { readdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { mediaKindOf } from '@/common/media'
import { mayFail, pathExists, readJsonFile } from '@/host/ground'
import { assetRegistry, timelineManager } from '@/host/projects'

const isVideo = (path: unknown): path is string => typeof path === 'string' && mediaKindOf(path) === 'video'

/** Records of projects from elsewhere can name remote files, so a path counts only when it leads to one. */
async function acceptIfExists(projectPath: string, candidate: unknown): Promise<string | null> {
  if (typeof candidate !== 'string' || !candidate) return null
  // A relative candidate is taken from the project folder, so `z.mov` in `/p` becomes `/p/z.mov`;
  // an absolute one stays as it is. A web address turns into a path below the project, where
  // normally no file lies.
  const path = resolve(projectPath, candidate)
  return (await pathExists(path)) ? path : null
}

type Search = (projectPath: string) => Promise<string | null>

const inAssetIndex: Search = async (projectPath) => {
  const { assets } = await assetRegistry.listAssets(projectPath, { type: 'video' })
  // An entry may name a file that cannot be resolved, so the first one that resolves wins, not the
  // first in the index.
  for (const uuid of Object.keys(assets)) {
    const asset = await assetRegistry.resolveAssetPath(projectPath, uuid)
    if (asset.success) return asset.path
  }
  return null
}

const inTimeline: Search = async (projectPath) => {
  const answer = await timelineManager.loadTimeline(projectPath)
  if (!answer.success) return null
  const sources = (answer.timeline.media ?? []).map(
    (item) => item.path || item.url || (item as { src?: string }).src,
  )
  const source = sources.find((path) => isVideo(path) && !/^(local-media:\/\/|blob:)/.test(path))
  return acceptIfExists(projectPath, source)
}

const PATH_FIELDS = ['path', 'src', 'source_path', 'file_path', 'filePath', 'source', 'url']

/** The first video that an older draft names, at any depth. */
function findVideoPath(node: unknown): string | null {
  if (!node || typeof node !== 'object') return null
  const record = node as Record<string, unknown>
  // Strings that stand directly in an array have no field name and are not taken: `['a.mp4', {
  // src: 'z.mkv' }]` gives `z.mkv`.
  if (!Array.isArray(node)) {
    // A record's own fields win over anything nested in it, and the order of `PATH_FIELDS` decides
    // between several.
    const own = PATH_FIELDS.map((field) => record[field]).find(isVideo)
    if (own) return own
  }
  for (const value of Object.values(record)) {
    const found = findVideoPath(value)
    if (found) return found
  }
  return null
}

const inOlderDraft: Search = async (projectPath) => {
  const file = join(projectPath, 'draft_content')
  if (!(await pathExists(file))) return null
  return acceptIfExists(projectPath, findVideoPath(await readJsonFile(file)))
}

const DEEPEST_FOLDER = 2
const SKIPPED_FOLDERS = new Set(['cache', 'node_modules'])

async function scanDir(folder: string, level = 0): Promise<string | null> {
  const entries = await readdir(folder, { withFileTypes: true })
  // Files come before subfolders, so a video in this folder wins over deeper ones.
  const file = entries.find((entry) => entry.isFile() && isVideo(entry.name))
  if (file) return join(folder, file.name)
  // The project folder is level 0: `assets/proxies/p.mp4` lies in a level 2 folder and is found,
  // while `assets/media/video/v.mp4` would need level 3.
  if (level === DEEPEST_FOLDER) return null
  for (const entry of entries) {
    if (!entry.isDirectory() || SKIPPED_FOLDERS.has(entry.name)) continue
    const found = await scanDir(join(folder, entry.name), level + 1)
    if (found) return found
  }
  return null
}

const searches: { failure: string; search: Search }[] = [
  { failure: 'Asset registry lookup failed, trying timeline:', search: inAssetIndex },
  { failure: 'Timeline lookup failed:', search: inTimeline },
  { failure: 'draft_content lookup failed:', search: inOlderDraft },
  { failure: 'Directory scan failed:', search: (projectPath) => scanDir(projectPath) },
]

export async function findFirstVideo(projectPath: string): Promise<string | null> {
  for (const { failure, search } of searches) {
    const found = await mayFail(`[IPC] ${failure}`, () => search(projectPath))
    if (found) return found
  }
  return null
}
