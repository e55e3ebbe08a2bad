import { openSync, readSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

/** Where a window's finished picture lies, and where below it the number of its frame. */
export interface PictureFile {
  path: string
  offset: number
  rowBytes: number
  width: number
  height: number
}

const PIXEL_BYTES = 4
/** A row inside of the mark. */
const MARK_ROW = 2

/** Takes pictures out of the memory of a virtual screen. */
export function openPicture({ path, offset, rowBytes, width, height }: PictureFile) {
  const file = openSync(path, 'r')
  const pixel = Buffer.alloc(PIXEL_BYTES)
  const wide = rowBytes === width * PIXEL_BYTES ? null : Buffer.alloc(rowBytes * height)

  /** Colours lie blue first; 0 is no frame. */
  const shownFrame = () => {
    readSync(file, pixel, 0, PIXEL_BYTES, offset + rowBytes * (height + MARK_ROW))
    return pixel.readUIntLE(0, 3) - 1
  }
  const copyInto = (picture: Buffer) => {
    readSync(file, wide ?? picture, 0, rowBytes * height, offset)
    if (!wide) return
    const length = width * PIXEL_BYTES
    for (let row = 0; row < height; row++)
      wide.copy(picture, row * length, row * rowBytes, row * rowBytes + length)
  }

  return {
    bytes: width * height * PIXEL_BYTES,
    /** Waits until the frame has come on the screen and copies it whole. */
    async take(frame: number, picture: Buffer, timeoutMs: number) {
      const until = Date.now() + timeoutMs
      for (;;) {
        if (shownFrame() === frame) {
          copyInto(picture)
          if (shownFrame() === frame) return
        }
        if (Date.now() > until) throw new Error(`frame ${frame} did not come on the screen`)
        await sleep(1)
      }
    },
  }
}
