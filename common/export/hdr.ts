/** "hdr10" for films in absolute light, "hlg" for those that old screens show too. */
export type HdrMode = 'hdr10' | 'hlg'

/** CIE 1931 coordinates, and luminance in cd/m². */
interface MasteringDisplay {
  redX: number
  redY: number
  greenX: number
  greenY: number
  blueX: number
  blueY: number
  whiteX: number
  whiteY: number
  minLuminance: number
  maxLuminance: number
}

interface Hdr10Metadata {
  /** Of the brightest pixel, and of the brightest picture on average, in cd/m². */
  maxCLL?: number
  maxFALL?: number
  masteringDisplay?: MasteringDisplay
}

const BT2020_SCREEN: MasteringDisplay = {
  redX: 0.708,
  redY: 0.292,
  greenX: 0.17,
  greenY: 0.797,
  blueX: 0.131,
  blueY: 0.046,
  whiteX: 0.3127,
  whiteY: 0.329,
  minLuminance: 0.005,
  maxLuminance: 1000,
}

const coloursWith = (transfer: string) => [
  ...['-color_primaries', 'bt2020', '-color_trc', transfer, '-colorspace', 'bt2020nc'],
]

/** What tells players that a film is HDR10, and for which screen it was made. */
export function generateHDR10FFmpegFlags(metadata: Hdr10Metadata = {}): string[] {
  const { maxCLL = 1000, maxFALL = 400, masteringDisplay: screen = BT2020_SCREEN } = metadata
  const place = (x: number, y: number) => `(${Math.round(x * 50_000)},${Math.round(y * 50_000)})`
  const light = (luminance: number) => Math.round(luminance * 10_000)
  const display = [
    `G${place(screen.greenX, screen.greenY)}B${place(screen.blueX, screen.blueY)}`,
    `R${place(screen.redX, screen.redY)}WP${place(screen.whiteX, screen.whiteY)}`,
    `L(${light(screen.maxLuminance)},${light(screen.minLuminance)})`,
  ].join('')
  return [...coloursWith('smpte2084'), '-master_display', display, '-max_cll', `${maxCLL},${maxFALL}`]
}

export const generateHLGFFmpegFlags = () => coloursWith('arib-std-b67')

const X265_NAMES: Readonly<Record<string, string>> = {
  '-master_display': 'master-display',
  '-max_cll': 'max-cll',
}

/** FFmpeg itself doesn't know what a screen was like; its encoder does. */
export function hdrOptions(mode: HdrMode, metadata?: Hdr10Metadata): string[] {
  const flags = mode === 'hlg' ? generateHLGFFmpegFlags() : generateHDR10FFmpegFlags(metadata)
  const params = ['log-level=error', 'repeat-headers=1', ...(mode === 'hdr10' ? ['hdr10=1'] : [])]
  const options: string[] = []
  for (let i = 0; i < flags.length; i += 2) {
    const [name, value] = [flags[i]!, flags[i + 1]!]
    if (X265_NAMES[name]) params.push(`${X265_NAMES[name]}=${value}`)
    else options.push(name, value)
  }
  return [...options, '-x265-params', params.join(':')]
}
