/*
 * Checks which SVG drawings get a copy with a size of their own. Those without a `viewBox` and
 * without two absolute sizes must be cropped to what they draw; the others need no copy and end
 * the test early.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { makeReadable, readableExtension } from './readable'

const media = prepareTestMedia()
const XMLNS = 'xmlns="http://www.w3.org/2000/svg"'
const BOX = '<rect x="600" y="400" width="300" height="90" fill="#fff"/>'

test.each([
  [`${XMLNS}`, 'width="300" height="90" viewBox="600 400 300 90"'],
  [`width="100%" height="100%" ${XMLNS}`, 'width="300" height="90" viewBox="600 400 300 90"'],
  [`viewBox="0 0 9 9" ${XMLNS}`, null],
  [`width="900" height="500" ${XMLNS}`, null],
])('a drawing with %s gets the size %s', async (attributes, expected) => {
  const path = media.path('logo.svg')
  await writeFile(path, `<svg ${attributes}>${BOX}</svg>`)
  const extension = await readableExtension(path, 'image')
  expect(extension).toBe(expected && '.svg')
  if (!extension) return
  await makeReadable(path, media.path('copy.svg'))
  const copy = await readFile(media.path('copy.svg'), 'utf8')
  expect(copy).toContain(expected)
  // Another program then sees all of it, from edge to edge.
  const pixels = await media.decode(media.path('copy.svg'), '-pix_fmt', 'gray', '-f', 'rawvideo')
  // The rectangle is white, so 27000 pixels of which the darkest is 255 show that the copy has the
  // exact size and no empty margin.
  expect([pixels.length, Math.min(...pixels)]).toEqual([300 * 90, 255])
})
