import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, vi } from 'vitest'
import { initialize } from './run/programs'

const run = promisify(execFile)

/** Small media for tests, made when they run and gone with them. */
export function prepareTestMedia() {
  const media = {
    folder: '',
    path: (name: string) => join(media.folder, name),
    /** Makes a file from FFmpeg arguments; answers its path. */
    make: async (name: string, ...args: string[]) => {
      const path = media.path(name)
      await run('ffmpeg', ['-v', 'error', '-y', ...args, path])
      return path
    },
    /** Raw output of FFmpeg, such as samples or grey pixels. */
    decode: async (path: string, ...args: string[]): Promise<Buffer> => {
      const options = { encoding: 'buffer' as const, maxBuffer: 512 * 1024 * 1024 }
      const { stdout } = await run('ffmpeg', ['-v', 'error', '-i', path, ...args, '-'], options)
      return stdout
    },
    /** One line of values that FFprobe prints. */
    ask: async (path: string, ...args: string[]) => {
      const { stdout } = await run('ffprobe', ['-v', 'error', '-of', 'csv=p=0', ...args, path])
      return stdout.trim()
    },
  }
  beforeAll(async () => {
    for (const level of ['log', 'warn', 'error'] as const)
      vi.spyOn(console, level).mockImplementation(() => {})
    media.folder = await mkdtemp(join(tmpdir(), 'zq-media-'))
    await initialize()
  })
  afterAll(() => rm(media.folder, { recursive: true, force: true }))
  return media
}

/** The grey level in the middle of each frame of a small video. */
export async function greyOf(media: ReturnType<typeof prepareTestMedia>, path: string): Promise<number[]> {
  const raw = await media.decode(path, '-vf', 'scale=1:1:flags=area,format=gray', '-f', 'rawvideo')
  return [...raw]
}
