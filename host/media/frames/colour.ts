/** What players assume of a film that says nothing; saying it keeps them from guessing. */
const HD_COLOURS = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709']

const MATRICES: Record<string, string> = { bt2020nc: 'bt2020', smpte170m: 'smpte170m' }

/**
 * Turns drawn RGB into the colours that the film is labelled with. FFmpeg by itself would reckon with
 * those of old television, and greens and reds would shift against the preview.
 */
export function colourArgs(flags: readonly string[]): { filter: string; args: string[] } {
  const space = flags[flags.lastIndexOf('-colorspace') + 1]
  const matrix = (flags.includes('-colorspace') && MATRICES[space!]) || 'bt709'
  return {
    // Encoders take even sides only.
    filter: `crop=trunc(iw/2)*2:trunc(ih/2)*2,scale=out_color_matrix=${matrix}:out_range=tv`,
    args: flags.includes('-colorspace') ? [] : HD_COLOURS,
  }
}

const HDR10 =
  'hdr-opt=1:repeat-headers=1:colorprim=bt2020:transfer=smpte2084:colormatrix=bt2020nc:' +
  'master-display=G(13250,34500)B(7500,3000)R(34000,16000)WP(15635,16450)L(10000000,1):max-cll=1000,400'

const wide = (transfer: string) => [
  ...['-colorspace', 'bt2020nc', '-color_trc', transfer, '-color_primaries', 'bt2020'],
  ...['-pix_fmt', 'yuv420p10le'],
]
const hdr10 = [...wide('smpte2084'), '-x265-params', HDR10]

/** Output options of the HDR modes. FFmpeg can't write Dolby Vision, so that one gives plain HDR10. */
export const HDR_ARGS: Record<string, string[]> = {
  hlg: wide('arib-std-b67'),
  hdr10,
  pq: hdr10,
  dolbyVision: hdr10,
}
