import { basename, dirname, join } from 'node:path'
import type { MediaKind } from '@/common/project'
import { codeOf, messageOf, readTextFile } from '@/host/ground'
import { validatePath } from '@/host/paths'

export const MANIFEST = 'project.json'
export const LOCK = '.lock'
export const TIMELINE = 'timeline/timeline_v1.json'
export const ASSET_INDEX = 'assets/index.json'
export const SETTINGS = 'settings.json'
export const HISTORY = 'timeline/history'
export const COVER = 'draft_cover.jpg'
export const FIRST_FRAME_COVER = 'cache/thumbnails/project_cover/frame_0000.jpg'
export const ORIGIN_SIDECAR = '.zq_duz_origin.json'
/** Marks a deleted project whose folder could be neither removed nor renamed. */
export const DELETED_MARKER = '.zq_deleted'
export const TRASH = '.zq-trash'
/** In a project on another disk: names the entry of the trash that it is deleted with. */
export const TRASHED_WITH = '.zq-trashed'
/** Makes a folder a Project Folder: one that groups projects. */
export const FOLDER_MARKER = 'project_folder.json'
export const DETAILS_ASSETS_DIR = 'details_assets'
/** What files are called until they are whole. */
export const UNFINISHED = /\.(partial\.\w+|(tmp\.|part-)[0-9a-f]{12})$/

/** Where a medium's file lies, by its kind. */
export const MEDIA_FOLDERS: Record<MediaKind, string> = {
  video: 'assets/media/video',
  audio: 'assets/media/audio',
  image: 'assets/media/images',
}

export const PROJECT_FOLDERS = [
  ...Object.values(MEDIA_FOLDERS),
  'assets/proxies',
  HISTORY,
  'cache/thumbnails',
  'cache/waveforms',
  'cache/render_cache',
  'metadata/color_grading',
  'logs',
]

export const manifestPath = (projectPath: string) => join(projectPath, MANIFEST)

/** A file of a project that is read for pages: one from elsewhere may be a link to what they must not see. */
export const ownFile = (projectPath: string, file: string) => validatePath(join(projectPath, file))

/** A file in a folder that pages may use; the file itself is replaced, whatever it is now. */
export const ownPlace = async (projectPath: string, file: string) => {
  const path = join(projectPath, file)
  return join(await validatePath(dirname(path)), basename(path))
}

const NO_FILE = new Set(['ENOENT', 'ENOTDIR', 'EISDIR', 'ELOOP'])

/** A whole project may lie where pages may not look, behind a link of the user's: it is not empty for that. */
async function expectAllowed(projectPath: string) {
  try {
    await validatePath(projectPath)
  } catch (error) {
    if (!messageOf(error).startsWith('Access denied')) throw error
    throw Object.assign(new Error('The project lies outside of the allowed folders'), {
      code: 'EACCES',
      path: projectPath,
    })
  }
}

/** Empty for what is missing, is no file or belongs to somebody else; what can't be read at the moment fails. */
export async function readOwnText(projectPath: string, file: string): Promise<string> {
  await expectAllowed(projectPath)
  try {
    return await readTextFile(await ownFile(projectPath, file))
  } catch (error) {
    const code = codeOf(error)
    if (code && !NO_FILE.has(code)) throw error
    return ''
  }
}
