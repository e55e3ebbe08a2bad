import { isPlainPicture, type PictureTraits } from '@/common/media'

/** The light of a white sheet in an HDR film, which becomes the white of a screen. Greys below it stay as they are. */
const WHITE_NITS = 203
const BRIGHTEST_NITS = 1000

const TRANSFER = { pq: 'smpte2084', hlg: 'arib-std-b67' }

const toScreen = (hdr: 'pq' | 'hlg') => [
  `zscale=tin=${TRANSFER[hdr]}:pin=bt2020:min=bt2020nc:t=linear:npl=${WHITE_NITS}`,
  'format=gbrpf32le',
  'zscale=p=bt709',
  `tonemap=mobius:param=0.5:peak=${(BRIGHTEST_NITS / WHITE_NITS).toFixed(2)}:desat=0`,
  'zscale=t=bt709:m=bt709:r=tv',
]

/** Whole pictures at their moments; these come before any change of size. */
export const wholePictures = ({ fields, firstPicture }: Pick<PictureTraits, 'fields' | 'firstPicture'>) => [
  ...(firstPicture ? ['setpts=PTS-STARTPTS'] : []),
  ...(fields ? [`bwdif=mode=send_frame:parity=${fields === 'upper-first' ? 'tff' : 'bff'}:deint=all`] : []),
]

/** Square pixels in the colours of a screen. */
export const screenPictures = ({ hdr, isRgb, isStretched }: PictureTraits) => [
  // A trace as 2136:2135 changes no width, and only loses its label: pages would draw other colours with it.
  ...(isStretched ? ['scale=trunc(iw*if(gt(abs(sar-1)\\,0.01)\\,sar\\,1)/2)*2:ih', 'setsar=1'] : []),
  ...(hdr ? toScreen(hdr) : isRgb ? ['scale=out_color_matrix=bt709:out_range=tv'] : []),
]

/** For files without transparency: what is transparent becomes black, whatever colours lie there. */
export const opaquePictures = (traits: PictureTraits) => [
  ...(traits.hasAlpha ? ['premultiply=inplace=1'] : []),
  ...screenPictures(traits),
]

/** For JPEGs, whose colours are always stored in one way. */
export const photographed = (traits: PictureTraits) => [
  ...opaquePictures({ ...traits, isRgb: false }),
  // Of a large film that says nothing FFmpeg would guess other colours than players.
  `scale=in_color_matrix=${traits.colours.matrix === 'bt709' ? 'bt709' : 'auto'}:out_color_matrix=bt601:out_range=pc`,
]

/** A copy may have another size, so that players would guess anew. */
export function colourLabels({ hdr, isRgb, colours }: PictureTraits): string[] {
  const screen = { matrix: 'bt709', primaries: 'bt709', transfer: 'bt709' }
  const { matrix, primaries, transfer } = hdr || isRgb ? screen : colours
  return ['-colorspace', matrix, '-color_primaries', primaries, '-color_trc', transfer]
}

export const decoderArgs = (traits: PictureTraits | null | undefined) =>
  traits?.decoder ? ['-c:v', traits.decoder] : []

/** Whether a copy needs more than another codec. */
export const isConverted = (traits: PictureTraits) => traits.hasAlpha || !isPlainPicture(traits)

/** Pages know transparency in VP9 only. */
const TRANSPARENT = [
  ...['-c:v', 'libvpx-vp9', '-pix_fmt', 'yuva420p', '-auto-alt-ref', '0'],
  ...['-deadline', 'realtime', '-cpu-used', '8', '-row-mt', '1', '-b:v', '0'],
]

interface Copy {
  /** Of H.264, and of VP9 for transparent pictures. */
  quality: { h264: number; vp9: number }
  /** Frames from one whole picture to the next. */
  keyEvery: number
}

/** A copy that pages show as players show the source. */
export const copyEncoder = (traits: PictureTraits, { quality, keyEvery }: Copy): string[] => [
  ...(traits.hasAlpha
    ? [...TRANSPARENT, '-crf', `${quality.vp9}`]
    : [
        ...['-c:v', 'libx264', '-preset', 'veryfast', '-tune', 'fastdecode', '-bf', '0'],
        ...['-pix_fmt', 'yuv420p', '-crf', `${quality.h264}`],
      ]),
  ...['-g', `${keyEvery}`],
  ...colourLabels(traits),
]

export const copyExtension = ({ hasAlpha }: Pick<PictureTraits, 'hasAlpha'>) => (hasAlpha ? '.webm' : '.mp4')
