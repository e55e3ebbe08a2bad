import type { InputVideoTrack } from 'mediabunny'
import { expect, test } from 'vitest'
import { decodeAsPlayed } from './playedColours'

const all = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709' }

test.each([
  ['avc', 1080, {}, 'bt709'],
  ['avc', 576, {}, 'smpte170m'],
  ['vp9', 1080, {}, 'smpte170m'],
  ['av1', 1080, {}, 'smpte170m'],
  ['vp9', 1080, all, 'bt709'],
])(
  '%s of %i lines that says %o of its colours is decoded as %s',
  async (codec, codedHeight, colorSpace, matrix) => {
    const getDecoderConfig = async () => ({ codec, codedHeight, colorSpace })
    const track = { codec, getDecoderConfig } as unknown as InputVideoTrack
    await decodeAsPlayed(track)
    expect((await track.getDecoderConfig())?.colorSpace).toMatchObject({ matrix })
  },
)
