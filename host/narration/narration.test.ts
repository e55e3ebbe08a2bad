/*
 * Joins generated tones through ffmpeg and checks the times, the skipped lines and the files, then
 * checks the assembling by itself on plain buffers. The files of the tests share one temporary
 * folder, which is removed at the end.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { assembleNarration } from './assemble'
import { joinNarration } from './join'

const folder = mkdtempSync(join(tmpdir(), 'zq-narration-'))
afterAll(() => rmSync(folder, { recursive: true }))

function tone(name: string, seconds: number, rate: number, channels: number) {
  const path = join(folder, name)
  const sound = `sine=frequency=440:sample_rate=${rate}:duration=${seconds}`
  // Without its own header's help an MP3 gets some silence in front.
  ffmpeg('-f', 'lavfi', '-i', sound, '-ac', `${channels}`, path)
  return path
}

test('lines of any kind become one voice with exact times; a broken one is left out', async () => {
  const first = readFileSync(tone('a.mp3', 1, 44_100, 2))
  const lines = [
    { id: 'a', data: first },
    { id: 'broken', data: Buffer.from('no sound') },
    { id: 'b', path: tone('b.wav', 2, 24_000, 1) },
    { id: 'outside', path: '/etc/passwd' },
  ]
  const names = { wavName: 'other.wav', mp4Name: 'other.mp4' }
  // Both joins run at once in one folder under different names; equal times show that neither
  // disturbed the other's temporary lines.
  const [joined, other] = await Promise.all([
    joinNarration({ lines, outDir: folder }),
    joinNarration({ lines, outDir: folder, ...names }),
  ])
  expect(other.lines).toEqual(joined.lines)
  // Line b starts near 1.15 + 0.35 = 1.5, so the broken line between them left no pause behind.
  expect(joined.lines).toEqual([
    { id: 'a', start_s: 0.15, end_s: expect.closeTo(1.15, 1) },
    { id: 'b', start_s: expect.closeTo(1.5, 1), end_s: expect.closeTo(3.5, 1) },
  ])
  expect(joined.skipped.map(({ id }) => id)).toEqual(['broken', 'outside'])
  const wav = readFileSync(joined.wavPath)
  // The size at byte 4 leaves out the first 8 bytes, the one at byte 40 the whole header of 44.
  expect([wav.readUInt32LE(4), wav.readUInt32LE(40)]).toEqual([wav.length - 8, wav.length - 44])
  expect(joined.mp4Path && readFileSync(joined.mp4Path).length).toBeGreaterThan(1000)
  // The joining doesn't wait for its work folders to go, so this has to poll.
  await expect
    .poll(() => readdirSync(folder).filter((name) => name.startsWith('.')), { timeout: 60_000 })
    .toEqual([])
  await expect(joinNarration({ lines: lines.slice(1, 2), outDir: folder })).rejects.toThrow(
    'Keine gesprochene Zeile',
  )
})

// In the first row 0.15 + 1 + 0.35 + 2 + 0.35 = 3.85 s at 96,000 bytes a second make 369,600, and
// the header adds 44. The last line is followed by a pause too.
test.each([
  [{}, {}, [0.15, 1.15, 1.5, 3.5], 369_644],
  [{ leadInS: 0 }, { pauseAfterS: 0 }, [0, 1, 1, 3], 44 + 2 * 48_000 * 3.35],
])('times are counted in samples: %j', (options, pause, times, bytes) => {
  // The odd byte of a is cut off, the single byte of empty is no sample at all, and a pause of
  // 'long' is no number, so the default is taken.
  const pieces = [
    { id: 'a', samples: Buffer.alloc(96_001), ...pause },
    { id: 'empty', samples: Buffer.alloc(1) },
    { id: 'b', samples: Buffer.alloc(192_000), pauseAfterS: 'long' },
  ]
  const { wav, lines } = assembleNarration(pieces, options)
  expect(lines.flatMap(({ start_s, end_s }) => [start_s, end_s])).toEqual(times)
  expect(wav.length).toBe(bytes)
})
