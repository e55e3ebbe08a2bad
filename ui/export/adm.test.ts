import { expect, test } from 'vitest'
import { tracksInFilm } from '@/common/export/interchange'
import { generateADMMetadata } from './adm'
import { admText } from './admMix'

const voice = { name: 'Voice & FX', x: 1, y: 0, z: 0, size: 0.25, gain: -6 }

test('an object follows the bed with its place, width and gain', () => {
  const text = generateADMMetadata({
    bed: { layout: '2.0' },
    objects: [voice, { ...voice, z: 1.5, gain: 0 }],
  })
  const lines = text.split('\n')
  const from = lines.indexOf('        <!-- Object: Voice & FX -->')
  expect(
    lines.slice(from - 4, from + 20).join('\n'),
  ).toBe(`          <audioPackFormatIDRef>AP_0002</audioPackFormatIDRef>
        </audioObject>


        <!-- Object: Voice & FX -->
        <audioContent audioContentID="ACO_1002" audioContentName="Voice &amp; FX">
          <audioObjectIDRef>AO_1002</audioObjectIDRef>
        </audioContent>

        <audioObject audioObjectID="AO_1002" audioObjectName="Voice &amp; FX">
          <audioTrackUIDRef>ATU_00000003</audioTrackUIDRef>
        </audioObject>

        <audioBlockFormat audioBlockFormatID="AB_1002_00000001">
          <position coordinate="azimuth">-90</position>
          <position coordinate="elevation">0</position>
          <position coordinate="distance">1</position>
          <width>90</width>
          <gain>${10 ** -0.3}</gain>
        </audioBlockFormat>

        <!-- Object: Voice & FX -->
        <audioContent audioContentID="ACO_1003" audioContentName="Voice &amp; FX">
          <audioObjectIDRef>AO_1003</audioObjectIDRef>`)
  expect(text).toContain('<position coordinate="elevation">90</position>')
  expect(text).toContain('<gain>1</gain>')
})

test('a bed stands alone, and any name gives a document that can be read', () => {
  const alone = generateADMMetadata({ bed: { layout: '7.1.4' }, objects: [] })
  expect(alone.match(/AP_\d{4}/g)).toHaveLength(12)
  expect(alone).toContain('ACO_1001</audioContentIDRef>\n\n        </audioProgramme>')
  expect(alone).toContain('</audioObject>\n\n\n      </audioFormatExtended>')
  const odd = generateADMMetadata({ bed: { layout: '9.1.6' }, objects: [{ ...voice, name: 'a---', z: -2 }] })
  expect(odd.match(/AP_\d{4}/g)).toHaveLength(8)
  expect(odd).toContain('<!-- Object: a- - - -->')
  expect(odd).toContain('<position coordinate="elevation">-90</position>')
})

test.each([
  ['panned to', (pan: number) => ({ audio: { pan } })],
  ['panned to by a keyframe', (value: number) => ({ keyframes: { pan: [{ time: 0.5, value }] } })],
])('the sound tracks of a project stand where they were %s', (_, panned) => {
  const clip = (pan: number) => ({
    id: `${pan}`,
    type: 'audio' as const,
    start: 0,
    duration: 1,
    ...panned(pan),
  })
  const track = (name: string, pan: number, more = {}) => ({
    id: name,
    name,
    type: 'audio' as const,
    clips: [clip(pan)],
    ...more,
  })
  const text = admText({
    fps: 25,
    media: [],
    tracks: [track('Wind', 100, { audioTrackType: '5.1' }), track('Stumm', 0, { muted: true })],
  })
  expect(text).toContain('<position coordinate="azimuth">-90</position>')
  expect(text).toContain('audioObjectName="Bed_5.1"')
  expect(text).not.toContain('Stumm')
})

test('a track is as loud there as its fader in the mixer and its clips make it', () => {
  const clip = { id: 'voice', type: 'audio' as const, start: 0, duration: 1, audio: { clipGain: 50 } }
  const track = { id: 'lane', name: 'Stimme', type: 'audio' as const, gauge: 80, clips: [clip] }
  const text = admText({ fps: 25, media: [], tracks: tracksInFilm([track], { lane: { volume: 50 } }) })
  expect(Number(/<gain>(.+)<\/gain>/.exec(text)?.[1])).toBeCloseTo(0.2)
})
