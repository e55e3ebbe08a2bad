export type MediaKind = 'video' | 'audio' | 'image'

interface FileType {
  /** What a player or a page is told; none when pages can't show the file. */
  contentType: string | null
  /** Kind of a file that projects take; none for files that are only served. */
  kind: MediaKind | null
  /** Pages need a copy of it in another format. */
  isUnshown?: true
}

const served = (contentType: string): FileType => ({ contentType, kind: null })
const video = (contentType: string): FileType => ({ contentType, kind: 'video' })
const audio = (contentType: string): FileType => ({ contentType, kind: 'audio' })
const image = (contentType: string): FileType => ({ contentType, kind: 'image' })
const unshown = (kind: MediaKind, contentType: string | null = null): FileType => ({
  contentType,
  kind,
  isUnshown: true,
})

/** Every file type that the editor knows, by extension. Menus, dialogs, import and serving read it. */
export const FILE_TYPES: Readonly<Record<string, FileType>> = {
  '.mp4': video('video/mp4'),
  '.mov': video('video/quicktime'),
  '.avi': unshown('video', 'video/x-msvideo'),
  '.mkv': video('video/x-matroska'),
  '.webm': video('video/webm'),
  '.flv': unshown('video'),
  '.m4v': video('video/mp4'),
  '.ogv': unshown('video', 'video/ogg'),
  '.3gp': video('video/3gpp'),
  '.3g2': unshown('video'),
  '.f4v': unshown('video'),
  '.asf': unshown('video'),
  '.mxf': unshown('video'),
  '.mts': unshown('video'),
  '.m2ts': unshown('video'),
  '.m2t': unshown('video'),
  '.ts': unshown('video'),
  '.mpg': unshown('video'),
  '.mpeg': unshown('video'),
  '.vob': unshown('video'),
  '.dv': unshown('video'),
  '.wmv': unshown('video'),

  '.mp3': audio('audio/mpeg'),
  '.wav': audio('audio/wav'),
  '.aac': audio('audio/aac'),
  '.m4a': audio('audio/mp4'),
  '.m4b': audio('audio/mp4'),
  '.ogg': audio('audio/ogg'),
  '.flac': audio('audio/flac'),
  '.wma': unshown('audio'),
  '.aif': unshown('audio'),
  '.aiff': unshown('audio'),
  '.ac3': unshown('audio'),
  '.amr': unshown('audio'),
  '.caf': unshown('audio'),
  '.mka': unshown('audio'),
  '.mp2': unshown('audio'),
  '.oga': audio('audio/ogg'),
  '.opus': audio('audio/ogg'),
  '.weba': audio('audio/webm'),

  '.jpg': image('image/jpeg'),
  '.jpeg': image('image/jpeg'),
  '.jfif': image('image/jpeg'),
  '.png': image('image/png'),
  '.gif': image('image/gif'),
  '.bmp': image('image/bmp'),
  '.webp': image('image/webp'),
  '.tif': unshown('image'),
  '.tiff': unshown('image'),
  '.heic': unshown('image'),
  '.heif': unshown('image'),
  '.svg': image('image/svg+xml'),
  '.avif': image('image/avif'),
  '.ico': served('image/x-icon'),

  '.json': served('application/json'),
  '.txt': served('text/plain'),
  '.srt': served('text/plain'),
  '.vtt': served('text/vtt'),
  '.ttf': served('font/ttf'),
  '.otf': served('font/otf'),
  '.woff': served('font/woff'),
  '.woff2': served('font/woff2'),
}

/** The last extension of a path in lower case with its dot, or an empty text. */
function extensionOf(path: string): string {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot).toLowerCase()
}

const typeOf = (path: string): FileType | undefined => {
  const extension = extensionOf(path)
  return Object.hasOwn(FILE_TYPES, extension) ? FILE_TYPES[extension] : undefined
}

export const contentTypeOf = (path: string): string => typeOf(path)?.contentType ?? 'application/octet-stream'

/** What a file becomes in a project, or null when projects don't take it. */
export const mediaKindOf = (path: string): MediaKind | null => typeOf(path)?.kind ?? null

/** Whether pages can open files of this name at all. */
export const isShownByPages = (path: string): boolean => !typeOf(path)?.isUnshown

/** Whether a media element plays the file, going by its name. */
export const isPlayed = (path: string): boolean => /^(video|audio)\//.test(contentTypeOf(path))

export const isDrawing = (path: string): boolean => contentTypeOf(path) === 'image/svg+xml'

/** Files that become clips without being media of the project. */
export const CLIP_FILES = {
  captions: ['srt', 'vtt'],
  models: ['obj', 'gltf', 'glb', 'fbx', 'abc'],
  graphics: ['psd', 'mogrt', 'json'],
} as const

/** The extensions of one kind without their dots, as file dialogs want them. */
export const extensionsOf = (kind: MediaKind): string[] =>
  Object.entries(FILE_TYPES)
    .filter(([, type]) => type.kind === kind)
    .map(([extension]) => extension.slice(1))
