import type { HdrMode } from '@/common/export'

/** Pages draw for ordinary screens: their white is this bright, in cd/m². */
const PAPER_WHITE = 203

export const TRANSFERS: Readonly<Record<HdrMode, string>> = { hdr10: 'smpte2084', hlg: 'arib-std-b67' }

/**
 * Turns what a page draws, in RGB or in the colours of ordinary films, into the light of an HDR film. Pages show HDR
 * footage by the curve of television, so that reading them by it gives its greys back.
 */
export const toFilmLight = (mode: HdrMode, matrix: 'gbr' | '709') =>
  `zscale=tin=bt709:pin=709:min=${matrix}:rin=${matrix === 'gbr' ? 'full' : 'limited'}:t=${TRANSFERS[mode]}:p=2020:m=2020_ncl:r=limited:npl=${PAPER_WHITE}`
