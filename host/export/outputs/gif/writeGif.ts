import {
  buildGifPalette,
  createPaletteMapper,
  GIF_END,
  gifDelay,
  gifFrame,
  gifHead,
  sampleColours,
  samplesEach,
  withBlackAndWhite,
} from '@/common/export/gif'
import { openPictures } from '../../compose/pictureStream'
import type { FilmParts } from '../types'

const COLOURS = 256
/** Of the time that an animation takes. */
const SAMPLING = 0.1

/** The pictures of a film one by one, three bytes a pixel, all in the same memory. */
async function* picturesOf({ program, listPath, width, height, totalFrames }: GifFilm) {
  const input = ['-v', 'error', '-f', 'concat', '-safe', '0', '-i', listPath, '-fps_mode', 'passthrough']
  const stream = openPictures(program, [...input, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'])
  const picture = new Uint8Array(width * height * 3)
  try {
    for (let frame = 0; frame < totalFrames; frame++) {
      await stream.read(picture)
      yield picture
    }
  } finally {
    await stream.close()
  }
}

export interface GifFilm extends Pick<FilmParts, 'width' | 'height' | 'totalFrames' | 'fps' | 'onProgress'> {
  program: string
  /** The film's pieces, as FFmpeg reads them one after another. */
  listPath: string
  write(bytes: Uint8Array): Promise<void>
}

/**
 * Writes an animation while its pictures pass by twice: first for their colours, then for themselves. No more than
 * one of them is in memory.
 */
export async function writeGif(film: GifFilm) {
  const { width, height, totalFrames, fps, write, onProgress } = film
  const samples: Uint8Array[] = []
  for await (const picture of picturesOf(film)) {
    samples.push(sampleColours(picture, samplesEach(totalFrames)))
    onProgress?.((SAMPLING * samples.length) / totalFrames)
  }
  const colours = Buffer.concat(samples)
  const palette = withBlackAndWhite(buildGifPalette(colours, COLOURS), colours)
  const map = createPaletteMapper(palette)
  const shape = { width, height, palette }

  await write(gifHead(shape))
  let frame = 0
  for await (const picture of picturesOf(film)) {
    await write(gifFrame(shape, { indices: map(picture, width), delay: gifDelay(frame, fps) }))
    frame++
    onProgress?.(SAMPLING + ((1 - SAMPLING) * frame) / totalFrames)
  }
  await write(GIF_END)
}
