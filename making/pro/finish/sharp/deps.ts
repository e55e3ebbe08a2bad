/*
 * Binds the steps of getting a sharp piece to the desktop bridge, behind an interface that lets
 * tests hand in their own functions. A stretch is downloaded or cut into a working file, taken
 * into the project by importFile, and the working file then goes to forget. A cut without a file
 * throws, while facts that cannot be read come back as 0 or null.
 */
import { type DesktopApi, desktop, type Section } from '@/host/bridge'
import { loadStretch } from '@/making/world/links'
import { persistFileToProject } from '@/making/world/media'
import type { SharpPiece } from './types'

type Files = DesktopApi['ffmpegEncodeAPI']

type Imported = Pick<SharpPiece, 'saved' | 'width' | 'height' | 'fps'> & { duration: number | null }

export interface SharpDeps {
  /** With the sound of the file that the project was cut from. */
  downloadSection(link: string, section: Section, signal?: AbortSignal, file?: string): Promise<string>
  cut(path: string, section: Section): Promise<string>
  /** Width times height of a video; 0 when it is gone. */
  pixelsOf(path: string): Promise<number>
  /**
   * May be absent: without it the requested start is kept and the pictures are not compared
   * either.
   */
  audioOffset?: Files['audioOffset']
  pictureOffset?: Files['pictureOffset']
  deinterlaceIfNeeded?: Files['deinterlaceIfNeeded']
  /** Takes a file over into the project. */
  importFile(projectPath: string, path: string): Promise<Imported>
  /** Removes what was only needed on the way. */
  forget(path: string): Promise<unknown>
}

export function realSharpDeps(): SharpDeps {
  const { ffmpegEncodeAPI, ffmpeg, assetAPI, fs, link } = desktop() ?? {}
  if (!ffmpegEncodeAPI?.extractVideoClip || !assetAPI?.import)
    throw new Error('Scharfe Ausschnitte gehen nur in der Desktop-App.')
  const { audioOffset, pictureOffset, deinterlaceIfNeeded } = ffmpegEncodeAPI
  return {
    downloadSection: async (url, { startS, endS }, signal, file) =>
      (await loadStretch(url, { startS, endS }, signal, file)).path,
    audioOffset,
    pictureOffset,
    deinterlaceIfNeeded,
    async cut(path, { startS, endS }) {
      const cut = await ffmpegEncodeAPI.extractVideoClip(path, { startS, endS, keepAudio: true })
      if (cut.success && cut.path) return cut.path
      throw new Error((!cut.success && cut.error) || 'Schnitt ohne Datei')
    },
    async pixelsOf(path) {
      const facts = await ffmpeg.getMetadata(path).catch(() => null)
      // An unreadable file counts as 0 pixels, so it never passes as larger than the project's
      // copy.
      return facts?.success ? (facts.width ?? 0) * (facts.height ?? 0) : 0
    },
    async importFile(projectPath, path) {
      const saved = await persistFileToProject(projectPath, path, 'sharp')
      // Missing metadata does not undo the import; the fields stay null and the caller puts the
      // requested length in for the duration.
      const found = await assetAPI.resolve(projectPath, saved.id, false).catch(() => null)
      const facts = found?.success ? found.metadata : null
      const { width = null, height = null, fps = null, duration = null } = facts ?? {}
      return { saved, width, height, fps, duration }
    },
    // Both removals get the same path, and a rejection of one neither stops the other nor reaches
    // the caller.
    forget: (path) => Promise.allSettled([fs.deleteTemp(path), link.forget(path)]),
  }
}
