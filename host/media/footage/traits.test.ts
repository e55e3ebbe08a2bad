/*
 * Feeds made-up probe results to traitsOf, without any film or FFmpeg, and checks when a first
 * picture's delay is told, when a file counts as starting late, and which colours are guessed
 * where labels are missing.
 */
import { expect, test } from 'vitest'
import type { Probed, ProbedStream } from './probed'
import { traitsOf } from './traits'

const picture = { index: 0, codec_type: 'video', codec_name: 'h264', height: 1080, r_frame_rate: '30/1' }
const sound = { index: 1, codec_type: 'audio' }
const probed = (film: Partial<ProbedStream>, heard: Partial<ProbedStream> = {}, format = 'mp4'): Probed => ({
  format: { format_name: format, start_time: '0' },
  streams: [
    { ...picture, ...film },
    { ...sound, ...heard },
  ],
})

// A start counts as the first picture's up to 0.1 s plus the time of the pictures stored first: 2
// B-frames at 5/1 allow 0.1 + 2/5 = 0.5 s, so 0.4 stays, while at 30/1 the limit is about 0.17 s
// and 1.5 is dropped.
test.each<[string, Probed, object]>([
  [
    'a coder that began with sound',
    probed({ start_time: '0.021' }),
    { firstPicture: 0.021, startsLate: false },
  ],
  [
    'pictures stored before the first',
    probed({ start_time: '0.4', has_b_frames: 2, r_frame_rate: '5/1' }),
    { firstPicture: 0.4 },
  ],
  [
    'a camera that counts from elsewhere',
    { ...probed({ start_time: '1.5' }), format: { format_name: 'mpegts', start_time: '1.48' } },
    { firstPicture: expect.closeTo(0.02), startsLate: true },
  ],
  ['a title of sound alone', probed({ start_time: '1.5', has_b_frames: 2 }), { startsLate: false }],
  ['sound that sets in later', probed({}, { start_time: '1.6' }, 'matroska,webm'), { startsLate: true }],
  ['the same where pages keep to it', probed({}, { start_time: '1.6' }), { startsLate: false }],
])('the first picture after %s', (_, file, expected) => {
  const traits = traitsOf(file)
  expect(traits).toMatchObject(expected)
  // toMatchObject passes over keys that are not expected, so absence needs a check of its own.
  if (!('firstPicture' in expected)) expect(traits.firstPicture).toBeUndefined()
})

test.each([
  ['h264', 1080, 'bt709'],
  ['h264', 576, 'smpte170m'],
  ['vp8', 1080, 'bt709'],
  ['vp9', 1080, 'smpte170m'],
  ['av1', 1080, 'smpte170m'],
])('%s of %i lines without colour labels has those that pages show: %s', (codec_name, height, matrix) => {
  expect(traitsOf(probed({ codec_name, height })).colours).toMatchObject({ matrix })
})
