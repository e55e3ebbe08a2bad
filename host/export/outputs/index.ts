import { writeWhole } from '@/host/media'
import { makeGif } from './gif'
import { joinFilm } from './joinFilm'
import { makeSequence } from './sequence'
import type { FilmOutput, FilmParts } from './types'

export type { FilmParts } from './types'

const OUTPUTS: Readonly<Record<string, FilmOutput>> = {
  '.mp4': { make: joinFilm },
  '.mov': { make: joinFilm },
  // Its own times are too coarse to join pieces by.
  '.webm': { pieces: '.mp4', make: joinFilm },
  '.mxf': { pieces: '.mov', make: joinFilm },
  '.gif': { pieces: '.nut', make: makeGif },
  '.zip': { pieces: '.nut', make: makeSequence },
}

/** The files that films can go into. */
export const FILM_EXTENSIONS = Object.keys(OUTPUTS)

/** Only its own kind of file keeps what can be seen through. */
export const pieceExtension = (extension: string, hasAlpha = false) =>
  (hasAlpha && extension === '.webm' ? null : OUTPUTS[extension]?.pieces) ?? extension

/** Makes the file that people asked for; one that lacks a picture is none. */
export const finishFilm = (outputPath: string, extension: string, parts: FilmParts) =>
  writeWhole(outputPath, (partial) => OUTPUTS[extension]!.make(partial, parts))
