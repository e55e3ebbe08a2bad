import { rm } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { cleaningOf } from '@/common/audio'
import { clip } from '@/common/project/testing'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { extractTimelineAudio } from '../extract'

const media = prepareTestMedia()
const enabled = true

/** Words of half a second with pauses of as long between them, over something that goes on all the time. */
const talk = (name: string, under: string) =>
  media.make(
    ...([`${name}.wav`, '-f', 'lavfi', '-i'] as const),
    "aevalsrc='0.3*sin(1200*t)*(0.6+0.4*sin(30*t))*lt(mod(t,1),0.5)':s=48000:d=12",
    ...['-f', 'lavfi', '-i', under, '-filter_complex', 'amix=normalize=0:duration=shortest'],
  )

/** 12 seconds of a file, of which the clip plays as much or more. */
async function heard(
  filePath: string,
  effects = {},
  sourceIn = 0,
  [inPoint, outPoint] = [sourceIn, sourceIn + 12],
) {
  const cleaning = cleaningOf(clip('a', 0, outPoint - inPoint, { inPoint, outPoint, audio: { effects } }))
  const span = { filePath, sourceIn, duration: 12, cleaning }
  const answer = await extractTimelineAudio([span], { channels: 2, sampleRate: 48_000, isFloat: true })
  if (!answer.success) throw new Error(answer.error)
  const sound = await listen(media, answer.path)
  await rm(answer.path)
  const decibels = (at: number) => 20 * Math.log10(sound.level(at, at + 0.2) + 1e-6)
  return { word: decibels(7.1), pause: decibels(7.75) }
}

test.each([
  ['a noise', 'anoisesrc=c=pink:a=0.1:r=48000:seed=1:d=12'],
  ['a humming lamp', "aevalsrc='0.05*sin(314.159*t)+0.03*sin(628.32*t)+0.02*sin(942.48*t)':s=48000:d=12"],
])('%s is taken away from under a voice, more with each step, and the voice stays', async (name, under) => {
  const path = await talk(name, under)
  const plain = await heard(path)
  const usual = await heard(path, { denoise: { enabled } })
  const most = await heard(path, { denoise: { enabled, strength: 100 } })
  expect(plain.pause - usual.pause).toBeGreaterThan(12)
  expect(plain.pause - most.pause).toBeGreaterThan(20)
  const closed = await heard(path, { voiceEnhance: { enabled, noiseGate: 60, deEsser: 0 } })
  const alone = await heard(path, { voiceIsolate: { enabled } })
  expect(plain.pause - alone.pause).toBeGreaterThan(20)
  // What lay under it was heard with it.
  for (const { word } of [usual, most, closed, alone]) expect(Math.abs(word - plain.word)).toBeLessThan(2)
})

test('pauses close further with each step, and by what a compressor will raise them', async () => {
  const path = await talk('gate', 'anoisesrc=c=pink:a=0.02:r=48000:seed=1:d=12')
  const off = { enabled, noiseGate: 0, compression: 0, deEsser: 0 }
  const steps = [{ noiseGate: 30 }, { noiseGate: 60 }, { noiseGate: 90 }, { compression: 40 }]
  const pauses = []
  for (const step of steps) pauses.push((await heard(path, { voiceEnhance: { ...off, ...step } })).pause)
  const { pause } = await heard(path)
  expect(pauses.map((closed) => pause - closed)).toEqual(
    [12, 24, 36, 15].map((by) => expect.toSatisfy((fall: number) => Math.abs(fall - by) < 4)),
  )
})

/** A walk with a microphone: a quiet room, a road, a car and a hall. */
const PLACES = [
  ['pink', 0.003],
  ['white', 0.03],
  ['brown', 0.3],
  ['pink', 0.1],
] as const
const STAY = 15

test('each place of a recording is cleaned as well as if it had been recorded alone, cut or not', async () => {
  const voice = `0.3*sin(1200*t)*(0.6+0.4*sin(30*t))*lt(mod(t,1),0.5)`
  const noises = PLACES.flatMap(([colour, loud], i) => [
    ...['-f', 'lavfi', '-i', `anoisesrc=c=${colour}:a=${loud}:r=48000:seed=${i + 1}:d=${STAY}`],
  ])
  const joined = `${PLACES.map((_, i) => `[${i}]`).join('')}concat=n=${PLACES.length}:v=0:a=1[n]`
  const spoken = ['-f', 'lavfi', '-i', `aevalsrc='${voice}':s=48000:d=${STAY * PLACES.length}`]
  const mixed = ['-filter_complex', `${joined};[n][${PLACES.length}]amix=normalize=0`]
  const walk = await media.make('walk.wav', ...noises, ...spoken, ...mixed)
  const effects = { denoise: { enabled, strength: 100 } }
  for (const [i] of PLACES.entries()) {
    const alone = await media.make(`place${i}.wav`, '-ss', `${i * STAY}`, '-t', `${STAY}`, '-i', walk)
    const own = await heard(alone, effects)
    const uses: [number, number][] = [
      [i * STAY, i * STAY + 12],
      [0, PLACES.length * STAY],
    ]
    for (const played of uses) {
      const within = await heard(walk, effects, i * STAY, played)
      expect(Math.abs(own.pause - within.pause)).toBeLessThan(2)
      expect(Math.abs(own.word - within.word)).toBeLessThan(1)
    }
  }
})

test('a quiet voice with sharp sounds taken out is cleaned like any other', async () => {
  const path = await media.make(
    'quiet.wav',
    ...[
      '-f',
      'lavfi',
      '-i',
      "aevalsrc='0.006*sin(1200*t)*lt(mod(t,1),0.5)+0.0004*(random(0)-0.5)':s=48000:d=12",
    ],
  )
  const effects = {
    denoise: { enabled, strength: 100 },
    voiceEnhance: { enabled, deEsser: 100, noiseGate: 0 },
  }
  const [plain, cleaned] = [await heard(path), await heard(path, effects)]
  expect(plain.pause - cleaned.pause).toBeGreaterThan(15)
  expect(Math.abs(plain.word - cleaned.word)).toBeLessThan(2)
})

test('music keeps its tones where noise is taken away', async () => {
  const chord = '0.1*sin(1382*t)+0.1*sin(1741*t)+0.1*sin(2073*t)'
  const path = await media.make('chord.wav', '-f', 'lavfi', '-i', `aevalsrc='${chord}':s=48000:d=12`)
  const [plain, cleaned] = [await heard(path), await heard(path, { denoise: { enabled, strength: 100 } })]
  expect(Math.abs(plain.word - cleaned.word)).toBeLessThan(1)
})

test('a voice in the middle or beside it is taken out of the music around it, one on each side stays', async () => {
  const voice = '0.3*sin(1200*t)*(0.6+0.4*sin(30*t))*lt(mod(t,1),0.5)'
  const music = (tone: number) => `0.05*sin(${tone}*t)*(0.6+0.4*sin(7*t))`
  const make = (name: string, wave: string) =>
    media.make(`${name}.wav`, '-f', 'lavfi', '-i', `aevalsrc='${wave}':s=48000:d=12`)
  const effects = { voiceIsolate: { enabled, strength: 100 } }
  for (const right of [1, 0.5]) {
    const film = await make(`film${right}`, `${voice}+${music(2500)}|${right}*${voice}+${music(3700)}`)
    const [plain, alone] = [await heard(film), await heard(film, effects)]
    expect(plain.pause - alone.pause).toBeGreaterThan(15)
    expect(Math.abs(plain.word - alone.word)).toBeLessThan(3)
  }
  const others = {
    talk: '0.3*sin(900*t)*gte(mod(t,1),0.5)',
    crosstalk: `0.03*${voice}+0.02*(random(1)-0.5)`,
    hiss: `0.3*${voice}+0.1*(random(1)-0.5)`,
  }
  for (const [name, right] of Object.entries(others)) {
    const talk = await make(name, `${voice}|${right}`)
    const [both, still] = [await heard(talk), await heard(talk, effects)]
    expect(Math.abs(both.word - still.word)).toBeLessThan(2)
  }
})
