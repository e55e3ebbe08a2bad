/*
 * Checks `missingFrom` on real files: each is made whole, must pass, and is then cut to 60 percent
 * of its bytes. Films and sound must report about the second of the cut, pictures 0.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { missingFrom } from './missingEnd'

const media = prepareTestMedia()
/**
 * Noise compresses badly, so bytes spread evenly over time and 60 percent of them end near second
 * 6 of 10.
 */
const noise = (seconds: number) => ['-f', 'lavfi', '-i', `testsrc2=s=640x360:r=30:d=${seconds},noise=alls=20`]

test.each([
  ['film.mp4', [...noise(10), '-movflags', '+faststart'], 6],
  ['film.mkv', noise(10), 6],
  ['song.mp3', ['-f', 'lavfi', '-i', 'sine=d=10'], 6],
  ['photo.jpg', [...noise(1), '-frames:v', '1'], 0],
  ['photo.png', [...noise(1), '-frames:v', '1'], 0],
  ['photo.webp', [...noise(1), '-frames:v', '1'], 0],
])('%s tells where it is cut off', async (name, options, from) => {
  const path = await media.make(name, ...options)
  expect(await missingFrom(path)).toBeNull()
  const bytes = await readFile(path)
  const broken = media.path(`broken-${name}`)
  await writeFile(broken, bytes.subarray(0, Math.round(bytes.length * 0.6)))
  const found = await missingFrom(broken)
  expect(found).not.toBeNull()
  expect(Math.abs(found! - from)).toBeLessThan(1)
})

test('a photo with a thumbnail in it and a film behind it is whole', async () => {
  const path = await media.make('phone.jpg', ...noise(1), '-frames:v', '1')
  const bytes = await readFile(path)
  // An application segment whose length, 0x4002, counts its own two bytes and the 0x4000 behind
  // them. The picture marks inside must be skipped, not read.
  const thumbnail = Buffer.concat([Buffer.from([0xff, 0xe1, 0x40, 0x02]), bytes.subarray(0, 0x4000)])
  await writeFile(path, Buffer.concat([bytes.subarray(0, 2), thumbnail, bytes.subarray(2), bytes]))
  expect(await missingFrom(path)).toBeNull()
})
