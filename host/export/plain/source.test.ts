import { expect, test } from 'vitest'
import type { HdrMode } from '@/common/export'
import { partsOf, type SourceProbe } from './source'

type Stream = NonNullable<SourceProbe['streams']>[number]

const common = { width: 1920, height: 1080, r_frame_rate: '25/1', start_time: '0.000000' }
const colours = (color_space: string, color_transfer: string, color_primaries: string) => ({
  color_space,
  color_transfer,
  color_primaries,
})
const usual: Stream = {
  ...common,
  codec_name: 'h264',
  pix_fmt: 'yuv420p',
  ...colours('bt709', 'bt709', 'bt709'),
}
const hlg: Stream = {
  ...common,
  codec_name: 'hevc',
  pix_fmt: 'yuv420p10le',
  ...colours('bt2020nc', 'arib-std-b67', 'bt2020'),
}
const pq = { ...hlg, color_transfer: 'smpte2084' }
const noted = (...types: string[]) => ({
  side_data_list: types.map((side_data_type) => ({ side_data_type })),
})

test.each<[string, Stream, HdrMode | undefined, boolean]>([
  ['ordinary footage in an ordinary film', usual, undefined, true],
  ['HLG in an ordinary film', hlg, undefined, false],
  ['HLG in 8 bits in an ordinary film', { ...hlg, codec_name: 'h264', pix_fmt: 'yuv420p' }, undefined, false],
  ['HLG in an HLG film', hlg, 'hlg', true],
  ['HLG of a phone', { ...hlg, ...noted('DOVI configuration record') }, 'hlg', true],
  ['HLG of a phone held upright', { ...hlg, ...noted('Display Matrix') }, 'hlg', false],
  ['PQ in an HLG film', pq, 'hlg', false],
  ['PQ in an HDR10 film', { ...pq, ...noted('Content light level metadata') }, 'hdr10', true],
  ['ordinary footage in an HDR10 film', usual, 'hdr10', false],
])('%s: taken over as it is or not', async (_name, stream, hdrMode, isTaken) => {
  const packets = Array.from({ length: 50 }, (_, i) => ({ pts_time: `${i / 25}`, flags: i ? '__' : 'K_' }))
  const probe = async () => ({ streams: [stream], packets })
  const parts = await partsOf('a.mp4', [{ from: 0, to: 50, source: 'a.mp4', sourceFrame: 0 }], {
    fps: 25,
    hdrMode,
    probe,
  })
  expect(parts).toHaveLength(isTaken ? 1 : 0)
})
