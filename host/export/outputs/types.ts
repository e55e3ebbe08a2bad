import type { Join } from '../encoding/wysiwygEncode'

export interface FilmParts {
  /** In the order of the film; `duration` in seconds. */
  pieces: { path: string; duration: number }[]
  /** Encoded, and as long as the picture. */
  sound: string | null | undefined
  /** SRT files for viewers to switch on. */
  subtitles?: Join['subtitles']
  /** A file with chapters, as FFmpeg reads them. */
  chapters?: string | null
  /** "png", "tiff" and others, for files that hold single pictures. */
  codecWord: string
  hasAlpha?: boolean
  width: number
  height: number
  totalFrames: number
  fps: number
  /** For what the work leaves beside the film. */
  folder: string
  /** Told how much of the last step is done, from 0 to 1. */
  onProgress?(done: number): void
  signal: AbortSignal
}

/** A kind of file, made from the pieces that windows have drawn. */
export interface FilmOutput {
  /** The extension of the pieces; that of the film itself when absent. */
  pieces?: string
  make(target: string, parts: FilmParts): Promise<void>
}
