import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { promisify } from 'node:util'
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

export const typeOf = (name: FileName): string => TYPES[extname(name)]!

const made = new Map<FileName, Promise<Buffer>>()

async function make(name: FileName): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'zq-cloud-'))
  try {
    const path = join(folder, name)
    await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...OPTIONS[name], path])
    return await readFile(path)
  } finally {
    await rm(folder, { recursive: true })
  }
}

/** A real file, as the services give it. */
export function fileBytes(name: FileName): Promise<Buffer> {
  if (!made.has(name)) made.set(name, make(name))
  return made.get(name)!
}
