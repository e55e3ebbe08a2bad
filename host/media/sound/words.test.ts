import { execFileSync } from 'node:child_process'
import { rm } from 'node:fs/promises'
import { beforeAll, expect, test } from 'vitest'
import { cleaningOf } from '@/common/audio'
import type { AudioEffectParams } from '@/common/project'
import { clip } from '@/common/project/testing'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { extractTimelineAudio } from '../extract'

const media = prepareTestMedia()
const enabled = true
const SECONDS = 14
/** Parts of a syllable. */
const PART = 0.05

let speech = ''
let dry: Awaited<ReturnType<typeof listen>>
beforeAll(async () => {
  const said = media.path('said.wav')
  const text =
    'Heute sprechen wir über die Stadt. Ob das klug war, weiß niemand. Aber es blieb so, und sie wuchs. Später bauten sie eine Brücke. Fragen Sie ruhig, wenn etwas unklar ist.'
  execFileSync('espeak-ng', ['-v', 'de+m3', '-s', '130', '-w', said, text])
  const long = `aresample=48000,volume=0.5,apad,atrim=0:${SECONDS},pan=stereo|c0=c0|c1=c0`
  speech = await media.make('speech.wav', '-i', said, '-af', long)
  dry = await listen(media, speech)
})

/** Decibels that are taken from what is between two levels in the speech itself; 1 is a loud word. */
async function takenFrom(
  path: string,
  effects: Record<string, AudioEffectParams>,
  [from, to]: [number, number],
) {
  const hear = async (effects: Record<string, AudioEffectParams>) => {
    const cleaning = cleaningOf(clip('a', 0, SECONDS, { inPoint: 0, outPoint: SECONDS, audio: { effects } }))
    const span = { filePath: path, sourceIn: 0, duration: SECONDS, cleaning }
    const answer = await extractTimelineAudio([span], { channels: 2, sampleRate: 48_000, isFloat: true })
    if (!answer.success) throw new Error(answer.error)
    const sound = await listen(media, answer.path)
    await rm(answer.path)
    return sound
  }
  const [before, after] = [await hear({}), await hear(effects)]
  const times = Array.from({ length: SECONDS / PART }, (_, i) => i * PART)
  const loud = times.map((at) => dry.level(at, at + PART)).sort((a, b) => b - a)[
    Math.round(times.length / 8)
  ]!
  const taken = times
    .filter((at) => {
      const level = dry.level(at, at + PART) / loud
      return level >= from && level < to
    })
    .map((at) => 20 * Math.log10((before.level(at, at + PART) + 1e-6) / (after.level(at, at + PART) + 1e-6)))
    .sort((a, b) => a - b)
  return taken[taken.length >> 1]!
}
const LOUD: [number, number] = [0.5, 9]
const QUIET: [number, number] = [0.06, 0.25]
const PAUSES: [number, number] = [0, 0.0005]

const lavfi = (source: string) => ['-f', 'lavfi', '-i', source]
const under = (name: string, noise: string, filter = '[0][1]amix=normalize=0:duration=first') =>
  media.make(name, '-i', speech, ...lavfi(noise), '-filter_complex', filter)

const answerOfRoom = (side: number) => `if(eq(n,0),0.3,0.006*exp(-7*t)*sin(${1e8 + 3e7 * side}*(t+1)^2))`
const SOURCES = {
  // Each ear hears the room on its own.
  'a lecture from the tenth row': () =>
    under(
      'lecture.wav',
      `aevalsrc='${answerOfRoom(0)}|${answerOfRoom(1)}':s=48000:d=0.8`,
      `[0][1]afir=gtype=none[a];anoisesrc=c=pink:a=0.002:r=48000:d=${SECONDS}[n];[a][n]amix=normalize=0:duration=first`,
    ),
  'a film with music': () =>
    under(
      'film.wav',
      `aevalsrc='0.03*sin(1400*t)*(0.6+0.4*sin(3*t))|0.03*sin(2100*t)*(0.6+0.4*sin(4*t))':s=48000:d=${SECONDS}`,
    ),
}

test.each(Object.entries(SOURCES))('a voice alone has all its words: %s', async (_, make) => {
  const path = await make()
  const effects = { voiceIsolate: { enabled, strength: 100 } }
  expect(await takenFrom(path, effects, LOUD)).toBeLessThan(3)
  expect(await takenFrom(path, effects, QUIET)).toBeLessThan(6)
  expect(await takenFrom(path, effects, PAUSES)).toBeGreaterThan(20)
})

test.each([
  ['a hum of 50 and 150 Hz', 'aevalsrc=0.05*sin(314.16*t)+0.03*sin(942.48*t):s=48000:d=14', 20, 20],
  [
    'wind',
    'anoisesrc=c=brown:a=1:r=48000:d=14:seed=3,lowpass=f=90,highpass=f=10,tremolo=f=0.4:d=0.9',
    10,
    14,
  ],
])('%s goes from under a voice, whose words stay', async (name, noise, usual, most) => {
  const path = await under(`${name}.wav`, noise)
  expect(await takenFrom(path, { denoise: { enabled } }, PAUSES)).toBeGreaterThan(usual)
  expect(await takenFrom(path, { denoise: { enabled, strength: 100 } }, PAUSES)).toBeGreaterThan(most)
  expect(await takenFrom(path, { denoise: { enabled, strength: 100 } }, LOUD)).toBeLessThan(3)
})
