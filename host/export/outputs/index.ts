import { open, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { writeWhole } from '@/host/media'
import { makeGif } from './gif'
import { joinFilm } from './joinFilm'
import { makeSequence } from './sequence'
import type { FilmOutput, FilmParts } from './types'

const OUTPUTS: Readonly<Record<string, FilmOutput>> = {
  '.mp4': { make: joinFilm },
  '.mov': { make: joinFilm },
  // Its own times are too coarse to join pieces by.
  '.webm': { pieces: '.mp4', make: joinFilm },
  '.mxf': { pieces: '.mov', make: joinFilm },
  '.gif': { pieces: '.nut', make: makeGif },
  '.zip': { pieces: '.nut', make: makeSequence },
}

export const FILM_EXTENSIONS = Object.keys(OUTPUTS)

/** Whether a film is as large as its pieces. */
export const isJoined = (extension: string) => OUTPUTS[extension]?.make === joinFilm

/** Only its own kind of file keeps what can be seen through. */
export const pieceExtension = (extension: string, hasAlpha = false) =>
  (hasAlpha && extension === '.webm' ? null : OUTPUTS[extension]?.pieces) ?? extension

/** Sticks and cards are pulled out as soon as a film is said to be ready: by then it has to be there. */
async function reachDisk(path: string) {
  const [film, home] = await Promise.all([path, homedir()].map((at) => stat(at).catch(() => null)))
  if (!film || film.dev === home?.dev) return
  const file = await open(path, 'r+')
  await file.sync().finally(() => file.close())
}

/** Makes the file that people asked for; one that lacks a picture is none. */
export const finishFilm = (outputPath: string, extension: string, parts: FilmParts) =>
  writeWhole(outputPath, async (partial) => {
    await OUTPUTS[extension]!.make(partial, parts)
    await reachDisk(partial)
  })
