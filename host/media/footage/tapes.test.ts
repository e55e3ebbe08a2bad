/*
 * Makes short films that don't tell of halves themselves and checks that readTraits finds their
 * order by looking, and finds none in whole pictures, noise or plain grey.
 */
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { readTraits } from './traits'

const media = prepareTestMedia()

const filmed = (rate: number, look = 'null') => [
  '-f',
  'lavfi',
  '-i',
  `testsrc2=s=720x576:r=${rate}:d=6,${look}`,
]
/**
 * Two pictures of different moments are woven into one, so 50 a second become 25 with combed
 * movement.
 */
const halves = (first: 'top' | 'bottom') => filmed(50, `tinterlace=interleave_${first}`)
const mjpeg = ['-c:v', 'mjpeg', '-q:v', '3', '-pix_fmt', 'yuvj422p']
const tape = ['-c:v', 'dvvideo', '-pix_fmt', 'yuv420p']

test.each<[string, string[], string | null]>([
  ['tape.dv', [...halves('bottom'), ...tape], 'lower-first'],
  ['whole-pictures.dv', [...filmed(25), ...tape], null],
  ['analogue.avi', [...halves('top'), ...mjpeg], 'upper-first'],
  ['old-camera.avi', [...filmed(25, 'noise=alls=30:allf=t'), ...mjpeg], null],
  ['title.avi', ['-f', 'lavfi', '-i', 'color=gray:s=720x576:r=25:d=6', ...mjpeg], null],
])(
  'the pictures of %s tell whether they are halves, since nothing else does',
  async (name, options, fields) => {
    expect((await readTraits(await media.make(name, ...options))).fields).toBe(fields)
  },
)
