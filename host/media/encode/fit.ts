export interface Fit {
  width?: number
  height?: number
  /** Show all of it over a blurred copy instead of cutting it. */
  contain?: boolean
}

/** Brings a picture to another format; an empty text without a usable size. */
export function fitFilter(fit?: Fit | null): string {
  const [w, h] = [fit?.width, fit?.height].map((side) => Math.round(Number(side) / 2) * 2)
  if (!(w! > 0 && h! > 0)) return ''
  const cover = `scale=${w}:${h}:force_original_aspect_ratio=increase,crop=${w}:${h}`
  if (!fit?.contain) return cover
  return [
    'split[zqbg][zqfg]',
    `[zqbg]${cover},boxblur=20:2,eq=brightness=-0.25[zqbgo]`,
    `[zqfg]scale=${w}:${h}:force_original_aspect_ratio=decrease,scale=trunc(iw/2)*2:trunc(ih/2)*2[zqfgo]`,
    '[zqbgo][zqfgo]overlay=(W-w)/2:(H-h)/2',
  ].join(';')
}
