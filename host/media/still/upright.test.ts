/*
 * Builds a JPEG of four coloured quarters, puts a note with the turn into it and checks that both
 * display versions come out upright. The small one is checked by its size, the large one also by
 * the colours in its corners.
 */
import { appendFile, readFile, writeFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { generateDisplayVersion } from '../imageScaler'

const media = prepareTestMedia()

/** The notes of a camera that says nothing but how it was held. */
function noteOf(turn: number): Buffer {
  const bytes = Buffer.alloc(26)
  bytes.write('II*\0')
  // One entry in little-endian TIFF: the header points to offset 8, which holds the count, and tag
  // 274 follows at 10 with the turn as its value at 18. The upper halves of 32-bit fields stay
  // zero from `alloc`.
  for (const [at, number] of [
    [4, 8],
    [8, 1],
    [10, 274],
    [12, 3],
    [14, 1],
    [18, turn],
  ] as const)
    bytes.writeUInt16LE(number, at)
  return bytes
}

/** Red, green, blue and white, as stored: row by row. */
const CORNERS = ['red', 'lime', 'blue', 'white']

/** How a camera was held, and where the corners are then seen, row by row. */
test.each([
  [1, 'red lime blue white'],
  [2, 'lime red white blue'],
  [3, 'white blue lime red'],
  [4, 'blue white red lime'],
  [5, 'red blue lime white'],
  [6, 'blue red white lime'],
  [7, 'white lime blue red'],
  [8, 'lime white red blue'],
])('a large photo with turn %i is upright', async (turn, expected) => {
  const stripes = CORNERS.flatMap((colour) => ['-f', 'lavfi', '-i', `color=${colour}:s=120x80,format=rgb24`])
  const layout = 'xstack=inputs=4:layout=0_0|w0_0|0_h0|w0_h0'
  const path = await media.make(
    'photo.jpg',
    ...stripes,
    '-filter_complex',
    layout,
    '-frames:v',
    '1',
    '-q:v',
    '1',
  )
  const bytes = await readFile(path)
  // The segment length 0x22 is 34: two bytes for itself, six for `Exif` and its zeros, 26 for the
  // note.
  const exif = Buffer.concat([Buffer.from('\xff\xe1\x00\x22Exif\0\0', 'latin1'), noteOf(turn)])
  await writeFile(path, Buffer.concat([bytes.subarray(0, 2), exif, bytes.subarray(2)]))
  const small = await generateDisplayVersion(path, media.folder, 'small')
  await appendFile(path, Buffer.alloc(5 * 1024 ** 2))
  const size =
    turn > 4 ? { display_width: 160, display_height: 240 } : { display_width: 240, display_height: 160 }
  expect(small).toMatchObject(size)
  const copy = await generateDisplayVersion(path, media.folder, 'large')
  expect(copy).toMatchObject(size)
  // Averaging down to 2 by 2 pixels leaves one RGB triple per corner.
  const seen = await media.decode(
    media.path(copy.display_path!),
    '-vf',
    'format=gbrp,scale=2:2:flags=area,format=rgb24',
    '-f',
    'rawvideo',
  )
  // White fails the first three conditions, so the closing `true` picks it.
  const nameOf = ([red = 0, green = 0, blue = 0]: Uint8Array) =>
    CORNERS[[red > 128 && green < 128, green > 128 && red < 128, blue > 128 && red < 128, true].indexOf(true)]
  expect([0, 3, 6, 9].map((at) => nameOf(seen.subarray(at, at + 3))).join(' ')).toBe(expected)
})
