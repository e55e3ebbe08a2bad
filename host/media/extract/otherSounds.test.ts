import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { conformVFR, interpretFootage } from '../conversions'
import { readTraits } from '../footage'
import { otherSounds } from './otherSounds'

const media = prepareTestMedia()
const TITLES = ['Spiel', 'Mikrofon', 'Discord', 'Musik']
const PITCHES = [200, 300, 500, 800]

type Copying = (from: string, to: string) => Promise<unknown>

test.each<[string, Copying | null, number]>([
  ['a recording of a screen', null, 3],
  ['its copy with a steady rate', (from, to) => conformVFR(from, to, 25), 3],
  ['its copy at half the pace', (from, to) => interpretFootage(from, to, { conformFrameRate: 15 }), 6],
])(
  '%s has four sounds, and those that no player plays are written one by one',
  async (name, copy, length) => {
    const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=3']
    const sounds = PITCHES.flatMap((pitch) => ['-f', 'lavfi', '-i', `sine=f=${pitch}:d=3`])
    const maps = [0, 1, 2, 3, 4].flatMap((i) => ['-map', `${i}`])
    const names = TITLES.flatMap((title, i) => [`-metadata:s:a:${i}`, `title=${title}`])
    const stream = await media.make('stream.mkv', ...picture, ...sounds, ...maps, ...names, '-c:a', 'aac')
    expect((await readTraits(stream)).soundTracks).toEqual(TITLES)

    const path = copy ? media.path(`${name}.mp4`) : stream
    await copy?.(stream, path)
    const outputs = TITLES.slice(1).map((title) => media.path(`${name} ${title}.m4a`))
    await otherSounds(path, outputs, { progress: () => {}, signal: new AbortController().signal })
    const heard = await Promise.all(outputs.map((output) => listen(media, output)))
    expect(heard.map((sound) => Math.round(sound.pitch(1, 2) / 10) * 10)).toEqual(PITCHES.slice(1))
    for (const { seconds } of heard) expect(seconds).toBeCloseTo(length, 0)
  },
)
