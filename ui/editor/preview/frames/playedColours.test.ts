import type { InputVideoTrack } from 'mediabunny'
import { expect, test } from 'vitest'
import { decodeAsPlayed } from './playedColours'

const all = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709' }

const television = { primaries: 'smpte170m', matrix: 'smpte170m' }
const stored = { primaries: 'bt709', matrix: 'smpte170m' }

test.each([
  ['avc', 1080, {}, false, all],
  ['avc', 576, {}, false, television],
  ['vp9', 1080, {}, false, television],
  ['av1', 1080, {}, false, television],
  ['vp9', 1080, all, false, all],
  ['vp8', 400, {}, true, television],
  ['vp9', 400, {}, true, stored],
  ['vp9', 1080, {}, true, stored],
])(
  '%s of %i lines that says %o of its colours (transparent: %s) is decoded as %o',
  async (codec, codedHeight, colorSpace, isTransparent, wanted) => {
    const getDecoderConfig = async () => ({ codec, codedHeight, colorSpace })
    const canBeTransparent = async () => isTransparent
    const track = { codec, getDecoderConfig, canBeTransparent } as unknown as InputVideoTrack
    await decodeAsPlayed(track)
    expect((await track.getDecoderConfig())?.colorSpace).toMatchObject(wanted)
  },
)
