/*
 * Maps three file names to the arguments `madeFile` gets for them and to content types;
 * `fileBytes` hands `getOrMake` a shared map of promises.
 */
import { extname } from 'node:path'
import { getOrMake } from '@/common/basics'
import { madeFile } from '../madeFile'
import type { FileName } from './routes'

const FILM = ['-f', 'lavfi', '-i', 'testsrc2=size=640x360:rate=24:duration=2']
const TONE = ['-f', 'lavfi', '-i', 'sine=frequency=330:duration=2']

const OPTIONS: Readonly<Record<FileName, string[]>> = {
  'film.mp4': [...FILM, ...TONE, '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-shortest'],
  'picture.png': [...FILM, '-frames:v', '1'],
  'speech.mp3': TONE,
}

const TYPES: Readonly<Record<string, string>> = {
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.mp3': 'audio/mpeg',
}

/**
 * 'speech.mp3' gives 'audio/mpeg' by its ending. A FileName with a new ending needs an entry in
 * TYPES, as the `!` hides a missing one.
 */
export const typeOf = (name: FileName): string => TYPES[extname(name)]!

const made = new Map<FileName, Promise<Buffer>>()

/** A real file, as the services give it. */
export const fileBytes = (name: FileName): Promise<Buffer> =>
  getOrMake(made, name, () => madeFile(name, OPTIONS[name]))
