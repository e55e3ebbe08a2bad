/*
 * Makes films of one flat colour with different colour labels, pixel shapes and dynamic range,
 * then checks that a thumbnail and a filmstrip frame of each come out in the expected colour and
 * in 16:9.
 */
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { cacheManager } from '.'

const media = prepareTestMedia()
const label = (matrix: string, primaries: string, transfer: string) => [
  ...['-colorspace', matrix, '-color_primaries', primaries, '-color_trc', transfer],
]

test.each([
  [
    'tv.mp4',
    'color=0xc02020:s=720x576:r=25:d=1,setsar=64/45',
    label('bt470bg', 'bt470bg', 'bt709'),
    [192, 32, 32],
  ],
  [
    'hd.mp4',
    'color=0xc02020:s=1280x720:r=25:d=1,scale=out_color_matrix=bt709',
    label('bt709', 'bt709', 'bt709'),
    [192, 32, 32],
  ],
  ['silent.mp4', 'color=0x20c020:s=1280x720:r=25:d=1,scale=out_color_matrix=bt709', [], [32, 192, 32]],
  ['screen.mov', 'color=0xc02020:s=1280x720:r=25:d=1', ['-c:v', 'qtrle', '-pix_fmt', 'rgb24'], [192, 32, 32]],
  // A white sheet in the light of an HDR film.
  [
    'hdr.mp4',
    'color=black:s=1280x720:r=25:d=1,format=yuv420p10le,geq=lum=573:cb=512:cr=512',
    ['-c:v', 'libx265', '-x265-params', 'log-level=none', ...label('bt2020nc', 'bt2020', 'smpte2084')],
    [232, 232, 232],
  ],
])('small pictures of %s look as it does', async (name, source, options, colour) => {
  // `options` come last, so that the `-pix_fmt rgb24` of `screen.mov` overrides the general one.
  const film = await media.make(
    name,
    '-f',
    'lavfi',
    '-i',
    source,
    ...['-pix_fmt', name === 'hdr.mp4' ? 'yuv420p10le' : 'yuv420p'],
    ...options,
  )
  const thumbnail = await cacheManager.generateThumbnail(media.folder, name, film, 0.5)
  const strip = await cacheManager.generateFilmstrip(media.folder, name, film, 1)
  if (!thumbnail.success || !strip.success) throw new Error('no picture')
  // One second gives three frames; the second of them lies at 0.33 seconds.
  for (const { path } of [thumbnail, strip.frames[1]!]) {
    const [width = 0, height = 1] = (await media.ask(path, '-show_entries', 'stream=width,height'))
      .split(',')
      .map(Number)
    // `tv.mp4` stores 720x576 pixels, a ratio of 1.25; only with its pixel shape of 64/45 does
    // that become 16/9.
    expect(width / height).toBeCloseTo(16 / 9, 1)
    // The picture is flat, so its average in one pixel stands for all of it.
    const pixel = await media.decode(path, '-vf', 'scale=1:1:flags=area,format=rgb24', '-f', 'rawvideo')
    for (const [i, code] of [...pixel].entries())
      expect(Math.abs(code - colour[i]!), `${[...pixel]}`).toBeLessThan(9)
  }
})
