import type { PictureTraits } from './traits'

/** What light a video holds, and how much of it, in cd/m². */
export interface HdrInfo {
  isHDR: boolean
  transferFunction: 'sdr' | 'pq' | 'hlg'
  colorPrimaries: 'bt709' | 'bt2020'
  /** Of the brightest pixel. */
  maxCLL?: number
  /** Of the brightest picture on average. */
  maxFALL?: number
}

interface HdrFacts {
  hdrInfo?: unknown
  traits?: Partial<PictureTraits> | null
}

/** As somebody set it for a medium, else as its file says. */
export function hdrInfoOf({ hdrInfo, traits }: HdrFacts): HdrInfo {
  const known = hdrInfo as HdrInfo | null | undefined
  if (known?.transferFunction) return known
  const isWide = traits?.colours?.primaries === 'bt2020'
  return {
    isHDR: Boolean(traits?.hdr) || isWide,
    transferFunction: traits?.hdr ?? 'sdr',
    colorPrimaries: isWide ? 'bt2020' : 'bt709',
    ...traits?.lightLevels,
  }
}
