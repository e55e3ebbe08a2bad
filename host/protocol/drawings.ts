import { randomUUID } from 'node:crypto'
import { readFile, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { inTime } from '@/common/async'
import { createSerialQueue, messageOf } from '@/host/ground'
import type { RenderWindow, Shell } from '@/platform/shell'

/** For each 2048 pixels of its longer side: large ones take long to keep, and even longer beside an export. */
const WITHIN_MS = 10_000
const FORGOTTEN_MS = 60_000
const MOST_BYTES = 30 * 1024 ** 2
/** Starting a browser takes longer than drawing a hundred of them. */
const KEPT_MS = 10_000

const TOO_MUCH = 'Die Zeichnung ist zu aufwendig'

/** Fits the drawing into a square, so that it is sharp at the size in which it is seen. */
const drawing = (source: string, side: number) => `(async () => {
  const image = new Image()
  image.src = ${JSON.stringify(source)}
  await image.decode()
  const scale = ${side} / Math.max(image.naturalWidth, image.naturalHeight)
  const [width, height] = [image.naturalWidth, image.naturalHeight].map((one) => Math.max(1, Math.round(one * scale)))
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d').drawImage(image, 0, 0, width, height)
  const reader = new FileReader()
  reader.readAsDataURL(await canvas.convertToBlob())
  await new Promise((done) => reader.addEventListener('load', done))
  return reader.result.split(',')[1]
})()`

interface Page {
  window: Promise<RenderWindow>
  end: AbortController
}

/**
 * Makes pictures of drawings (SVG), which can keep a page busy for hours: one page draws them all, and ends with the one
 * that takes too long. Answers the path of a picture, so many pixels long.
 */
export function createDrawings({ openRenderWindow }: Pick<Shell, 'openRenderWindow'>) {
  const inTurn = createSerialQueue()
  const known = new Map<string, Promise<string>>()
  let page: Page | null = null
  let idle: NodeJS.Timeout | undefined

  function openPage(): Page {
    const end = new AbortController()
    const size = { width: 640, height: 360, transparent: true }
    return { end, window: openRenderWindow({ path: 'about:blank', ...size, signal: end.signal }) }
  }

  function leave() {
    page?.end.abort()
    page = null
  }

  async function draw(path: string, side: number): Promise<string> {
    clearTimeout(idle)
    try {
      const source = `data:image/svg+xml;base64,${await readFile(path, 'base64')}`
      page ??= openPage()
      const window = await page.window
      const longest = WITHIN_MS * Math.max(1, side / 2048)
      const picture = await inTime(window.evaluate<string>(drawing(source, side)), longest, () => {
        throw new Error(TOO_MUCH)
      })
      const file = join(tmpdir(), `zq-drawing-${randomUUID()}.png`)
      await writeFile(file, picture, 'base64')
      idle = setTimeout(leave, KEPT_MS).unref()
      return file
    } catch (error) {
      leave()
      throw error
    }
  }

  return async (path: string, side: number): Promise<string> => {
    const { size, mtimeMs } = await stat(path)
    if (size > MOST_BYTES) throw new Error(TOO_MUCH)
    const key = [path, size, mtimeMs, side].join()
    const drawn = known.get(key) ?? inTurn.enqueue(() => draw(path, side))
    known.set(key, drawn)
    // A busy computer may have been the reason; others are gone at once.
    const kept = (error: unknown) => (messageOf(error) === TOO_MUCH ? FORGOTTEN_MS : 0)
    drawn.catch((error) => setTimeout(() => known.delete(key), kept(error)).unref())
    return drawn
  }
}
