/*
 * Runs `writeWhole` and `runJob` for real, to show what stands at the final path after rival or
 * failed writes, and which words a failed FFmpeg job is rejected with.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { runJob } from './job'
import { writeWhole } from './makeFile'

test('two who write one file never write into each other, and a failure keeps what stood there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zq-whole-'))
  const path = join(folder, 'film.mp4')
  const write = (letter: string) =>
    writeWhole(path, async (partial) => {
      for (let i = 0; i < 3; i++) {
        await appendFile(partial, letter)
        await sleep(5)
      }
    })
  // Both share one path, so the queue starts b once a has finished, and the later one replaces the
  // file. Running together, they would mix their letters in one partial file.
  await Promise.all([write('a'), write('b')])
  expect(readFileSync(path, 'utf8')).toBe('bbb')
  const broken = writeWhole(path, async (partial) => {
    await appendFile(partial, 'c')
    throw new Error('full')
  })
  await expect(broken).rejects.toThrow('full')
  // The partial file with its c must be gone too.
  expect(readdirSync(folder)).toEqual(['film.mp4'])
  expect(readFileSync(path, 'utf8')).toBe('bbb')
  rmSync(folder, { recursive: true })
})

test.runIf(existsSync('/dev/full'))('a full disk says so, whoever writes', async () => {
  const sound = ['-f', 'lavfi', '-i', 'sine=duration=1', '-f', 'wav', '-y', '/dev/full']
  await expect(runJob(sound)).rejects.toMatchObject({
    code: 'ENOSPC',
    message: expect.stringContaining('Schaffe Platz'),
  })
})

test('a recording that breaks off at its begin blames no disk alone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'broken-'))
  const file = join(folder, 'Ton.flac')
  await appendFile(file, 'fLaC\0\0\0\x22\x10\0\x10\0')
  // The log may be taken for an EIO or for damaged data; both messages begin with these words.
  await expect(runJob(['-i', file, '-f', 'null', '-'])).rejects.toThrow('Die Datei ist beschädigt')
  rmSync(folder, { recursive: true })
})
