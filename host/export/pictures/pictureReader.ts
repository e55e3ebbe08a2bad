import { openSync, readSync, readvSync } from 'node:fs'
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
/** Systems take at most 1024 pieces in one read, and each row brings its margin. */
const ROWS_AT_ONCE = 500

/** Takes pictures out of the memory of a virtual screen. */
export function openPicture({ path, offset, rowBytes, width, height }: PictureFile) {
  const file = openSync(path, 'r')
  const pixel = Buffer.alloc(PIXEL_BYTES)
  const length = width * PIXEL_BYTES
  const margin = Buffer.alloc(rowBytes - length)

  /** Colours lie blue first; 0 is no frame. */
  const shownFrame = () => {
    readSync(file, pixel, 0, PIXEL_BYTES, offset + rowBytes * (height + MARK_ROW))
    return pixel.readUIntLE(0, 3) - 1
  }

  return {
    /** Memory for one picture. */
    newPicture() {
      const bytes = Buffer.allocUnsafeSlow(length * height)
      const rows = Array.from({ length: height }, (_, y) => bytes.subarray(y * length, (y + 1) * length))
      return { bytes, pieces: rows.flatMap((row) => [row, margin]) }
    },
    /** Waits until the frame has come on the screen and copies it whole. */
    async take(frame: number, { pieces }: { pieces: Buffer[] }, timeoutMs: number) {
      // This clock stands still while the computer sleeps, and nobody sets it.
      const until = performance.now() + timeoutMs
      for (;;) {
        if (shownFrame() === frame) {
          for (let row = 0; row < height; row += ROWS_AT_ONCE)
            readvSync(file, pieces.slice(row * 2, (row + ROWS_AT_ONCE) * 2), offset + row * rowBytes)
          if (shownFrame() === frame) return
        }
        if (performance.now() > until) throw new Error(`frame ${frame} did not come on the screen`)
        await sleep(1)
      }
    },
  }
}
