/*
 * Makes pictures of one colour in the format and size asked for. SVG and HEIC are put together in
 * memory; for the others encode builds the arguments for ffmpeg, and the results are kept by their
 * properties in a map shared by all callers.
 */
import { getOrMake } from '@/common/basics'
import { PICTURE_TYPES } from '@/common/media'
import { madeFile } from '../madeFile'

/**
 * A format needs an entry even if it adds no arguments, as with gif, because encode spreads it.
 */
const CODERS: Readonly<Record<string, readonly string[]>> = {
  png: ['-c:v', 'png'],
  jpg: ['-c:v', 'mjpeg'],
  gif: [],
  webp: ['-c:v', 'libwebp'],
  bmp: ['-c:v', 'bmp'],
  avif: ['-c:v', 'libaom-av1', '-still-picture', '1', '-cpu-used', '8'],
}

export const TYPES: Readonly<Record<string, string>> = { ...PICTURE_TYPES, jpg: 'image/jpeg' }

/** From the left, from the top, width and height, as shares. */
export type LogoBox = [number, number, number, number]

interface Drawing {
  colour: string
  /** A magenta mark on it. */
  logo?: LogoBox
  width: number
  height: number
}

function encode(format: string, { colour, width, height, logo }: Drawing): Promise<Buffer> {
  const source = `color=c=0x${colour.slice(1)}:size=${width}x${height}`
  const [x, y, w, h] = logo ?? []
  // The shares become pixels of the picture: 0.5, 0.5, 0.25, 0.25 on 1200x800 fills 300x200 from
  // 600, 400. The mark comes after the noise, so the grain does not reach it.
  const mark = logo ? `,drawbox=x=iw*${x}:y=ih*${y}:w=iw*${w}:h=ih*${h}:color=0xff00ff:t=fill` : ''
  const look = ['-vf', `noise=alls=12${mark}`, '-frames:v', '1', ...CODERS[format]!]
  return madeFile(`picture.${format}`, ['-f', 'lavfi', '-i', source, ...look])
}

const drawn = new Map<string, Promise<Buffer>>()

/** One colour with a grain, so that it is as large as a photo; no decoder here reads the HEIC. */
export function drawPicture(format: string, { colour, width, height, logo }: Drawing): Promise<Buffer> {
  if (format === 'svg') {
    const shape = `<rect width="100%" height="100%" fill="${colour}"/>`
    const note = `<!--${'drawn by hand '.repeat(200)}-->`
    return Promise.resolve(
      Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9">${note}${shape}</svg>`),
    )
  }
  if (format === 'heic')
    return Promise.resolve(Buffer.concat([Buffer.from('\0\0\0\x18ftypheic'), Buffer.alloc(4000)]))
  // Everything that changes the picture must be part of the key, or one drawing would be handed
  // out for another.
  const key = [format, colour, width, height, logo].join()
  return getOrMake(drawn, key, () => encode(format, { colour, width, height, logo }))
}
