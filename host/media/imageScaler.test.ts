import { appendFile, copyFile, readFile, writeFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { generateDisplayVersion } from './imageScaler'
import { sizeInHead } from './still/size'

const media = prepareTestMedia()
const MIB = 1024 * 1024

const picture = async (name: string, size: string, { bytes = 0, format = 'rgb24' } = {}) => {
  const path = await media.make(
    name,
    '-f',
    'lavfi',
    '-i',
    `color=red@0.5:s=${size},format=${format}`,
    '-frames:v',
    '1',
    '-update',
    '1',
  )
  if (bytes) await appendFile(path, Buffer.alloc(bytes))
  return path
}

test.each([
  [
    'wide.jpg',
    '6000x4000',
    {},
    { display_path: 'assets/media/display/a_display.jpg', display_width: 1920, display_height: 1280 },
  ],
  ['heavy.jpg', '1000x800', { bytes: 5 * MIB }, { display_width: 1000, display_height: 800 }],
  ['fine.jpg', '4096x3000', {}, { display_path: null, display_width: 4096, skipped_reason: 'small_enough' }],
  ['clear.png', '5000x100', { format: 'rgba' }, { display_path: 'assets/media/display/a_display.png' }],
  ['moving.gif', '600x400', { bytes: 5 * MIB }, { display_path: null, display_width: 600 }],
  ['20%dicht.tiff', '300x200', {}, { display_path: 'assets/media/display/a_display.jpg' }],
  ['print.tiff', '300x200', {}, { display_path: 'assets/media/display/a_display.jpg', display_width: 300 }],
])('%s of %s', async (name, size, options, expected) => {
  expect(await generateDisplayVersion(await picture(name, size, options), media.folder, 'a')).toMatchObject(
    expected,
  )
})

test.each([
  ['moving.png', '-f', 'apng'],
  ['moving.webp', '-f', 'webp'],
])('%s is shown itself, however large it is', async (name, ...format) => {
  const path = await media.make(name, '-f', 'lavfi', '-i', 'testsrc=s=64x48:r=10:d=0.5', ...format)
  await appendFile(path, Buffer.alloc(5 * MIB))
  const copy = await generateDisplayVersion(path, media.folder, 'm')
  expect(copy).toMatchObject({ display_path: null, display_width: 64, skipped_reason: 'small_enough' })
})

test('the copy of a transparent picture is as transparent', async () => {
  const { display_path } = await generateDisplayVersion(
    await picture('glass.png', '5000x100', { format: 'rgba' }),
    ...([media.folder, 'glass'] as const),
  )
  const [, , , alpha] = await media.decode(media.path(display_path!), '-vf', 'format=rgba', '-f', 'rawvideo')
  expect(alpha).toBeCloseTo(127, -1)
})

test.each(['photo.jpg', 'drawing.png', 'moving.gif'])(
  'the size of %s is known without a program',
  async (name) => {
    const path = await picture(name, '600x400')
    // As cameras do: a small picture and much text before the large one.
    if (name.endsWith('.jpg')) {
      const bytes = await readFile(path)
      const note = Buffer.concat([Buffer.from([0xff, 0xe1, 0xff, 0xf0]), Buffer.alloc(0xffee, 0xff)])
      await writeFile(path, Buffer.concat([bytes.subarray(0, 2), note, bytes.subarray(2)]))
    }
    expect(await sizeInHead(path)).toEqual(name.endsWith('.gif') ? null : { width: 600, height: 400 })
  },
)

test('what is no picture gets no copy, and says why', async () => {
  await copyFile(import.meta.filename, media.path('text.jpg'))
  const reason = async (name: string) =>
    (await generateDisplayVersion(media.path(name), media.folder, 'b')).skipped_reason
  expect(await reason('text.jpg')).toBe('unsupported_format')
  expect(await reason('gone.jpg')).toBe('stat_failed')
})
