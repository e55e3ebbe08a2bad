import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { inOneThread } from './oneThread'

/** A small file that FFmpeg makes; not every format can be written into a pipe. */
export async function madeFile(name: string, options: readonly string[]): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'zq-made-'))
  try {
    const path = join(folder, name)
    await promisify(execFile)('ffmpeg', ['-v', 'error', ...inOneThread([...options, path])])
    return await readFile(path)
  } finally {
    await rm(folder, { recursive: true })
  }
}
