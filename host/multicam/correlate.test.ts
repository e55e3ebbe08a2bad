import { expect, test } from 'vitest'
import { crossCorrelateAudio } from './correlate'
import { inChurch, inOffice, recorded, scene, song } from './testing'

const talk = scene(400, 1)

test.each([
  ['a recorder that was started minutes before', recorded(talk, 0, 390), recorded(talk, 215.25, 60), 215.25],
  ['a camera that was started minutes later', recorded(talk, 180.5, 40), recorded(talk, 0, 390), -180.5],
  ['two cameras of which one stops soon', recorded(talk, 0, 100), recorded(talk, 80.125, 200), 80.125],
  ['a camera at the back of a church', recorded(talk, 0, 100), recorded(inChurch(talk), 20, 60), 20],
  ['a recorder, by a camera there', recorded(inChurch(talk), 0, 100), recorded(talk, 20, 60), 20],
  ['a camera in an office', recorded(talk, 0, 100), recorded(inOffice(talk), 20, 60), 20],
  ['a recorder, by a camera in an office', recorded(inOffice(talk), 0, 100), recorded(talk, 20, 60), 20],
  ['one clap', recorded(scene(9, 0, 4), 0, 9), recorded(scene(9, 0, 4), 2, 7), 2],
])('%s is placed to the millisecond', (_, a, b, offset) => {
  const place = crossCorrelateAudio(a, b)
  expect(place?.offset).toBeCloseTo(offset, 3)
  expect(place?.pace).toBeCloseTo(1, 5)
})

test('a song that repeats itself is placed at its own bar', () => {
  const heard = song(300, 5)
  const place = crossCorrelateAudio(recorded(heard, 0, 290), recorded(heard, 31.4, 260, 1.00004))
  expect(place?.offset).toBeCloseTo(31.4, 2)
})

test('recordings with nothing in common have no place in each other', () => {
  expect(crossCorrelateAudio(recorded(talk, 0, 300), recorded(scene(200, 2), 0, 200))).toBeNull()
  expect(crossCorrelateAudio(new Int16Array(), recorded(talk, 0, 5))).toBeNull()
})

test.each([1.00005, 1.0005])('another clock that runs at %f is measured', (pace) => {
  const place = crossCorrelateAudio(recorded(talk, 0, 390), recorded(talk, 20, 360, pace))
  expect(place?.pace).toBeCloseTo(pace, 6)
  expect(place?.offset).toBeCloseTo(20, 2)
})

test('of a short take in an office, too, the end is in step with another clock', () => {
  const late = [0, 5, 10].map((from) => {
    const place = crossCorrelateAudio(recorded(inOffice(talk), from, 50), recorded(talk, from, 40, 1.0005))!
    return Math.abs(place.offset + 40 * (place.pace - 1.0005))
  })
  expect(Math.max(...late)).toBeLessThan(0.02)
})
