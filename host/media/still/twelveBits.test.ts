/*
 * Sends grey ramps through `makeReadable` and `readableExtension` to check that pictures whose
 * white is 4095 in 16-bit samples get brightened, while those that use more of the range keep
 * their levels. FFmpeg draws each source as the test runs, and the copy is decoded to grey bytes
 * for the comparison.
 */
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { makeReadable, readableExtension } from './readable'

const media = prepareTestMedia()

test.each([
  ['a laboratory camera, of which white is 4095', 4095, 'gray16le', 255],
  ['one with three colours', 4095, 'rgb48le', 255],
  ['a photo', 65_535, 'rgb48le', 255],
  ['a photo of the night', 16_000, 'gray16le', 62],
])('a picture is as bright as it was taken: %s', async (name, white, pixels, brightest) => {
  const ramp = ['-f', 'lavfi', '-i', `nullsrc=s=256x64,format=gray16le,geq=lum=${white}*X/255`]
  const path = await media.make(`${name}.tif`, ...ramp, '-frames:v', '1', '-pix_fmt', pixels)
  const copy = media.path(`${name}.jpg`)
  await makeReadable(path, copy)
  const row = [...(await media.decode(copy, '-f', 'rawvideo', '-pix_fmt', 'gray'))].slice(0, 256)
  // The ramp ends at column 255 with the full `white`: 16000 of 65535 is about 62 of 255, while
  // 4095 must reach 255 instead of 16.
  expect(Math.abs(row.at(-1)! - brightest)).toBeLessThan(3)
  // Without steps, which would be seen once it is brightened.
  expect(new Set(row).size).toBeGreaterThan(brightest * 0.7)
})

test.each([
  ['a laboratory camera', 4095, '.png'],
  ['a photo', 65_535, null],
])('pages would show only the one of these that needs no copy: %s', async (name, white, copy) => {
  const ramp = ['-f', 'lavfi', '-i', `nullsrc=s=256x64,format=gray16le,geq=lum=${white}*X/255`]
  const path = await media.make(`${name}.png`, ...ramp, '-frames:v', '1', '-pix_fmt', 'gray16be')
  expect(await readableExtension(path, 'image')).toBe(copy)
})
