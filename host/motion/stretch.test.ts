import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { readGray } from './pictures'
import { openStretch } from './stretch'

const media = prepareTestMedia()

test.each(['film.mp4', 'film.mkv'])(
  'each picture of a stretch of %s, which has sound, is looked at once',
  async (name) => {
    const film = await media.make(
      name,
      ...['-f', 'lavfi', '-i', 'color=black:s=64x64:r=30:d=2,format=yuv420p'],
      ...['-f', 'lavfi', '-i', 'sine=d=2', '-vf', "geq=lum='20+3*N':cb=128:cr=128", '-crf', '10'],
    )
    for (const first of [0, 20]) {
      const { input, filter, small } = await openStretch({ path: film, start: first / 30, end: 1 })
      const seen: number[] = []
      const take = ([grey]: Uint8Array) => seen.push(Math.round(((grey! * 219) / 255 - 4) / 3))
      await readGray([...input, '-vf', filter], small, take, new AbortController().signal)
      expect(seen).toEqual(Array.from({ length: 30 - first }, (_, i) => first + i))
    }
  },
)
