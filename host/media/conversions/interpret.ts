import type { PictureTraits } from '@/common/media'
import type { MediaInterpretation } from '@/common/project'
import { exactFrameRate } from '@/common/time'
import { decoderArgs, readTraits, wholePictures } from '../footage'
import { factsOf, probe } from '../probe'
import { answer } from '../run/answer'
import { encodeTo } from '../run/makeFile'
import { type OnProgress, reporting } from '../run/reporting'
import { SOUND_IN_TIME } from '../sound/channels'
import { tempoFilters } from '../sound/tempo'
import { lastingEncoder, lastingPictures, lastingSound } from './encoder'

const SRGB = 'iec61966-2-1'

/** Pages show Rec. 709 with the tones of sRGB. */
const toScreen = (transfer: string, primaries: string) => [
  'scale=out_color_matrix=bt709:out_range=tv',
  'format=yuva444p10le|yuv444p10le',
  `zscale=tin=${transfer}:pin=${primaries}:min=bt709:rin=tv:p=bt709:t=${SRGB}:m=bt709:r=tv`,
]

/** What makes the colours of a screen from footage that was stored in these. */
const FROM: Record<string, readonly string[]> = {
  rec2020: toScreen(SRGB, '2020'),
  'dci-p3': toScreen(SRGB, 'smpte432'),
  linear: toScreen('linear', 'bt709'),
  acescg: [
    'format=gbrap16le|gbrp16le',
    `colorchannelmixer=${[1.70505, -0.62179, -0.08326, 0, -0.13026, 1.1408, -0.01055, 0, -0.024, -0.12897, 1.15297].join(':')}`,
    ...toScreen('linear', 'bt709'),
  ],
}

function withInterpretation(traits: PictureTraits, how: MediaInterpretation): PictureTraits {
  const fields = how.fieldOrder === 'upper-first' || how.fieldOrder === 'lower-first' ? how.fieldOrder : null
  const hdr = how.inputColorSpace ? null : traits.hdr
  return { ...traits, fields, hdr, hasAlpha: traits.hasAlpha && how.alphaMode !== 'ignore' }
}

/**
 * Writes a video anew as someone says that it was meant: its transparency, halves, colours and speed. All that
 * plays, draws or cuts it then needs to know of nothing.
 */
export const interpretFootage = (
  inputPath: string,
  outputPath: string,
  how: MediaInterpretation,
  onProgress?: OnProgress | null,
  signal?: AbortSignal,
) =>
  answer('interpretFootage', async () => {
    const { fps = 30, pixelFormat } = factsOf(await probe(inputPath))
    const traits = withInterpretation(await readTraits(inputPath), how)
    const rate = exactFrameRate(how.conformFrameRate || fps)
    const colours = FROM[how.inputColorSpace ?? ''] ?? []
    const isMatted = traits.hasAlpha && how.alphaMode === 'premultiplied'
    const isRgb = traits.isRgb || how.inputColorSpace === 'srgb'
    const picture = [
      ...wholePictures(traits),
      // Of a large film that says nothing FFmpeg would guess other colours than players.
      `setparams=colorspace=${traits.colours.matrix}`,
      ...(isMatted ? ['format=gbrap|yuva444p10le', 'unpremultiply=inplace=1'] : []),
      ...colours,
      ...lastingPictures({ ...traits, isRgb: isRgb && colours.length === 0 }),
      'crop=trunc(iw/2)*2:trunc(ih/2)*2',
      ...(rate === fps ? [] : [`setpts=PTS*${fps / rate}`]),
    ]
    const speed = rate === fps ? [] : [SOUND_IN_TIME, tempoFilters(rate / fps)]
    const args = [
      ...[...decoderArgs(traits), '-i', inputPath, '-map', '0:V:0', '-vf', picture.join(',')],
      ...(await lastingSound(inputPath, outputPath, speed)),
      ...lastingEncoder({ ...traits, isRgb: isRgb || Boolean(how.inputColorSpace) }, pixelFormat),
      ...(rate === fps ? ['-fps_mode', 'passthrough'] : ['-r', `${rate}`]),
    ]
    await encodeTo(outputPath, args, { signal, onProgress: reporting(onProgress) })
    const { duration } = factsOf(await probe(outputPath))
    return { outputPath, duration, fps: rate }
  })
