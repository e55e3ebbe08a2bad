import type { PictureTurn, PlacedPicture } from '@/common/export'
import type { Size } from '@/common/geometry'

/** Pixels that repeat a slanting picture's edges around it: FFmpeg would mix those with black. */
const BORDER = 4

const isUpright = ({ degrees }: PictureTurn) => degrees % 90 === 0
const radians = ({ degrees }: PictureTurn) => (degrees * Math.PI) / 180
/** Films store colours of two pixels at once. */
const even = (length: number) => 2 * Math.ceil(length / 2)

/** The size of an upright picture that holds all of a turned one. */
export function turnedSize({ width, height }: Size, turn: PictureTurn): Size {
  const [sin, cos] = [Math.abs(Math.sin(radians(turn))), Math.abs(Math.cos(radians(turn)))]
  const [across, up] = [width * cos + height * sin, width * sin + height * cos]
  return isUpright(turn)
    ? { width: Math.round(across), height: Math.round(up) }
    : { width: even(across + BORDER), height: even(up + BORDER) }
}

/** Where that one lies when the picture lay here, around the same middle. */
export function turnedBox(
  [x, y, width, height]: PlacedPicture['box'],
  source: Size,
  turn: PictureTurn,
): PlacedPicture['box'] {
  const turned = turnedSize(source, turn)
  const [across, up] = [(turned.width * width) / source.width, (turned.height * height) / source.height]
  return [x + (width - across) / 2, y + (height - up) / 2, across, up]
}

/** x265 crashes on pictures whose rows are only read the other way round. */
const UPSIDE_DOWN = ['vflip', 'copy']

/** FFmpeg's filters that turn a source's pictures, whose size is the one that they have then. */
export function turning({ turn, width, height }: Size & { turn?: PictureTurn }): string[] {
  if (!turn) return []
  const quarters = (((turn.degrees / 90) % 4) + 4) % 4
  const upright = [[], ['transpose=clock'], ['hflip', ...UPSIDE_DOWN], ['transpose=cclock']]
  const slanting = [
    `pad=iw+${2 * BORDER}:ih+${2 * BORDER}:${BORDER}:${BORDER}`,
    `fillborders=${Array(4).fill(BORDER).join(':')}`,
    `rotate=${radians(turn)}:ow=${width}:oh=${height}`,
  ]
  return [
    ...(upright[quarters] ?? slanting),
    ...(turn.flipX ? ['hflip'] : []),
    ...(turn.flipY ? UPSIDE_DOWN : []),
  ]
}
