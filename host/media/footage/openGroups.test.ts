/*
 * Encodes short H.264 films with open or closed groups and checks, from the traits read back,
 * whether pages can play them. Films with open groups must be turned down in both containers.
 */
import { expect, test } from 'vitest'
import { isPlayedByPages } from '@/common/media'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { readTraits } from '.'

const media = prepareTestMedia()

test.each([
  ['closed.mp4', 'keyint=15', true],
  ['open.mp4', 'keyint=15:open-gop=1:scenecut=0', false],
  ['open.mkv', 'keyint=250:open-gop=1:scenecut=0', false],
  ['once.mp4', 'keyint=1000:open-gop=1', true],
])('%s with %s can be jumped about in by pages: %s', async (name, options, expected) => {
  // These 270 frames reach past a keyint of 250, which starts a second group, but not past 1000.
  const source = ['-f', 'lavfi', '-i', 'testsrc2=s=160x90:r=30:d=9,format=yuv420p']
  const film = await media.make(name, ...source, '-c:v', 'libx264', '-x264-params', options)
  expect(isPlayedByPages({ codec: 'h264', filename: name, traits: await readTraits(film) })).toBe(expected)
})
