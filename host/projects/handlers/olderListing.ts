/*
 * Builds the project list in the flat form that `OlderProjectEntry` describes. Each directory
 * under the root is read by itself and at the same time as the others, then the results are
 * sorted. A folder without readable metadata still appears, with its folder name and default
 * values.
 */
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { counted, mayFail } from '@/common/basics'
import { clock } from '@/common/time'
import type { OlderProjectEntry } from '@/host/bridge'
import { pathExists, readJsonFile, readWholeFile } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { COVER } from '../disk/layout'
import { openRoot } from '../disk/root'

interface OlderMetadata {
  name?: string
  resolution?: string
  fps?: number
  /** Seconds. */
  duration?: number
}

/** Every folder of the projects root, newest first, as older pages ask for it. */
export function registerOlderListing() {
  handleAnswering(
    'project:listProjects',
    async () => {
      const root = await openRoot()
      const entries = await readdir(root, { withFileTypes: true })
      const read = await Promise.all(
        entries.filter((entry) => entry.isDirectory()).map(({ name }) => readEntry(root, name)),
      )
      // Folders that could not be read came back as null and drop out here. Times of 100, 300 and
      // 200 end up as 300, 200, 100.
      const projects = read.filter((entry) => entry !== null).sort((a, b) => b.modifiedAt - a.modifiedAt)
      console.log(`[IPC] Returning ${projects.length} projects`)
      return { success: true as const, projects, count: projects.length }
    },
    { projects: [] },
  )
}

/**
 * One unreadable folder must not cost the whole list, so its failure ends in null.
 */
async function readEntry(root: string, folder: string): Promise<OlderProjectEntry | null> {
  const path = join(root, folder)
  return mayFail(`[IPC] Error reading project ${folder}:`, async () => {
    const times = await stat(path)
    const metadata = await readMetadata(path, folder)
    // Counts direct entries, subfolders included; it is no size in bytes.
    const inside = await readdir(path).catch(() => [])
    // Without a cover the null goes on into `thumbnail`.
    const cover = await readWholeFile(join(path, COVER)).catch(() => null)
    // `||` also replaces empty values: a name of '' becomes the folder name, and an fps of 0
    // becomes 30.
    return {
      id: folder,
      name: metadata.name || folder,
      path,
      resolution: metadata.resolution || '1920×1080',
      fps: metadata.fps || 30,
      duration: labelOf(metadata.duration ?? 0),
      size: counted(inside.length, 'Datei', 'Dateien'),
      thumbnail: cover && `data:image/jpeg;base64,${cover.toString('base64')}`,
      favorited: false,
      createdAt: times.birthtimeMs,
      modifiedAt: times.mtimeMs,
    }
  })
}

async function readMetadata(path: string, folder: string): Promise<OlderMetadata> {
  const file = join(path, 'draft_meta_info')
  if (!(await pathExists(file))) return {}
  return readJsonFile<OlderMetadata>(file).catch(() => {
    console.warn(`[IPC] Could not parse metadata for ${folder}, using defaults`)
    return {}
  })
}

/**
 * 75.9 seconds reach `clock` as 75; zero, negative numbers and NaN give '00:00'.
 */
const labelOf = (seconds: number) => (seconds > 0 ? clock(Math.floor(seconds)) : '00:00')
